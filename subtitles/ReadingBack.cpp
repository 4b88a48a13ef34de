#include "subtitles/ReadingBack.h"

#include "subtitles/SubtitleSaving.h"
#include "subtitles/TextFormats.h"

#include <cmath>

namespace {

// In SubRip, what stands in braces is a code, so a word there is written but not shown.
TCaptionLine WithoutBraces(const TSubtitleTrack& document, const TCaptionLine& line)
{
    std::recursive_mutex own;
    TSubtitleTrack read(own);
    ReadAs(document, "00:00:01,000 --> 00:00:02,000\n" + CaptionLineToSubRip(line.Text, line.Styles), read);
    return read.Classes.empty() ? TCaptionLine() : read.Classes[0].Lines[0];
}

// A pause there says nothing new.
bool IsPause(const std::vector<TCaptionLine>& lines, int64_t ms, int64_t tolerance)
{
    const int last = TSubtitleTrack::FindLine(ms - 1, lines);
    const TCaptionLine* line = last < 0 ? nullptr : &lines[size_t(last)];
    return line && line->Duration > 0 && int64_t(line->Start) + line->Duration <= ms + tolerance;
}

} // namespace

bool IsShortPause(const std::vector<TCaptionLine>& lines, size_t index, int shortest)
{
    return lines[index].IsBlank() && index + 1 < lines.size()
        && int64_t(lines[index + 1].Start) - lines[index].Start < shortest;
}

bool IsWithinPause(const std::vector<TCaptionLine>& lines, size_t index)
{
    return lines[index].IsBlank() && index > 0 && lines[index - 1].IsBlank();
}

void ReadAs(const TSubtitleTrack& document, const QString& text, TSubtitleTrack& lines)
{
    lines.CodePage = document.CodePage;
    lines.SetClassFilter(document.ClassFilter().join(u' '));
    lines.LoadFromText(text, document.FileName,
        { .BreakAtLineEnd = document.SourceBreaksLines,
            .ClassName = document.FileClass,
            .FrameRate = document.FrameRate });
}

std::vector<int64_t> StartsInFile(const TCaptionClassList& list, int shift, const TTextFormat& format, double unit)
{
    const auto counted = [unit](int64_t ms) { return std::llround(double(ms) / unit); };
    std::vector<int64_t> starts;
    for (const TCaptionLine& line : list.Lines) {
        const TCaptionLine* before = starts.empty() ? nullptr : &line - 1;
        int64_t start = std::max<int64_t>(0, int64_t(line.Start) + list.Offset + shift);
        const bool fallsOnIt = before && !before->IsBlank() && counted(start) <= counted(starts.back());
        if (fallsOnIt && format.HasClasses && before->Start == line.Start)
            start++; // or their words decide which one comes first
        else if (fallsOnIt && (format.Blank || before->Start < line.Start))
            start = std::llround(double(counted(starts.back()) + 1) * unit);
        starts.push_back(start);
    }
    return starts;
}

std::optional<TCaptionNumbers> CaptionsIn(const TSubtitleTrack& document, QByteArrayView file, int shift)
{
    const QString text = DecodeSubtitleText(file, document.CodePage);
    const TTextFormat format = FormatOf(text);
    const double unit = format.FindPlaces(text, document.FrameRate).Unit();
    const int64_t tolerance = 1 + (unit < 1000 ? std::llround(unit / 2) : 0);
    std::recursive_mutex own;
    TSubtitleTrack read(own);
    ReadAs(document, text, read);

    const auto startOf = [](const TCaptionLine& line) { return std::max<int64_t>(line.Start, 0); };
    const auto isSame = [&](const TCaptionLine& line, const TCaptionLine& written) {
        return line.SaysTheSameAs(written)
            || (format.HidesBraces && line.Text.contains(u'{') && written.SaysTheSameAs(WithoutBraces(document, line)));
    };
    const auto isSeen = [&](const std::vector<TCaptionLine>& lines, size_t index) {
        return !lines[index].IsBlank()
            || (format.Blank && !format.HasClasses && !IsWithinPause(lines, index)
                && !IsShortPause(lines, index, FollowsAtOnce + 100));
    };
    TCaptionNumbers captions;
    for (const TCaptionClassList& list : document.Classes) {
        const int index = document.GetClassCount() == 1 && read.GetClassCount() == 1 ? 0 : read.FindClass(list.Name);
        std::vector<TCaptionLine> there = index < 0 ? std::vector<TCaptionLine>() : read.Classes[size_t(index)].Lines;
        const std::vector<int64_t> starts = StartsInFile(list, shift, format, unit);
        std::vector<bool> isFound(there.size());
        for (size_t i = 0; i < starts.size(); i++) {
            auto written = std::ranges::lower_bound(there, starts[i] - tolerance, {}, startOf);
            while (written != there.end() && startOf(*written) <= starts[i] + tolerance
                && (isFound[size_t(written - there.begin())] || !isSame(list.Lines[i], *written)))
                ++written;
            if (written != there.end() && startOf(*written) <= starts[i] + tolerance) {
                isFound[size_t(written - there.begin())] = true;
                captions.insert(list.Lines[i].Caption, written->Caption);
            } else if (isSeen(list.Lines, i)) {
                return {};
            }
        }
        for (size_t i = 0; i < there.size(); i++) {
            if (!isFound[i] && isSeen(there, i)
                && !IsPause(list.Lines, startOf(there[i]) - shift - list.Offset, tolerance))
                return {};
        }
    }
    captions.remove(0);
    return captions;
}
