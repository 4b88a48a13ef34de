#include "tags/MpegAudio.h"

#include "core/streams/ByteReader.h"
#include "tags/TagText.h"

#include <QIODevice>
#include <cmath>
#include <optional>

namespace {

constexpr int headerSize = 4;
constexpr int blockSize = 3458;          // holds two of the longest frames
constexpr int lastStart = blockSize / 2; // of the first of them
constexpr int vbriOffset = 36;
constexpr int mostTags = 4;
constexpr int64_t longestPiece = 64 << 10; // of a film's sound, between its pictures

// None where a reserved emphasis shows that the bytes only look like a header.
std::optional<TMpegAudioHeader> ReadHeader(QByteArrayView bytes)
{
    constexpr int reservedEmphasis = 2;
    const auto header = ParseMpegAudioHeader(bytes);
    return header && header->Emphasis != reservedEmphasis ? header : std::nullopt;
}

// https://www.codeproject.com/Articles/8295/MPEG-Audio-Frame-Header section 2.3
TMPEGaudio::TVbr ReadVbr(const TMpegAudioHeader& frame, QByteArrayView bytes)
{
    const bool isMono = frame.Channels == 1;
    const int sideSize = frame.Version == TMpegAudioHeader::Mpeg1 ? (isMono ? 17 : 32) : (isMono ? 9 : 17);
    TByteReader xing(bytes);
    xing.Skip(headerSize + sideSize);
    // "Info" is the same for a file of one rate, which the frame that holds it need not have.
    if (const QByteArrayView mark = xing.View(4); mark == "Xing" || mark == "Info") {
        const int flags = int(xing.ReadBE(4));
        const int64_t frames = flags & 1 ? int64_t(xing.ReadBE(4)) : 0;
        return { true, frames, flags & 2 ? int64_t(xing.ReadBE(4)) : 0 };
    }
    TByteReader vbri(bytes);
    vbri.Skip(vbriOffset);
    if (vbri.View(4) == "VBRI") {
        vbri.Skip(6); // version, delay, quality
        const int64_t size = int64_t(vbri.ReadBE(4));
        return { true, int64_t(vbri.ReadBE(4)), size };
    }
    return {};
}

// Frame follows frame, as in a song. In a film something else comes between them.
bool RunsOn(QIODevice& file, int64_t position, int64_t end)
{
    const QByteArray piece = ReadAt(file, position, std::min(longestPiece, end - position));
    for (qsizetype at = 0; at + headerSize <= piece.size();) {
        const auto frame = ReadHeader(QByteArrayView(piece).sliced(at));
        if (!frame)
            return false;
        at += frame->Length;
    }
    return true;
}

} // namespace

// One header can be chance. A second where the first frame ends, of the same kind, rarely is.
bool TMPEGaudio::FindFrame(QByteArrayView block)
{
    for (int i = 0; i <= lastStart && i + headerSize <= block.size(); i++) {
        const auto first = ReadHeader(block.sliced(i));
        if (!first || i + first->Length > block.size())
            continue;
        const auto second = ReadHeader(block.sliced(i + first->Length));
        if (!second || second->Version != first->Version || second->Layer != first->Layer
            || second->SampleRate != first->SampleRate)
            continue;
        Frame = { *first, true, i };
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
    const int64_t middle = start + (FileLength - start) / 2, end = FileLength - TagsAtEnd();
    if (FindFrame(ReadAt(file, start, blockSize)) && (Frame.Position == 0 || RunsOn(file, start + Frame.Position, end)))
        return;
    if (!FindFrame(ReadAt(file, middle, blockSize)) || !RunsOn(file, middle + Frame.Position, end))
        *this = {};
}

int64_t TMPEGaudio::TagsAtEnd() const { return (ID3v1.Exists ? 128 : 0) + (APEtag.Exists ? APEtag.Size : 0); }

int TMPEGaudio::GetBitRate() const
{
    if (VBR.Frames <= 0 || VBR.Bytes <= 0)
        return Frame.BitRate / 1000;
    const int padding = !Frame.Padding ? 0 : Frame.Layer == 1 ? 4 : 1;
    const double frameSize = double(VBR.Bytes) / double(VBR.Frames) - padding;
    return int(std::clamp(std::nearbyint(frameSize * 8 * Frame.SampleRate / Frame.Samples / 1000), 0., 65535.));
}

double TMPEGaudio::GetDuration() const
{
    if (!Frame.Found)
        return 0;
    if (VBR.Frames > 0)
        return double(VBR.Frames) * Frame.Samples / Frame.SampleRate;
    const int64_t size = FileLength - ID3v2.Size - TagsAtEnd() - Frame.Position;
    return double(std::max<int64_t>(size, 0)) * 8 / Frame.BitRate;
}

bool TMPEGaudio::IsValid() const
{
    return Frame.Found && GetBitRate() >= 8 && GetBitRate() <= 448 && GetDuration() >= 0.1;
}

const char* TMPEGaudio::GetChannelModeName() const
{
    static constexpr const char* names[] = { "Stereo", "Joint Stereo", "Dual Channel", "Mono" };
    return Frame.Found ? names[Frame.Mode] : "Unknown";
}
