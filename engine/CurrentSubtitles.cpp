#include "engine/CurrentSubtitles.h"

#include "core/texts/SharedTexts.h"
#include "engine/EngineHost.h"
#include "engine/Errand.h"
#include "engine/FileTypes.h"
#include "engine/Playback.h"
#include "engine/SubtitleFileOptions.h"
#include "engine/builder/SeamlessOptions.h"
#include "engine/discs/DvdOpening.h"
#include "engine/renderers/RendererSetup.h"
#include "engine/renderers/TransformSetup.h"
#include "engine/subtitles/CaptionPutThread.h"
#include "engine/subtitles/SubtitleDiscovery.h"
#include "engine/subtitles/SubtitleSite.h"
#include "filterbase/graph/GraphTools.h"
#include "platform/disc/DvdNavigator.h"
#include "platform/filters/AddressReader.h"
#include "platform/filters/SplitterBase.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"
#include "platform/threads/Background.h"
#include "subtitles/StyledScript.h"
#include "subtitles/SubtitleArchive.h"
#include "subtitles/SubtitleSaving.h"
#include "subtitles/streams/EmbeddedTracks.h"
#include "subtitles/streams/SubtitleStreamSink.h"

#include <QGuiApplication>

namespace {

constexpr TMessage loadFailed { "LoadCaptionFailed", "자막을 읽지 못했습니다." };

int SlotOf(TCurrentSubtitles::TLoadMode mode) { return std::max(0, mode - TCurrentSubtitles::AddTrack); }

bool JoinsLines(TCurrentSubtitles::TLoadMode mode)
{
    return mode >= TCurrentSubtitles::Append && mode <= TCurrentSubtitles::OverlayOneClass;
}

int StartOfLastLine(const TSubtitleTrack& track)
{
    const int current = track.CurrentClass();
    return current < 0 || track.Classes[size_t(current)].Lines.empty()
        ? 0
        : track.Classes[size_t(current)].Lines.back().Start;
}

} // namespace

TCurrentSubtitles::TCurrentSubtitles(TPlayer& player, TSettingsStore& settings, IEngineHost& host)
    : TPlayerListener(player.Listeners)
    , Options(settings.Options().Get<TSubtitleFileOptions>())
    , player(player)
    , settings(settings)
    , host(host)
    , captions(std::make_shared<TCaptionSlots>(settings))
{
    const auto redraw = [this](const TOptionRow&) { RequestCaptionRedraw(); };
    settings.Options().Get<TCaptionOptions>().OnChange(this, redraw);
    for (int slot = 0; slot < captionSlots; slot++)
        SlotOptions(settings, slot).OnChange(this, redraw);
}

TCurrentSubtitles::~TCurrentSubtitles() = default;

// ---- tracks ---------------------------------------------------------------------------------------

const TSubtitleSet& TCurrentSubtitles::Set() const { return captions->Set; }

TSubtitleTrack* TCurrentSubtitles::GetSubtitleTrack(int number) const
{
    return number == -1 ? &Set().Current() : Set().Track(number);
}

bool TCurrentSubtitles::HasSubtitles() const
{
    std::lock_guard hold(SubtitleLock());
    return Set().Current().GetClassCount() > 0;
}

QStringList TCurrentSubtitles::UnreadableStreams() const { return streams ? streams->Unreadable() : QStringList(); }

bool TCurrentSubtitles::AreAwaited() const { return lateFiles.valid() && !folderAnswers.hasExpired(); }

void TCurrentSubtitles::Change(const std::function<void(TSubtitleSet&)>& change)
{
    {
        std::lock_guard hold(SubtitleLock());
        change(captions->Set);
    }
    RequestCaptionRedraw();
    player.Listeners.Tell(&TPlayerListener::SubtitlesChanged);
}

void TCurrentSubtitles::RememberLanguage()
{
    std::unique_lock hold(SubtitleLock());
    const QString language = Set().ShownLanguage();
    const bool isOverFile = Set().HasNamelessFile();
    const bool isTold = std::ranges::any_of(Set().Tracks,
        [](const auto& track) { return track->IsStream || track->NamesClasses || !track->FileClass.isEmpty(); });
    hold.unlock();
    if (!isTold) // such a film says nothing against the language chosen before
        return;
    auto& options = settings.Options().Get<TCaptionOptions>();
    options.ChosenLang.Set(language);
    options.ChosenTrack.Set(Set().CurrentNumber());
    options.ChosenOverFile.Set(isOverFile);
    options.ChosenOverLang.Set(options.DefLang2);
}

void TCurrentSubtitles::ShowRememberedLanguage(TSubtitleSet& set) const
{
    const auto& options = settings.Options().Get<TCaptionOptions>();
    const QString& language = options.ChosenLang;
    const QString& preferredThen = options.ChosenOverLang;
    const bool isOutdated = preferredThen != options.NotNoted && preferredThen != options.DefLang2;
    if (!isOutdated && !language.isEmpty() && (options.ChosenOverFile || !set.HasNamelessFile()))
        set.ShowLanguage(language, options.ChosenTrack);
}

void TCurrentSubtitles::ChooseFirstOnes(TSubtitleSet& set) const
{
    if (!isFileChosen)
        ShowRememberedLanguage(set);
    if (settings.Options().Get<TCaptionOptions>().SecAutoSelect)
        set.SelectSecondSubtitle();
}

void TCurrentSubtitles::Take(TFoundSubtitles found)
{
    const bool isKept = found.Files && found.Files->WasShown;
    captions = std::make_shared<TCaptionSlots>(settings);
    streams = std::move(found.Streams);
    lateFiles = std::move(found.Late);
    constexpr std::chrono::seconds longestSearch(30); // else a server is gone
    folderAnswers = QDeadlineTimer(found.Files ? std::chrono::seconds(0) : longestSearch);
    isFileChosen = found.IsFileChosen;
    TOption<bool>& isVisible = settings.Options().Get<TCaptionOptions>().Visible;
    if (isFileChosen)
        isVisible.Use(true); // they were perhaps switched off for other films, and stay so
    else if (!isKept)
        isVisible.Take(settings.OpenArea().ReadOptionValue(isVisible.Name, isVisible.Standard()));
    fonts = std::move(found.Fonts);
    Change([&](TSubtitleSet& set) {
        const auto& options = settings.Options().Get<TCaptionOptions>();
        if (found.Files)
            set = std::move(*found.Files);
        set.TakeStreams(streams ? streams->TakeNew() : TSubtitleDocuments());
        for (const auto& track : set.Tracks) {
            if (!isKept || track->IsStream)
                GiveFonts(*track);
        }
        if (std::exchange(set.WasShown, true))
            return;
        set.Slots[1].AllClasses = set.Slots[2].AllClasses = options.PutAllLang;
        ChooseFirstOnes(set);
    });
}

TSubtitleSet TCurrentSubtitles::Release() { return Set(); }

void TCurrentSubtitles::GiveFonts(TSubtitleTrack& track) const
{
    if (track.Script && fonts)
        track.Script->AddFonts(*fonts);
}

void TCurrentSubtitles::TakeLyrics(const QString& text)
{
    if (HasSubtitles())
        return;
    Change([&](TSubtitleSet& set) {
        TSubtitleTrack& document = *set.Tracks[0];
        QString lines = text;
        lines.replace(QChar(0), u'\n').replace("\r\n", "\n").replace(u'\r', u'\n');
        if (LoadTimedLyrics(document, lines))
            return;
        document.EnsureClass();
        const QString start = QStringLiteral("<SYNC Start=%1><P Class=") + document.GetClassName(0) + '>';
        constexpr QChar emptyLine(0xF8F7);
        int time = LyricsSyncBase;
        for (const QString& line : lines.split('\n'))
            document.Parser.InputLines +=
                start.arg(time++) + '\r' + (line.isEmpty() ? QString(emptyLine) : EscapeBrackets(line));
        document.FileName = "Lyric";
        document.Parser.Parse(true);
        document.ParseSami();
    });
}

Time TCurrentSubtitles::Position() const
{
    return isActive ? player.Playback->GetMediaPosition() + player.Playback->RangeStart() : 0;
}

// Until the next line begins. But two people may speak at once, and a sign may come and go while a line stands.
static int64_t HeardFor(const std::vector<TCaptionLine>& lines, int start, int64_t tail)
{
    constexpr int atOnce = 500; // ms
    int64_t end = start + 1;
    const auto first = std::ranges::lower_bound(lines, start, {}, &TCaptionLine::Start);
    for (auto i = size_t(first - lines.begin()); i < lines.size(); i++) {
        if (QStringView(lines[i].Text).trimmed().isEmpty())
            continue;
        const int64_t from = lines[i].Start, until = EndOfCaption(lines, i);
        if (from >= end || (from >= start + atOnce && until > end))
            return std::min(from, end + tail) - start;
        end = std::max(end, until);
    }
    return end + tail - start;
}

constexpr int64_t longestTail = 200; // ms

// A part that is repeated may hold this line alone, or several.
static bool IsHeardFor(int64_t part, const std::vector<TCaptionLine>& lines, int start)
{
    return std::abs(part - HeardFor(lines, start, longestTail)) <= longestTail;
}

static bool HasVanished(const TCaptionLine& line, int64_t now)
{
    return line.Duration >= 1 && int64_t(line.Start) + line.Duration < now;
}

std::optional<std::pair<Time, Time>> TCurrentSubtitles::LineTimes(int step) const
{
    constexpr int64_t justNow = 1000; // ms
    std::lock_guard hold(SubtitleLock());
    const TSubtitleTrack& track = Set().Current();
    const int current = track.CurrentClass();
    if (!isActive || current < 0)
        return {};
    const auto& [name, lines, offset, order] = track.Classes[size_t(current)];
    const int64_t shift = Set().SyncOffset + offset, now = Position() / millisecond - shift;
    TSmiArrayOfInt positions = track.PositionsAt(now + 1 + offset);
    int& last = positions[size_t(current)];
    // Who has just jumped to a line, or repeats it, goes back from that one, even if it was brief.
    const TNowPlaying& item = player.Now;
    const Time chosen = item.IsRepeating ? item.RepeatStart + player.Playback->RangeStart() : lastSought;
    const int64_t from = chosen / millisecond - shift, part = (item.RepeatEnd - item.RepeatStart) / millisecond;
    const int line = TSubtitleTrack::FindLine(from, lines);
    const bool isLine = line >= 0 && line <= last && lines[size_t(line)].Start == from;
    if (step == 0)
        last++; // a blank one may have begun last
    else if (step < 0 && isLine && (item.IsRepeating ? IsHeardFor(part, lines, int(from)) : now < from + justNow))
        last = line;
    else if (step < 0 && last >= 0 && HasVanished(lines[size_t(last)], now))
        last++; // so it is the previous one; files have a blank one there, streams don't
    std::optional<int64_t> start;
    for (int left = std::max(1, std::abs(step)); left > 0; left--)
        start = step > 0 ? track.NextCaptionTime(positions) : track.PrevCaptionTime(positions);
    if (!start)
        return {};
    const auto index = size_t(last);
    const auto inItem = [&](int64_t ms) {
        return std::max<Time>(0, (ms + Set().SyncOffset) * millisecond - player.Playback->RangeStart());
    };
    const int64_t tail = track.Kind == TSubtitleTrack::Pictures ? 0 : longestTail;
    return std::pair(inItem(*start), inItem(*start + HeardFor(lines, lines[index].Start, tail)));
}

void TCurrentSubtitles::FindLine(int step, std::function<void()> then)
{
    constexpr std::chrono::seconds longest(3); // later, a jump would come as a surprise
    if (!isActive)
        return;
    if (search && search->Step == step) {
        search->IsTwice = true; // the second follows the first
        return;
    }
    search = { step, std::move(then), QDeadlineTimer(longest) };
    ReadLines();
}

void TCurrentSubtitles::Seeks(Time to)
{
    constexpr Time samePlace = 2 * second; // a slow seek may be told twice
    lastSought = to;
    if (search && std::abs(to - player.Playback->GetMediaPosition()) > samePlace)
        search.reset();
}

// Than its stream says.
Time TCurrentSubtitles::ShownLater(const TSubtitleTrack& track) const
{
    std::lock_guard hold(SubtitleLock());
    const int current = track.CurrentClass();
    return current < 0 ? 0 : (Set().SyncOffset + track.Classes[size_t(current)].Offset) * millisecond;
}

// The one that reads the streams of subtitles. On a disc it is for the disc's own program to say what comes next.
static std::shared_ptr<SplitterBase> FindLineSource(const TPlayer& player)
{
    const auto sinks = ListFiltersByInterface<TSubtitleStreamSink>(*player.Playback->Graph());
    Filter* const source = sinks.empty() || FindDvd(player) ? nullptr : GetUpstreamFilter(*sinks.front());
    return source ? Query<SplitterBase>(source) : nullptr;
}

// A film is read as far ahead as its lines show earlier, and further while somebody waits for the next one.
void TCurrentSubtitles::ReadLines()
{
    Time ahead = 0;
    {
        std::lock_guard hold(SubtitleLock());
        for (const auto& slot : Set().Slots) {
            if (const TSubtitleTrack* track = Set().Track(slot.Source); track && track->IsStream)
                ahead = std::max(ahead, -ShownLater(*track));
        }
    }
    if (!search && ahead == 0 && readsAhead == 0)
        return;
    const auto source = FindLineSource(player);
    if (search && !GoesOnSearching(source.get(), ahead)) {
        const TLineSearch found = *std::exchange(search, {});
        if (found.Then)
            found.Then();
        if (found.Then && found.IsTwice)
            return FindLine(found.Step, found.Then);
    }
    readsAhead = ahead;
    if (source)
        source->ReadAhead(ahead);
}

// False: the line is known, or nobody will find it. What is known behind a gap needn't be the next one.
bool TCurrentSubtitles::GoesOnSearching(SplitterBase* source, Time& ahead)
{
    constexpr Time step = 10 * second, farthest = 300 * second, disorder = second / 2;
    constexpr Time lookBacks[] = { 40 * second, 120 * second };
    if (!source || !Set().Current().IsStream)
        return false;
    const Time place = Position();
    const auto line = LineTimes(search->Step);
    const Time start = line ? line->first + player.Playback->RangeStart() - ShownLater(Set().Current()) : 0;
    const auto [from, to] = source->SubtitlesAround(place);
    if (line && (search->Step > 0 ? start + disorder <= to : start >= from))
        return false;
    if (search->Step > 0) {
        const Time length = player.Playback->Graph()->Duration();
        const Time end = length ? std::min(place + farthest, length - second) : place + farthest;
        if (to < end && !search->Most.hasExpired()) {
            ahead = std::max(ahead, to - place + step);
            return true;
        }
        if (start > to)
            search->Then = {};
        return false;
    }
    const auto* const further = std::ranges::upper_bound(lookBacks, search->LooksBack);
    if (from <= 0 || search->Most.hasExpired())
        return false;
    // Looking through a film on a server would hold it up. What is known far behind a gap is hardly the previous line.
    if (IsWebAddress(player.Now.FileName)) {
        if (start + lookBacks[0] < from)
            search->Then = {};
        return false;
    }
    if (source->LookedBack() >= search->LooksBack) {
        if (further == std::end(lookBacks))
            return false;
        source->LookBack(search->LooksBack = *further);
    }
    return true;
}

// ---- files ----------------------------------------------------------------------------------------

// Where each part of a joined film has a file of its own, the one that a person opens is that of the part that plays.
int TCurrentSubtitles::StartOfPart() const
{
    Time start = 0;
    for (const TJoinedPart& part : player.Now.Parts)
        start = part.Start <= Position() ? part.Start : start;
    return player.Options<TSeamlessOptions>().SeamlessReadOneCaption ? 0 : int(start / millisecond);
}

int TCurrentSubtitles::TargetOf(TLoadMode mode) const
{
    if (mode < AddTrack)
        return Set().FileNumber();
    const int source = mode == AddTrack ? TSubtitleSet::noTrack : Set().Slots[size_t(SlotOf(mode))].Source;
    const TSubtitleTrack* track = Set().Track(source);
    return track && !track->IsStream && source != Set().CurrentNumber() ? source : TSubtitleSet::noTrack;
}

template <class Work, class Then> void TCurrentSubtitles::InBackground(Work work, Then then)
{
    RunInBackground(this, std::move(work),
        [=, item = std::weak_ptr(captions), errand = TErrand::Current(), this](const auto& answer) {
            const TErrand::TStep goesOn(errand);
            if (item.lock() == captions)
                then(answer);
        });
}

void TCurrentSubtitles::LoadSubtitleFiles(QStringList names, TLoadMode mode)
{
    if (names.isEmpty())
        return;
    const QString name = names.takeFirst();
    if (IsSubtitleExtension(".ZIP .RAR", name)) {
        LoadFromArchive(name, names, mode);
        return;
    }
    auto document = NewSubtitleDocument(settings, SlotOf(mode));
    TSubtitleLoading how { .Offset = StartOfPart() };
    if (std::lock_guard hold(SubtitleLock());
        JoinsLines(mode) && GetSubtitleTrack(TargetOf(mode))->GetClassCount() > 0) {
        document = std::make_shared<TSubtitleTrack>(*GetSubtitleTrack(TargetOf(mode)));
        how.Clear = false;
        how.AddSuffix = mode == OverlayOneClass;
        how.IsOverlay = mode == OverlayClasses;
        if (mode == Append) {
            how.Offset = StartOfLastLine(*document);
            how.ClassName = document->FileClass;
        }
    }
    if (mode == Reload) {
        how.Offset = GetSubtitleTrack()->FileOffset;
        how.ClassName = GetSubtitleTrack()->FileClass;
    }
    if (QGuiApplication::queryKeyboardModifiers() & (Qt::AltModifier | Qt::ShiftModifier | Qt::ControlModifier))
        how.Offset = 0; // a person wants the file's own times
    InBackground([=, &settings = settings] { return LoadSubtitleInto(*document, settings, name, how); },
        [=, this](bool isLoaded) {
            if (isLoaded)
                Join(document, name, mode);
            host.ShowMessage(NameInFolder(name) + '\n' + (isLoaded ? Texts::LoadCaptionFile : loadFailed));
            LoadSubtitleFiles(names, isLoaded ? AddTrack : mode);
        });
}

void TCurrentSubtitles::LoadFromArchive(const QString& name, const QStringList& later, TLoadMode mode)
{
    constexpr int64_t largestArchive = 512 << 20;
    const auto archive = std::make_shared<TSubtitleArchive>(QByteArray());
    const auto load = [=, item = std::weak_ptr(captions), this](const QString& entry) {
        if (item.lock() != captions) // the choice took until the next film
            return;
        InBackground([=, &settings = settings] { return ReadArchivedTrack(settings, *archive, entry); },
            [=, this](const TReadTrack& track) {
                const bool isLoaded = track.Problem.isEmpty();
                if (isLoaded)
                    Join(track.Value, {}, JoinsLines(mode) ? AddTrack : mode);
                host.ShowMessage(
                    NameInFolder(entry) + '\n' + (isLoaded ? Texts::LoadCaptionFile.Text() : track.Problem));
                LoadSubtitleFiles(later, isLoaded ? AddTrack : mode);
            });
    };
    InBackground(
        [=] {
            *archive = TSubtitleArchive(ReadFile(name, largestArchive).value_or(QByteArray()));
            return archive->Names();
        },
        [=, this](QStringList entries) {
            const auto& types = settings.Options().Get<TFileTypeOptions>();
            entries.removeIf([&](const QString& entry) {
                return !types.IsSubtitleFileName(entry)
                    || (IsSubtitleExtension(".IDX", entry) && archive->Has(WithExtension(entry, u".sub")));
            });
            if (entries.isEmpty())
                host.ShowMessage(NameInFolder(name) + '\n' + loadFailed);
            else if (entries.size() == 1 || !ChooseInArchive)
                load(entries.first());
            else
                ChooseInArchive(entries, load);
        });
}

// "http://host/film.smi" beside "http://host/film.mkv", or an address that a person has chosen before. The film doesn't
// wait for the answer.
void TCurrentSubtitles::LoadFromServer()
{
    const QString& film = player.Now.FileName;
    const auto& types = settings.Options().Get<TFileTypeOptions>();
    // A channel has no files beside it, and some servers end it when they are asked for one.
    const TPlayback& playback = *player.Playback;
    const auto address = FindFilterByInterface<AddressReader>(*playback.Graph());
    const bool isChannel =
        playback.IsStation() || (playback.GetMediaDuration() == 0 && address && !address->HasLength());
    const bool isOnServer = film.startsWith(u"http", Qt::CaseInsensitive) && IsWebAddress(film) && !isChannel
        && IsOfTypes(film, types.Video.Extensions + u';' + types.Other.Extensions);
    QStringList names(LastSubtitleOf(settings, film));
    if (!IsWebAddress(names[0])) {
        names.clear();
        for (const QStringView extension : { u".smi", u".srt", u".ass", u".vtt" }) {
            if (isOnServer)
                names += WithExtension(film, extension);
        }
    }
    if (names.isEmpty() || !Set().Tracks[0]->FileName.isEmpty())
        return;
    const auto document = NewSubtitleDocument(settings);
    InBackground(
        [=, &settings = settings] {
            return std::ranges::any_of(
                names, [&](const QString& name) { return LoadSubtitleInto(*document, settings, name); });
        },
        [=, this](bool isLoaded) {
            if (isLoaded && Set().Tracks[0]->FileName.isEmpty())
                Join(document, {}, ReplaceMain);
        });
}

// Not where the film has other subtitles by now.
void TCurrentSubtitles::TakeLateFiles()
{
    if (!lateFiles.valid() || lateFiles.wait_for(std::chrono::seconds(0)) != std::future_status::ready)
        return;
    const TSubtitleSet found = lateFiles.get();
    const TSubtitleTrack& shown = *Set().Tracks[0];
    const bool isOfTheTag = shown.FileName == "Lyric" && !shown.IsChanged();
    if ((!shown.FileName.isEmpty() && !isOfTheTag) || found.Tracks[0]->FileName.isEmpty())
        return;
    for (const auto& track : found.Tracks)
        Join(track, {}, track == found.Tracks[0] ? ReplaceMain : AddTrack);
    Change([this](TSubtitleSet& set) { ChooseFirstOnes(set); });
}

void TCurrentSubtitles::Adopt(std::shared_ptr<TSubtitleTrack> loaded) { Join(std::move(loaded), {}, ReplaceMain); }

void TCurrentSubtitles::Join(std::shared_ptr<TSubtitleTrack> loaded, const QString& name, TLoadMode mode)
{
    GiveFonts(*loaded);
    Change([&](TSubtitleSet& set) {
        int number = TargetOf(mode);
        if (number == TSubtitleSet::noTrack) {
            number = set.Add(loaded);
        } else {
            if (mode == Reload && !loaded->Script)
                loaded->SelectedClass = set.Track(number)->SelectedClass;
            set.Tracks[size_t(number)].swap(loaded);
        }
        if (mode != AddTrack || set.Current().FileName.isEmpty())
            set.Slots[size_t(SlotOf(mode))].Source = number;
        if (mode == ReplaceMain)
            set.SyncOffset = 0;
        if (mode == ReplaceMain && settings.Options().Get<TCaptionOptions>().SecAutoSelect)
            set.SelectSecondSubtitle();
    });
    if (SlotOf(mode) == 0)
        player.Listeners.Tell(&TPlayerListener::SubtitlesLoaded, name);
}

// ---- the way to the picture -----------------------------------------------------------------------

void TCurrentSubtitles::ItemOpened()
{
    if (const auto disc = FindDvd(player))
        captions->PositionOf = [disc = std::weak_ptr(disc)](Time inGraph) {
            const auto playing = disc.lock();
            return playing ? playing->PositionInTitle(inGraph) : inGraph;
        };
    isActive = true;
    RequestCaptionRedraw();
    LoadFromServer();
}

std::shared_ptr<ICaptionSource> TCurrentSubtitles::CaptionSource() const { return captions; }

void TCurrentSubtitles::ItemCloses()
{
    isActive = false;
    search.reset();
    lastSought = -1;
    readsAhead = 0;
    putThread.reset();
    if (TVideoTransform* transform = GetVideoTransform(player))
        transform->SetCaptionSource(nullptr); // its graph may take a while to end
    drawingTransform.reset();
    NoteShown();
}

void TCurrentSubtitles::Heartbeat(bool)
{
    if (!isActive)
        return;
    TakeLateFiles();
    if (const TSubtitleDocuments late = streams ? streams->TakeNew() : TSubtitleDocuments(); !late.empty()) {
        Change([&](TSubtitleSet& set) {
            const bool isFirst = set.Current().FileName.isEmpty();
            for (const auto& track : late) {
                GiveFonts(*track);
                if (const int number = set.Add(track); set.Current().FileName.isEmpty())
                    set.Slots[0].Source = number;
            }
            if (isFirst)
                ShowRememberedLanguage(set);
        });
    }
    ChoosePath(); // another renderer may have been chosen
    if (putThread)
        putThread->Wake(); // it sleeps while the film is paused; neither a seek nor the way on need bring a picture
    if (NoteShown() && !drawingTransform.expired())
        GetVideoTransform(player)->RedrawFrame();
    ReadLines();
}

void TCurrentSubtitles::RequestCaptionRedraw()
{
    if (!isActive)
        return;
    ChoosePath();
    NoteShown();
    if (putThread)
        putThread->Wake();
    if (!drawingTransform.expired())
        GetVideoTransform(player)->RedrawFrame();
}

void TCurrentSubtitles::SetCoveredBottom(int height)
{
    coveredBottom = height;
    if (putThread)
        putThread->SetLift(height);
}

// Nothing runs for an item without subtitles.
void TCurrentSubtitles::ChoosePath()
{
    const auto& options = settings.Options().Get<TCaptionOptions>();
    std::unique_lock hold(SubtitleLock());
    captions->StoredSize = player.Now.PictureSize;
    captions->SongLength = player.Playback->IsSound() ? player.Playback->GetMediaDuration() : 0;
    const bool hasAny = std::ranges::any_of(Set().Tracks, [](const auto& track) { return !track->Classes.empty(); });
    hold.unlock();

    const auto presenter = player.Renderers->Presentation.ShownPresenter();
    TVideoTransform* const transform = GetVideoTransform(player);
    const bool isShown = hasAny && options.Visible;
    const bool inPicture = isShown && transform && (options.DrawMode == TCaptionOptions::InPicture || !presenter);
    if (transform)
        transform->SetHasCaptions(HasSubtitles());
    const auto drawing = inPicture ? player.Renderers->Transforms().Video : nullptr;
    if (std::exchange(drawingTransform, drawing).lock() != drawing && transform) {
        transform->SetCaptionSource(inPicture ? captions : nullptr);
        transform->RedrawFrame();
    }

    const auto layers = isShown && !inPicture ? presenter : nullptr;
    if (putThread && putThread->Presenter() != layers)
        putThread.reset();
    if (!putThread && layers) {
        putThread = std::make_unique<TCaptionPutThread>(captions, *player.Playback->Graph(), layers);
        putThread->SetLift(coveredBottom);
    }
}

bool TCurrentSubtitles::NoteShown()
{
    const bool isShown = isActive && settings.Options().Get<TCaptionOptions>().Visible;
    const Time position = Position();
    bool isOther = false;
    for (int slot = 0; slot < captionSlots; slot++) {
        TShownCaptions now = isShown ? captions->ShownAt(slot, position) : TShownCaptions();
        if (now.Positions.empty()) // lyrics without times
            now.Text.clear();
        const TShownCaptions before = std::exchange(shown[size_t(slot)], now);
        if (now.Text != before.Text || now.ShownPositions != before.ShownPositions) {
            isOther = true;
            player.Listeners.Tell(&TPlayerListener::CaptionChanged, slot);
        }
    }
    return isOther;
}
