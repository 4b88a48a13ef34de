#include "engine/ArchiveList.h"

#include "core/archives/ArchiveEntry.h"
#include "core/archives/RARReader.h"
#include "core/streams/UnZipManager.h"
#include "engine/discs/DiscEntries.h"
#include "platform/disc/Drives.h"
#include "platform/text/FileName.h"
#include "playlist/PlayListReader.h"
#include "subtitles/SubtitleArchive.h"

namespace {

// These stand in the mask of some people, and beside the films of most archives.
bool IsPassedOver(const QString& name) { return MatchesMask(name, u"*.JPG;*.BMP;*.TXT;*.DB"); }

std::vector<TPlayListEntry> MediaIn(
    TArchiveEntry::TKind kind, const QString& archive, const QStringList& names, const QString& mask)
{
    std::vector<TPlayListEntry> entries;
    for (int i = 0; i < names.size(); i++) {
        const QString name = NameInFolder(QString(names[i]).replace(u'\\', u'/'));
        if (!name.isEmpty() && !ExtensionOfFile(name).isEmpty() && !IsPassedOver(name) && MatchesMask(name, mask))
            entries.push_back({ TArchiveEntry { kind, archive, i }.Name(), RecognizedName(name) });
    }
    return entries;
}

} // namespace

std::vector<TPlayListEntry> EntriesOfListOrArchive(const QString& fileName, const QString& mediaFileMask)
{
    if (IsDrive(fileName))
        return EntriesOfDisc(fileName);
    const QString extension = ExtensionOfFile(fileName).toUpper();
    if (extension == u".CUE") {
        if (auto entries = EntriesOfDiscSheet(fileName); !entries.empty())
            return entries;
    }
    if (extension == u".ZIP") {
        TUnZipManager zip;
        zip.Open(fileName);
        return MediaIn(TArchiveEntry::Zip, fileName, zip.GetFileNames(true), mediaFileMask);
    }
    if (extension == u".RAR") {
        TRARReader rar;
        rar.OpenArchive(fileName);
        return MediaIn(TArchiveEntry::Rar, fileName, rar.GetFileList(), mediaFileMask);
    }
    return EntriesOfListFile(fileName);
}
