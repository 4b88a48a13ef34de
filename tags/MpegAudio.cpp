#include "tags/MpegAudio.h"

#include "tags/Bytes.h"

#include <cmath>
#include <optional>

// ISO/IEC 11172-3 and 13818-3; version 2.5 only halves the sample rates once more.

namespace {

constexpr int headerSize = 4;
constexpr int blockSize = 3458;          // holds two of the longest frames
constexpr int lastStart = blockSize / 2; // of the first of them
constexpr int vbriOffset = 36;
constexpr int mostTags = 4;

constexpr int bitRates[5][14] = {
    { 32, 64, 96, 128, 160, 192, 224, 256, 288, 320, 352, 384, 416, 448 }, // version 1: layer I
    { 32, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320, 384 },    // layer II
    { 32, 40, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320 },     // layer III
    { 32, 48, 56, 64, 80, 96, 112, 128, 144, 160, 176, 192, 224, 256 },    // version 2: layer I
    { 8, 16, 24, 32, 40, 48, 56, 64, 80, 96, 112, 128, 144, 160 },         // layers II and III
};
constexpr int sampleRates[3] = { 44100, 48000, 32000 };

std::optional<TMPEGaudio::TFrame> ReadHeader(QByteArrayView bytes)
{
    const auto bits = [&](int byte, int shift, int mask) { return uchar(bytes[byte]) >> shift & mask; };
    if (bytes.size() < headerSize || uchar(bytes[0]) != 0xFF || bits(1, 5, 7) != 7)
        return {};
    TMPEGaudio::TFrame frame;
    frame.VersionID = bits(1, 3, 3);
    frame.LayerID = bits(1, 1, 3);
    frame.BitRateID = bits(2, 4, 15);
    frame.SampleRateID = bits(2, 2, 3);
    frame.PaddingBit = bits(2, 1, 1) != 0;
    frame.ModeID = bits(3, 6, 3);
    const int emphasis = bits(3, 0, 3);
    if (frame.VersionID == TMPEGaudio::ReservedVersion || frame.LayerID == TMPEGaudio::ReservedLayer
        || frame.BitRateID == 0 || frame.BitRateID == 15 || frame.SampleRateID == 3 || emphasis == 2)
        return {};
    frame.Found = true;
    return frame;
}

// https://www.codeproject.com/Articles/8295/MPEG-Audio-Frame-Header section 2.3
TMPEGaudio::TVbr ReadVbr(const TMPEGaudio::TFrame& frame, QByteArrayView bytes)
{
    const bool isMono = frame.ModeID == TMPEGaudio::Mono;
    const int sideSize = frame.VersionID == TMPEGaudio::Mpeg1 ? (isMono ? 17 : 32) : (isMono ? 9 : 17);
    TBytes xing = bytes;
    xing.Skip(uint64_t(headerSize + sideSize));
    // "Info" is the same for a file of one rate, which the frame that holds it need not have.
    if (const QByteArrayView mark = xing.Take(4); mark == "Xing" || mark == "Info") {
        const int flags = int(xing.Big(4));
        const int64_t frames = flags & 1 ? int64_t(xing.Big(4)) : 0;
        return { true, frames, flags & 2 ? int64_t(xing.Big(4)) : 0 };
    }
    TBytes vbri = bytes;
    vbri.Skip(vbriOffset);
    if (vbri.Take(4) == "VBRI") {
        vbri.Skip(6); // version, delay, quality
        const int64_t size = int64_t(vbri.Big(4));
        return { true, int64_t(vbri.Big(4)), size };
    }
    return {};
}

} // namespace

int TMPEGaudio::TFrame::BitRate() const
{
    if (!Found)
        return 0;
    const int row = VersionID == Mpeg1 ? LayerI - LayerID : LayerID == LayerI ? 3 : 4;
    return bitRates[row][BitRateID - 1];
}

int TMPEGaudio::TFrame::SampleRate() const
{
    return Found ? sampleRates[SampleRateID] >> (VersionID == Mpeg1 ? 0 : VersionID == Mpeg2 ? 1 : 2) : 0;
}

int TMPEGaudio::TFrame::Coefficient() const
{
    const int samples = LayerID == LayerI ? 384 : LayerID == LayerIII && VersionID != Mpeg1 ? 576 : 1152;
    return samples / 8;
}

int TMPEGaudio::TFrame::Padding() const { return !PaddingBit ? 0 : LayerID == LayerI ? 4 : 1; }

int TMPEGaudio::TFrame::Size() const { return Found ? Coefficient() * BitRate() * 1000 / SampleRate() + Padding() : 0; }

// One header can be chance. A second where the first frame ends, of the same kind, isn't.
bool TMPEGaudio::FindFrame(QByteArrayView block)
{
    for (int i = 0; i <= lastStart && i + headerSize <= block.size(); i++) {
        const std::optional<TFrame> first = ReadHeader(block.sliced(i));
        if (!first || i + first->Size() > block.size())
            continue;
        const std::optional<TFrame> second = ReadHeader(block.sliced(i + first->Size()));
        if (!second || second->VersionID != first->VersionID || second->LayerID != first->LayerID
            || second->SampleRateID != first->SampleRateID)
            continue;
        Frame = *first;
        Frame.Position = i;
        VBR = ReadVbr(Frame, block.sliced(i));
        return true;
    }
    return false;
}

void TMPEGaudio::ReadFromFile(QIODevice& file)
{
    *this = {};
    FileLength = file.size();
    APEtag.ReadFromFile(file);
    ID3v2.ReadFromFile(file);
    ID3v1.ReadFromFile(file);
    int64_t start = ID3v2.Size;
    for (int more = 0; more < mostTags; more++) // some programs put theirs before the old one
        start += SizeOfId3v2(file, start);
    ID3v2.Size = start;
    if (!FindFrame(ReadAt(file, start, blockSize))
        && !FindFrame(ReadAt(file, start + (FileLength - start) / 2, blockSize)))
        *this = {};
}

int TMPEGaudio::GetBitRate() const
{
    if (VBR.Frames <= 0 || VBR.Bytes <= 0)
        return Frame.BitRate();
    const double frameSize = double(VBR.Bytes) / double(VBR.Frames) - Frame.Padding();
    return int(std::clamp(std::nearbyint(frameSize * Frame.SampleRate() / Frame.Coefficient() / 1000), 0., 65535.));
}

double TMPEGaudio::GetDuration() const
{
    if (!Frame.Found)
        return 0;
    if (VBR.Frames > 0)
        return double(VBR.Frames) * Frame.Coefficient() * 8 / Frame.SampleRate();
    const int64_t tags = ID3v2.Size + (ID3v1.Exists ? 128 : 0) + (APEtag.Exists ? APEtag.Size : 0);
    return double(std::max<int64_t>(FileLength - tags - Frame.Position, 0)) * 8 / 1000 / Frame.BitRate();
}

bool TMPEGaudio::IsValid() const
{
    return Frame.Found && GetBitRate() >= 8 && GetBitRate() <= 448 && GetDuration() >= 0.1;
}

const char* TMPEGaudio::GetChannelModeName() const
{
    static constexpr const char* names[] = { "Stereo", "Joint Stereo", "Dual Channel", "Mono", "Unknown" };
    return names[Frame.ModeID];
}
