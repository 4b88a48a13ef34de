#include "platform/filters/PictureCodec.h"
#include "platform/filters/Container.h"
#include "platform/filters/FileReader.h"
#include "tests/Media.h"

// At the end each of the decoder's threads still holds a picture.
TEST(PictureCodec, ABrokenPictureNearTheEndCostsOnlyItself)
{
    const QString file = Media(
        "broken-end.mkv", "-f lavfi -i testsrc2=s=350x254:r=25:d=2 -c:v libvpx -bsf:v \"noise=amount='eq(n,45)'\"");
    const auto reader = std::make_shared<FileReader>();
    ASSERT_EQ(reader->Load(file), S_OK);
    Result result = S_OK;
    const auto container = Container::Open(Query<IAsyncReader>(&reader->Output()), file, result);
    ASSERT_TRUE(container);

    LibavPictureCodec codec;
    ASSERT_TRUE(codec.Open(*container->Streams()[0]->codecpar, 8));
    int pictures = 0;
    for (PacketPtr packet = container->Read();; packet = container->Read()) {
        for (bool isSent = false; !isSent;) {
            isSent = codec.Send(packet.get());
            while (codec.Take())
                pictures++;
        }
        if (!packet)
            break;
    }
    EXPECT_EQ(pictures, 49);
}
