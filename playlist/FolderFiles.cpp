#include "playlist/FolderFiles.h"

#include "core/archives/ArchiveEntry.h"
#include "platform/disc/DiscTrack.h"
#include "platform/disc/Drives.h"
#include "platform/text/Compare.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"
#include "platform/text/FolderNames.h"
#include "platform/threads/Background.h"
#include "playlist/Shortcut.h"

#include <QMimeDatabase>

#include <algorithm>
#include <cerrno>
#include <future>
#include <set>

namespace {

const QString photoMask = QStringLiteral("*.BMP;*.GIF;*.JPEG;*.JPG;*.PNG");
const QString otherPhotoMask = QStringLiteral("*.AVIF;*.TIF;*.TIFF;*.WEBP"); // no slide show has them
const QString everyPhotoMask = photoMask + u';' + otherPhotoMask + QStringLiteral(";*.HEIC;*.HEIF");

QString KindOf(const QString& name) // by its first bytes; empty: it has none
{
    QFile file;
    const auto entry = LookAt(name);
    if (!entry || entry->Size == 0 || !OpenFile(file, name, QIODevice::ReadOnly)) // a pipe has no size
        return {};
    return QMimeDatabase().mimeTypeForData(&file).name();
}

QStringList MediaNames(const std::vector<FolderName>& listing, const QString& mask)
{
    QStringList names;
    for (const FolderName& entry : listing) {
        const QString name = NameInFolder(entry.Name);
        if (!name.startsWith(u'.') && !ExtensionOfFile(name).isEmpty() && entry.MayBeFile()
            && IsMediaFile(entry.Name, mask))
            names += entry.Name;
    }
    return names;
}

bool IsTableOfFilms(const QString& name)
{
    QFile file;
    return OpenFile(file, name, QIODevice::ReadOnly) && file.read(12) == "DVDVIDEO-VTS";
}

// A DVD's table plays all films of its set, "VTS_01_1.VOB" and so on, as one. It can't where one is missing or cut off.
void LeaveOutPartsOfTables(QStringList& names)
{
    constexpr int sectorSize = 2048;
    QStringList tables = names;
    tables.removeIf([](const QString& name) { return !MatchesMask(NameInFolder(name), u"VTS_??_0.IFO"); });
    for (const QString& table : std::as_const(tables)) {
        const auto isPart = [set = table.chopped(5)](const QString& name) { // "VTS_01_"
            return name.startsWith(set, Qt::CaseInsensitive) && MatchesMask(NameInFolder(name), u"VTS_??_?.VOB");
        };
        int parts = 0, last = 0;
        bool isWhole = IsTableOfFilms(table);
        for (const QString& name : std::as_const(names)) {
            if (!isPart(name))
                continue;
            const int number = name[name.size() - 5].digitValue(); // 0: a menu
            const auto found = LookAt(name);
            isWhole &= found && found->Size % sectorSize == 0;
            parts += number > 0;
            last = std::max(last, number);
        }
        if (isWhole && parts == last)
            names.removeIf(isPart);
        else if (parts > 0)
            names.removeOne(table);
    }
}

void AddMedia(
    const std::vector<FolderName>& listing, const TPlayListSettings& settings, std::vector<TPlayListEntry>& entries)
{
    std::vector<TPlayListEntry> found;
    QStringList names = MediaNames(listing, settings.MediaFileMask);
    LeaveOutPartsOfTables(names);
    for (const QString& name : std::as_const(names)) {
        std::vector<TPlayListEntry> listed;
        if (IsPlaylistFile(name, false, settings))
            listed = settings.ReadList(name);
        if (listed.empty() && !MatchesMask(name, u"*.RAR;*.ZIP")) // else it holds papers, photos or subtitles
            listed.push_back({ name });
        std::ranges::move(listed, std::back_inserter(found));
    }
    LeaveOutFilesOf(found, found);
    std::ranges::move(found, std::back_inserter(entries));
}

TPlayListSettings ForPhotos(TPlayListSettings settings)
{
    settings.MediaFileMask = photoMask + u';' + otherPhotoMask;
    return settings;
}

// The others would end a slide show, so they count where there is nothing else.
void PreferSlides(std::vector<TPlayListEntry>& photos)
{
    const auto isSlide = [](const TPlayListEntry& photo) {
        return MatchesMask(NameInFolder(photo.FileName), photoMask);
    };
    if (std::ranges::any_of(photos, isSlide))
        std::erase_if(photos, std::not_fn(isSlide));
}

// A disc is named after its folder.
QString WithoutSlash(const QString& folder)
{
    return folder.size() > 1 && folder.endsWith(u'/') ? folder.chopped(1) : folder;
}

// One entry for the disc, not one for each of its files. An empty one: the folder holds none.
TPlayListEntry DvdIn(const QString& folder, const std::vector<FolderName>& listing)
{
    for (const FolderName& entry : listing) {
        const QString name = NameInFolder(entry.Name);
        if (name.compare(u"VIDEO_TS.IFO", Qt::CaseInsensitive) == 0 && entry.MayBeFile())
            return { entry.Name, NameInFolder(folder.section('/', 0, -2)) };
        if (name.compare(u"VIDEO_TS", Qt::CaseInsensitive) != 0 || !entry.IsFolder())
            continue;
        if (const QString table = FindIgnoringCase(entry.Name + "/VIDEO_TS.IFO"); !table.isEmpty())
            return { table, NameInFolder(folder) };
    }
    return {};
}

// Another system hides it. A note lies there beside each deleted film, and is called as a film too.
bool IsRecycleBin(const QString& folder)
{
    return NameInFolder(folder).compare(u"$RECYCLE.BIN", Qt::CaseInsensitive) == 0;
}

// Links may lead back up: each folder is walked once.
struct TFolderWalk {
    const TPlayListSettings& Settings;
    std::stop_token Stop;
    std::set<std::pair<uint64_t, uint64_t>> Seen;
    std::vector<TPlayListEntry> Entries;

    void Walk(const QString& folder)
    {
        const auto found = LookShortly(folder);
        if (!found || !Seen.emplace(found->Device, found->Identity).second || Stop.stop_requested()
            || IsRecycleBin(folder))
            return;
        std::vector<FolderName> listing = NamesIn(folder);
        for (FolderName& entry : listing) { // links, and all that some network folders have: "film.mkv" may be either
            if (entry.Kind == FolderName::Unknown && !NameInFolder(entry.Name).startsWith(u'.'))
                entry.Kind = entry.IsFolder() ? FolderName::Folder : FolderName::File;
        }
        if (const TPlayListEntry disc = DvdIn(folder, listing); !disc.FileName.isEmpty()) {
            Entries.push_back(disc);
            return;
        }
        AddMedia(listing, Settings, Entries);
        for (const FolderName& entry : listing) {
            if (!NameInFolder(entry.Name).startsWith(u'.') && entry.IsFolder())
                Walk(entry.Name);
        }
    }
};

} // namespace

bool IsPlaylistFile(const QString& fileName, bool acceptShortcut, const TPlayListSettings& settings)
{
    const QString extension = ExtensionOfFile(fileName).toUpper().remove(0, 1);
    if (extension.isEmpty())
        return false;
    if (extension == u"LNK")
        return acceptShortcut;
    const QString& chosen = settings.PlayListExtFilterMsg;
    const QStringView extensions = chosen.isEmpty() ? QStringView(u"ASX;M3U;PLS;VPL") : QStringView(chosen);
    const auto items = extensions.split(u';', Qt::SkipEmptyParts);
    return std::any_of(items.begin(), items.end(),
        [&](QStringView item) { return item.trimmed().compare(extension, Qt::CaseInsensitive) == 0; });
}

bool IsPhoto(const QString& fileName) { return MatchesMask(NameInFolder(fileName), everyPhotoMask); }

void LeaveOutFilesOf(const std::vector<TPlayListEntry>& sheets, std::vector<TPlayListEntry>& entries)
{
    std::set<QString> inSheets;
    for (const TPlayListEntry& entry : sheets) {
        if (entry.FileName.startsWith(u'<')) // "<240,481.52>" and the file
            inSheets.insert(entry.FileName.sliced(entry.FileName.indexOf(u'>') + 1));
    }
    std::erase_if(entries, [&](const TPlayListEntry& entry) { return inSheets.contains(entry.FileName); });
}

bool IsMediaFile(const QString& name, const QString& mask)
{
    const QString last = NameInFolder(name);
    const bool isRecordersTable = last.compare(u"VR_MANGR.IFO", Qt::CaseInsensitive) == 0; // beside "VR_MOVIE.VRO"
    return MatchesMask(last, mask) && !isRecordersTable
        && !(MatchesMask(last, u"*.DIF;*.SND") && KindOf(name).startsWith(u"text/"));
}

std::vector<TPlayListEntry> FolderFiles(const QString& folder, const TPlayListSettings& settings)
{
    const std::vector<FolderName> listing = NamesIn(folder);
    std::vector<TPlayListEntry> entries;
    AddMedia(listing, settings, entries);
    const TPlayListEntry disc = DvdIn(WithoutSlash(folder), listing);
    const bool isAlone = entries.empty() || FolderOfFile(disc.FileName) == FolderOfFile(entries[0].FileName);
    if (!disc.FileName.isEmpty() && isAlone) // other films may lie beside its folder
        return { disc };
    if (entries.empty()) {
        AddMedia(listing, ForPhotos(settings), entries);
        PreferSlides(entries);
    }
    return entries;
}

std::vector<TPlayListEntry> FolderTree(const QString& folder, const TPlayListSettings& settings, std::stop_token stop)
{
    if (!FolderExists(folder))
        return {};
    for (const TPlayListSettings& each : { settings, ForPhotos(settings) }) {
        TFolderWalk walk { each, stop, {}, {} };
        walk.Walk(WithoutSlash(folder));
        if (walk.Entries.empty())
            continue;
        if (each.MediaFileMask != settings.MediaFileMask)
            PreferSlides(walk.Entries);
        return std::move(walk.Entries);
    }
    return {};
}

// Songs and films of a CD are read from the drive alone; other films, from the folder where it is mounted.
static std::vector<TPlayListEntry> EntriesOfDrive(
    const QString& device, const TPlayListSettings& settings, std::stop_token stop)
{
    std::vector<TPlayListEntry> entries = settings.ReadList(device);
    const auto discs = MountedDiscs();
    const auto disc = std::ranges::find(discs, device, &MountedDisc::Device);
    return entries.empty() && disc != discs.end() ? FolderTree(disc->Folder, settings, std::move(stop))
                                                  : std::move(entries);
}

// Where a video CD is mounted, its films can't be read.
static std::vector<TPlayListEntry> FilmsOfMountedCD(const QString& folder, const TPlayListSettings& settings)
{
    const auto discs = MountedDiscs();
    const auto disc = std::ranges::find(discs, folder, &MountedDisc::Folder);
    const bool isVideoCD = disc != discs.end()
        && !(FindIgnoringCase(folder + "/MPEGAV").isEmpty() && FindIgnoringCase(folder + "/MPEG2").isEmpty());
    return isVideoCD ? settings.ReadList(disc->Device) : std::vector<TPlayListEntry>();
}

static std::optional<std::vector<TPlayListEntry>> EntriesOfShortcut(
    const QString& name, const TPlayListSettings& settings, std::stop_token stop)
{
    const QString target = TargetOfShortcut(name);
    if (FolderExists(target))
        return FolderTree(target, settings, std::move(stop));
    if (!MatchesMask(NameInFolder(target), settings.MediaFileMask))
        return {};
    return std::vector<TPlayListEntry> { { target } };
}

std::optional<std::vector<TPlayListEntry>> EntriesOfName(
    const QString& name, const TPlayListSettings& settings, std::stop_token stop)
{
    if (IsDrive(name))
        return EntriesOfDrive(name, settings, std::move(stop));
    if (!IsWebAddress(name) && FolderExists(name)) {
        auto films = FilmsOfMountedCD(name, settings);
        return films.empty() ? FolderTree(name, settings, std::move(stop)) : std::move(films);
    }
    if (!IsWebAddress(name) && ExtensionOfFile(name).compare(u".lnk", Qt::CaseInsensitive) == 0)
        return EntriesOfShortcut(name, settings, std::move(stop));
    if (!IsPlaylistFile(name, true, settings) && !MayBeDiscImage(name))
        return {};
    std::vector<TPlayListEntry> listed = settings.ReadList(name);
    return listed.empty() && !settings.IsSubtitleArchive(name) ? std::nullopt : std::optional(std::move(listed));
}

// A show that is to begin with a damaged photo begins with another one, so nobody would get past it. One whose disk
// doesn't answer is left to who opens it, since that holds up nobody.
static bool MayHoldPicture(const QString& name)
{
    const auto kind = std::make_shared<std::promise<QString>>();
    auto found = kind->get_future();
    RunInBackground([=] { kind->set_value(KindOf(name)); });
    if (found.wait_for(std::chrono::seconds(1)) != std::future_status::ready)
        return true;
    const QString known = found.get();
    return known.startsWith(u"image/") || known.startsWith(u"video/");
}

QString FileOfEntry(const QString& name) { return name.startsWith(u'<') ? name.sliced(name.indexOf(u'>') + 1) : name; }

QString FileThatHolds(const QString& entry)
{
    if (const auto packed = ParseArchiveEntry(entry))
        return packed->Archive;
    const auto track = FindDiscTrack(entry);
    return track ? track->Drive : entry;
}

bool TMissingFiles::Has(const QString& entry)
{
    const QString file = FileThatHolds(FileOfEntry(entry));
    if (!file.startsWith(u'/') || file.startsWith(u"//") || file.startsWith(u"/dev/"))
        return false;
    return !LookAt(file) && (errno == ENOENT || errno == ENOTDIR) && FindIgnoringCase(file).isEmpty()
        && !IsOfAbsentDisk(file);
}

QString TMissingFiles::FindIgnoringCase(const QString& name)
{
    const QString folder = FolderOfFile(name);
    const auto [names, isNew] = folders.try_emplace(folder);
    if (isNew) {
        for (const FolderName& entry : NamesIn(LookAt(folder) ? folder : FindIgnoringCase(WithoutSlash(folder)))) {
            QString& found = names->second[FoldedName(NameInFolder(entry.Name))];
            if (found.isEmpty())
                found = entry.Name;
        }
    }
    return names->second.value(FoldedName(NameInFolder(name)));
}

QString FolderNeighbour(const QString& entry, bool backward, const TPlayListSettings& settings)
{
    const QString fileName = FileThatHolds(entry);
    const bool goesRound = fileName != entry && settings.RepeatAlbum;
    if (IsWebAddress(fileName) || goesRound)
        return {};
    // Photos usually don't count as media, but one that was opened has the others for neighbours.
    const QString name = NameInFolder(fileName);
    const bool isPhoto = !MatchesMask(name, settings.MediaFileMask) && IsPhoto(name);
    QStringList names = MediaNames(NamesIn(FolderOfFile(fileName)), isPhoto ? everyPhotoMask : settings.MediaFileMask);
    names.removeIf([&](const QString& other) { return other != fileName && IsPlaylistFile(other, true, settings); });
    // It was deleted while it played; a broken link is listed. Archives and images don't count as media.
    if (!names.contains(fileName) && (fileName != entry || !LookAt(fileName))) {
        const auto next = std::ranges::find_if(
            names, [&](const QString& other) { return CompareNatural(NameInFolder(other), name) > 0; });
        names.insert(next, fileName);
    }
    qsizetype at = names.indexOf(fileName);
    if (at < 0)
        return {};
    do
        at += backward ? -1 : 1;
    while (isPhoto && at >= 0 && at < names.size() && !MayHoldPicture(names[at]));
    return names.value(at);
}
