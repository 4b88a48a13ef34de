// The packets in which program and transport streams both carry their streams. ISO/IEC 13818-1 section 2.4.3.6
#pragma once

#include <QByteArrayView>

#include <cstdint>
#include <optional>
#include <vector>

namespace Pes {

constexpr uint8_t programEnd = 0xB9, packHeader = 0xBA, programStreamMap = 0xBC, privateStream = 0xBD,
                  syncLayerStream = 0xFA, extendedStream = 0xFD;
constexpr int64_t stampsPerSecond = 90'000;
constexpr int prefixSize = 6; // start code, stream, length

constexpr bool IsAudio(int id) { return id >= 0xC0 && id <= 0xDF; }
constexpr bool IsVideo(int id) { return id >= 0xE0 && id <= 0xEF; }

struct THeader {
    int Size = 0;                    // behind the prefix; then comes the payload
    std::optional<int64_t> Pts, Dts; // 33 bits
    bool IsScrambled = false;
    bool IsAligned = false;
    int IdExtension = 0;
};

// Reads the bytes behind the prefix, in the form of MPEG-1 or MPEG-2. Nothing: it is cut off, or it is none.
std::optional<THeader> ReadHeader(QByteArrayView bytes);

// What a stream may be: one codec, several where its content must tell, or none that is played here.
using TCodecs = std::vector<uint32_t>;
TCodecs CodecsOfType(int streamType);
TCodecs CodecsOfId(int streamId);

// DVDs put several streams into the private one. Their payload begins with a number, and that of sound with three
// more bytes.
constexpr int subStreamHeaderSize = 4;
constexpr bool IsSubPicture(int number) { return number >= 0x20 && number <= 0x3F; }
constexpr bool IsSubStreamOfSound(int number) { return number >= 0x80 && number <= 0xCF; }
TCodecs CodecsOfSubStream(int number);

} // namespace Pes
