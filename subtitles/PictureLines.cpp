// Pictures of a stream as lines. Each shows until the next one begins, or one that is empty.
#include "subtitles/SubtitleTrack.h"

#include <algorithm>

constexpr int untilNext = 86'400'000; // ms, as the next

// For a line from which somebody sought away before its end was read. A seek looks back as far, and reads that end.
constexpr int unknownEnd = 10'000;

void TSubtitleTrack::InitPictureTrack(const QString& className)
{
    std::scoped_lock guard(lock);
    Clear();
    Packed.emplace();
    Classes.push_back({ .Name = className });
    DefaultClass = SelectedClass = 0;
    Kind = Pictures;
}

void TSubtitleTrack::AddPictures(const QByteArray& packed, int start, int stop)
{
    std::scoped_lock guard(lock);
    if (!Packed || Classes.empty())
        return;
    std::vector<TCaptionLine>& lines = Classes[0].Lines;
    auto next = std::ranges::lower_bound(lines, start, {}, &TCaptionLine::Start);
    if (next != lines.begin()) {
        TCaptionLine& before = *std::prev(next);
        before.Duration = std::min(before.Duration, start - before.Start);
    }
    Packed->OpenStart.reset();
    if (packed.isEmpty())
        return;

    if (next == lines.end() || next->Start != start)
        next = lines.insert(next, { .Start = start });
    const auto behind = std::next(next);
    next->Text = Packed->Add(packed);
    next->Duration = stop > start ? stop - start : untilNext;
    if (behind != lines.end())
        next->Duration = std::min(next->Duration, behind->Start - start);
    if (stop <= start)
        Packed->OpenStart = start;
}

void TSubtitleTrack::EndOpenPicture()
{
    std::scoped_lock guard(lock);
    if (!Packed || !Packed->OpenStart)
        return;
    for (TCaptionLine& line : Classes[0].Lines) {
        if (line.Start == *Packed->OpenStart)
            line.Duration = std::min(line.Duration, unknownEnd);
    }
    Packed->OpenStart.reset();
}
