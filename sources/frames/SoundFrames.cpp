#include "sources/frames/SoundFrames.h"

#include "core/streams/BitStream.h"
#include "demux/DemuxTracks.h"
#include "filterbase/formats/AudioFrameHeader.h"
#include "platform/graph/Formats.h"

#include <array>

namespace {

constexpr int framesThatProve = 5;
constexpr int64_t mostOff = 8; // bytes between where a frame is and where the even rate has it

// ETSI TS 102 114 annex C: the words of a DTS frame in either order of their bytes, with 16 or 14 bits in use.
constexpr struct {
    uint32_t SyncWord;
    bool IsSwapped;
    int BitsOfWord;
} dtsForms[] = {
    { 0x7FFE8001, false, 16 },
    { 0xFE7F0180, true, 16 },
    { 0x1FFFE800, false, 14 },
    { 0xFF1F00E8, true, 14 },
};

QByteArray WithBytesSwapped(QByteArrayView bytes)
{
    QByteArray swapped = bytes.toByteArray();
    for (qsizetype i = 0; i + 1 < swapped.size(); i += 2)
        std::swap(swapped[i], swapped[i + 1]);
    return swapped;
}

// The bits that are in use, without a gap.
QByteArray Packed(QByteArrayView words, int bitsOfWord)
{
    TBitStream bits(words);
    QByteArray packed;
    uint32_t kept = 0;
    int count = 0;
    while (bits.BitsLeft() >= 16) {
        bits.Skip(16 - bitsOfWord);
        kept = kept << bitsOfWord | uint32_t(bits.ReadBits(bitsOfWord));
        for (count += bitsOfWord; count >= 8; count -= 8)
            packed += char(kept >> (count - 8));
    }
    return packed;
}

const auto* DtsFormOf(QByteArrayView bytes)
{
    const auto* const form = std::ranges::find(dtsForms, PeekBE32(bytes), [](const auto& one) { return one.SyncWord; });
    return form == std::end(dtsForms) ? nullptr : form;
}

// In the first of the forms, the only one that receivers are sent.
QByteArray PlainDts(QByteArrayView bytes)
{
    const auto* const form = DtsFormOf(bytes);
    const QByteArray words = form && form->IsSwapped ? WithBytesSwapped(bytes) : bytes.toByteArray();
    if (!form || form->BitsOfWord == 16)
        return words;
    QByteArray plain = Packed(words, form->BitsOfWord);
    if (const auto header = ParseDTSHeader(plain)) // without what fills its last word
        plain.truncate(header->Length);
    return plain;
}

std::optional<TSoundFrame> ParseDts(QByteArrayView bytes)
{
    const auto* const form = DtsFormOf(bytes);
    if (!form)
        return {};
    const QByteArray plain = PlainDts(bytes);
    const auto header = ParseDTSHeader(plain);
    TBitStream bits(plain);
    bits.Skip(32 + 7); // the sync word; the frame's type, samples missing at the end, checksum
    const int blocks = bits.Number(7) + 1;
    if (!header || header->SampleRate == 0 || header->Length < 96 || blocks < 6)
        return {};
    const int words = (header->Length * 8 + form->BitsOfWord - 1) / form->BitsOfWord; // the last one may not be full
    const int length = form->BitsOfWord == 16 ? header->Length : words * 2;
    return TSoundFrame { TSoundFrame::Dts, form == std::begin(dtsForms), length, 32 * blocks, header->SampleRate,
        header->Channels, header->BitRate };
}

} // namespace

std::optional<TSoundFrame> ParseSoundFrame(QByteArrayView bytes)
{
    constexpr uint16_t ac3SyncWord = 0x0B77, swapped = 0x770B;
    const uint16_t start = PeekBE16(bytes);
    if (start != ac3SyncWord && start != swapped)
        return ParseDts(bytes);
    const auto header = start == swapped ? ParseAC3Header(WithBytesSwapped(bytes)) : ParseAC3Header(bytes);
    if (!header)
        return {};
    return TSoundFrame { TSoundFrame::Ac3, start == ac3SyncWord, header->Length, 1536, header->SampleRate,
        header->Channels, header->BitRate };
}

// ---- the file -------------------------------------------------------------------------------------

TSoundFrameFile::TSoundFrameFile(IByteSource& source)
    : file(source)
{
}

bool TSoundFrameFile::OpenRaw()
{
    // Between frames there must be nothing: E-AC-3 and DTS-HD add what a player of these would lose.
    if (!Open(0, file.Size(), 1))
        return false;
    int64_t position = start;
    for (int i = 0; i < framesThatProve && position + headSize <= end; i++) {
        file.SeekTo(position);
        const auto frame = ParseSoundFrame(file.Peek(headSize));
        if (!frame)
            return false;
        position += frame->Length;
    }
    return true;
}

// https://www.mmsp.ece.mcgill.ca/Documents/AudioFormats/WAVE/WAVE.html
bool TSoundFrameFile::OpenWave()
{
    constexpr int64_t mostSilence = 1 << 20; // before the first frame
    file.SeekTo(0);
    const bool isWave = file.ReadLE32() == FourCC("RIFF") && file.Skip(4) && file.ReadLE32() == FourCC("WAVE");
    while (isWave && !file.AtEnd()) {
        const uint32_t id = file.ReadLE32();
        const int64_t size = file.ReadLE32();
        if (id == FourCC("data"))
            return Open(file.Tell(), std::min(file.Tell() + size, file.Size()), mostSilence)
                && first.Kind == TSoundFrame::Dts;
        if (!file.Skip(size + (size & 1)))
            return false;
    }
    return false;
}

// Learns the rate of bytes from the first frames, and compares it with frames further on.
bool TSoundFrameFile::Open(int64_t from, int64_t to, int64_t mostBefore)
{
    end = to;
    const auto begin = FindFrame(from, mostBefore);
    if (!begin)
        return false;
    start = *begin;
    file.SeekTo(start);
    first = ParseSoundFrame(file.Peek(headSize)).value_or(TSoundFrame {});
    largest = first.Length + 2; // a frame at 44.1 kHz may have a word more

    int64_t last = start;
    int frames = 0;
    for (std::optional next = last; frames < framesThatProve && next; frames++) {
        last = *next;
        next = FindFrame(last + first.Length, largest + 4096);
    }
    const bool isWhole = last + first.Length >= end - 2;
    if (frames < framesThatProve && !(isWhole && mostBefore == 1))
        return false;
    stepFrames = std::max(frames - 1, 1);
    stepBytes = frames > 1 ? last - start : first.Length;
    if (first.Kind == TSoundFrame::Ac3) { // exactly, for frames of two lengths
        stepBytes = int64_t(first.BitRate) * first.Samples;
        stepFrames = int64_t(8) * first.SampleRate;
    }
    count = std::max<int64_t>((end - start + mostOff) * stepFrames / stepBytes, 1); // the last may end a word early
    nextPlace = start;
    for (const int64_t number : { count / 3, 2 * count / 3 }) {
        const auto there = number < framesThatProve ? start : FindFrame(PlaceOf(number) - mostOff, 2 * mostOff);
        if (!there || !IsLikeFirst(*there))
            return false;
    }
    return true;
}

bool TSoundFrameFile::IsLikeFirst(int64_t position)
{
    file.SeekTo(position);
    const auto frame = ParseSoundFrame(file.Peek(headSize));
    return frame && frame->Kind == first.Kind && frame->IsPlain == first.IsPlain
        && frame->SampleRate == first.SampleRate && frame->BitRate == first.BitRate && position + frame->Length <= end;
}

// The first that begins there or at most so many bytes later.
std::optional<int64_t> TSoundFrameFile::FindFrame(int64_t from, int64_t mostBytes)
{
    constexpr QByteArrayView beginnings("\x0B\x77\x7F\xFE\x1F\xFF", 6);
    for (int64_t at = from; at < std::min<int64_t>(from + mostBytes, end - headSize);) {
        file.SeekTo(at);
        const QByteArrayView bytes =
            file.Peek(std::min<int64_t>(TByteReader::bufferSize, from + mostBytes + headSize - at));
        const qsizetype tried = bytes.size() - headSize + 1;
        if (tried <= 0)
            return {};
        for (qsizetype i = 0; i < tried; i++) {
            if (!beginnings.contains(bytes[i]))
                continue;
            const auto frame = ParseSoundFrame(bytes.sliced(i, headSize));
            if (frame && (first.Length == 0 || (frame->Kind == first.Kind && frame->SampleRate == first.SampleRate))
                && at + i + frame->Length <= end)
                return at + i;
        }
        at += tried;
    }
    return {};
}

int64_t TSoundFrameFile::PlaceOf(int64_t number) const { return start + number * stepBytes / stepFrames; }

int64_t TSoundFrameFile::NumberAt(int64_t position) const
{
    return ((position - start) * stepFrames + stepBytes / 2) / stepBytes;
}

Time TSoundFrameFile::TimeOfFrame(int64_t number) const
{
    return TimeOfUnits(number * first.Samples, first.SampleRate);
}

int64_t TSoundFrameFile::FrameAt(Time time) const
{
    return std::clamp<int64_t>(UnitsOfTime(time, first.SampleRate) / std::max(first.Samples, 1), 0, count);
}

QByteArray TSoundFrameFile::ReadFrame(int64_t& number)
{
    // In turn, frames are counted; behind a gap and after a seek the place says which one it is.
    constexpr int64_t longestGap = 1 << 20;
    const bool isInTurn = number == nextNumber;
    const int64_t place = isInTurn ? nextPlace : std::max(PlaceOf(number) - mostOff, start);
    const auto found = FindFrame(place, longestGap);
    if (!found)
        return {};
    if (!isInTurn || *found - place > stepBytes / stepFrames)
        number = std::max(NumberAt(*found), number);
    file.SeekTo(*found);
    const auto frame = ParseSoundFrame(file.Peek(headSize));
    QByteArray bytes = file.ReadBlock(std::min(frame ? frame->Length : 0, largest));
    nextNumber = number + 1;
    nextPlace = *found + bytes.size();
    if (first.IsPlain)
        return bytes;
    return first.Kind == TSoundFrame::Ac3 ? WithBytesSwapped(bytes) : PlainDts(bytes);
}
