/*
 * Supplies a palette for streams of certain codecs with 2, 4 or 8 bits per sample. DefaultPalette
 * picks a fixed table or computes the 256 colours, makes each entry opaque and pads the result to
 * the size FFmpeg uses for palettes. For other codecs and depths it returns an empty array.
 */
#include "codecs/video/DefaultPalette.h"

#include <algorithm>
#include <iterator>

namespace {

constexpr AVCodecID numbered[] = { AV_CODEC_ID_MSVIDEO1, AV_CODEC_ID_CSCD, AV_CODEC_ID_QPEG, AV_CODEC_ID_8BPS,
    AV_CODEC_ID_QTRLE, AV_CODEC_ID_TSCC, AV_CODEC_ID_MSRLE, AV_CODEC_ID_SMC };

// Written as 0xRRGGBB without alpha; the position is the pixel's value.
constexpr uint32_t colours4[] = { 0x93655E, 0xFFFFFF, 0xDFD0AB, 0x000000 };
constexpr uint32_t colours16[] = { 0xFFFBFF, 0xEFD9BB, 0xE8C9B1, 0x93655E, 0xFCDEE8, 0x9D8891, 0xFFFFFF, 0xFFFFFF,
    0xFFFFFF, 0x474837, 0x7A5E55, 0xDFD0AB, 0xFFFBF9, 0xE8CAC5, 0x8A7C77, 0x000000 };

// A cube of 6 x 6 x 6 from white, ramps of each colour and of grey between its steps, and black.
std::vector<uint32_t> Colours256()
{
    // The cube already has the multiples of 0x33, so the ramps leave them out.
    constexpr uint32_t levels[] = { 0xEE, 0xDD, 0xBB, 0xAA, 0x88, 0x77, 0x55, 0x44, 0x22, 0x11 };
    std::vector<uint32_t> colours;
    // Blue changes fastest: 0 gives FFFFFF, 1 gives FFFFCC, 6 gives FFCCFF, 36 gives CCFFFF and
    // 214 gives 000033.
    for (uint32_t at = 0; at < 6 * 6 * 6 - 1; at++) // its black is the last of all
        colours.push_back(0xFFFFFF - 0x33 * (at / 36 << 16 | at / 6 % 6 << 8 | at % 6));
    // Four ramps of 10 follow the cube's 215 colours, and black makes 256.
    for (const uint32_t part : { 0x010000, 0x000100, 0x000001, 0x010101 }) {
        for (const uint32_t level : levels)
            colours.push_back(part * level);
    }
    colours.push_back(0);
    return colours;
}

} // namespace

QByteArray DefaultPalette(const AVCodecParameters& track)
{
    const int bits = track.bits_per_coded_sample;
    if (std::ranges::find(numbered, track.codec_id) == std::end(numbered))
        return {};
    const std::vector<uint32_t> colours = bits == 2 ? std::vector(std::begin(colours4), std::end(colours4))
        : bits == 4                                 ? std::vector(std::begin(colours16), std::end(colours16))
        : bits == 8                                 ? Colours256()
                                                    : std::vector<uint32_t>();
    QByteArray palette;
    for (const uint32_t colour : colours) {
        const uint32_t opaque = 0xFF000000 | colour;
        palette.append(reinterpret_cast<const char*>(&opaque), sizeof opaque);
    }
    // Four colours fill 16 bytes and the rest stays zero, but an empty palette isn't padded, so
    // that it still means "none".
    return palette.isEmpty() ? palette : palette.leftJustified(AVPALETTE_SIZE, '\0');
}
