/*
 * Holds the RealMedia and RealAudio parsers to two kinds of evidence. Files that ffmpeg encodes
 * are read by the parser and by ffprobe, and the differences must come out as an empty string.
 * What such files don't show is written byte by byte with the helpers of WrittenReal.h: sliced
 * frames, sparse indexes, several bit rates, unknown codecs. Those bytes go through Opened, and
 * the packets that come back are compared with frames and times worked out by hand.
 */
#include "demux/real/RealParsers.h"
#include "demux/real/RealAudioHeader.h"
#include "tests/demux/AgainstFfprobe.h"
#include "tests/demux/WrittenReal.h"

namespace {

// Both end in a space, so that they can be joined to each other and to encoder options.
const QString pictures = "-f lavfi -i testsrc2=s=160x128:r=25:d=8 ", sound = "-f lavfi -i anoisesrc=d=8 ";

QByteArray PictureHeader(const QByteArray& codec)
{
    // The leading 34 counts the whole header with its own four bytes: 4 + 4 + 4 + 2 + 2 + 2 + 4 +
    // 4 + 8. The rate is a fixed-point number with 16 bits of fraction, so 25 << 16 is 25 pictures
    // a second.
    return Big(34, 4) + "VIDO" + codec + Big(64, 2) + Big(48, 2) + Big(12, 2) + Zeros(4) + Big(25 << 16, 4) + Zeros(8);
}

QByteArray Slice(int kind, int size, int offset, const QByteArray& data)
{
    // Kind 0xC0 takes one byte, the others a second one of zero. Size and offset have 14 bits
    // each, below the 0x4000 that is set in both.
    return (kind == 0xC0 ? Big(kind, 1) : Big(kind << 8, 2)) + Big(0x4000 | size, 2) + Big(0x4000 | offset, 2) + "\x07"
        + data;
}

QByteArray Table(const std::vector<int>& offsets)
{
    // The first byte is the number of slices less one, so the list must not be empty.
    QByteArray table = Big(offsets.size() - 1, 1);
    for (const int offset : offsets)
        table += Little(1, 4) + Little(offset, 4);
    return table;
}

} // namespace

TEST(RealMediaParser, AgreesWithFfprobe)
{
    const std::pair<QString, QString> files[] = {
        { "ac3.rm", pictures + sound + "-c:v rv10 -g 40 -c:a ac3" },
        { "144.rm", pictures + sound + "-c:v rv20 -c:a real_144 -ar 8000" },
        { "silent.rm", pictures + "-c:v rv20 -g 500" },
        { "sound.rm", sound + "-c:a ac3" },
    };
    for (const auto& [name, what] : files) {
        const TLeeway leeway { .SoundIsReframed = what.contains("ac3") }; // its bytes stay swapped
        EXPECT_EQ(DifferencesFromFfprobe(Media(name, what), ProbeRealMediaParser, leeway), "") << name.toStdString();
    }
}

TEST(RealMediaParser, PutsAc3InOrderForWhoAsksSo)
{
    for (const auto& [tag, start] :
        { std::pair<uint16_t, const char*>(0x2005, "\x77\x0B"), { swappedAc3Tag, "\x0B\x77" } }) {
        const auto file = Opened(BytesOfFile(Media("sound.rm", sound + "-c:a ac3")), ProbeRealMediaParser);
        file->ConnectedFormatTag = tag;
        EXPECT_EQ(file->NextPacket(file->AudioQueue)->Data.left(2), start);
    }
}

TEST(RealMediaParser, MakesFramesOfSlicesAndGivesThemTheTimesOfShowing)
{
    // The type stands in the top three bits and the clock in 13 bits from bit 6 on, so the clock
    // starts again at 8192.
    const auto header = [](int type, int clock) { return Big(type << 29 | clock << 6, 4); };
    // The clocks are milliseconds: 8100 becomes time 0, 8220 is written as 28 after the wrap and
    // must give 120, and 8140 gives 40 though its packet is stamped 121.
    const QByteArray key = header(0, 8100) + "aabbbcccc", later = header(2, 8220 - 8192), between = header(3, 8140);
    // The frame of 13 bytes comes as 6 + 3 + 4. In its last slice, kind 0x80, the offset field
    // holds the length of the piece, 4, which puts it at 13 - 4 = 9. The same packet goes on with
    // a whole frame of kind 0xC0, where that field holds the time, 120.
    const QByteArray packets = Packet(0, 0, true, Slice(0, 13, 0, key.left(6)))
        + Packet(0, 0, true, Slice(0, 13, 6, "bbb"))
        + Packet(0, 0, true, Slice(0x80, 13, 4, "cccc") + Slice(0xC0, 4, 120, later))
        + Packet(0, 121, false, "\x40\x01" + between)
        + Packet(0, 160, false, Slice(0x80, 99, 4, "rest")); // of a frame whose beginning is lost
    const auto file =
        Opened(Headers(Stream(0, "video/x-pn-realvideo", PictureHeader("RV40"))) + Data(packets), ProbeRealMediaParser);
    std::vector<std::tuple<QByteArray, Time, bool>> frames;
    for (const TDemuxPacket& frame : ReadAllPackets(*file).Pictures)
        frames.emplace_back(frame.Data, *frame.Start / millisecond, frame.IsKey);
    // Each frame is led by its table of slices, and they stay in the order of the file, not of
    // showing. The lost frame leaves nothing behind.
    EXPECT_EQ(frames,
        (decltype(frames) { { Table({ 0, 6, 9 }) + key, 0, true }, { Table({ 0 }) + later, 120, false },
            { Table({ 0 }) + between, 40, false } }));
}

TEST(RealMediaParser, CutsAacIntoFrames)
{
    // Of the three bytes of configuration the first is dropped; the other two must follow the
    // WaveFormat.
    const QByteArray header = SoundHeader("raac", "vbrs", 32000, 0, 1, 0) + Big(3, 4) + "\x02\x12\x88";
    // 0x30 announces three frames in its upper four bits; their sizes 1, 2 and 3 follow, then the
    // data without gaps.
    const QByteArray three = Big(0x30, 2) + Big(1, 2) + Big(2, 2) + Big(3, 2) + "abbccc";
    const auto file = Opened(
        Headers(Stream(0, "audio/x-pn-realaudio", header)) + Data(Packet(0, 0, true, three)), ProbeRealMediaParser);
    EXPECT_EQ(file->Audio()->AltFormat.mid(sizeof(WaveFormat)), "\x12\x88");
    const auto frames = ReadAllPackets(*file).Sound;
    ASSERT_EQ(frames.size(), 3u);
    EXPECT_EQ(frames[2].Data, "ccc");
    // A frame has 1024 samples, 32 ms at 32000 a second, so the third starts at 64 ms.
    EXPECT_EQ(frames[2].Start, 64 * millisecond);
}

TEST(RealMediaParser, SeeksToKeyFramesThatTheIndexLeavesOut)
{
    const QByteArray streams = Stream(0, "video/x-pn-realvideo", PictureHeader("RV20"));
    // Data({}) is the bare chunk header, so this is where the first packet lies. The size of the
    // headers doesn't depend on the index position, which is written in four bytes whatever it is.
    const qsizetype begin = Headers(streams).size() + Data({}).size();
    QByteArray packets, entries;
    for (int frame = 0; frame < 1000; frame++) {
        // The index names frames 0, 250, 500 and 750, while every fiftieth frame, one in two
        // seconds, is a key frame.
        if (frame % 250 == 0)
            entries += Zeros(2) + Big(frame * 40, 4) + Big(begin + packets.size(), 4) + Zeros(4);
        packets += Packet(0, frame * 40, frame % 50 == 0, "\x40\x01" + QByteArray(500, 'x'));
    }
    const auto file =
        Opened(Headers(streams, begin + packets.size()) + Data(packets) + Chunk("INDX", Big(4, 4) + Zeros(6) + entries),
            ProbeRealMediaParser);
    EXPECT_EQ(file->Duration, 40 * second);
    EXPECT_EQ(file->Parser().KeyFrames(), (std::vector<Time> { 0, 10 * second, 20 * second, 30 * second }));
    // The index leads only to 10 s; the key frame at 16 s has to be found among the packets after
    // it.
    EXPECT_EQ(file->Seek(17 * second), 16 * second);
    EXPECT_EQ(file->Seek(39 * second), 38 * second);
    // From 38 s on, frames 950 to 999 are left.
    EXPECT_EQ(ReadAllPackets(*file).Pictures.size(), 50u);
}

TEST(RealMediaParser, TakesTheHighestRateAndEntersInterleavedSoundAtABlock)
{
    // Ten rows of 100 bytes make one interleaved block. Packets are 100 ms apart, so a block lasts
    // a second and starts at each packet marked as key.
    const QByteArray header = SoundHeader("cook", "genr", 8000, 100, 10, 100), type = "audio/x-pn-multirate-realaudio";
    QByteArray chunks[2];
    for (int stream = 0; stream < 2; stream++) {
        for (int i = 0; i < 500; i++)
            chunks[stream] += Packet(stream, i * 100, i % 10 == 0, QByteArray(100, char('a' + stream)));
        chunks[stream] = Data(chunks[stream]);
    }
    const auto headersFor = [&](qsizetype at) {
        // The logical stream lists two streams, their numbers, and then where the data chunk of
        // each begins.
        const QByteArray map =
            Zeros(4) + Big(2, 4) + Big(0, 2) + Big(1, 2) + Big(at, 4) + Big(at + chunks[0].size(), 4);
        return Headers(
            Stream(0, type, header, 32'000) + Stream(1, type, header, 64'000) + Stream(2, "logical-" + type, map));
    };
    // The inner call only measures the headers: positions have a fixed width, so the size is the
    // same once the true one is filled in.
    const auto file = Opened(headersFor(headersFor(0).size()) + chunks[0] + chunks[1], ProbeRealMediaParser);
    EXPECT_EQ(file->NextPacket(file->AudioQueue)->Data[0], 'b');
    file->AudioQueue.StreamId = 0;
    file->Seek(30'700 * millisecond);
    const auto rest = ReadAllPackets(*file).Sound;
    // 30.7 s lies inside a block, so reading enters at its start, 30 s, and packets 300 to 499
    // remain.
    ASSERT_EQ(rest.size(), 200u);
    EXPECT_EQ(rest[0].Data[0], 'a');
}

TEST(RealMediaParser, HandsOverStreamsThatItDoesNotKnow)
{
    const auto why = [](const QByteArray& stream) {
        return WhyNotKept(Headers(stream) + Data({}), ProbeRealMediaParser);
    };
    EXPECT_EQ(why(Stream(1, "audio/x-ralf-mpeg4", "LSD:")), "stream 1: this audio/x-ralf-mpeg4 is not known");
    EXPECT_EQ(why(Stream(0, "audio/x-pn-realaudio", SoundHeader("whrl", "Int0", 8000, 1, 1, 1))),
        "sound codec whrl is not known");
}

TEST(RealAudioParser, AgreesWithFfprobe)
{
    const auto differences = [](const QByteArray& bytes, const TLeeway& leeway) {
        return DifferencesFromFfprobe(FileOfBytes("sound.ra", bytes), ProbeRealAudioParser, leeway);
    };
    const QByteArray noise = BytesOfFile(Media("noise.u8", sound + "-f u8"));
    // The 24 counts what follows it in the header: 19 zeros and the five bytes of the counted
    // codec name.
    EXPECT_EQ(differences(".ra\xFD" + Big(3, 2) + Big(24, 2) + Zeros(19) + Counted("lpcJ") + noise.left(8000), {}), "");
    // Five whole blocks of 12 rows with 228 bytes each, so that no block is left incomplete.
    EXPECT_EQ(
        differences(SoundHeader("28_8", "Int4", 8000, 38, 12, 228) + Zeros(4) + noise.left(5 * 12 * 228), {}), "");
    QByteArray ac3 = BytesOfFile(Media("noise.ac3", sound + "-ar 32000"));
    // The file must hold AC-3 with the bytes of each pair exchanged, while ffmpeg writes them in
    // order.
    SwapBytePairs(ac3);
    EXPECT_EQ(
        differences(SoundHeader("dnet", "Int0", 32000, 576, 1, 576) + Zeros(4) + ac3, { .SoundIsReframed = true }), "");
}
