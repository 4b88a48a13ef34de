// One sector of a DVD's film. It holds a piece of one stream: http://dvd.sourceforge.net/dvdinfo/mpeghdrs.html
#pragma once

#include <cstdint>
#include <optional>
#include <span>

struct DvdPiece {
    enum Kind { Other, Picture, Ac3, Dts, Lpcm, MpegSound, Subpicture };

    Kind Of = Other;
    int Stream = 0;                   // among those of its kind
    std::optional<int64_t> ShownAt;   // on the disc's clock of 90 kHz, like the next
    std::optional<int64_t> DecodedAt; // where it is another time
    std::span<const uint8_t> Bytes;   // plain sound begins with its three bytes of format
};

constexpr size_t DvdSector = 2048;

DvdPiece ReadDvdPack(std::span<const uint8_t> sector); // what is damaged is `Other`, and empty
