// Which captions are visible at a time, and where the next ones begin.
#include "subtitles/SubtitleTrack.h"

#include <algorithm>

// A caption may last while others come and go: so many lines are looked at before the last one that began.
constexpr int overlapLimit = 100;

// A picture that came from a Blu-ray often names no true end but the longest time, in ms. The next one takes its place.
constexpr int endlessPicture = 600'000;

// Captions made from speech roll up: between two of them a line stands alone for 10 ms, which nobody reads.
constexpr int leastRead = 50; // ms

int TSubtitleTrack::FindLine(int64_t ms, const std::vector<TCaptionLine>& lines)
{
    return int(std::ranges::upper_bound(lines, ms, {}, &TCaptionLine::Start) - lines.begin()) - 1;
}

int64_t TSubtitleTrack::ShownFor(const TCaptionLine& line) const
{
    if (line.Duration >= 1)
        return line.Duration;
    if (AutoDuration)
        return int64_t(line.Text.size()) * MsPerChar;
    return FileName.isEmpty() ? 1'000'000'000 : 40'000;
}

// The newest line of a class stands on top; each further class begins in a block of its own.
bool TSubtitleTrack::AddVisibleLines(
    const std::vector<TCaptionLine>& lines, int last, int64_t ms, TShownCaptions& shown) const
{
    while (last >= 0 && lines[size_t(last)].IsEmptyRow)
        last--;
    int first = std::max(last, 0);
    for (int i = last - 1; i >= std::max(0, last - overlapLimit); i--) {
        const TCaptionLine& line = lines[size_t(i)];
        if (line.Duration < 1 && !line.Text.isEmpty()) // a blank one only ends its own caption
            break;
        if (Kind == Pictures && line.Duration > endlessPicture)
            break;
        if (line.Duration >= 1 && int64_t(line.Start) + line.Duration >= ms)
            first = i;
    }
    const bool isText = Kind == TextLines;
    const QChar separator = isText ? u'\r' : u'\n';
    bool onTop = !isText;
    bool found = false;
    for (int i = first; i <= last; i++) {
        const TCaptionLine& line = lines[size_t(i)];
        if (line.Start >= ms)
            break;
        const bool isEndedByNext = line.Duration < 1
            && std::any_of(lines.begin() + i + 1, lines.end(), std::not_fn(&TCaptionLine::IsEmptyRow));
        if ((!isEndedByNext && ms > line.Start + ShownFor(line)) || (found && line.Text.isEmpty()))
            continue;

        QString& text = shown.Text;
        TCaptionStyleList& styles = shown.Styles;
        if (text.isEmpty()) {
            text = line.Text;
            styles = line.Styles;
            styles.resize(size_t(text.size()));
        } else if (onTop) {
            text = line.Text + separator + text;
            if (isText) {
                styles.insert(styles.begin(), styles.front());
                styles.insert(styles.begin(), line.Styles.begin(), line.Styles.end());
            }
        } else {
            const int ownLines = line.Text.isEmpty() ? 0 : int(line.Text.count(u'\r')) + 1;
            const int padding = LimitLines ? std::max(0, MaxLines - ownLines) : 0;
            text += QString(padding + 1, separator) + line.Text;
            styles.insert(styles.end(), size_t(padding) + 1, styles.back());
            styles.insert(styles.end(), line.Styles.begin(), line.Styles.end());
        }
        onTop = found = true;
    }
    return found;
}

TShownCaptions TSubtitleTrack::GetCaptionsAt(int64_t time, bool allClasses, int classIndex, int excludeClass) const
{
    std::scoped_lock guard(lock);
    TShownCaptions shown;
    shown.Positions.assign(Classes.size(), -1);
    shown.ShownPositions = shown.Positions;
    if (Classes.empty())
        return shown;
    if (Kind == StyledScript)
        return GetScriptCaptionsAt(time);

    int chosen = classIndex;
    if (chosen < 0 || chosen >= GetClassCount()) {
        chosen = CurrentClass();
        if (excludeClass >= 0 && chosen == excludeClass)
            chosen = 1 - chosen; // the other of two
    }
    for (int i = 0; i < GetClassCount(); i++) {
        const auto& [name, lines, offset, order] = Classes[size_t(i)];
        const int64_t ms = time / 10'000 - offset;
        const int last = FindLine(ms, lines);
        if (Classes.size() == 1 && (last < 0 || lines[size_t(last)].Start >= LyricsSyncBase))
            return {};
        if (last < 0)
            continue;
        shown.Positions[size_t(i)] = last;
        if (allClasses ? i == excludeClass : i != chosen)
            continue;
        if (AddVisibleLines(lines, last, ms, shown))
            shown.ShownPositions[size_t(i)] = last;
    }
    shown.Owner = Kind == Pictures ? this : nullptr;
    return shown;
}

// Lyrics without times go by at one pace, so many at once that the line that is sung is mostly among them.
TShownCaptions TSubtitleTrack::GetLyricsAt(double share) const
{
    constexpr int mostAtOnce = 7;
    constexpr QChar emptyLine(0xF8F7);
    std::scoped_lock guard(lock);
    TShownCaptions shown;
    if (Classes.size() != 1 || Classes[0].Lines.empty() || Classes[0].Lines[0].Start < LyricsSyncBase)
        return shown;
    const std::vector<TCaptionLine>& lines = Classes[0].Lines;
    const int count = int(lines.size()), sung = std::clamp(int(share * count), 0, count - 1);
    const int first = std::clamp(sung - mostAtOnce / 2, 0, std::max(count - mostAtOnce, 0));
    for (int i = first; i < std::min(first + mostAtOnce, count); i++) {
        const TCaptionLine& line = lines[size_t(i)];
        if (i > first)
            shown.Text += u'\r';
        shown.Styles.resize(size_t(shown.Text.size()));
        if (line.Text == emptyLine)
            continue;
        shown.Text += line.Text;
        shown.Styles.insert(shown.Styles.end(), line.Styles.begin(), line.Styles.end());
    }
    shown.Styles.resize(size_t(shown.Text.size()));
    shown.ShownPositions = { first }; // and Positions stay empty, since nothing has begun
    return shown;
}

TSmiArrayOfInt TSubtitleTrack::PositionsAt(int64_t ms) const
{
    std::scoped_lock guard(lock);
    TSmiArrayOfInt positions;
    for (const TCaptionClassList& list : Classes)
        positions.push_back(FindLine(ms - list.Offset, list.Lines));
    return positions;
}

std::optional<int64_t> TSubtitleTrack::NextCaptionTime(TSmiArrayOfInt& positions, bool anyLine) const
{
    return Step(positions, 1, anyLine);
}

std::optional<int64_t> TSubtitleTrack::PrevCaptionTime(TSmiArrayOfInt& positions) const
{
    return Step(positions, -1, false);
}

std::optional<int64_t> TSubtitleTrack::CurrentCaptionTime(const TSmiArrayOfInt& positions) const
{
    std::scoped_lock guard(lock);
    const int current = CurrentClass();
    if (current < 0 || current >= std::ssize(positions))
        return {};
    const auto& [name, lines, offset, order] = Classes[size_t(current)];
    const int position = positions[size_t(current)];
    if (position < 0 || position >= std::ssize(lines) || lines[size_t(position)].Start >= LyricsSyncBase)
        return {};
    return int64_t(lines[size_t(position)].Start) + offset;
}

// Over lines that show nothing or only flash, and over those that come together with the one before.
std::optional<int64_t> TSubtitleTrack::Step(TSmiArrayOfInt& positions, int by, bool anyLine) const
{
    std::scoped_lock guard(lock);
    const int current = CurrentClass();
    if (current < 0)
        return {};
    positions.resize(Classes.size(), -1);
    const std::vector<TCaptionLine>& lines = Classes[size_t(current)].Lines;
    int& position = positions[size_t(current)];
    const auto isThere = [&](int index) { return index >= 0 && index < std::ssize(lines); };
    const int64_t from = isThere(position) ? lines[size_t(position)].Start : INT64_MIN;
    const auto isSaid = [&](const TCaptionLine& line) {
        const bool onlyFlashes = line.Duration >= 1 && line.Duration < leastRead;
        return !onlyFlashes && !QStringView(line.Text).trimmed().isEmpty() && line.Text != noPictureReference
            && line.Start != from;
    };
    int next = position + by;
    while (isThere(next) && !anyLine && !isSaid(lines[size_t(next)]))
        next += by;
    if (!isThere(next))
        return {};
    position = next;
    return CurrentCaptionTime(positions);
}
