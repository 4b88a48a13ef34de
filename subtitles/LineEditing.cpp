#include "subtitles/LineEditing.h"

#include "subtitles/SubtitleSaving.h"

#include <numeric>

namespace {

std::vector<TCaptionLine>& LinesToChange(TSubtitleTrack& document, int classIndex)
{
    document.Changes++;
    return document.Classes[size_t(classIndex)].Lines;
}

// The answer is the new index of each line.
std::vector<int> SortByStart(std::vector<TCaptionLine>& lines)
{
    std::vector<size_t> order(lines.size());
    std::iota(order.begin(), order.end(), 0);
    std::ranges::stable_sort(order, {}, [&](size_t index) { return lines[index].Start; });
    std::vector<int> moved(lines.size());
    std::vector<TCaptionLine> sorted;
    sorted.reserve(lines.size());
    for (const size_t index : order) {
        moved[index] = int(sorted.size());
        sorted.push_back(std::move(lines[index]));
    }
    lines = std::move(sorted);
    return moved;
}

template <class Item> void MoveItem(std::vector<Item>& items, int from, int to)
{
    if (std::min(from, to) < 0 || std::max(from, to) >= std::ssize(items))
        return;
    Item item = std::move(items[size_t(from)]);
    items.erase(items.begin() + from);
    items.insert(items.begin() + to, std::move(item));
}

} // namespace

const TCaptionLine* LineAt(const TSubtitleTrack& document, TLinePlace place)
{
    if (place.Class < 0 || place.Class >= document.GetClassCount())
        return nullptr;
    const auto& lines = document.Classes[size_t(place.Class)].Lines;
    return place.Line >= 0 && place.Line < std::ssize(lines) ? &lines[size_t(place.Line)] : nullptr;
}

TLinePlaces CombinedLines(const TSubtitleTrack& document)
{
    TLinePlaces places;
    for (int index = 0; index < document.GetClassCount(); index++) {
        for (int line = 0; line < std::ssize(document.Classes[size_t(index)].Lines); line++)
            places.push_back({ index, line });
    }
    std::ranges::stable_sort(places, [&](TLinePlace first, TLinePlace second) {
        const TCaptionLine &a = *LineAt(document, first), &b = *LineAt(document, second);
        return a.Start != b.Start ? a.Start < b.Start : a.Text.compare(b.Text, Qt::CaseInsensitive) < 0;
    });
    return places;
}

QString MarkupOfLine(const TCaptionLine& line) { return CaptionLineToSami(line.Text, line.Styles); }

// It is read in a document of its own: a half-typed tag touches no other line, and a long film costs no more.
void SetLineMarkup(TSubtitleTrack& document, TLinePlace place, const QString& markup, bool breakAtLineEnd)
{
    if (!LineAt(document, place))
        return;
    TSubtitleTrack scratch(SubtitleLock());
    scratch.CodePage = document.CodePage;
    scratch.Parser.InputLines = QStringList { "<SYNC Start=0><P Class=KRCC>" } + markup.split(u'\n');
    scratch.Parser.Parse(breakAtLineEnd);
    scratch.ParseSami();

    TCaptionLine& line = LinesToChange(document, place.Class)[size_t(place.Line)];
    line.Text.clear();
    line.Styles.clear();
    for (const TLinePlace read : CombinedLines(scratch)) {
        const TCaptionLine& part = *LineAt(scratch, read);
        if (!line.Text.isEmpty() && !part.Text.isEmpty()) {
            line.Text += u'\r';
            line.Styles.emplace_back();
        }
        line.Text += part.Text;
        line.Styles.insert(line.Styles.end(), part.Styles.begin(), part.Styles.end());
    }
}

TLinePlace InsertLine(TSubtitleTrack& document, int classIndex, TCaptionLine line)
{
    auto& lines = LinesToChange(document, classIndex);
    const int index = TSubtitleTrack::FindLine(line.Start, lines) + 1;
    lines.insert(lines.begin() + index, std::move(line));
    return { classIndex, index };
}

TCaptionLine RemoveLine(TSubtitleTrack& document, TLinePlace place)
{
    if (!LineAt(document, place))
        return {};
    auto& lines = LinesToChange(document, place.Class);
    TCaptionLine removed = std::move(lines[size_t(place.Line)]);
    lines.erase(lines.begin() + place.Line);
    return removed;
}

TLinePlaces ShiftLines(TSubtitleTrack& document, const TLinePlaces& places, int64_t ms)
{
    TLinePlaces shifted;
    std::ranges::copy_if(places, std::back_inserter(shifted), [&](TLinePlace at) { return LineAt(document, at); });
    for (const TLinePlace place : shifted) {
        if (int& start = LinesToChange(document, place.Class)[size_t(place.Line)].Start; start < LyricsSyncBase)
            start = ScaledTime(start + ms, 1);
    }
    std::vector<std::vector<int>> moved;
    for (TCaptionClassList& list : document.Classes)
        moved.push_back(SortByStart(list.Lines));
    for (TLinePlace& place : shifted)
        place.Line = moved[size_t(place.Class)][size_t(place.Line)];
    return shifted;
}

void MoveClass(TSubtitleTrack& document, int from, int to) { MoveItem(document.Classes, from, to); }

void MoveTrack(TSubtitleSet& set, int from, int to)
{
    TSubtitleDocuments tracks = set.Tracks;
    MoveItem(tracks, from, to);
    if (!tracks.front()->IsStream)
        set.Tracks = std::move(tracks);
}
