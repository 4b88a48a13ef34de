// Streams made by ffmpeg, walked from frame to frame.
#include "filterbase/formats/AudioFrameHeader.h"

#include "Tools.h"

namespace {

struct TStream {
    const char* encoder; // and what else ffmpeg needs to know
    int sampleRate;
    int channels;
    int bitRate; // 0: the frames don't say it
};

QByteArray Encode(const TStream& stream)
{
    return Shell(QString("ffmpeg -v error -f lavfi -i sine=d=1 -ar %1 -ac %2 -b:a %3 -c:a %4 -")
                     .arg(stream.sampleRate)
                     .arg(stream.channels)
                     .arg(stream.bitRate ? stream.bitRate : 64000)
                     .arg(stream.encoder),
        {});
}

// Every frame leads to the next, up to the last byte; what is cut off a header is missed.
template <class Parse> void Walk(const TStream& stream, Parse parse)
{
    SCOPED_TRACE(std::string(stream.encoder) + " " + std::to_string(stream.sampleRate));
    const QByteArray bytes = Encode(stream);
    ASSERT_GT(bytes.size(), 1000);
    qsizetype at = 0;
    while (at < bytes.size()) {
        const auto header = parse(QByteArrayView(bytes).sliced(at));
        ASSERT_TRUE(header) << "at byte " << at;
        EXPECT_EQ(header->SampleRate, stream.sampleRate);
        EXPECT_EQ(header->Channels, stream.channels);
        EXPECT_EQ(header->BitRate, stream.bitRate);
        at += header->Length;
    }
    EXPECT_EQ(at, bytes.size());
    bool wasWhole = false;
    for (size_t length = 0; length <= 16; length++) {
        const std::vector<char> piece(bytes.begin(), bytes.begin() + qsizetype(length)); // ends where it is said to
        const bool isWhole = parse(QByteArrayView(piece.data(), qsizetype(length))).has_value();
        EXPECT_GE(isWhole, wasWhole);
        EXPECT_TRUE(!isWhole || length >= 4);
        wasWhole = isWhole;
    }
    EXPECT_TRUE(wasWhole);
}

} // namespace

TEST(AudioFrameHeader, LeadsThroughEveryStream)
{
    for (const TStream& stream : { TStream { "ac3 -f ac3", 48000, 6, 384000 }, { "ac3 -f ac3", 44100, 2, 192000 },
             { "ac3 -f ac3", 32000, 1, 96000 } })
        Walk(stream, ParseAC3Header);
    for (const TStream& stream : { TStream { "dca -strict -2 -f dts", 48000, 2, 512000 } })
        Walk(stream, ParseDTSHeader);
    for (const TStream& stream : { TStream { "mp2 -f mp2", 48000, 2, 192000 }, { "mp2 -f mp2", 22050, 1, 64000 },
             { "libmp3lame -write_xing 0 -id3v2_version 0 -f mp3", 44100, 2, 128000 },
             { "libmp3lame -write_xing 0 -id3v2_version 0 -f mp3", 24000, 2, 64000 },
             { "libmp3lame -write_xing 0 -id3v2_version 0 -f mp3", 8000, 1, 16000 } })
        Walk(stream, ParseMpegAudioHeader);
    for (const TStream& stream : { TStream { "aac -f adts", 44100, 2, 0 }, { "aac -f adts", 16000, 1, 0 } })
        Walk(stream, ParseADTSHeader);
}

TEST(AudioFrameHeader, TellsWhatEncodersSeldomWrite)
{
    // A core of five channels; its bass channel isn't counted.
    const auto dts = ParseDTSHeader(QByteArray::fromHex("7FFE8001FC3C7DC27780"));
    ASSERT_TRUE(dts);
    EXPECT_EQ(dts->Length, 2013);
    EXPECT_EQ(dts->SampleRate, 48000);
    EXPECT_EQ(dts->Channels, 5);

    const auto halved = ParseAC3Header(QByteArray::fromHex("0B7700001C48E1")); // version 9
    ASSERT_TRUE(halved);
    EXPECT_EQ(halved->SampleRate, 24000);
    EXPECT_EQ(halved->BitRate, 192000);
    EXPECT_EQ(halved->Length, 1536);

    EXPECT_FALSE(ParseAC3Header(QByteArray::fromHex("0B7700002640E1")));  // no such size
    EXPECT_FALSE(ParseAC3Header(QByteArray::fromHex("0B770000DC40E1")));  // no such sample rate
    EXPECT_FALSE(ParseADTSHeader(QByteArray::fromHex("FFF15080000000"))); // shorter than its header
}
