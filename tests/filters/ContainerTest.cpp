#include "platform/filters/Container.h"

#include "tests/Media.h"
#include "tests/filters/CountingReader.h"

// The last time of a recording says little about its length when advertisements were cut out.
TEST(Container, TakesOffTheLengthWhatTheTimesLeaveOut)
{
    QByteArray film;
    for (const char* from : { "0", "600" }) {
        QFile part(Media("from" + QString(from) + ".ts",
            QString("-f lavfi -i color=s=64x48:r=25:d=8 -g 25 -c:v mpeg2video -output_ts_offset ") + from));
        ASSERT_TRUE(part.open(QIODevice::ReadOnly));
        film += part.readAll();
    }
    Result result = S_OK;
    const auto container = Container::Open(std::make_shared<CountingReader>(film), "joined.ts", result);
    ASSERT_TRUE(container);
    EXPECT_GT(container->Duration(), 600 * second);
    container->Select({ 0 });
    while (container->Read()) { }
    EXPECT_NEAR(double(container->Duration()) / second, 16, 0.5);
}
