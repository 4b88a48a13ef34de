#include "subtitles/SubtitleTrack.h"

#include "platform/text/FileName.h"

#include <QRegularExpression>

#include <algorithm>

static QStringList SplitList(const QString& list)
{
    static const QRegularExpression separators("[ ,;]");
    return list.toUpper().split(separators, Qt::SkipEmptyParts);
}

TSubtitleTrack::TSubtitleTrack(std::recursive_mutex& lock)
    : lock(lock)
{
    SetClassFilter({});
}

void TSubtitleTrack::Clear()
{
    std::scoped_lock guard(lock);
    FileName.clear();
    Parser.InputLines.clear();
    Parser.ClearTokens();
    Source.clear();
    Encoding.clear();
    State = SavedState = 1;
    Moved.reset();
    Before.reset();
    Classes.clear();
    VobSub = {};
    Packed.reset();
    Script.reset();
    NamesClasses = false;
    IsTyped = false;
    TimeScale = 1;
    CountsPictures = false;
    Kind = TextLines;
    Loaded = false;
}

void TSubtitleTrack::SetClassFilter(const QString& names)
{
    std::scoped_lock guard(lock);
    if (!classFilter.isEmpty() && names == classFilterText)
        return;
    classFilterText = names.isEmpty() ? "KRCC" : names;
    classFilter = SplitList(classFilterText);
}

QString TSubtitleTrack::GetClassName(int index) const
{
    return index >= 0 && index < GetClassCount() ? Classes[size_t(index)].Name : QString();
}

void TSubtitleTrack::SetClassIndex(int index)
{
    std::scoped_lock guard(lock);
    SelectedClass = index;
}

int TSubtitleTrack::CurrentClass() const
{
    const int current = SelectedClass >= 0 && SelectedClass < GetClassCount() ? SelectedClass : DefaultClass;
    return current < GetClassCount() ? current : -1;
}

int TSubtitleTrack::FindClass(const QString& name)
{
    const auto found = std::ranges::find_if(Classes, [&](const TCaptionClassList& known) {
        return known.Name.isEmpty() || known.Name.compare(name, Qt::CaseInsensitive) == 0;
    });
    if (found == Classes.end())
        return -1;
    if (found->Name.isEmpty())
        found->Name = name.toUpper();
    return int(found - Classes.begin());
}

int TSubtitleTrack::AddClass(const QString& name, bool atEnd)
{
    atEnd = atEnd || Kind != TextLines || classFilter.contains(name, Qt::CaseInsensitive);
    const auto added = Classes.insert(atEnd ? Classes.end() : Classes.begin(), TCaptionClassList { .Name = name });
    return int(added - Classes.begin());
}

bool TSubtitleTrack::EnsureClass()
{
    std::scoped_lock guard(lock);
    if (!Classes.empty())
        return false;
    Classes.push_back({ .Name = FirstClassName() });
    return true;
}

QString TSubtitleTrack::FirstClassName() const { return classFilter.isEmpty() ? "KRCC" : classFilter.first(); }

void TSubtitleTrack::RemoveLinesAt(int classIndex, int start)
{
    std::scoped_lock guard(lock);
    if (classIndex >= 0 && classIndex < GetClassCount())
        std::erase_if(Classes[size_t(classIndex)].Lines, [&](const TCaptionLine& line) { return line.Start == start; });
}

void TSubtitleTrack::SortLines()
{
    std::scoped_lock guard(lock);
    for (TCaptionClassList& list : Classes) {
        const auto isBefore = [](const TCaptionLine& a, const TCaptionLine& b) {
            return a.Start != b.Start ? a.Start < b.Start : a.Text.compare(b.Text, Qt::CaseInsensitive) < 0;
        };
        if (!std::ranges::is_sorted(list.Lines, isBefore))
            std::ranges::stable_sort(list.Lines, isBefore);
    }
}

bool IsSubtitleExtension(const QString& extensions, const QString& fileName)
{
    const QString extension = ExtensionOfFile(fileName).toUpper();
    return !extension.isEmpty() && SplitList(extensions).contains(extension);
}

bool HasNonTextBytes(QByteArrayView bytes)
{
    return std::ranges::any_of(bytes, [](char c) { return uint8_t(c) < 9 || uint8_t(c) > 253; });
}
