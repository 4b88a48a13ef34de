/*
 * Converts single rows between YCbCr and RGB and rearranges rows within one colour space, in loops
 * that suit vector instructions. The way to RGB has two steps: colour samples first become a share
 * for every pixel, which holds the constant terms too, then the luma is added, so one share can
 * serve several rows. For 15 and 16 bits the sums also pass through a running carry, which ties
 * each pixel to those on its left. Lengths aren't checked: the caller must provide rows that are
 * long enough.
 */
#include "filterbase/frames/ColorRows.h"

#include "filterbase/Vectorised.h"

#include <algorithm>
#include <cstring>

namespace {

// The upper half of a product of 16-bit numbers: one instruction for a whole vector.
inline int16_t UpperHalf(int16_t a, int16_t b) { return int16_t(a * b >> 16); }

// Sums of products keep five bits behind the point. Each share already holds the half that rounds, and takes away
// what the luma of black, 16, brings.
constexpr int fraction = 5;
// This is 596 − 16 = 580. With neutral colours, a luma of 16 scales to 596 and leaves 16, half of
// 32, which the shift by five bits turns into 0. A luma of 235 scales to 8756 and leaves 8176,
// which becomes 255.
constexpr int blackAndHalf = (16 * 128 * 19077 >> 16) - (1 << (fraction - 1));
// y * 128 is at most 32640 and fits into a signed 16-bit number; y * 256 would not.
inline int16_t ScaledLuma(uint8_t y) { return UpperHalf(int16_t(y * 128), 19077); }

inline uint16_t ToByte(int16_t value) { return uint16_t(std::clamp<int16_t>(value, 0, 255)); }

// Takes 256 (sample − 128) of both colours.
class TShareWriter {
public:
    TShareWriter(const TChromaShare& share, const TColorMatrix& colors)
        : red(share.red)
        , green(share.green)
        , blue(share.blue)
        , matrix(colors)
    {
    }

    void operator()(int x, int16_t u, int16_t v) const
    {
        red[x] = int16_t(UpperHalf(v, matrix.red) - blackAndHalf);
        green[x] = int16_t(UpperHalf(u, matrix.greenU) + UpperHalf(v, matrix.greenV) - blackAndHalf);
        blue[x] = int16_t(UpperHalf(u, matrix.blue) - blackAndHalf);
    }

private:
    // The rows must not overlap: `__restrict` promises that to the compiler, which may then write
    // many entries at once.
    int16_t* __restrict red, * __restrict green, * __restrict blue;
    const TColorMatrix matrix;
};

// Colours on their way to 15 or 16 bits, times 32. Each takes over the lowest three whole bits that its left neighbour
// had in the end: those are the sum of all before it, modulo 8. The three sums lie in one number, so far apart that
// nine of them can be added.
struct TUnclamped {
    // Sums of luma and share may lie below 0 or above 255 * 32. They are kept so, because the
    // carry has to be added before clamping.
    int16_t r[256], g[256], b[256];
    uint16_t carries[256];
};
// Nine carries of 7 make 63, which takes six bits: red fills bits 0 to 5, green 6 to 11. Blue may
// run out of the top, as only its lowest three bits count.
constexpr int greenPlace = 6, bluePlace = 13; // in a carry; red stands at 0
constexpr uint16_t carryBits = 7 | 7 << greenPlace | 7 << bluePlace;
constexpr uint16_t lowBits = 7 << fraction; // in a colour

VECTORISED void YuvToUnclamped(const uint8_t* y, const TChromaShare& share, TUnclamped& colors, int count)
{
    const int16_t *red = share.red, *green = share.green, *blue = share.blue;
    TUnclamped& __restrict out = colors;
    for (int i = 0; i < count; i++) {
        const int16_t luma = ScaledLuma(y[i]);
        // Unsigned, so that the masks below give the remainder modulo 8 for negative colours too:
        // −40 is −2 in whole numbers, rounded down, and yields 6.
        const auto r = uint16_t(luma + red[i]), g = uint16_t(luma + green[i]), b = uint16_t(luma + blue[i]);
        out.r[i] = int16_t(r);
        out.g[i] = int16_t(g);
        out.b[i] = int16_t(b);
        out.carries[i] = uint16_t((r & lowBits) >> fraction | uint16_t((g & lowBits) << (greenPlace - fraction))
            | uint16_t((b & lowBits) << (bluePlace - fraction)));
    }
}

// Every number becomes the sum of those before it. Sixteen at a time: each takes in its neighbour, then the sum of two,
// of four and of eight.
VECTORISED uint16_t AddUpCarries(uint16_t* carries, int count, uint16_t carry)
{
    using TFours __attribute__((vector_size(32))) = uint64_t;
    constexpr TWords16 none = {};
    constexpr TWords16 fourth = { 16, 16, 16, 16, 3, 3, 3, 3, 16, 16, 16, 16, 11, 11, 11, 11 }; // 16: of `none`
    constexpr TWords16 eighth = { 16, 16, 16, 16, 16, 16, 16, 16, 7, 7, 7, 7, 7, 7, 7, 7 };
    constexpr TWords16 last = { 15, 15, 15, 15, 15, 15, 15, 15, 15, 15, 15, 15, 15, 15, 15, 15 };
    // The sum of everything in earlier steps, modulo 8 for each colour, repeated in all sixteen
    // places.
    TWords16 before = none + carry;
    // The last step reads and writes a full sixteen even if `count` ends sooner, so the array must
    // have room for it. The returned carry then includes the surplus: it fits a following block
    // only if `count` is a multiple of 16.
    for (int i = 0; i < count; i += 16) {
        TWords16 own;
        std::memcpy(&own, carries + i, sizeof own);
        // On a little-endian machine, a shift up moves each word into the place of its right
        // neighbour, within groups of four. Carries of 1 1 1 1 become 1 2 2 2 here, and 1 2 3 4
        // with the shift by 32.
        TWords16 sums = own + TWords16(TFours(own) << 16);
        sums += TWords16(TFours(sums) << 32);
        sums += SHUFFLED(sums, none, fourth);
        // The upper eight words receive the sum of the lower eight. The mask reduces it to the
        // size of a single carry; otherwise up to sixteen would add up and red would spill into
        // green.
        const TWords16 lowerHalf = SHUFFLED(sums, none, eighth) & carryBits;
        // Without `own`, each word holds only what stands before it. At most seven others,
        // `lowerHalf` and `before` come together, which are the nine that fit. The result stays
        // unmasked: PackUnclamped masks it.
        const TWords16 result = sums - own + lowerHalf + before;
        std::memcpy(carries + i, &result, sizeof result);
        before = (before + (SHUFFLED(sums + lowerHalf, last) & carryBits)) & carryBits;
    }
    return before[0];
}

// Adds the carry, clamps, then cuts off the low bits. In a row of 100s each pixel brings 4, so the
// carries are 0, 4, 0, 4 and the sums 100, 104, 100, 104. In five bits that is 12, 13, 12, 13: on
// average 12.5, just as 100 / 8.
VECTORISED void PackUnclamped(const TUnclamped& colors, TPixel16* __restrict pixels, int count, bool hasSixGreenBits)
{
    constexpr uint16_t fiveBits = 0xF8 << fraction;
    // The upper five bits of a colour stand at 8 to 12 here. Red moves up to 11 to 15, or to 10 to
    // 14 if green has five bits only.
    const int redShift = hasSixGreenBits ? 3 : 2, greenShift = hasSixGreenBits ? 2 : 3;
    const uint16_t greenBits = hasSixGreenBits ? 0xFC << fraction : fiveBits;
    const auto clamped = [](int color) { return uint16_t(std::clamp<int16_t>(int16_t(color), 0, 255 << fraction)); };
    for (int i = 0; i < count; i++) {
        const uint16_t carry = colors.carries[i];
        const uint16_t r = clamped(colors.r[i] + (uint16_t(carry << fraction) & lowBits));
        const uint16_t g = clamped(colors.g[i] + (carry >> (greenPlace - fraction) & lowBits));
        const uint16_t b = clamped(colors.b[i] + (carry >> (bluePlace - fraction) & lowBits));
        pixels[i] = uint16_t(uint16_t((r & fiveBits) << redShift) | (g & greenBits) >> greenShift | b >> 8);
    }
}

} // namespace

// Writes 2 * samples entries, one more than an odd width has pixels, so the rows of `share` need
// an even length.
VECTORISED void ShareOfChroma(
    const uint8_t* u, const uint8_t* v, const TChromaShare& share, int samples, const TColorMatrix& matrix)
{
    const TShareWriter write(share, matrix);
    for (int i = 0; i < samples; i++) {
        const auto bluish = int16_t((u[i] - 128) * 256), reddish = int16_t((v[i] - 128) * 256);
        write(2 * i, bluish, reddish);
        write(2 * i + 1, bluish, reddish);
    }
}

VECTORISED void ShareOfChromaSmoothly(
    const uint8_t* u, const uint8_t* v, const TChromaShare& share, int samples, const TColorMatrix& matrix)
{
    const TShareWriter write(share, matrix);
    // There must be at least one sample, or the last step would read in front of the rows.
    const int last = samples - 1;
    for (int i = 0; i < last; i++) {
        write(2 * i, int16_t((u[i] - 128) * 256), int16_t((v[i] - 128) * 256));
        // The mean of two samples without a division: 100 and 110 give (210 − 256) * 128, the same
        // as 256 * (105 − 128).
        write(2 * i + 1, int16_t((u[i] + u[i + 1] - 256) * 128), int16_t((v[i] + v[i + 1] - 256) * 128));
    }
    // The last sample has no right neighbour to be mixed with, so both of its pixels take it as it
    // is.
    for (int x : { 2 * last, 2 * last + 1 })
        write(x, int16_t((u[last] - 128) * 256), int16_t((v[last] - 128) * 256));
}

VECTORISED void MixChromaRows(const uint8_t* near, const uint8_t* far, uint8_t* __restrict mixed, int count)
{
    for (int i = 0; i < count; i++)
        mixed[i] = uint8_t((3 * near[i] + far[i] + 2) >> 2);
}

VECTORISED void YuvToRGB32(
    const uint8_t* y, const TChromaShare& share, TPixel32* pixels, int width, uint32_t unusedByte)
{
    const int16_t *red = share.red, *green = share.green, *blue = share.blue;
    const auto top = uint16_t(unusedByte << 8);
    auto* __restrict halves = reinterpret_cast<TPixel16*>(pixels); // quicker than whole pixels
    for (int i = 0; i < width; i++) {
        const int16_t luma = ScaledLuma(y[i]);
        const uint16_t r = ToByte(int16_t(luma + red[i]) >> fraction);
        const uint16_t g = ToByte(int16_t(luma + green[i]) >> fraction);
        const uint16_t b = ToByte(int16_t(luma + blue[i]) >> fraction);
        // In memory the lower half comes first: blue, green, then red and the unused byte.
        halves[2 * i] = uint16_t(b | g << 8);
        halves[2 * i + 1] = uint16_t(r | top);
    }
}

// Works in blocks that fit a small buffer on the stack. The carry is handed from block to block,
// so no seam shows, and starts at 0 in every row.
void YuvToRGB16(const uint8_t* y, const TChromaShare& share, TPixel16* pixels, int width, bool hasSixGreenBits)
{
    constexpr int most = 256;
    // Cleared because AddUpCarries may read carries beyond `count` in the last block.
    TUnclamped colors = {};
    uint16_t carry = 0;
    for (int x = 0; x < width; x += most) {
        const int count = std::min(most, width - x);
        YuvToUnclamped(y + x, { share.red + x, share.green + x, share.blue + x }, colors, count);
        carry = AddUpCarries(colors.carries, count, carry);
        PackUnclamped(colors, pixels + x, count, hasSixGreenBits);
    }
}

VECTORISED void RGB32ToLuma(const TPixel32* pixels, uint8_t* __restrict y, int width)
{
    for (int i = 0; i < width; i++) {
        const auto low = uint16_t(pixels[i]), high = uint16_t(pixels[i] >> 16);
        const uint16_t b = low & 255, g = low >> 8, r = high & 255;
        // The factors add up to 220, so white gives 56100, which still fits 16 bits, and then 219
        // + 16 = 235.
        y[i] = uint8_t((uint16_t(66 * r + 129 * g + 25 * b) >> 8) + 16);
    }
}

VECTORISED void RGB32ToChroma(
    const TPixel32* top, const TPixel32* bottom, uint8_t* __restrict u, uint8_t* __restrict v, int width)
{
    const auto put = [&](int i, uint32_t a, uint32_t b, uint32_t c, uint32_t d) __attribute__((always_inline))
    {
        // Red and blue are added in one number: four times 255 is 1020, so blue never reaches the
        // bits of red.
        const uint32_t redBlue = (a & 0xFF00FF) + (b & 0xFF00FF) + (c & 0xFF00FF) + (d & 0xFF00FF);
        const int green = int((a >> 8 & 255) + (b >> 8 & 255) + (c >> 8 & 255) + (d >> 8 & 255));
        const int blue = int(redBlue & 0xFFFF), red = int(redBlue >> 16);
        // The shift by 10 divides by 256 and by the four pixels. The factors cancel out for grey,
        // which gives exactly 128.
        u[i] = uint8_t(((112 * blue - 74 * green - 38 * red) >> 10) + 128);
        v[i] = uint8_t(((112 * red - 94 * green - 18 * blue) >> 10) + 128);
    };
    for (int i = 0; i < width / 2; i++)
        put(i, top[2 * i], top[2 * i + 1], bottom[2 * i], bottom[2 * i + 1]);
    // The last column of an odd width has no partner and counts twice.
    if (width % 2)
        put(width / 2, top[width - 1], top[width - 1], bottom[width - 1], bottom[width - 1]);
}

VECTORISED void RGB24ToRGB32(const uint8_t* from, TPixel32* to, int width)
{
    // Index 15 only fills the place of the unused byte; the mask `colors` then makes it 0.
    constexpr TBytes16 order = { 0, 1, 2, 15, 3, 4, 5, 15, 6, 7, 8, 15, 9, 10, 11, 15 };
    constexpr TBytes16 colors = { 255, 255, 255, 0, 255, 255, 255, 0, 255, 255, 255, 0, 255, 255, 255, 0 };
    // A step uses 12 bytes but reads 16, which reach into a sixth pixel. Hence six must be left,
    // though only four are converted: a width of 10 takes two steps and two single pixels.
    int i = 0;
#pragma GCC unroll 4
    for (; i + 6 <= width; i += 4) {
        TBytes16 pixels;
        std::memcpy(&pixels, from + i * 3, 16);
        pixels = SHUFFLED(pixels, order) & colors;
        std::memcpy(to + i, &pixels, 16);
    }
    for (; i < width; i++)
        to[i] = uint32_t(from[i * 3] | from[i * 3 + 1] << 8 | from[i * 3 + 2] << 16);
}

VECTORISED void RGB32ToRGB24(const TPixel32* from, uint8_t* to, int width)
{
    // Four pixels a step; what is written too much belongs to the next step.
    constexpr TBytes16 order = { 0, 1, 2, 4, 5, 6, 8, 9, 10, 12, 13, 14 };
    // Six pixels must be left, as 16 bytes are written for four of them; the surplus stays inside
    // the row and is overwritten later.
    int i = 0;
#pragma GCC unroll 4
    for (; i + 6 <= width; i += 4) {
        TBytes16 pixels;
        std::memcpy(&pixels, from + i, 16);
        pixels = SHUFFLED(pixels, order);
        std::memcpy(to + i * 3, &pixels, 16);
    }
    for (; i < width; i++) {
        to[i * 3] = uint8_t(from[i]);
        to[i * 3 + 1] = uint8_t(from[i] >> 8);
        to[i * 3 + 2] = uint8_t(from[i] >> 16);
    }
}

VECTORISED void RGB16ToRGB32(const TPixel16* from, TPixel32* __restrict to, int width, bool hasSixGreenBits)
{
    // The low bits of each colour stay 0: white of 16 bits becomes F8 FC F8, not FF FF FF.
    const int redShift = hasSixGreenBits ? 8 : 9, greenShift = hasSixGreenBits ? 5 : 6;
    const uint32_t greenBits = hasSixGreenBits ? 0xFC00 : 0xF800;
    for (int i = 0; i < width; i++) {
        const uint32_t pixel = from[i];
        to[i] = (pixel << redShift & 0xF80000) | (pixel << greenShift & greenBits) | (pixel << 3 & 0xF8);
    }
}

// Green and the unused byte stay. Doing it twice restores the pixel, so the same function serves
// reading and writing.
VECTORISED void SwapRedAndBlue(const TPixel32* from, TPixel32* __restrict to, int width)
{
    for (int i = 0; i < width; i++)
        to[i] = (from[i] & 0xFF00FF00) | (from[i] >> 16 & 255) | (from[i] & 255) << 16;
}

VECTORISED void JoinPacked(
    const uint8_t* y, const uint8_t* chroma, TPixel16* __restrict pixels, int width, bool lumaFirst)
{
    // The lower byte of a 16-bit pixel is the first in memory on a little-endian machine.
    const uint8_t *low = lumaFirst ? y : chroma, *high = lumaFirst ? chroma : y;
    for (int i = 0; i < width; i++)
        pixels[i] = uint16_t(low[i] | high[i] << 8);
}

VECTORISED void SplitPacked(
    const TPixel16* pixels, uint8_t* __restrict y, uint8_t* __restrict chroma, int width, bool lumaFirst)
{
    uint8_t *low = lumaFirst ? y : chroma, *high = lumaFirst ? chroma : y;
    for (int i = 0; i < width; i++) {
        low[i] = uint8_t(pixels[i]);
        high[i] = uint8_t(pixels[i] >> 8);
    }
}

VECTORISED void Interleave(const uint8_t* first, const uint8_t* second, uint8_t* __restrict both, int count)
{
    for (int i = 0; i < count; i++) {
        both[2 * i] = first[i];
        both[2 * i + 1] = second[i];
    }
}

VECTORISED void MeanOfRowsApart(
    const uint8_t* top, const uint8_t* bottom, uint8_t* __restrict first, uint8_t* __restrict second, int count)
{
    // Reads 2 * count samples of each row. Even ones go to `first`, odd ones to `second`, and a
    // half is rounded up.
    for (int i = 0; i < count; i++) {
        first[i] = uint8_t((top[2 * i] + bottom[2 * i] + 1) >> 1);
        second[i] = uint8_t((top[2 * i + 1] + bottom[2 * i + 1] + 1) >> 1);
    }
}
