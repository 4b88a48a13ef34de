/*
 * Reads size, shape, frame rate and the like from the headers with which video streams begin, one
 * function for each format. The data must start behind the start code, and for H.264 also behind
 * the byte that gives the unit's type. Four of the functions fill `info` from nothing, and may
 * leave it half filled when they answer false. ReadMpegSequenceExtension instead amends what
 * ReadMpegSequenceHeader has just read, so it must come second. H.264 and VC-1 are first rid of
 * the bytes that keep start codes out of their data.
 */
#include "demux/mpeg/SequenceHeaders.h"

#include "core/streams/BitStream.h"

#include <algorithm>
#include <bit>
#include <numeric>

namespace {

// 0:0 stands for a shape that isn't known.
struct TRatio {
    int X = 0, Y = 0;
};

// The shapes of a pixel, by their code. H.264 has all of them, VC-1 those up to 13, MPEG-4 those up to 5.
constexpr TRatio pixelShapes[] = { {}, { 1, 1 }, { 12, 11 }, { 10, 11 }, { 16, 11 }, { 40, 33 }, { 24, 11 }, { 20, 11 },
    { 32, 11 }, { 80, 33 }, { 18, 11 }, { 15, 11 }, { 64, 33 }, { 160, 99 }, { 4, 3 }, { 3, 2 }, { 2, 1 } };

constexpr int longestSide = 16384;

TRatio PixelShape(int code, int lastCode) { return code <= lastCode ? pixelShapes[code] : TRatio {}; }

TRatio ReadRatio(TBitStream& bits, int size)
{
    const int x = bits.Number(size);
    return { x, bits.Number(size) };
}

// Turns the shape of a pixel into that of the picture. For 720x576 with pixels of 16:11, 11520 and
// 6336 share 576, which leaves 20:11. An unknown shape or an empty picture gives 0:0.
void SetAspect(TVideoSequenceInfo& info, TRatio pixel)
{
    const int x = pixel.X * info.Width, y = pixel.Y * info.Height; // 16 bits and 14
    const int common = x > 0 && y > 0 ? std::gcd(x, y) : 0;
    info.AspectX = common ? x / common : 0;
    info.AspectY = common ? y / common : 0;
}

// ---- H.264: https://www.itu.int/rec/T-REC-H.264 sections 7.3.2.1 and E.1.1 ------------------------

void SkipScalingList(TBitStream& bits, int size)
{
    // The differences count modulo 256, which the narrow type takes care of. Reading past the 0
    // would eat bits of the next field.
    for (uint8_t scale = 8; size > 0 && scale != 0; size--) // at 0 the last one repeats to the end
        scale = uint8_t(scale + uint8_t(bits.ReadSignedExpGolomb()));
}

// Answers chroma_format_idc.
uint32_t ReadSampleFormat(TBitStream& bits, TVideoSequenceInfo& info)
{
    constexpr int richProfiles[] = { 44, 83, 86, 100, 110, 118, 122, 128, 134, 135, 138, 139, 144, 244 };
    // Other profiles don't write these fields at all; their chroma is 4:2:0, which is 1.
    if (std::ranges::count(richProfiles, info.Profile) == 0)
        return 1;
    const uint32_t chroma = bits.ReadExpGolomb();
    // The flag is in the stream only for 4:4:4, so the order of the two tests matters.
    info.HasSeparatePlanes = chroma == 3 && bits.Flag();
    bits.ReadExpGolomb(); // bits of luma
    bits.ReadExpGolomb(); // and of chroma
    bits.Skip(1);         // lossless
    if (bits.Flag()) {
        // The first six lists have 16 entries and the rest 64. 4:4:4 adds four, for its chroma.
        for (int list = 0; list < (chroma == 3 ? 12 : 8); list++) {
            if (bits.Flag())
                SkipScalingList(bits, list < 6 ? 16 : 64);
        }
    }
    return chroma;
}

void ReadPictureOrder(TBitStream& bits, TVideoSequenceInfo& info)
{
    const uint32_t type = bits.ReadExpGolomb();
    if (type == 0) {
        // Bounded before 4 is added, so that a damaged value can't ask for more than 16 bits.
        info.OrderCountBits = int(std::min(bits.ReadExpGolomb(), 12u)) + 4;
    } else if (type == 1) {
        bits.Skip(1);
        bits.ReadExpGolomb(); // offset of pictures that nobody refers to
        bits.ReadExpGolomb(); // and between the fields
        // The number comes from the stream and may be huge, so running out of bits also ends the
        // loop.
        for (uint32_t cycle = bits.ReadExpGolomb(); cycle > 0 && !bits.IsShort(); cycle--)
            bits.ReadExpGolomb();
    }
}

bool ReadSize(TBitStream& bits, TVideoSequenceInfo& info, uint32_t chroma)
{
    // Sizes count blocks of 16, less one. They are 64 bits wide because a damaged value times 16
    // needn't fit into 32.
    int64_t width = (int64_t(bits.ReadExpGolomb()) + 1) * 16;
    int64_t height = (int64_t(bits.ReadExpGolomb()) + 1) * 16;
    info.MayHaveFields = !bits.Flag();
    const int fields = info.MayHaveFields ? 2 : 1;
    height *= fields;
    bits.Skip(info.MayHaveFields ? 2 : 1); // adaptive frames and fields; direct inference
    if (bits.Flag()) {                     // cropped, in samples of chroma
        const auto bothSides = [&] {
            const int64_t first = bits.ReadExpGolomb();
            return first + bits.ReadExpGolomb();
        };
        width -= bothSides() * (chroma == 1 || chroma == 2 ? 2 : 1);
        // With fields and 4:2:0, 34 rows of blocks make 34 * 16 * 2 = 1088 lines; cropping 2 takes
        // off 2 * 2 * 2 = 8, which leaves 1080.
        height -= bothSides() * (chroma == 1 ? 2 : 1) * fields;
    }
    // Cropping may exceed the picture, so the result is checked and not the parts. The upper bound
    // also keeps the products in SetAspect within an int.
    if (bits.IsShort() || std::min(width, height) < 1 || std::max(width, height) > longestSide)
        return false;
    info.Width = int(width);
    info.Height = int(height);
    return true;
}

void ReadUsability(TBitStream& bits, TVideoSequenceInfo& info)
{
    if (bits.Flag()) {
        // 255 means that the ratio itself follows, in two numbers of 16 bits.
        info.AspectCode = bits.Number(8);
        SetAspect(info, info.AspectCode == 255 ? ReadRatio(bits, 16) : PixelShape(info.AspectCode, 16));
    }
    if (bits.Flag())
        bits.Skip(1); // overscan
    if (bits.Flag()) {
        bits.Skip(4); // television system, range
        if (bits.Flag())
            bits.Skip(24); // colours
    }
    if (bits.Flag()) { // where chroma lies in each field
        bits.ReadExpGolomb();
        bits.ReadExpGolomb();
    }
    if (!bits.Flag())
        return;
    info.NumUnitsInTick = uint32_t(bits.ReadBits(32));
    info.TimeScale = uint32_t(bits.ReadBits(32));
    // 50 ticks a second of one unit each make 25 frames. Zero units would divide by zero.
    if (info.NumUnitsInTick && !bits.IsShort()) // a tick is a field, whether the rate is fixed or not
        info.FrameRate = info.TimeScale / 2.0 / info.NumUnitsInTick;
}

// ---- MPEG-4: ISO/IEC 14496-2 section 6.2.3 --------------------------------------------------------

bool SkipBufferModel(TBitStream& bits)
{
    // The fields are followed by a marker bit each, and the first that is missing ends the
    // reading.
    return std::ranges::all_of(std::initializer_list<int> { 15, 15, 15, 3 + 11, 15 }, [&](int size) {
        bits.Skip(size);
        return bits.Flag();
    });
}

// ---- VC-1: SMPTE 421M section 6.1 -----------------------------------------------------------------

double ReadVC1FrameRate(TBitStream& bits)
{
    constexpr int numerators[] = { 0, 24000, 25000, 30000, 50000, 60000, 48000, 72000 };
    if (bits.Flag())
        return (bits.Number(16) + 1) / 32.0;
    const uint64_t numerator = bits.ReadBits(8);
    const int denominator = bits.Number(4);
    // Denominator 1 means 1000 and 2 means 1001, so numerator 1 with 2 gives 24000 / 1001 =
    // 23.976. Codes outside the table give 0, for unknown.
    return numerator < std::size(numerators) && (denominator == 1 || denominator == 2)
        ? numerators[numerator] / (999.0 + denominator)
        : 0;
}

} // namespace

// ISO/IEC 13818-2 section 6.2.2.1
bool ReadMpegSequenceHeader(TVideoSequenceInfo& info, QByteArrayView data)
{
    constexpr double frameRates[16] = { 0, 24000 / 1001.0, 24, 25, 30000 / 1001.0, 30, 50, 60000 / 1001.0, 60, 15, 5,
        10, 12, 15 };
    // ISO/IEC 11172-2 section 2.4.3.2: the height of a pixel that is 10,000 wide
    constexpr int pixelHeights[16] = { 0, 10000, 6735, 7031, 7615, 8055, 8437, 8935, 9157, 9815, 10255, 10695, 10950,
        11575, 12015 };
    constexpr int variableRate = 0x3FFFF;

    TBitStream bits(data);
    info = {};
    info.IsMpeg1 = info.IsProgressive = true;
    info.Width = bits.Number(12);
    info.Height = bits.Number(12);
    info.AspectCode = bits.Number(4);
    info.FrameRate = frameRates[bits.Number(4)];
    const int rate = bits.Number(18);
    // The rate counts units of 400 bits a second: 2875 is 1,150,000. The highest value says that
    // it varies, and becomes 0.
    info.BitRate = rate == variableRate ? 0 : rate * 400;
    // Taken as MPEG-1 for now. An extension, if one follows, reads the same code by its own table.
    SetAspect(info, { 10000, pixelHeights[info.AspectCode] });
    return bits.Flag() && info.Width > 0 && info.Height > 0;
}

// ISO/IEC 13818-2 section 6.2.2.3
bool ReadMpegSequenceExtension(TVideoSequenceInfo& info, QByteArrayView data)
{
    constexpr int sequenceExtension = 1;
    constexpr TRatio aspects[16] = { {}, {}, { 4, 3 }, { 16, 9 }, { 221, 100 }, {}, { 16, 9 }, {}, { 4, 3 }, {}, {}, {},
        { 4, 3 } };

    TBitStream bits(data);
    if (bits.Number(4) != sequenceExtension)
        return false;
    // Works on a copy, so a bad extension leaves `info` as it was.
    TVideoSequenceInfo read = info;
    bits.Skip(1);
    read.Profile = bits.Number(3);
    read.Level = bits.Number(4);
    read.IsProgressive = bits.Flag();
    const int chroma = bits.Number(2);
    // The header had room for 12 bits; these two go on top, so a 1 here adds 4096. The bit rate is
    // extended likewise above its 18 bits.
    read.Width |= bits.Number(2) << 12;
    read.Height |= bits.Number(2) << 12;
    read.BitRate += (int64_t(bits.Number(12)) << 18) * 400;
    const bool marker = bits.Flag();
    bits.Skip(9); // size of the buffer, low delay
    // A factor and a divisor for the rate from the header, both written less one.
    read.FrameRate *= bits.Number(2) + 1;
    read.FrameRate /= bits.Number(5) + 1;
    if (bits.IsShort() || chroma == 0 || !marker)
        return false;
    read.IsMpeg1 = false;
    // This table gives the shape of the whole picture, not of a pixel, so SetAspect isn't needed.
    read.AspectX = aspects[read.AspectCode & 15].X;
    read.AspectY = aspects[read.AspectCode & 15].Y;
    info = read;
    return true;
}

bool ReadH264SequenceParameters(TVideoSequenceInfo& info, QByteArrayView data)
{
    const QByteArray plain = RemoveEmulationPrevention(data);
    TBitStream bits(plain);
    info = {};
    info.Profile = bits.Number(8);
    bits.Skip(8); // constraints
    info.Level = bits.Number(8);
    bits.ReadExpGolomb(); // the number of this set
    const uint32_t chroma = ReadSampleFormat(bits, info);
    info.FrameNumberBits = int(std::min(bits.ReadExpGolomb(), 12u)) + 4;
    ReadPictureOrder(bits, info);
    bits.ReadExpGolomb(); // pictures that are referred to
    bits.Skip(1);         // gaps in their numbers
    // Planes that are coded separately are cropped like a picture without chroma, in whole
    // samples.
    if (!ReadSize(bits, info, info.HasSeparatePlanes ? 0 : chroma))
        return false;
    if (bits.Flag())
        ReadUsability(bits, info); // some encoders cut it short
    return true;
}

bool ReadMpeg4VolHeader(TVideoSequenceInfo& info, QByteArrayView data)
{
    constexpr int fineGranularity = 18, rectangular = 0;

    TBitStream bits(data);
    info = {};
    bits.Skip(1); // every picture is a key frame
    if (bits.Number(8) == fineGranularity)
        return false;
    if (bits.Flag())
        bits.Skip(7); // version, priority
    info.AspectCode = bits.Number(4);
    const TRatio pixel = info.AspectCode == 15 ? ReadRatio(bits, 8) : PixelShape(info.AspectCode, 5);
    if (bits.Flag()) {
        bits.Skip(3); // chroma, low delay
        if (bits.Flag() && !SkipBufferModel(bits))
            return false;
    }
    if (bits.Number(2) != rectangular || !bits.Flag())
        return false;
    const int resolution = bits.Number(16);
    if (resolution == 0 || !bits.Flag())
        return false;
    if (bits.Flag()) {
        // The increment takes as many bits as the largest value below the resolution, but at least
        // one: 30000 gives 15 bits, and an increment of 1001 then means 29.97 frames a second. An
        // increment of 0 leaves the rate unset.
        if (const int increment = bits.Number(std::max(int(std::bit_width(unsigned(resolution - 1))), 1)))
            info.FrameRate = double(resolution) / increment;
    }
    bool hasMarkers = bits.Flag();
    info.Width = bits.Number(13);
    // Combined with &= so that the marker is read even when an earlier one was missing, and the
    // fields behind it stay in place.
    hasMarkers &= bits.Flag();
    info.Height = bits.Number(13);
    hasMarkers &= bits.Flag();
    SetAspect(info, pixel);
    return hasMarkers && info.Width > 0 && info.Height > 0;
}

bool ReadVC1SequenceHeader(TVideoSequenceInfo& info, QByteArrayView data)
{
    constexpr int advanced = 3;

    const QByteArray plain = RemoveEmulationPrevention(data);
    TBitStream bits(plain);
    info = {};
    info.Profile = bits.Number(2);
    info.Level = bits.Number(3);
    bits.Skip(11); // chroma, hints for post-processing
    // Written as half the size less one: 959 stands for 1920.
    info.Width = bits.Number(12) * 2 + 2;
    info.Height = bits.Number(12) * 2 + 2;
    bits.Skip(1); // pull-down
    info.MayHaveFields = bits.Flag();
    bits.Skip(4);
    if (bits.Flag()) {
        bits.Skip(28); // size of the display
        if (bits.Flag()) {
            info.AspectCode = bits.Number(4);
            const TRatio pixel = info.AspectCode == 15 ? ReadRatio(bits, 8) : PixelShape(info.AspectCode, 13);
            // A ratio that is written out has both numbers less one; the shapes from the table are
            // used as they are.
            SetAspect(info, info.AspectCode == 15 ? TRatio { pixel.X + 1, pixel.Y + 1 } : pixel);
        }
        if (bits.Flag())
            info.FrameRate = ReadVC1FrameRate(bits);
    }
    // Other profiles lay out their header differently, so what was read for them means nothing.
    return info.Profile == advanced && !bits.IsShort();
}

QByteArray RemoveEmulationPrevention(QByteArrayView data)
{
    QByteArray plain;
    plain.reserve(data.size());
    int zeros = 0;
    for (const char byte : data) {
        // After two zeros a 3 is dropped: 00 00 03 01 becomes 00 00 01. The dropped byte also
        // resets the count, so the zeros behind it are counted afresh.
        if (zeros < 2 || byte != 3)
            plain += byte;
        zeros = byte == 0 ? zeros + 1 : 0;
    }
    return plain;
}
