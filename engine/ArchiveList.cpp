#include "engine/ArchiveList.h"

#include "core/archives/ArchiveEntry.h"
#include "core/archives/RARReader.h"
#include "core/streams/ZipArchive.h"
#include "engine/FileTypes.h"
#include "engine/discs/DiscEntries.h"
#include "platform/disc/Drives.h"
#include "platform/text/Compare.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"
#include "playlist/PlayListReader.h"
#include "sources/archives/ImageFiles.h"
#include "subtitles/SubtitleArchive.h"

#include <QRegularExpression>

namespace {

// Pictures and notes lie beside the films of most archives. A person's mask may name them. It has lists and archives,
// too, which can't be read there: "00-album.m3u" would be the first to play. macOS adds notes of its own to each file.
bool IsPassedOver(const QString& name)
{
    return name.startsWith(u"._") || MatchesMask(name, u"*.JPG;*.BMP;*.TXT;*.DB")
        || IsOfTypes(name, "ASX;CUE;LNK;M3U;M3U8;PLS;RAR;VPL;WAX;WMX;WVX;ZIP");
}

struct TArchiveNames {
    TArchiveEntry::TKind Kind;
    QString Archive;
    QStringList Names;
};

std::optional<TArchiveNames> ListArchive(const QString& fileName) // none: it is no archive
{
    const QString extension = ExtensionOfFile(fileName).toUpper();
    if (extension != u".ZIP" && extension != u".RAR") // before any look at the file: on a server each takes long
        return {};
    if (IsPipe(fileName)) // nobody can seek there
        return {};
    if (extension == u".ZIP") {
        TZipArchive zip;
        zip.Open(fileName);
        return TArchiveNames { TArchiveEntry::Zip, fileName, zip.GetFileNames(true) };
    }
    TRARReader rar;
    const QString first = FirstRarVolume(fileName); // its entries are those of all, and listed once
    rar.OpenArchive(first);
    return TArchiveNames { TArchiveEntry::Rar, first, rar.GetFileList() };
}

std::vector<TPlayListEntry> MediaIn(
    TArchiveEntry::TKind kind, const QString& archive, const QStringList& names, const QString& mask)
{
    QStringList shown;
    std::vector<std::pair<std::u16string, int>> order; // many archivers take files as the disk lists them: in none
    for (int i = 0; i < names.size(); i++) {
        shown += RecognizedName(names[i]);
        order.emplace_back(NaturalKey(shown[i]), i);
    }
    std::ranges::sort(order);

    std::vector<TPlayListEntry> entries;
    for (const auto& [key, i] : order) {
        const QString name = NameInFolder(shown[i].replace(u'\\', u'/'));
        if (!name.isEmpty() && !ExtensionOfFile(name).isEmpty() && !IsPassedOver(name) && MatchesMask(name, mask))
            entries.push_back({ TArchiveEntry { kind, archive, i }.Name(), name });
    }
    return entries;
}

// DVDs, video CDs and images with one film play as they are.
std::vector<TPlayListEntry> EntriesOfImage(const QString& fileName, const QString& mask)
try {
    TFileSection image;
    const auto sectors = Succeeded(image.Open(fileName)) ? FindSectors(image) : std::nullopt;
    const auto files = sectors ? FilesOfImage(image, *sectors) : std::vector<TImageFile>();
    QStringList names;
    for (const TImageFile& file : files)
        names += file.Path;
    static const QRegularExpression discFolder(
        "/(VIDEO_TS|MPEGAV|MPEG2)/.*", QRegularExpression::CaseInsensitiveOption);
    if (names.indexOf(discFolder) >= 0)
        return {};
    auto entries = MediaIn(TArchiveEntry::Iso, fileName, names, mask);
    if (entries.size() == 1 && IsVCDVideoPath(entries.front().Title))
        entries.clear();
    return entries;
} catch (const EReadFailed&) {
    return {};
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
    if (const auto archive = ListArchive(fileName))
        return MediaIn(archive->Kind, archive->Archive, archive->Names, mediaFileMask);
    if (!MayBeDiscImage(fileName) || IsPipe(fileName))
        return EntriesOfListFile(fileName);
    auto entries = EntriesOfImage(fileName, mediaFileMask);
    if (entries.empty()) // songs would be noise: only the sheet beside them says where they are
        entries = EntriesOfDiscSheet(FindIgnoringCase(WithExtension(fileName, u".cue")));
    return entries;
}

bool IsSubtitleArchive(const QString& fileName, const QString& mediaFileMask, const QString& subtitleExtensions)
{
    const auto archive = ListArchive(fileName);
    return archive && MediaIn(archive->Kind, archive->Archive, archive->Names, mediaFileMask).empty()
        && std::ranges::any_of(
            archive->Names, [&](const QString& name) { return IsOfTypes(name, subtitleExtensions); });
}
