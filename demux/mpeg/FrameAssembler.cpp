/*
 * Holds the bytes of cut-up packets until a derived Cut finds whole frames in them, and remembers
 * where each packet began. BeginPacket comes before the Add of its first piece, so that its mark
 * lies where those bytes will; Drop moves Held on, and TakeStart finds the mark that a frame
 * belongs to. TElementaryStream feeds several assemblers the same pieces until one understands
 * them.
 */
#include "demux/mpeg/FrameAssembler.h"

namespace {

constexpr qsizetype largestFrame = 64 << 20;

} // namespace

void TFrameAssembler::BeginPacket(const TPacketStart& start)
{
    const int64_t end = offset + Held().size();
    if (!marks.empty() && marks.back().Offset == end) // an empty packet
        marks.pop_back();
    marks.push_back({ end, start });
}

void TFrameAssembler::Add(QByteArrayView piece, TFrames& frames)
{
    // If more than 64 MiB are held and no frame has come of them, they are given up, so that the
    // buffer can't grow without limit.
    if (Held().size() > largestFrame)
        Restart();
    // The front is removed only when it is larger than what must be moved, so that small drops
    // don't each shift the whole buffer.
    if (dropped > Held().size()) {
        bytes.remove(0, dropped);
        dropped = 0;
    }
    bytes.append(piece);
    Cut(false, frames);
}

void TFrameAssembler::Finish(TFrames& frames)
{
    Cut(true, frames);
    Restart();
}

void TFrameAssembler::Restart()
{
    bytes.resize(0);
    dropped = offset = 0;
    marks.clear();
    Forget();
}

void TFrameAssembler::Drop(qsizetype count)
{
    dropped += count;
    offset += count;
    // The mark of the packet in which the first held byte lies must stay, as TakeStart still needs
    // it.
    while (marks.size() > 1 && marks[1].Offset <= offset)
        marks.pop_front();
}

TPacketStart TFrameAssembler::TakeStart(qsizetype at)
{
    const auto behind = std::ranges::upper_bound(marks, offset + at, {}, &TMark::Offset);
    if (behind == marks.begin())
        return {};
    TPacketStart& start = std::prev(behind)->Start;
    // Frames that begin later in the packet still get its position, but no times.
    return std::exchange(start, { start.Position, {}, {} });
}

bool TFrameAssembler::BeginsPacket(qsizetype at) const
{
    return std::ranges::binary_search(marks, offset + at, {}, &TMark::Offset);
}

bool TFrameAssembler::AreInOnePacket(qsizetype first, qsizetype last) const
{
    const auto behind = std::ranges::upper_bound(marks, offset + first, {}, &TMark::Offset);
    return behind == marks.end() || behind->Offset > offset + last;
}

TElementaryStream::TElementaryStream(const std::vector<uint32_t>& codecs, const QByteArray& aacConfig)
{
    for (const uint32_t codec : codecs) {
        auto assembler = MakeVideoAssembler(codec);
        candidates.push_back({ assembler ? std::move(assembler) : MakeAudioAssembler(codec, aacConfig), {} });
    }
}

// Frames that come before the codec is known are left out.
template <class Step> void TElementaryStream::ForEachCandidate(TFrames& frames, Step step)
{
    for (TCandidate& candidate : candidates) {
        const size_t before = frames.size();
        step(*candidate.Assembler);
        for (size_t i = before; i < frames.size() && !candidate.FirstTime; i++)
            candidate.FirstTime = frames[i].Start;
        if (candidates.size() == 1)
            return;
        // The winner goes to the front, the others are destroyed, and its frames stay in the list.
        // Frames of one that hasn't won are cut off again below.
        if (candidate.Assembler->IsDescribed() && !candidate.Assembler->HasMetForeignData) {
            std::swap(candidate, candidates.front());
            candidates.resize(1);
            return;
        }
        frames.resize(before);
    }
}

void TElementaryStream::Add(const std::optional<TPacketStart>& start, QByteArrayView piece, TFrames& frames)
{
    ForEachCandidate(frames, [&](TFrameAssembler& assembler) {
        if (start)
            assembler.BeginPacket(*start);
        assembler.Add(piece, frames);
    });
}

void TElementaryStream::Finish(TFrames& frames)
{
    ForEachCandidate(frames, [&](TFrameAssembler& assembler) { assembler.Finish(frames); });
}

void TElementaryStream::Restart()
{
    for (TCandidate& candidate : candidates)
        candidate.Assembler->Restart();
}

const TFrameAssembler* TElementaryStream::Described() const
{
    return candidates.size() == 1 && candidates[0].Assembler->IsDescribed() ? candidates[0].Assembler.get() : nullptr;
}

std::optional<Time> TElementaryStream::FirstTime() const
{
    return candidates.size() == 1 ? candidates[0].FirstTime : std::nullopt;
}
