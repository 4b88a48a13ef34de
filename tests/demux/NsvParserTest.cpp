/*
 * Writes small NSV films in memory and checks what the parser reads from them against ffprobe,
 * against the frames that went in and against exact words of refusal. SoundFrames cuts ffmpeg's
 * output into single frames, Nsv spreads them over the pictures, and a header may be put in front.
 * The bytes then go to Opened or WhyNotKept, or through a file to ffprobe.
 */
#include "demux/nsv/NsvParser.h"
#include "tests/demux/AgainstFfprobe.h"
#include "tests/demux/WrittenBytes.h"

#include "filterbase/formats/AudioFrameHeader.h"

namespace {

// An MP3 frame of 1152 samples lasts 24 ms. The product comes first, as 1152 / 48000 in whole
// numbers would be 0.
constexpr Time frameTime = 40 * millisecond, soundFrameTime = 1152 * second / 48000;
// 150 frames of 40 ms are the six seconds that SoundFrames makes.
constexpr int frameCount = 150, framesPerKey = 20;

std::vector<QByteArray> SoundFrames(const QString& name, const QString& what)
{
    std::vector<QByteArray> frames;
    for (QByteArray bytes = BytesOfFile(Media(name, "-f lavfi -i anoisesrc=d=6:r=48000 " + what)); !bytes.isEmpty();) {
        // What is no MPEG audio header must be an ADTS one; value() throws if it is neither.
        const auto mpeg = ParseMpegAudioHeader(bytes);
        frames.push_back(bytes.left(mpeg ? mpeg->Length : ParseADTSHeader(bytes).value().Length));
        bytes.remove(0, frames.back().size());
    }
    return frames;
}

// SoundFrames needs a frame header at the first byte, which an ID3 tag would displace, and a Xing
// frame would hold no sound.
std::vector<QByteArray> Mp3() { return SoundFrames("nsv.mp3", "-q:a 5 -write_xing 0 -id3v2_version 0"); }

// 25 frames a second, each with two auxiliary chunks. The pictures are only numbers.
QByteArray Nsv(const QByteArray& codecs, const std::vector<QByteArray>& sound, Time soundStep)
{
    QByteArray file;
    size_t sent = 0;
    for (int i = 0; i < frameCount; i++) {
        // How far the next sound frame starts behind this picture, taken before the loop moves on.
        // Picture 20 is at 800 ms and 34 sound frames are sent, so it is 816 - 800 = 16 ms.
        const Time ahead = Time(sent) * soundStep - i * frameTime;
        QByteArray chunk;
        // A picture carries the sound that starts before its end: frame 0 takes those at 0 and 24
        // ms, frame 2 only the one at 96.
        for (; sent < sound.size() && Time(sent) * soundStep < (i + 1) * frameTime; sent++)
            chunk += sound[sent];
        // The length 3 counts "abc" alone, not the type before it.
        const QByteArray auxiliary = Little(3, 2) + "NOTEabc";
        const QByteArray picture = auxiliary + auxiliary + (codecs.startsWith("NONE") ? "" : QByteArray::number(i));
        // Only each twentieth frame has the full header with codecs and size; the others begin
        // with a mark of two bytes.
        file += i % framesPerKey
            ? "\xEF\xBE"
            : "NSVs" + codecs + Little(64, 2) + Little(48, 2) + "\x82" + Little(ahead / millisecond, 2);
        // The low four bits count the auxiliary chunks, and the length above them includes these:
        // 19 bytes give 19 << 4 | 2 = 306.
        file += Little(picture.size() << 4 | 2, 3) + Little(chunk.size(), 2) + picture + chunk;
    }
    return file;
}

QByteArray FileHeader(const QByteArray& text)
{
    // The fixed fields are 4 + 4 + 8 + 4 + 8 = 28 bytes.
    return "NSVf" + Little(28 + text.size(), 4) + Little(-1, 8) + Little(text.size(), 4) + Zeros(8) + text;
}

} // namespace

TEST(NsvParser, AgreesWithFfprobe)
{
    const auto differences = [](const QByteArray& bytes) {
        return DifferencesFromFfprobe(FileOfBytes("film.nsv", bytes), ProbeNsvParser);
    };
    EXPECT_EQ(differences(Nsv("VP62MP3 ", Mp3(), soundFrameTime)), "");
    EXPECT_EQ(differences(FileHeader("Title=`Film`") + Nsv("VP62MP3 ", Mp3(), soundFrameTime)), "");
    EXPECT_EQ(differences(Nsv("VP62NONE", {}, 0)), "");
    EXPECT_EQ(differences(Nsv("NONEMP3 ", Mp3(), soundFrameTime)), "");
}

// ffprobe has no times for this AAC, and a quarter of the rate for this PCM.
TEST(NsvParser, AacAndPcmLoseTheirHeadsAndAreCounted)
{
    // An ADTS header without a checksum has 7 bytes. The head of the PCM has 4, and its 640 bytes
    // are 320 samples of 16 bits, or 40 ms at 8000 a second.
    const struct {
        QByteArray codecs;
        std::vector<QByteArray> frames;
        int headSize;
        uint32_t rate;
        Time step;
    } cases[] = {
        { "VP62AAC ", SoundFrames("nsv.aac", ""), 7, 48000, 1024 * second / 48000 },
        { "VP62PCM ", std::vector<QByteArray>(frameCount, "\x10\x01" + Little(8000, 2) + QByteArray(640, 'x')), 4, 8000,
            frameTime },
    };
    for (const auto& [codecs, frames, headSize, rate, step] : cases) {
        const auto file = Opened(Nsv(codecs, frames, step), ProbeNsvParser);
        EXPECT_EQ(file->Audio()->Wave().nSamplesPerSec, rate);
        const auto packets = ReadAllPackets(*file).Sound;
        EXPECT_EQ(packets.at(140).Data, frames[140].mid(headSize));
        // The file tells the lead of the sound in whole milliseconds, so the times can be off by a
        // part of one.
        EXPECT_NEAR(*packets.at(140).Start, 140 * step, millisecond);
    }
}

TEST(NsvParser, TellsTheTitleOnce)
{
    const QByteArray frames = Nsv("VP62NONE", {}, 0);
    const std::pair<QByteArray, QString> cases[] = {
        { "ICY 200 OK\r\nicy-name:Radio X\r\n\r\nStreamTitle='Song';", "Song(Radio X)" },
        { "ICY 200 OK\r\nicy-name:Radio X\r\n\r\n", "Radio X" },
        { FileHeader("Title=`Film`"), "Title=`Film`" },
    };
    for (const auto& [header, title] : cases) {
        const auto file = Opened(header + frames, ProbeNsvParser);
        QStringList told;
        // The listener is set after opening, so the title must still be told while packets are
        // read. Collecting all of them shows a repeated one.
        file->OnTitle = [&](const QString& text) { told += text; };
        EXPECT_EQ(ReadAllPackets(*file).Pictures.size(), frameCount);
        EXPECT_EQ(told, QStringList(title));
    }
}

TEST(NsvParser, LeavesOthersTheirFiles)
{
    EXPECT_EQ(WhyNotKept(Nsv("VP62SPX ", {}, 0), ProbeNsvParser), "sound codec SPX is not known");
    EXPECT_EQ(WhyNotKept(Nsv("VP62MP3 ", {}, 0), ProbeNsvParser), "the sound has no format");
    EXPECT_EQ(WhyNotKept("RIFF" + Nsv("VP62NONE", {}, 0), ProbeNsvParser), "not taken");

    // The header is 32 bytes: 28 fixed ones and a table with one entry of four. 6000 is the length
    // in milliseconds, 150 * 40.
    const QByteArray contents =
        "NSVf" + Little(32, 4) + Zeros(4) + Little(6000, 4) + Zeros(4) + Little(1, 4) + Little(1, 4) + Zeros(4);
    // The 17 MiB of zeros are there to make the file large.
    EXPECT_EQ(WhyNotKept(contents + Nsv("VP62NONE", {}, 0) + Zeros(17 << 20), ProbeNsvParser),
        "it is large, and its table of contents leads through it faster");
}
