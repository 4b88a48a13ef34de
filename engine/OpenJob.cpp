#include "engine/OpenJob.h"

#include "core/CompanionFiles.h"
#include "core/Extensions.h"
#include "core/archives/ArchiveEntry.h"
#include "core/texts/SharedTexts.h"
#include "engine/ContainerFile.h"
#include "engine/MediaLibraries.h"
#include "engine/ServerCertificate.h"
#include "engine/StreamFacts.h"
#include "engine/builder/PlugInSources.h"
#include "engine/discs/DvdOpening.h"
#include "engine/subtitles/SubtitleDiscovery.h"
#include "filterbase/graph/GraphTools.h"
#include "platform/disc/DiscTrack.h"
#include "platform/filters/ServerTrust.h"
#include "platform/filters/SplitterEvents.h"
#include "platform/text/Compare.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"
#include "platform/text/FolderNames.h"
#include "platform/threads/Unfinished.h"
#include "playlist/FolderFiles.h"
#include "playlist/MountedShares.h"
#include "sources/engines/RealMediaSource.h"
#include "sources/readers/AsyncFileReader.h"
#include "subtitles/streams/EmbeddedTracks.h"
#include "tags/ContainerTags.h"
#include "video/source/PictureFiles.h"

#include <QRandomGenerator>
#include <QRegularExpression>

#include <algorithm>
#include <cerrno>
#include <set>

namespace {

// These may hold a list instead of a film.
constexpr const char* doubtfulTypes[] = { ".URL", ".RAM", ".RM", ".ASF", ".WMV" };
constexpr int64_t longestDoubtful = 1 << 20;

constexpr int mostQuestions = 5; // about the servers on the way to one item

constexpr TMessage nothingToPlay { "NothingToPlayMsg", "이 폴더에는 재생할 파일이 없습니다." };

bool StartsWithHttp(const QString& name)
{
    return name.startsWith(u"http://", Qt::CaseInsensitive) || name.startsWith(u"https://", Qt::CaseInsensitive);
}

// A file that this person may not read isn't gone; reading it says why.
bool IsGone(const QString& name)
{
    return !IsDiscTrack(name) && FindIgnoringCase(NameOnMountedShare(name)).isEmpty() && !IsClosed(name);
}

Unfinished& brokenOff = *new Unfinished; // openings

bool HasEnd(const TUrlKind& address)
{
    return address.UrlChecked && address.UrlContentLength > 0 && !address.UrlIcyResponse && !address.UrlIcyBitRate;
}

std::vector<TPlayListEntry> ListInDoubtfulFile(const FileEntry& file)
{
    const QString extension = ExtensionOfFile(file.Name).toUpper();
    const bool isDoubtful = std::any_of(std::begin(doubtfulTypes), std::end(doubtfulTypes),
        [&](const char* type) { return extension == QLatin1String(type); });
    return isDoubtful && file.Size <= longestDoubtful ? EntriesOfListFile(file.Name) : std::vector<TPlayListEntry>();
}

} // namespace

size_t FirstToPlay(const std::vector<TPlayListEntry>& entries, const TPlayListSettings& lists)
{
    const TPlayListEntry& first = entries.front();
    const QString name = IsInArchive(first.FileName) ? first.Title : first.FileName;
    const bool draws = lists.IsShuffled(name) && RowThatWasFocused(entries) < 0;
    return draws ? QRandomGenerator::global()->bounded(quint32(entries.size())) : 0;
}

// ---- one item -------------------------------------------------------------------------------------

TOpenJob::TOpenJob()
    : Graph(std::make_shared<FilterGraph>())
{
}

TOpenJob::~TOpenJob()
{
    FilterGraph::LetGo(std::move(Graph));
    if (isBrokenOff)
        brokenOff.End();
}

void TOpenJob::Interrupt()
{
    if (!std::exchange(isBrokenOff, true))
        brokenOff.Begin();
    TJob::Interrupt();
    Graph->Interrupt();
}

void TOpenJob::Run()
{
    const std::lock_guard hold(running);
    if (std::exchange(Renderers ? isWired : isBuilt, true))
        return;
    try {
        if (Renderers) {
            Transforms = Renderers->Wire(*Graph, Context);
            return;
        }
        LoadMediaLibraries(); // it may be the first item
        Context.Subtitles = Subtitles.Streams = std::make_shared<TEmbeddedTracks>(*Context.Settings);
        Build();
        isBuilt = !IsMissing; // in its turn it may be there
        Subtitles.Fonts = CollectSubtitleStreams(*Graph);
    } catch (const std::exception& error) {
        Built.Outcome = E_FAIL;
        Fault = QString::fromUtf8(error.what());
    }
}

// Many television services send one stream at a time, and refuse the next while they still send the last.
void TFileJob::WaitForItemsBefore()
{
    constexpr std::chrono::milliseconds patience(500);
    (void)brokenOff.HaveEnded(patience, Stop.get_token());
    if (!Stop.stop_requested())
        (void)FilterGraph::AllGone(second / 2);
}

void TFileJob::Build()
{
    if (IsWebAddress(Request.FileName) && !IsAhead)
        WaitForItemsBefore();
    if (Stop.stop_requested() || FindListed() || IsMissing || Stop.stop_requested())
        return;
    if (!address.UrlUntrusted.isEmpty()) {
        Built.Outcome = CERT_E_UNTRUSTEDROOT;
        Untrusted = address.UrlUntrusted;
        return;
    }
    if (OpenDvd(*this)) // with its menus
        return;
    Open();
    const bool hasAskedServer = IsWebAddress(Request.FileName) && !IsInArchive(Request.FileName);
    const bool isExplained = Built.Outcome == E_LOGIN_CANCELLED || Built.Outcome == E_ACCESSDENIED;
    // Whatever the filters make of a server that doesn't answer, or refuses.
    if (Failed(Built.Outcome) && !isExplained && hasAskedServer && !address.UrlChecked)
        Built.Outcome = address.UrlForbidden ? E_ACCESSDENIED : VFW_E_NOT_FOUND;
    if (Built.Outcome == VFW_E_INVALID_FILE_FORMAT && !Built.Container.isEmpty()
        && HoldsOnlySubtitles(Request.FileName, Stop.get_token()))
        Built.Outcome = E_ONLY_SUBTITLES;
    if (Succeeded(Built.Outcome) && !Stop.stop_requested())
        ReadCompanions();
}

// The pieces of a film may lie on other servers than its list.
void TFileJob::Open()
{
    for (int questions = 0;; questions++) {
        const bool isAhead = IsAhead;
        ServerTrust::LeftPlace.clear();
        Built = SetUpGraph(*Graph, { Request.FileName, address, Context, SoundFiles, LaterEntries });
        const QString left = Succeeded(Built.Outcome) ? QString() : ServerTrust::LeftPlace;
        Untrusted = left.isEmpty() ? left : ExamineAddress(left, {}, Stop.get_token()).UrlUntrusted;
        if (Untrusted.isEmpty())
            return;
        Built.Outcome = CERT_E_UNTRUSTEDROOT;
        IsMissing = isAhead;
        if (isAhead || questions == mostQuestions || !TServerCertificate::AskWhetherToPlay(Untrusted, Stop.get_token()))
            return;
    }
}

// Says whether the name stands for others.
bool TFileJob::FindListed()
{
    const QString& name = Request.FileName;
    if (StartsWithHttp(name)) {
        const auto look = [&] {
            return ExamineAddress(name, ExtensionOfFile(name.section('?', 0, 0)).toUpper(), Stop.get_token());
        };
        const bool isAhead = IsAhead;
        address = look();
        for (int i = 0; i < mostQuestions && !isAhead && !address.UrlUntrusted.isEmpty()
             && TServerCertificate::AskWhetherToPlay(address.UrlUntrusted, Stop.get_token());
             i++)
            address = look();
        IsMissing = isAhead && !HasEnd(address);
        if (IsMissing)
            return false;
        Context.Server = address.Server;
        const QString place = address.Server->Url.isEmpty() ? address.Url : address.Server->Url; // behind redirects
        if (auto list = ReadList(address.Text, place, address.Extension); list && !address.Text.isEmpty())
            Listed = std::move(list->Entries);
        return !Listed.empty();
    }
    Request.FileName = NameOnMountedShare(name);
    if (IsWebAddress(name))
        return false;
    if (const QString found = FindIgnoringCase(name); !found.isEmpty()) // lists from other systems don't mind the case
        Request.FileName = found;
    const auto file = LookAt(name);
    if (!file) {
        IsMissing = IsGone(name);
        IsDiskAway = IsMissing && (IsGone(FolderOfFile(name)) || IsOfAbsentDisk(name));
        return false;
    }
    Listed = EntriesOfName(name, Lists, Stop.get_token()).value_or(ListInDoubtfulFile(*file));
    // What a shortcut names may be gone. In its turn that is said when it opens.
    const QString leadsTo = IsAhead && Listed.size() == 1 ? Listed.front().FileName : QString();
    IsMissing = leadsTo.startsWith(u'/') ? IsGone(leadsTo) : file->IsFolder && Listed.empty();
    return !Listed.empty();
}

// The file of a song on the web isn't at hand: its container's tags have to do.
static std::optional<TMediaTags> TagsOfContainer(const FilterGraph& graph)
{
    const auto source = FindFilterByInterface<IContainerTags>(graph);
    if (!source || (source->Tag("title") + source->Tag("artist")).isEmpty())
        return {};
    TMediaTags tags;
    tags.Title = source->Tag("title");
    tags.Artist = source->Tag("artist");
    tags.Album = source->Tag("album");
    tags.TrackText = source->Tag("track");
    tags.TrackNumber = tags.TrackText.section('/', 0, 0);
    tags.Year = source->Tag("date").left(4);
    tags.Genre = source->Tag("genre");
    tags.Comment = source->Tag("comment");
    return tags;
}

void TFileJob::ReadCompanions()
{
    const QString& name = Request.FileName;
    const auto download = IsWebAddress(name) ? FindFilterByInterface<IAMOpenProgress>(*Graph) : nullptr;
    const QString file = download ? download->CacheName() : IsWebAddress(name) ? QString() : name;
    if (const auto source = FindFilterByInterface<ISourceStreamAccess>(*Graph); source && source->SourceStream())
        Tags = ReadMediaTags(*source->SourceStream());
    else if (!file.isEmpty())
        Tags = ReadMediaTags(file);
    TNowPlaying facts;
    ReadStreamFacts(*Graph, facts);
    if (const auto plugIn = FindFilterByInterface<IPlugInPlayer>(*Graph)) {
        if (!Tags || Tags->Title.isEmpty())
            Tags.emplace(Tags.value_or(TMediaTags())).Title = plugIn->Title();
    } else if (!Tags && (!facts.IsFilm || Context.Options<TFileTypeOptions>().IsMusicFileName(name))) {
        if (QFile song; !file.isEmpty() && OpenFile(song, file, QIODevice::ReadOnly))
            Tags = ReadContainerTags(song); // it might have been a film; what it shows is a cover
        if (!Tags && IsWebAddress(name))
            Tags = TagsOfContainer(*Graph);
    }
    if (Tags && download && download->QueryProgress() < 1 && facts.Sound.BitRate == 0) { // the cache isn't whole
        const Time length = Graph->Duration();
        Tags->BitRate = length > 0 ? int(download->WholeSize() * 8 * millisecond / length) : 0; // kbit/s
    }
    if (facts.FrameRate > 0 && !Stop.stop_requested())
        SubtitleFrameRate = facts.FrameRate; // some subtitles count pictures
    if (Request.SearchSubtitles)
        FindSubtitles(facts.Parts);
}

// The film waits neither for a disk that sleeps nor for a server that is gone. What they have joins it later.
void TFileJob::FindSubtitles(const std::vector<TJoinedPart>& parts)
{
    constexpr std::chrono::milliseconds patience(500);
    for (const bool onlyBeside : { false, true }) {
        auto found = DiscoverInBackground(
            *Context.Settings, { Request.FileName, Request.SubtitleFile, PlayListIndex, parts, onlyBeside });
        if (found.wait_for(patience) == std::future_status::ready) {
            Subtitles.Files = found.get();
            return;
        }
        if (!onlyBeside)
            Subtitles.Late = std::move(found);
    }
}

void TLookJob::Run() { IsMissing = IsGone(Request.FileName); }

// ---- names that were chosen -----------------------------------------------------------------------

QString WhyNothingPlaysIn(const QString& folder)
{
    return IsGone(folder) ? Texts::ErrorMessage2 : IsClosed(folder) ? Texts::ClosedFolderMsg : nothingToPlay;
}

bool IsPoster(const QString& picture)
{
    static const QRegularExpression names("[-_. /](backdrop|banner|cover|fanart|folder|logo|poster|thumb)\\d*\\.\\w+$",
        QRegularExpression::CaseInsensitiveOption);
    return names.match(picture).hasMatch();
}

int PhotosLeftOut(const QString& folder, const std::vector<TPlayListEntry>& entries, const QString& musicTypes)
{
    const QString place = folder.endsWith(u'/') ? folder : folder + u'/';
    const bool hasFilm = std::ranges::any_of(entries, [&](const TPlayListEntry& entry) {
        const QString& name = entry.FileName;
        return FolderOfFile(name) == place && !IsPictureName(name) && !IsOfTypes(name, musicTypes);
    });
    return hasFilm ? int(std::ranges::count_if(CollectPictures(place), std::not_fn(IsPoster))) : 0;
}

bool IsAnyNamedAfter(const QStringList& subtitles, const QStringList& media)
{
    std::set<QString> names;
    for (const QString& name : subtitles)
        names.insert(FoldedName(name));
    return std::ranges::any_of(media, [&](const QString& name) {
        const QString start = FoldedName(WithExtension(name, u"."));
        const auto found = names.lower_bound(start);
        return found != names.end() && found->startsWith(start);
    });
}

// The films of a photo's folder are no series with it. Where photos count as media they have each other.
bool TListJob::IsPhotoAlone() const
{
    return Names.size() == 1 && IsPhoto(Names.front())
        && !MatchesExtensionMask(Lists.MediaFileMask, ExtensionOfFile(Names.front()));
}

// Action cameras and drones lay a small copy and a thumbnail beside each film, programs that save films from the web
// a description.
static bool IsBesideFilms(const QString& name) { return IsOfTypes(name, "DESCRIPTION;JSON;LRF;LRV;THM"); }

// "film.webp" beside "film.webm".
static void LeaveOutThumbnails(QStringList& names, const QString& mediaMask)
{
    std::set<QString> films;
    for (const QString& name : std::as_const(names)) {
        if (MatchesMask(NameInFolder(name), mediaMask) && !IsPhoto(name))
            films.insert(WithExtension(name, u""));
    }
    names.removeIf(
        [&](const QString& name) { return IsOfTypes(name, "WEBP") && films.contains(WithExtension(name, u"")); });
}

void TListJob::Run()
{
    const QStringList archives = TakeSubtitleArchives();
    if (!std::ranges::all_of(Names, IsBesideFilms))
        Names.removeIf(IsBesideFilms);
    LeaveOutThumbnails(Names, Lists.MediaFileMask);
    if (!Names.contains(First)) // a film that is left alone plays, not the first of its series
        First = Names.size() == 1 ? Names.front() : QString();
    HasOnlySubtitles = Names.isEmpty() && !SubtitleFile.isEmpty();
    if (HasOnlySubtitles)
        FindFilm();
    TTextList names;
    for (const QString& name : Names)
        names.Add(name);
    if (AddCompanions && !IsPhotoAlone())
        AddFolderFilesFor(names, WholeFolder, Lists.MediaFileMask, SubtitleMask);
    names.Sort(TTextList::ByText);
    for (int i = 0; i < names.GetCount() && !Stop.stop_requested(); i++)
        AddName(names.Get(i));
    if (names.GetCount() > 1) // a list by itself may have a part and the whole
        LeaveOutFilesOf(Entries, Entries);
    const auto first = std::ranges::find_if(Entries, [this](const TPlayListEntry& entry) {
        return entry.FileName == First || entry.FileName.endsWith(u'>' + First); // its sheet stands for it
    });
    if (first != Entries.end())
        First = first->FileName;
    if (First.isEmpty() && !Entries.empty())
        First = Entries.front().FileName;
    const auto own = std::ranges::find_if(
        archives, [this](const QString& archive) { return IsAnyNamedAfter({ archive }, { First }); });
    if (SubtitleFile.isEmpty() && own != archives.end()) // a film finds files by itself, but no archives
        SubtitleFile = *own;
    const bool isFile = First.startsWith(u'/') && !First.startsWith(u"//"); // else it may be a device
    IsMissing = isFile && Names == QStringList(First) && IsGone(First);
}

QStringList TListJob::TakeSubtitleArchives()
{
    QStringList archives;
    Names.removeIf([&](const QString& name) {
        const bool isOne = Lists.IsSubtitleArchive(name);
        if (isOne)
            archives += name;
        return isOne;
    });
    if (archives.isEmpty())
        return {};
    const bool findTheirOwn = EachFindsItsOwn || (Names.size() > 1 && IsAnyNamedAfter(archives, Names));
    if (SubtitleFile.isEmpty() && !findTheirOwn)
        SubtitleFile = archives.front();
    return archives;
}

void TListJob::AddName(const QString& name)
{
    const bool isFile = !Names.contains(name); // found beside the chosen one, which doesn't wait for a look at it
    if (isFile && !IsMediaFile(name, Lists.MediaFileMask))
        return;
    auto listed = isFile && !IsPlaylistFile(name, true, Lists) && !MayBeDiscImage(name)
        ? std::nullopt
        : EntriesOfName(name, Lists, Stop.get_token());
    if (!listed) {
        Entries.push_back({ name });
        return;
    }
    if (listed->empty() && FolderExists(name))
        FolderProblem = WhyNothingPlaysIn(name);
    PhotosLeftOut += ::PhotosLeftOut(name, *listed, MusicTypes);
    if (name == First)
        First = listed->empty() ? QString() : (*listed)[FirstToPlay(*listed, Lists)].FileName;
    std::move(listed->begin(), listed->end(), std::back_inserter(Entries));
}

// "film.kor.smi" belongs to "film.avi", but "10.smi" not to "1.avi". Of the same name a film goes before its sound.
void TListJob::FindFilm()
{
    const QString subtitle = FoldedName(NameInFolder(SubtitleFile));
    std::pair<qsizetype, bool> closest(0, true);
    for (const FolderName& file : NamesIn(FolderOfFile(SubtitleFile))) {
        const QString name = NameInFolder(file.Name);
        const QString base = FoldedName(WithExtension(name, u""));
        const bool isMedia = file.Name != SubtitleFile && MatchesMask(name, Lists.MediaFileMask);
        const bool isFilm = !IsPlaylistFile(name, true, Lists) && !IsOfTypes(name, MusicTypes);
        const std::pair found(base.size(), isFilm);
        if (!isMedia || found <= closest || !subtitle.startsWith(base)
            || (subtitle.size() > base.size() && subtitle[base.size()].isLetterOrNumber()) || !file.MayBeFile())
            continue;
        closest = found;
        Names = { file.Name };
    }
    if (Names.isEmpty() && !LastFilm.isEmpty())
        Names = { LastFilm };
    First = Names.value(0);
}
