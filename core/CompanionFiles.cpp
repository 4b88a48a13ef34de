#include "core/CompanionFiles.h"

#include "core/Extensions.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"
#include "platform/text/FolderNames.h"

#include <algorithm>

namespace {

// They name their own films: "room 1.m3u" isn't the first episode of "room 2.m3u".
constexpr QStringView lists = u"asx;wax;wvx;wmx;m3u;m3u8;pls;vpl";

bool IsSeriesChar(QChar character) { return character.isDigit() || QStringView(u" -._\u3000").contains(character); }

QString BaseName(const QString& fileName) { return FoldedName(WithExtension(NameInFolder(fileName), u"")); }

// It plays the whole DVD, and the files beside it are pieces of that.
bool IsDiscTable(const QString& name) { return NameInFolder(name).compare(u"VIDEO_TS.IFO", Qt::CaseInsensitive) == 0; }

// It plays a set of "VTS_01_1.VOB" and so on once more.
bool IsSetTable(const QString& name) { return MatchesExtensionMask(u"ifo", ExtensionOfFile(name)); }

} // namespace

QString StripSeriesChars(const QString& name)
{
    QString rest = name;
    return rest.removeIf(IsSeriesChar);
}

void AddFolderCompanionFiles(TTextList& list, int minLength, const QString& mediaMask, const QString& subtitleMask)
{
    if (list.GetCount() != 1)
        return;
    const QString file = list.Get(0);
    const QString folder = FolderOfFile(file);
    if (folder.isEmpty() || IsWebAddress(file) || IsDiscTable(file) || FolderExists(file)
        || MatchesExtensionMask(subtitleMask, ExtensionOfFile(file))
        || (minLength > 0 && MatchesExtensionMask(lists, ExtensionOfFile(file))))
        return;

    const QString name = BaseName(file);
    const QString series = StripSeriesChars(name);
    if (name.size() <= minLength || (minLength > 0 && series.isEmpty()))
        return;

    for (const FolderName& entry : NamesIn(folder)) {
        const QString extension = ExtensionOfFile(entry.Name);
        const QString other = BaseName(entry.Name);
        if (NameInFolder(entry.Name).startsWith(u'.') || other == name || MatchesExtensionMask(u"zip;rar", extension)
            || !MatchesExtensionMask(mediaMask, extension) || (minLength > 0 && MatchesExtensionMask(lists, extension))
            || IsSetTable(entry.Name) != IsSetTable(file))
            continue;
        if ((minLength == 0 || StripSeriesChars(other) == series) && entry.MayBeFile())
            list.Add(entry.Name);
    }
    list.Sort(TTextList::ByText);
}

void AddFolderFilesFor(TTextList& list, bool wholeFolder, const QString& mediaMask, const QString& subtitleMask)
{
    AddFolderCompanionFiles(list, wholeFolder ? 0 : 2, mediaMask, subtitleMask);
}
