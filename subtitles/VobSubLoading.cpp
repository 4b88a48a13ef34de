// A DVD's subtitles as a document: each line refers to a picture.
#include "subtitles/SubtitleTrack.h"

#include "core/texts/TextRoutines.h"
#include "platform/text/CodePage.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"
#include "subtitles/SamiWriter.h"

#include <algorithm>
#include <array>

bool TSubtitleTrack::LoadVobSub(const QString& name, const TSubtitleLoading& how)
{
    constexpr int64_t largestIndex = 16 << 20;
    const QString idxName = FindIgnoringCase(WithExtension(name, u".idx"));
    const auto idx = idxName.isEmpty() ? std::nullopt : ReadFile(idxName, largestIndex);
    const QByteArray data = idx ? ReadSubFile(idxName, how.PictureRoom) : QByteArray();
    if (data.isEmpty())
        return false;

    const int offset = std::max(how.Offset, 0);
    if (Kind != Pictures || offset == 0) {
        Classes.clear();
        VobSub = {};
    }
    VobSub.Colors = TVobSubTrack::DefaultColors();
    if (const QString ifo = FindIgnoringCase(WithExtension(name, u".ifo")); !ifo.isEmpty())
        VobSub.ReadIfoPalette(ReadFile(ifo).value_or(QByteArray()));
    ReadIdx(TextFromFile(*idx).split(u'\n'), offset);
    if (Classes.empty())
        return false;
    VobSub.Data += data;
    SortLines();
    FileName = idxName;
    Kind = Pictures;
    Loaded = true;
    return true;
}

// id: en, index: 0
// delay: -00:00:00:500
// timestamp: 00:00:01:234, filepos: 000001000
void TSubtitleTrack::ReadIdx(const QStringList& lines, int offset)
{
    constexpr int mostLanguages = 32; // of a DVD
    const int64_t partStart = VobSub.Data.size();
    NamesClasses = true;
    int languages = 0, defaultIndex = 0;
    int current = -1;
    int64_t delay = 0; // of what follows, until the next language
    for (const QString& source : lines) {
        VobSub.ReadHeaderLine(source);
        const QString line = source.trimmed().toUpper();
        if (line.startsWith("LANGIDX:")) {
            defaultIndex = QStringView(line).sliced(8).trimmed().toInt();
        } else if (const qsizetype comma = line.indexOf(u','); line.startsWith("ID:") && comma > 0) {
            constexpr qsizetype longestCode = 8;
            const QString code = Shortened(line.sliced(3, comma - 3), longestCode); // with the blank before it
            const QString name = QString("%1%2(%3)").arg(code).arg(++languages).arg(VobSubLanguage(code)).toUpper();
            current = FindClass(name);
            if (current < 0 && GetClassCount() < mostLanguages)
                current = AddClass(name, true);
            if (current < 0)
                continue;
            delay = 0;
            if (offset == 0)
                Classes[size_t(current)].Lines = { { .Text = noPictureReference } };
        } else if (current >= 0) {
            std::array<int, 4> time {};
            if (WideScanf(line, u"DELAY:%d:%d:%d:%d", { &time[0], &time[1], &time[2], &time[3] }) == 4)
                delay += SignedClockMs(line, time[0], time[1], time[2], time[3]);
            QString position;
            bool ok = false;
            if (WideScanf(line, u"TIMESTAMP:%d:%d:%d:%d,%s", { &time[0], &time[1], &time[2], &time[3], &position }) != 5
                || !position.startsWith("FILEPOS:"))
                continue;
            const int64_t place = QStringView(position).sliced(8).trimmed().toLongLong(&ok, 16);
            const int64_t start = ClockMs(time[0], time[1], time[2], time[3]) + delay + offset;
            if (ok)
                Classes[size_t(current)].Lines.push_back({ .Text = PictureReference(partStart + place),
                    .Start = int(std::clamp<int64_t>(start, 0, 2'000'000'000)) });
        }
    }

    const auto hasPictures = [](const TCaptionClassList& list) { // a disc names languages that have none, too
        return std::ranges::any_of(list.Lines, [](const auto& line) { return line.Text != noPictureReference; });
    };
    DefaultClass = defaultIndex >= 0 && defaultIndex < GetClassCount() ? defaultIndex : 0;
    QStringList wanted = classFilter;
    if (!Classes.empty() && !hasPictures(Classes[size_t(DefaultClass)]))
        wanted << QString(); // any
    for (const QString& preferred : std::as_const(wanted)) {
        const auto isPreferred = [&](const TCaptionClassList& list) {
            return hasPictures(list) && list.Name.trimmed().startsWith(preferred);
        };
        const auto found = std::ranges::find_if(Classes, isPreferred);
        if (found != Classes.end()) {
            DefaultClass = int(found - Classes.begin());
            break;
        }
    }
    if (SelectedClass >= GetClassCount())
        SelectedClass = -1;
}

void TSubtitleTrack::InitEmbeddedBitmapTrack(const QString& className, const QString& idxText)
{
    std::scoped_lock guard(lock);
    Clear();
    for (const QString& line : idxText.split(u'\n'))
        VobSub.ReadHeaderLine(line);
    VobSub.IsSamples = true;
    Classes.push_back({ .Name = className });
    DefaultClass = SelectedClass = 0;
    Kind = Pictures;
}

void TSubtitleTrack::AddEmbeddedSample(QByteArrayView data, int start, int stop)
{
    std::scoped_lock guard(lock);
    if (Kind != Pictures || Classes.empty())
        return;
    TCaptionLine line { .Text = noPictureReference, .Start = start };
    if (!data.isEmpty()) {
        line.Text = PictureReference(VobSub.Data.size());
        line.Duration = int(std::clamp<int64_t>(int64_t(stop) - start, 0, INT32_MAX));
        VobSub.Data += data;
    }
    Classes[0].Lines.push_back(std::move(line));
}

bool TSubtitleTrack::DecodeVobSubLine(const QString& reference)
{
    std::scoped_lock guard(lock);
    if (reference == noPictureReference || !VobSub.Decode(reference))
        return false;
    for (TCaptionClassList& list : Classes) {
        const auto line = std::ranges::find(list.Lines, reference, &TCaptionLine::Text);
        if (line != list.Lines.end()) {
            line->Duration = std::max(line->Duration, VobSub.Image.DisplayTime);
            break;
        }
    }
    return true;
}
