// What no encoder here writes: pairs of fields, pull-down, VC-1.

#include "demux/mpeg/FrameAssembler.h"

#include <gtest/gtest.h>

namespace {

// Fields are pairs of a size in bits and a value.
QByteArray Unit(int code, std::initializer_list<std::pair<int, int>> fields)
{
    // The length is given because the literal begins with zeros, which would otherwise end it at
    // once.
    QByteArray unit = QByteArray("\0\0\1", 3) + char(code);
    int used = 0;
    for (auto [size, value] : fields) {
        for (; size-- > 0; used++) {
            // Fields are packed from their highest bit down and may run across bytes; bits left
            // over stay zero. { 3, 6 } gives 110, and so the byte 0xC0.
            if (used % 8 == 0)
                unit += '\0';
            unit.back() = char(unit.back() | (value >> size & 1) << (7 - used % 8));
        }
    }
    // These letters end every unit, so that counting them in a frame counts its units.
    return unit + "data";
}

// Byte by byte, with one time at the beginning.
TFrames Assembled(TElementaryStream& stream, const QByteArray& bytes)
{
    TFrames frames;
    stream.Add(TPacketStart { 0, 0, {} }, {}, frames);
    // With one byte a call, each start code reaches the stream in pieces and has to be recognised
    // across calls.
    for (const char& byte : bytes)
        stream.Add({}, { &byte, 1 }, frames);
    // No start code follows the last frame to end it, so the stream has to be told.
    stream.Finish(frames);
    return frames;
}

std::vector<Time> MillisecondsOf(const TFrames& frames)
{
    std::vector<Time> times;
    for (const TDemuxPacket& frame : frames)
        times.push_back(frame.Start.value() / millisecond);
    return times;
}

} // namespace

TEST(FrameAssembler, FieldsComeInPairsAndMayBeRepeated)
{
    enum { I = 1, P, B, Top = 1, Bottom, Frame };
    const auto picture = [](int reference, int type, int structure, bool repeats = false) {
        // The extension must follow the picture's header, since it says whether this is a field or
        // a frame, and whether a field is shown again.
        return Unit(0, { { 10, reference }, { 3, type }, { 16, 0xFFFF } })
            + Unit(0xB5, { { 4, 8 }, { 18, 0x3FFFC }, { 2, structure }, { 6, 0 }, { 1, repeats } }) + Unit(1, {});
    };
    const QByteArray sequence = Unit(0xB3, { { 12, 720 }, { 12, 576 }, { 4, 3 }, { 4, 3 }, { 18, 9999 }, { 1, 1 } })
        + Unit(0xB5, { { 4, 1 }, { 8, 0x48 }, { 1, 0 }, { 2, 1 }, { 16, 0 }, { 1, 1 }, { 16, 0x100 } });
    TElementaryStream stream({ mpeg2VideoCodec });
    const QByteArray first = sequence + picture(0, I, Top) + picture(0, P, Bottom);
    const TFrames frames = Assembled(stream,
        first + picture(2, P, Frame, true) + picture(1, B, Frame, true) + picture(3, P, Top) + picture(3, P, Bottom));
    // At 25 frames a second a field lasts 20 ms. The first pair takes 40 ms; the B picture, shown
    // next, has three fields and lasts from 40 to 100; the P picture before it in the stream also
    // has three, from 100 to 160. The list is in the order of the stream.
    EXPECT_EQ(MillisecondsOf(frames), (std::vector<Time> { 0, 100, 40, 160 }));
    EXPECT_EQ(frames.at(0).Data, first);
    // The pair counts as a key frame although its second field is a P picture.
    EXPECT_TRUE(frames.at(0).IsKey);
}

TEST(FrameAssembler, VC1BeginsAtItsEntryPoints)
{
    // Sizes are stored as half less one, so 719 stands for 1440. Pixels of (3 + 1) to (2 + 1) make
    // 1440 by 1080 a picture of 16 to 9. The last two numbers choose 30,000 / 1001 pictures a
    // second.
    const QByteArray headers =
        Unit(0x0F,
            { { 2, 3 }, { 14, 0x1A00 }, { 12, 719 }, { 12, 539 }, { 6, 2 }, { 1, 1 }, { 14, 1439 }, { 14, 1079 },
                { 1, 1 }, { 4, 15 }, { 8, 3 }, { 8, 2 }, { 2, 2 }, { 8, 3 }, { 4, 2 } })
        + Unit(0x0E, {});
    const QByteArray i = Unit(0x0D, { { 3, 6 } }), p = Unit(0x0D, { { 2, 1 } }), b = Unit(0x0D, { { 2, 2 } });
    TElementaryStream stream({ vc1Codec });
    const TFrames frames = Assembled(stream, headers + i + p + b + Unit(0x0E, {}) + i);
    // A picture lasts 33.37 ms. P is shown after the B that follows it in the stream, hence 66
    // before 33.
    EXPECT_EQ(MillisecondsOf(frames), (std::vector<Time> { 0, 66, 33, 100 }));
    EXPECT_EQ(std::ranges::count_if(frames, &TDemuxPacket::IsKey), 2);

    ASSERT_TRUE(stream.Described());
    const TDemuxVideoTrack& track = *stream.Described()->Video;
    EXPECT_EQ(std::pair(track.Bitmap().biWidth, track.Bitmap().biHeight), std::pair(1440, 1080));
    EXPECT_EQ(std::pair(track.AspectX, track.AspectY), std::pair(16, 9));
    EXPECT_TRUE(track.Format.endsWith(headers));
}

TEST(FrameAssembler, APictureThatLostItsFirstSliceStaysOneOfItsOwn)
{
    // The bits 1, 010 and 011 are the numbers 0, 1 and 2, the place of a slice's first block. A
    // picture normally begins with 0.
    const QByteArray delimiter = Unit(0x09, {}), first = Unit(0x41, { { 1, 1 } }), further = Unit(0x41, { { 3, 2 } });
    const QByteArray last = Unit(0x41, { { 3, 3 } });
    TElementaryStream stream({ h264Codec });
    EXPECT_EQ(Assembled(stream, delimiter + first + delimiter + further + last).size(), 2u);
    // Here no delimiter parts the pictures. The place falls from 2 back to 1, and that alone shows
    // that a new one has begun.
    EXPECT_EQ(Assembled(stream, delimiter + first + further + last + further + last).size(), 2u);
}

TEST(FrameAssembler, BothFieldsOfH264AreOneFrame)
{
    // Main profile, frame numbers of 4 bits, no order counts, 16 by 32 in fields.
    const QByteArray sequence = Unit(0x67, { { 24, 0x4D001E }, { 2, 3 }, { 3, 3 }, { 2, 2 }, { 2, 3 }, { 5, 4 } });
    const auto field = [](int number, bool isBottom) {
        // The three ones are first block 0, slice type 0 and parameter set 0.
        return Unit(0x41, { { 3, 7 }, { 4, number }, { 1, 1 }, { 1, isBottom } });
    };
    TElementaryStream stream({ h264Codec });
    // Fields pair up only under the same frame number. The bottom field of 0 is followed by a top
    // field of 1, so it stays alone, as does the last top field.
    const TFrames frames = Assembled(stream,
        sequence + field(0, true) + field(1, false) + field(1, true) + field(2, false) + field(2, true)
            + field(3, false));
    std::vector<qsizetype> fields;
    for (const TDemuxPacket& frame : frames)
        fields.push_back(frame.Data.count("data"));
    EXPECT_EQ(fields, (std::vector<qsizetype> { 1 + 1, 2, 2, 1 })); // the first has the sequence's header too
}
