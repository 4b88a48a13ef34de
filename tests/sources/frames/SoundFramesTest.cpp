// Raw AC-3 and DTS, alone and in a wave file, beside the frames that ffprobe lists.
#include "sources/frames/SoundFrames.h"

#include "platform/text/Files.h"
#include "tests/demux/WrittenBytes.h"
#include "tests/sources/engines/SoundOf.h"

#include <QCryptographicHash>

namespace {

const QString tone = "-f lavfi -i sine=440:r=%1:d=4 -strict -2 ";

QByteArrayList HashesOfFfprobe(const QString& file)
{
    QByteArrayList hashes;
    for (const QByteArray& line :
        Shell("ffprobe -v error -show_data_hash MD5 -show_entries packet=data_hash -of csv=p=0 '" + file + "'")
            .trimmed()
            .split('\n'))
        hashes += line.mid(line.indexOf(':') + 1).left(32);
    return hashes;
}

QByteArrayList HashesOf(TSoundFrameFile& file, int64_t from = 0)
{
    QByteArrayList hashes;
    for (int64_t number = from;; number++) {
        const QByteArray frame = file.ReadFrame(number);
        if (frame.isEmpty())
            return hashes;
        hashes += QCryptographicHash::hash(frame, QCryptographicHash::Md5).toHex();
    }
}

// As compact discs have it: the frames lie where samples would, with the low byte first.
QString InWave(const QString& raw)
{
    QByteArray sound = ReadFile(raw).value();
    for (qsizetype i = 0; i + 1 < sound.size(); i += 2)
        std::swap(sound[i], sound[i + 1]);
    const QByteArray format =
        Little(1, 2) + Little(2, 2) + Little(44100, 4) + Little(176400, 4) + Little(4, 2) + Little(16, 2);
    const QByteArray wave = "RIFF" + Little(uint64_t(sound.size()) + 56, 4) + "WAVEfmt " + Little(16, 4) + format
        + "LIST" + Little(4, 4) + "none" + "data" + Little(uint64_t(sound.size()), 4) + sound;
    EXPECT_TRUE(WriteFile(raw + ".wav", wave));
    return raw + ".wav";
}

// With 14 bits in each word, the rest of which is its sign. The last one of a frame may not be full.
QString InLooseWords(const QString& raw)
{
    const QByteArray sound = ReadFile(raw).value();
    const qsizetype frame = ParseSoundFrame(sound).value().Length;
    QByteArray words;
    for (qsizetype start = 0; start < sound.size(); start += frame) {
        for (qsizetype first = 0; first < frame * 8; first += 14) {
            int word = 0;
            for (qsizetype bit = first; bit < first + 14; bit++)
                word = word << 1 | (bit < frame * 8 && sound[start + bit / 8] >> (7 - bit % 8) & 1);
            words += Big(uint64_t(word & 0x2000 ? word | 0xC000 : word), 2);
        }
    }
    EXPECT_TRUE(WriteFile(raw + ".loose", words));
    return raw + ".loose";
}

TEST(SoundFrames, AreThoseOfFfprobe)
{
    const QString dts = Media("cd.dts", tone.arg(44100) + "-c:a dca -ac 2 -b:a 1411200");
    const QString odd = Media("odd.dts", tone.arg(44100) + "-c:a dca -ac 2 -b:a 1171400"); // 1700 bytes in a frame
    const struct {
        QString File;
        QString Plain = {}; // the same frames as receivers know them; empty: it is no wave file
    } cases[] = {
        { Media("48.ac3", tone.arg(48000) + "-c:a ac3 -b:a 448k") },
        { Media("44.ac3", tone.arg(44100) + "-c:a ac3 -b:a 192k") },
        { Media("48.dts", tone.arg(48000) + "-c:a dca -ac 6") },
        { InWave(dts), dts },
        { InWave(InLooseWords(odd)), odd },
    };
    for (const auto& one : cases) {
        const QByteArray bytes = ReadFile(one.File).value();
        TMemorySource source(bytes);
        TSoundFrameFile file(source);
        ASSERT_TRUE(one.Plain.isEmpty() ? file.OpenRaw() : file.OpenWave()) << one.File.toStdString();
        const QByteArrayList theirs = HashesOfFfprobe(one.Plain.isEmpty() ? one.File : one.Plain);
        EXPECT_EQ(HashesOf(file), theirs) << one.File.toStdString();
        EXPECT_NEAR(double(file.Duration()) / second, 4, 0.06) << one.File.toStdString();
        const int64_t middle = file.FrameAt(2 * second);
        EXPECT_EQ(HashesOf(file, middle), theirs.mid(middle)) << one.File.toStdString();
    }
}

TEST(SoundFrames, LeaveOtherFilesAlone)
{
    const QString files[] = { Media("more.eac3", tone.arg(48000) + "-c:a eac3"), Media("a.mp3", tone.arg(44100)),
        Media("plain.wav", tone.arg(44100)) };
    for (const QString& name : files) {
        const QByteArray bytes = ReadFile(name).value();
        TMemorySource source(bytes);
        EXPECT_FALSE(TSoundFrameFile(source).OpenRaw() || TSoundFrameFile(source).OpenWave()) << name.toStdString();
    }
}

// The source gives each frame its time, also after a seek.
TEST(SoundFrames, ComeOutOfTheSourceInTime)
{
    const QString file = Media("48.ac3", tone.arg(48000) + "-c:a ac3 -b:a 448k");
    RegisterAviSources();
    TSoundOf played(CLSID_AC3DTSSource, file);
    ASSERT_EQ(played.Opened, S_OK);
    EXPECT_EQ(played.From(0), ReadFile(file).value());
    EXPECT_EQ(played.Listener->First, 0);
    const QByteArray later = played.From(2 * second);
    EXPECT_TRUE(ReadFile(file).value().endsWith(later));
    EXPECT_NEAR(double(*played.Listener->First), -2 * 32. * millisecond - 16. * millisecond, 16. * millisecond);
    EXPECT_EQ(TSoundOf(CLSID_WavAC3DTSSource, file).Opened, E_FAIL);

    // At this rate frames have two lengths.
    const QString uneven = Media("44.ac3", tone.arg(44100) + "-c:a ac3 -b:a 192k");
    EXPECT_EQ(TSoundOf(CLSID_AC3DTSSource, uneven).From(0), ReadFile(uneven).value());
}

} // namespace
