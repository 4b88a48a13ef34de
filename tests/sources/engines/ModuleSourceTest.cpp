// Tracker modules.
#include "SoundOf.h"

#include <QFile>

namespace {

constexpr double length = 2 * 64 * 6 * 0.020; // seconds: two patterns of 64 rows, each of six ticks

// Two patterns at the usual speed. A tone begins in the first row and never ends; others come on the way.
QByteArray Module()
{
    constexpr int samples = 31, patterns = 2, rowBytes = 16;
    QByteArray bytes("module");
    bytes.resize(20, '\0');
    QByteArray tone(22, '\0'); // its name
    tone += QByteArray::fromHex("0020"
                                "00"
                                "40"
                                "0000"
                                "0020"); // in words: length, loop
    bytes += tone + QByteArray(30 * (samples - 1), '\0');
    bytes += char(patterns) + QByteArray(1, 127) + QByteArray(1, '\0') + QByteArray(1, '\1') + QByteArray(126, '\0');
    bytes += "M.K.";
    QByteArray rows(64 * rowBytes * patterns, '\0');
    rows.replace(0, 4, QByteArray::fromHex("01AC1000"));
    rows.replace(70 * rowBytes + 4, 4, QByteArray::fromHex("00D61000"));
    bytes += rows;
    for (int i = 0; i < 64; i++)
        bytes += char(std::lround(100 * std::sin(i * 0.0981747704)));
    return bytes;
}

} // namespace

TEST(ModuleSource, HasTheLengthOfTheScoreAndSeeksToTheTimeAsked)
{
    const QString name = Folder() + "/score.mod";
    QFile file(name);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(Module());
    file.close();
    const QString archive = Folder() + "/score.zip";
    Shell("cd '" + Folder() + "' && zip -q score.zip score.mod");

    for (const QString& one : { name, archive }) {
        TSoundOf sound(CLSID_MODSource, one);
        ASSERT_EQ(sound.Opened, S_OK);
        const QByteArray all = sound.From(0);
        const auto perSecond = double(sound.Listener->Type.As<WaveFormat>()->nAvgBytesPerSec);
        EXPECT_NEAR(double(sound.Graph.Duration()) / double(second), length, 0.002);
        EXPECT_NEAR(double(all.size()) / perSecond, length, 0.01);

        // The first tone still sounds, and the rest is as long as it should be.
        const Time start = 9 * second + 4567890;
        const QByteArray rest = sound.From(start);
        EXPECT_NEAR(double(rest.size()) / perSecond, length - double(start) / double(second), 0.01);
        const auto loudest = [](const QByteArray& bytes) {
            const auto* samples = reinterpret_cast<const float*>(bytes.constData());
            return *std::max_element(samples, samples + std::min<qsizetype>(bytes.size() / 4, 4800));
        };
        EXPECT_GT(loudest(rest), loudest(all.last(rest.size())) / 2);
    }
}
