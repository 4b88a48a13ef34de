#include "filterbase/pictures/BaselineJpeg.h"

#include <array>
#include <bit>
#include <cmath>
#include <cstdlib>
#include <span>
#include <utility>

namespace {

// https://www.w3.org/Graphics/JPEG/itu-t81.pdf
using TBlock = std::array<float, 64>;
using TTable = std::array<uint8_t, 64>;

// clang-format off

// Where the coefficients of a block, in the order in which they are sent, stand in it.
constexpr TTable zigzag = {
     0,  1,  8, 16,  9,  2,  3, 10, 17, 24, 32, 25, 18, 11,  4,  5,
    12, 19, 26, 33, 40, 48, 41, 34, 27, 20, 13,  6,  7, 14, 21, 28,
    35, 42, 49, 56, 57, 50, 43, 36, 29, 22, 15, 23, 30, 37, 44, 51,
    58, 59, 52, 45, 38, 31, 39, 46, 53, 60, 61, 54, 47, 55, 62, 63,
};

// Table K.1 and K.2
constexpr TTable luminance = {
     16,  11,  10,  16,  24,  40,  51,  61,  12,  12,  14,  19,  26,  58,  60,  55,
     14,  13,  16,  24,  40,  57,  69,  56,  14,  17,  22,  29,  51,  87,  80,  62,
     18,  22,  37,  56,  68, 109, 103,  77,  24,  35,  55,  64,  81, 104, 113,  92,
     49,  64,  78,  87, 103, 121, 120, 101,  72,  92,  95,  98, 112, 100, 103,  99,
};
constexpr TTable chrominance = {
     17,  18,  24,  47,  99,  99,  99,  99,  18,  21,  26,  66,  99,  99,  99,  99,
     24,  26,  56,  99,  99,  99,  99,  99,  47,  66,  99,  99,  99,  99,  99,  99,
     99,  99,  99,  99,  99,  99,  99,  99,  99,  99,  99,  99,  99,  99,  99,  99,
     99,  99,  99,  99,  99,  99,  99,  99,  99,  99,  99,  99,  99,  99,  99,  99,
};

constexpr std::array<uint8_t, 12> dcSymbols = { 0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11 };
constexpr std::array<uint8_t, 162> acLuminanceSymbols = {
    0x01, 0x02, 0x03, 0x00, 0x04, 0x11, 0x05, 0x12, 0x21, 0x31, 0x41, 0x06, 0x13, 0x51, 0x61, 0x07, 0x22, 0x71,
    0x14, 0x32, 0x81, 0x91, 0xA1, 0x08, 0x23, 0x42, 0xB1, 0xC1, 0x15, 0x52, 0xD1, 0xF0, 0x24, 0x33, 0x62, 0x72,
    0x82, 0x09, 0x0A, 0x16, 0x17, 0x18, 0x19, 0x1A, 0x25, 0x26, 0x27, 0x28, 0x29, 0x2A, 0x34, 0x35, 0x36, 0x37,
    0x38, 0x39, 0x3A, 0x43, 0x44, 0x45, 0x46, 0x47, 0x48, 0x49, 0x4A, 0x53, 0x54, 0x55, 0x56, 0x57, 0x58, 0x59,
    0x5A, 0x63, 0x64, 0x65, 0x66, 0x67, 0x68, 0x69, 0x6A, 0x73, 0x74, 0x75, 0x76, 0x77, 0x78, 0x79, 0x7A, 0x83,
    0x84, 0x85, 0x86, 0x87, 0x88, 0x89, 0x8A, 0x92, 0x93, 0x94, 0x95, 0x96, 0x97, 0x98, 0x99, 0x9A, 0xA2, 0xA3,
    0xA4, 0xA5, 0xA6, 0xA7, 0xA8, 0xA9, 0xAA, 0xB2, 0xB3, 0xB4, 0xB5, 0xB6, 0xB7, 0xB8, 0xB9, 0xBA, 0xC2, 0xC3,
    0xC4, 0xC5, 0xC6, 0xC7, 0xC8, 0xC9, 0xCA, 0xD2, 0xD3, 0xD4, 0xD5, 0xD6, 0xD7, 0xD8, 0xD9, 0xDA, 0xE1, 0xE2,
    0xE3, 0xE4, 0xE5, 0xE6, 0xE7, 0xE8, 0xE9, 0xEA, 0xF1, 0xF2, 0xF3, 0xF4, 0xF5, 0xF6, 0xF7, 0xF8, 0xF9, 0xFA,
};
constexpr std::array<uint8_t, 162> acChrominanceSymbols = {
    0x00, 0x01, 0x02, 0x03, 0x11, 0x04, 0x05, 0x21, 0x31, 0x06, 0x12, 0x41, 0x51, 0x07, 0x61, 0x71, 0x13, 0x22,
    0x32, 0x81, 0x08, 0x14, 0x42, 0x91, 0xA1, 0xB1, 0xC1, 0x09, 0x23, 0x33, 0x52, 0xF0, 0x15, 0x62, 0x72, 0xD1,
    0x0A, 0x16, 0x24, 0x34, 0xE1, 0x25, 0xF1, 0x17, 0x18, 0x19, 0x1A, 0x26, 0x27, 0x28, 0x29, 0x2A, 0x35, 0x36,
    0x37, 0x38, 0x39, 0x3A, 0x43, 0x44, 0x45, 0x46, 0x47, 0x48, 0x49, 0x4A, 0x53, 0x54, 0x55, 0x56, 0x57, 0x58,
    0x59, 0x5A, 0x63, 0x64, 0x65, 0x66, 0x67, 0x68, 0x69, 0x6A, 0x73, 0x74, 0x75, 0x76, 0x77, 0x78, 0x79, 0x7A,
    0x82, 0x83, 0x84, 0x85, 0x86, 0x87, 0x88, 0x89, 0x8A, 0x92, 0x93, 0x94, 0x95, 0x96, 0x97, 0x98, 0x99, 0x9A,
    0xA2, 0xA3, 0xA4, 0xA5, 0xA6, 0xA7, 0xA8, 0xA9, 0xAA, 0xB2, 0xB3, 0xB4, 0xB5, 0xB6, 0xB7, 0xB8, 0xB9, 0xBA,
    0xC2, 0xC3, 0xC4, 0xC5, 0xC6, 0xC7, 0xC8, 0xC9, 0xCA, 0xD2, 0xD3, 0xD4, 0xD5, 0xD6, 0xD7, 0xD8, 0xD9, 0xDA,
    0xE2, 0xE3, 0xE4, 0xE5, 0xE6, 0xE7, 0xE8, 0xE9, 0xEA, 0xF2, 0xF3, 0xF4, 0xF5, 0xF6, 0xF7, 0xF8, 0xF9, 0xFA,
};

// Table K.3 to K.6. How many codes there are of each length from 1 to 16, and what they stand for.
struct TCodes {
    uint8_t identifier;
    std::array<uint8_t, 16> counts;
    std::span<const uint8_t> symbols;
};
constexpr TCodes dcLuminance   = { 0x00, { 0, 1, 5, 1, 1, 1, 1, 1, 1, 0, 0, 0, 0, 0, 0, 0 }, dcSymbols };
constexpr TCodes acLuminance   = { 0x10, { 0, 2, 1, 3, 3, 2, 4, 3, 5, 5, 4, 4, 0, 0, 1, 125 }, acLuminanceSymbols };
constexpr TCodes dcChrominance = { 0x01, { 0, 3, 1, 1, 1, 1, 1, 1, 1, 1, 1, 0, 0, 0, 0, 0 }, dcSymbols };
constexpr TCodes acChrominance = { 0x11, { 0, 2, 1, 2, 4, 4, 3, 4, 7, 5, 4, 4, 0, 1, 2, 119 }, acChrominanceSymbols };

// clang-format on

constexpr uint8_t endOfBlock = 0x00;
constexpr uint8_t sixteenZeros = 0xF0;

class TBitWriter {
public:
    explicit TBitWriter(QByteArray& bytes)
        : file(bytes)
    {
    }

    // At most 16 bits.
    void Put(uint32_t bits, int count)
    {
        buffer = buffer << count | bits;
        for (held += count; held >= 8; held -= 8) {
            const auto byte = char(buffer >> (held - 8));
            file += byte;
            if (byte == char(0xFF))
                file += char(0); // else it would begin a marker
        }
    }

    void FillByte()
    {
        if (held > 0)
            Put((1u << (8 - held)) - 1, 8 - held);
    }

private:
    QByteArray& file;
    uint32_t buffer = 0;
    int held = 0;
};

class THuffman {
public:
    explicit THuffman(const TCodes& table)
    {
        uint16_t code = 0;
        size_t next = 0;
        for (size_t i = 0; i < table.counts.size(); i++, code = uint16_t(code << 1))
            for (int k = 0; k < table.counts[i]; k++)
                codes[table.symbols[next++]] = { code++, uint8_t(i + 1) };
    }

    void Put(TBitWriter& bits, uint8_t symbol) const { bits.Put(codes[symbol].first, codes[symbol].second); }

    // A symbol that ends with the length of the value, then the value itself; of a negative one, one less.
    void PutValue(TBitWriter& bits, uint8_t zerosBefore, int value) const
    {
        const int length = std::bit_width(unsigned(std::abs(value)));
        Put(bits, uint8_t(zerosBefore << 4 | length));
        if (length > 0)
            bits.Put(uint32_t(value > 0 ? value : value + (1 << length) - 1), length);
    }

private:
    std::array<std::pair<uint16_t, uint8_t>, 256> codes = {}; // code and length
};

// Transforms eight values that stand `step` apart, as Arai, Agui and Nakajima do. The results are too large by factors
// that the quantisation takes away.
void Transform8(float* d, int step)
{
    const auto at = [=](int i) -> float& { return d[i * step]; };
    const float t0 = at(0) + at(7), t7 = at(0) - at(7), t1 = at(1) + at(6), t6 = at(1) - at(6);
    const float t2 = at(2) + at(5), t5 = at(2) - at(5), t3 = at(3) + at(4), t4 = at(3) - at(4);

    const float e10 = t0 + t3, e13 = t0 - t3, e11 = t1 + t2, e12 = t1 - t2;
    const float z1 = (e12 + e13) * 0.707106781f;
    at(0) = e10 + e11;
    at(4) = e10 - e11;
    at(2) = e13 + z1;
    at(6) = e13 - z1;

    const float o10 = t4 + t5, o11 = t5 + t6, o12 = t6 + t7;
    const float z5 = (o10 - o12) * 0.382683433f;
    const float z2 = 0.5411961f * o10 + z5, z4 = 1.306562965f * o12 + z5, z3 = o11 * 0.707106781f;
    const float z11 = t7 + z3, z13 = t7 - z3;
    at(5) = z13 + z2;
    at(3) = z13 - z2;
    at(1) = z11 + z4;
    at(7) = z11 - z4;
}

// Y, Cb or Cr: what it needs to code its blocks.
class TComponent {
public:
    TComponent(const TTable& table, const TCodes& dcCodes, const TCodes& acCodes)
        : dc(dcCodes)
        , ac(acCodes)
    {
        constexpr double factors[] = { 1.0, 1.387039845, 1.306562965, 1.175875602, 1.0, 0.785694958, 0.5411961,
            0.275899379 };
        for (size_t i = 0; i < 64; i++)
            scale[i] = float(1 / (table[i] * factors[i / 8] * factors[i % 8] * 8));
    }

    void Put(TBitWriter& bits, TBlock block)
    {
        for (int row = 0; row < 8; row++)
            Transform8(block.data() + row * 8, 1);
        for (int column = 0; column < 8; column++)
            Transform8(block.data() + column, 8);

        std::array<int, 64> values;
        int last = 0;
        for (int i = 0; i < 64; i++) {
            const size_t place = zigzag[size_t(i)];
            values[size_t(i)] = int(std::lrint(block[place] * scale[place]));
            if (values[size_t(i)] != 0)
                last = i;
        }

        dc.PutValue(bits, 0, values[0] - std::exchange(previousDc, values[0]));
        int zeros = 0;
        for (int i = 1; i <= last; i++) {
            if (values[size_t(i)] == 0) {
                zeros++;
                continue;
            }
            for (; zeros >= 16; zeros -= 16)
                ac.Put(bits, sixteenZeros);
            ac.PutValue(bits, uint8_t(zeros), values[size_t(i)]);
            zeros = 0;
        }
        if (last < 63)
            ac.Put(bits, endOfBlock);
    }

private:
    THuffman dc, ac;
    TBlock scale;
    int previousDc = 0;
};

TTable Coarser(const TTable& table, int quality)
{
    TTable result;
    for (size_t i = 0; i < 64; i++)
        result[i] = uint8_t(std::clamp((quality * table[i] + 50) / 100, 1, 255));
    return result;
}

void PutSegment(QByteArray& file, uint8_t marker, const QByteArray& content)
{
    const auto length = int(content.size()) + 2;
    file += char(0xFF);
    file += char(marker);
    file += char(length >> 8);
    file += char(length);
    file += content;
}

QByteArray Quantisation(const TTable& first, const TTable& second)
{
    QByteArray content;
    for (const auto& [number, table] : { std::pair(0, &first), { 1, &second } }) {
        content += char(number);
        for (const uint8_t place : zigzag)
            content += char((*table)[place]);
    }
    return content;
}

QByteArray HuffmanTables()
{
    QByteArray content;
    for (const TCodes* codes : { &dcLuminance, &acLuminance, &dcChrominance, &acChrominance }) {
        content += char(codes->identifier);
        content.append(reinterpret_cast<const char*>(codes->counts.data()), qsizetype(codes->counts.size()));
        content.append(reinterpret_cast<const char*>(codes->symbols.data()), qsizetype(codes->symbols.size()));
    }
    return content;
}

} // namespace

QByteArray EncodeBaselineJpeg(const uint32_t* pixels, int width, int height, uint8_t quality)
{
    const TTable luma = Coarser(luminance, quality), chroma = Coarser(chrominance, quality);
    QByteArray file = QByteArray::fromHex("FFD8");
    PutSegment(file, 0xE0,
        QByteArray::fromHex("4A46494600"
                            "0101"
                            "00"
                            "0001"
                            "0001"
                            "0000")); // JFIF 1.1, no thumbnail
    PutSegment(file, 0xFE, "Simplest JPEG Encoder");
    PutSegment(file, 0xDB, Quantisation(luma, chroma));
    const char size[] = { 8, char(height >> 8), char(height), char(width >> 8), char(width) };
    PutSegment(file, 0xC0,
        QByteArray(size, 5)
            + QByteArray::fromHex("03"
                                  "011100"
                                  "021101"
                                  "031101"));
    PutSegment(file, 0xC4, HuffmanTables());
    PutSegment(file, 0xDA,
        QByteArray::fromHex("03"
                            "0100"
                            "0211"
                            "0311"
                            "003F00"));

    TComponent components[] = { { luma, dcLuminance, acLuminance }, { chroma, dcChrominance, acChrominance },
        { chroma, dcChrominance, acChrominance } };
    TBitWriter bits(file);
    TBlock y = {}, cb = {}, cr = {};
    const int64_t area = int64_t(width) * height;
    for (int top = 0; top < height; top += 8)
        for (int left = 0; left < width; left += 8) {
            for (int i = 0; i < 64; i++) {
                // Blocks that reach over the right edge take the pixels that come next in memory; what lies behind
                // the last pixel stays as it was in the block before.
                const int64_t at = int64_t(top + i / 8) * width + left + i % 8;
                if (at >= area)
                    break;
                const int r = pixels[at] >> 16 & 255, g = pixels[at] >> 8 & 255, b = pixels[at] & 255;
                y[size_t(i)] = float((19595 * r + 38470 * g + 7471 * b) >> 16) - 128;
                cb[size_t(i)] = float((-11058 * r - 21708 * g + 32768 * b) >> 16);
                cr[size_t(i)] = float((32768 * r - 27438 * g - 5328 * b) >> 16);
            }
            components[0].Put(bits, y);
            components[1].Put(bits, cb);
            components[2].Put(bits, cr);
        }
    bits.FillByte();
    return file + QByteArray::fromHex("FFD9");
}
