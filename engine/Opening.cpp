#include "engine/Opening.h"

#include "core/AppPaths.h"
#include "core/Extensions.h"
#include "core/archives/ArchiveEntry.h"
#include "core/texts/SharedTexts.h"
#include "core/texts/TextRoutines.h"
#include "engine/ArchiveList.h"
#include "engine/EngineHost.h"
#include "engine/Errand.h"
#include "engine/GraphReport.h"
#include "engine/ListTags.h"
#include "engine/NextSong.h"
#include "engine/OpenJob.h"
#include "engine/OpenRoutes.h"
#include "engine/OpeningOptions.h"
#include "engine/OptionPresets.h"
#include "engine/Playback.h"
#include "engine/PlaybackOptions.h"
#include "engine/ServerCertificate.h"
#include "engine/TagTitle.h"
#include "engine/builder/OwnFilters.h"
#include "engine/builder/SeamlessOptions.h"
#include "platform/filters/ServerTrust.h"
#include "platform/text/FileName.h"
#include "platform/text/Log.h"
#include "platform/threads/Background.h"
#include "playlist/FolderFiles.h"
#include "playlist/PlayList.h"
#include "sources/engines/RealMediaSource.h"
#include "sources/midi/MIDISource.h"
#include "subtitles/CaptionOptions.h"

#include <QScopeGuard>

#include <cmath>

namespace {

constexpr int retryAfter = 2000; // ms
constexpr int deepestList = 5;   // a list may lead to another, but not to itself
constexpr TMessage playFailOpenNextFileMsg { "PlayFailOpenNextFileMsg", "열 수 없어서 다음 파일을 재생합니다." };

} // namespace

void SplitRange(TOpenRequest& request)
{
    QString& name = request.FileName;
    const qsizetype end = name.startsWith(u'<') ? name.indexOf(u'>') : -1;
    if (end < 0)
        return;
    constexpr double longest = 1e9;
    double from = 0, to = 0;
    if (WideScanf(name.left(end + 1), u"<%f,%f>", { &from, &to }) == 2 && from >= 0) {
        request.RangeStart = std::llround(std::min(from, longest) * second);
        request.RangeEnd = std::llround(std::clamp(to, 0.0, longest) * second);
    }
    name.remove(0, end + 1);
}

TOpening::TOpening(TPlayer& player, TSettingsStore& settings, IEngineHost& host)
    : Options(settings.Options().Get<TOpeningOptions>())
    , Presets(settings.Options().Get<TPresetOptions>())
    , FileTypes(settings.Options().Get<TFileTypeOptions>())
    , Addresses(settings)
    , player(player)
    , settings(settings)
    , host(host)
    , failures(player, Options)
{
    RegisterOwnFilters();
    ConnectPlayList(true);
    TSubtitleTrack::Fetch = [](const QString& url, int64_t atMost) { return FetchAddress(url, atMost); };
    TServerCertificate::AcceptedLate = [this](const QString& server) {
        if (server == failures.Unanswered.Server && !job)
            PlayEntry(QString(failures.Unanswered.Entry));
    };
    retryTimer.setSingleShot(true);
    QObject::connect(&retryTimer, &QTimer::timeout, [this] { PlayNextEntry(); });
    QObject::connect(&placeTimer, &QTimer::timeout, [this] { NotePlace(); });
    nextSong = std::make_unique<TNextSong>(player, [this](TOpenRequest request, std::stop_token stop) {
        const bool isUsual = ExternalAudioFiles.isEmpty() && profileBefore.isEmpty() && !JobOfOpeners(request.FileName)
            && PresetBeforeOpen(this->settings, request.FileName).isEmpty();
        const auto made = isUsual ? std::make_shared<TFileJob>() : nullptr;
        if (const QString name = request.FileName; made) {
            FillIn(*made, std::move(request), name, std::move(stop));
            made->IsAhead = true;
        }
        return made;
    });
}

TOpening::~TOpening()
{
    TServerCertificate::AcceptedLate = {};
    answer = {};
    CloseMedia();
    ConnectPlayList(false);
}

bool TOpening::AllGone(Time atMost)
{
    return BackgroundEnded(std::chrono::nanoseconds(atMost * 100)) && FilterGraph::AllGone(atMost);
}

// ---- jobs -----------------------------------------------------------------------------------------

template <class Job>
void TOpening::Start(std::shared_ptr<Job> started, void (TOpening::*finish)(const std::shared_ptr<Job>&))
{
    job = started;
    errand = TErrand::Current();
    // The worker has let go of it by then: when nobody waits for it any more, it is gone.
    const auto then = [this, started = std::weak_ptr(started), finish] {
        if (const auto done = started.lock(); done && done == job) {
            const TErrand::TStep goesOn(std::exchange(errand, nullptr));
            job.reset();
            (this->*finish)(done);
            if (!job)
                player.Playback->OpeningEnded();
        }
    };
    RunInBackground([started] { started->Run(); }, then);
    SayIfItTakesLong(player, [this, alive = std::weak_ptr(alive), started = std::weak_ptr(started)] {
        return !alive.expired() && job && job == started.lock();
    });
}

void TOpening::Abandon()
{
    if (const auto abandoned = std::exchange(job, nullptr))
        abandoned->Interrupt();
    if (const auto cancelled = std::exchange(errand, nullptr))
        cancelled->Cancel();
    if (const auto asker = std::exchange(answer, {}))
        asker(false);
}

// ---- the playlist ---------------------------------------------------------------------------------

void TOpening::ConnectPlayList(bool connect)
{
    TPlayList& list = *player.PlayList;
    if (!connect) {
        list.Settings = {};
        list.Play = {};
        list.Restart = {};
        list.IsOpen = {};
        list.JoinedParts = {};
        list.ShowNumber = {};
        list.ReadTags = {};
        list.InBackground = {};
        return;
    }
    list.Settings = [this] { return ListSettings(); };
    list.Play = [this](const TPlayListEntry& entry) { PlayEntry(entry.FileName); };
    list.Restart = [this] { return player.Playback->RestartItem(); };
    // After a failure the list goes on behind the item that failed.
    list.IsOpen = [this] { return failures.IsLatest || !player.Now.FileName.isEmpty(); };
    list.JoinedParts = [this] { return joinedParts; };
    list.ShowNumber = [this] {
        RefreshNumber();
        ShowListToPhotos();
    };
    list.InBackground = [alive = std::weak_ptr(alive)](std::function<void()> work, std::function<void()> then) {
        RunInBackground(std::move(work), [alive, then = std::move(then), errand = TErrand::Current()] {
            const TErrand::TStep goesOn(errand);
            if (!alive.expired())
                then();
        });
    };
    list.ReadTags = MakeTagReader(player);
}

TPlayListSettings TOpening::ListSettings() const
{
    TPlayListSettings list;
    const auto mode = player.Playback->GetDirPlayMode();
    list.DirPlayMode =
        mode <= TPlayback::RepeatItem ? TPlayListSettings::TDirPlayMode(mode) : TPlayListSettings::Forward;
    const auto& modes = player.Playback->Options;
    list.IsShuffled = [music = QString(FileTypes.Audio.Extensions), ofMusic = int(modes.AudioPlayNextMode),
                          ofFilms = int(modes.VideoPlayNextMode)](const QString& first) {
        return (IsOfTypes(first, music) ? ofMusic : ofFilms) == TPlayback::PlayRandom;
    };
    list.IsSong = [music = QString(FileTypes.Audio.Extensions)](const QString& name) { return IsOfTypes(name, music); };
    list.RepeatAlbum = player.Playback->GetAlbumPlayMode() == TPlayback::RepeatAlbum;
    list.FindPrevNextFile = Options.FindPrevNextFile;
    list.CheckPlayListDuplicate = Options.CheckPlayListDuplicate;
    list.AutoGetPlayListTitle = Options.AutoGetPlayListTitle;
    list.MediaFileMask = FileTypes.GetMediaFileMask();
    list.PlayListExtFilterMsg = SplitNames(FileTypes.PlayList.Extensions).join(';');
    list.ReadList = [mask = list.MediaFileMask](const QString& name) { return EntriesOfListOrArchive(name, mask); };
    list.IsSubtitleArchive = [mask = list.MediaFileMask,
                                 subtitles = SplitNames(FileTypes.Subtitle.Extensions).join(';')](
                                 const QString& name) { return IsSubtitleArchive(name, mask, subtitles); };
    return list;
}

// ---- what a person has chosen ---------------------------------------------------------------------

// A skin is put on, and subtitles alone join what plays.
bool TOpening::TakeWithoutListing(const QStringList& names)
{
    if (const auto skin = std::ranges::find_if(names, IsSkinFile); skin != names.end()) {
        host.InstallSkinFile(*skin);
        return true;
    }
    const auto isSubtitle = [this](const QString& name) { return FileTypes.IsSubtitleFileName(name); };
    if (!std::ranges::all_of(names, isSubtitle) || !player.Playback->Graph())
        return false;
    player.Options<TCaptionOptions>().Visible.Set(true); // they were perhaps switched off for another film
    player.Subtitles->LoadSubtitleFiles(names);
    return true;
}

std::shared_ptr<TListJob> TOpening::JobForNames(const QStringList& names) const
{
    const auto made = std::make_shared<TListJob>();
    QStringList subtitles;
    for (const QString& name : names)
        (FileTypes.IsSubtitleFileName(name) ? subtitles : made->Names) += name;
    made->EachFindsItsOwn = made->Names.size() > 1 && IsAnyNamedAfter(subtitles, made->Names);
    if (!made->EachFindsItsOwn)
        made->SubtitleFile = subtitles.value(0);
    made->AddCompanions = Options.OpenWithFileMode != TOpeningOptions::OnlyFile;
    made->WholeFolder = Options.OpenWithFileMode == TOpeningOptions::WholeFolder;
    made->Lists = ListSettings();
    made->SubtitleMask = SplitNames(FileTypes.Subtitle.Extensions).join(';');
    made->MusicTypes = FileTypes.Audio.Extensions;
    return made;
}

void TOpening::OpenList(TListRequest request)
{
    if (request.Names.isEmpty() || TakeWithoutListing(request.Names)) {
        if (request.Then)
            request.Then();
        return;
    }
    const auto started = JobForNames(request.Names);
    if (!request.SubtitleFile.isEmpty())
        started->SubtitleFile = request.SubtitleFile;
    if (started->Names.contains(request.FirstToPlay))
        started->First = request.FirstToPlay;
    else if (started->Names.size() == 1)
        started->First = started->Names.first();
    started->Start = request.Start;
    started->LastFilm = settings.OpenRoot().Open("LastCaptionKey").ReadString(started->SubtitleFile);
    StopRetrying();
    Abandon();
    if (request.Then)
        answer = [then = std::move(request.Then)](bool) { then(); };
    Start(started, &TOpening::FinishList);
}

void TOpening::FinishList(const std::shared_ptr<TListJob>& listed)
{
    if (!IsDoubtful(*listed))
        return PlayList(listed);
    doubted = listed;
    const auto trial = std::make_shared<TFileJob>();
    TOpenRequest request;
    request.FileName = listed->First;
    FillIn(*trial, std::move(request), listed->First, {});
    trial->IsAhead = true;
    Start<TOpenJob>(trial, &TOpening::FinishTrial);
}

// What plays isn't closed for a file of an unknown kind before that has been opened.
bool TOpening::IsDoubtful(const TListJob& listed) const
{
    const bool isFile = listed.First.startsWith(u'/') && !listed.First.startsWith(u"/dev/");
    return player.Playback->Graph() && listed.Entries.size() == 1 && isFile && !listed.IsMissing
        && !IsInArchive(listed.First) && !MatchesMask(NameInFolder(listed.First), FileTypes.GetMediaFileMask())
        && !(NeedsBusyPlugIn && NeedsBusyPlugIn(listed.First));
}

void TOpening::FinishTrial(const std::shared_ptr<TOpenJob>& tried)
{
    const auto listed = std::exchange(doubted, nullptr);
    const bool leadsOn = !tried->Listed.empty(); // an Internet shortcut
    if (!tried->IsMissing && (leadsOn || Succeeded(tried->Built.Outcome)))
        return PlayList(listed);
    if (const auto asker = std::exchange(answer, {}))
        asker(true);
    const QString& name = leadsOn ? tried->Listed.front().FileName : tried->Request.FileName;
    const TGraphReport report = ReportOf(*tried);
    host.ShowProblem(name + '\n' + (tried->IsMissing ? report.Sentence : report.ErrorText.section('\n', 0, 0)));
}

void TOpening::PlayList(const std::shared_ptr<TListJob>& listed)
{
    TListJob& done = *listed;
    const auto tell = qScopeGuard([asker = std::exchange(answer, {})] {
        if (asker)
            asker(true);
    });
    if (done.HasOnlySubtitles && player.Playback->Graph()) { // an archive had to be looked into first
        player.Options<TCaptionOptions>().Visible.Set(true);
        player.Subtitles->LoadSubtitleFile(done.SubtitleFile);
        return;
    }
    if (done.Entries.empty() || done.IsMissing) { // the playlist stays for what is there
        if (!player.Playback->Graph())
            BecomeIdle(Broken);
        const QString problem = (done.Names + QStringList(done.SubtitleFile)).value(0) + '\n'
            + (done.IsMissing                       ? Texts::ErrorMessage2.Text()
                    : !done.FolderProblem.isEmpty() ? done.FolderProblem
                                                    : Texts::DontOpenFile.Text());
        failures.NoteProblem();
        if (!player.Playback->EndsUnseen())
            host.ShowProblem(problem);
        return;
    }
    TPlayList& list = *player.PlayList;
    {
        const TPlayList::TUpdate update(list);
        ResetToDefaultAlbum(player);
        const int focused = RowThatWasFocused(done.Entries);
        const std::vector<int> places = list.AddEntries(std::move(done.Entries));
        if (focused >= 0)
            list.SelectRow(places[size_t(focused)]);
    }
    TOpenRequest request;
    request.FileName = done.First;
    request.Start = done.Start;
    request.SubtitleFile = done.SubtitleFile;
    Open(std::move(request));
    SayPhotosLeftOut(host, done.PhotosLeftOut);
}

void TOpening::OpenAddress(const QString& address)
{
    if (!address.trimmed().isEmpty())
        OpenFileList({ address.trimmed() });
}

// ---- one item -------------------------------------------------------------------------------------

void TOpening::PlayEntry(const QString& name, Time start)
{
    TOpenRequest request;
    request.FileName = name;
    request.Start = start;
    Open(std::move(request));
}

void TOpening::Open(TOpenRequest request) { Open(std::move(request), 0); }

void TOpening::Open(TOpenRequest request, int listDepth)
{
    StopRetrying();
    const QString name = request.FileName;
    SplitRange(request);
    if (IsWebAddress(request.FileName))
        request.FileName = NormalizeNsvStreamUrl(request.FileName.trimmed());
    if (AskFirst && AskFirst(request))
        return;
    if (!request.IsReopened) {
        if (MoveWithinItem(request, name))
            return;
        keptSubtitles.reset();
    }
    const bool plays = player.Playback->Graph() && !player.Playback->HasEnded();
    if (!plays || request.IsReopened || IsWebAddress(request.FileName) || JobOfOpeners(request.FileName)) {
        Replace(std::move(request), name, listDepth);
        return;
    }
    Abandon();
    if (player.PlayList->IndexOfFile(name) >= 0)
        player.PlayList->TryFile(name);
    answer = std::exchange(request.Then, {});
    const auto looking = std::make_shared<TLookJob>();
    looking->Request = std::move(request);
    looking->EntryName = name;
    Start(looking, &TOpening::FinishLook);
}

void TOpening::FinishLook(const std::shared_ptr<TLookJob>& looked)
{
    TOpenRequest& request = looked->Request;
    request.Then = std::exchange(answer, {});
    if (!looked->IsMissing) {
        Replace(std::move(request), looked->EntryName, 0);
        return;
    }
    TErrand::Fail(request.FileName + '\n' + Texts::ErrorMessage2);
    if (failures.TriesNext({ .IsAmongMusic = IsAmongMusic() }))
        RetryAfter(looked->EntryName);
    else
        host.ShowProblem(request.FileName + '\n' + Texts::DontOpenFile);
    if (request.Then)
        request.Then(false);
}

void TOpening::Replace(TOpenRequest request, const QString& name, int listDepth)
{
    auto [started, ends] = nextSong->Take(request);
    CloseMedia();
    if (const QString preset = PresetBeforeOpen(settings, request.FileName); !preset.isEmpty())
        SelectPresetOfItem(preset);
    BeginItem(request, name);

    answer = std::exchange(request.Then, {});
    const bool isOpenedAhead = started != nullptr;
    if (isOpenedAhead)
        itemEnds = ends;
    else
        started = JobOfOpeners(request.FileName);
    if (!started)
        started = std::make_shared<TFileJob>();
    if (!ExternalAudioFiles.isEmpty())
        player.Playback->RememberedSoundTrack = -1; // the person has just chosen another
    if (!request.IsReopened || !ExternalAudioFiles.isEmpty())
        soundFiles = std::exchange(ExternalAudioFiles, {});
    if (!isOpenedAhead) {
        started->SoundFiles = soundFiles;
        started->ListDepth = listDepth;
        FillIn(*started, std::move(request), name, itemEnds.get_token());
    }
    player.Playback->Expect(started);
    Start(started, &TOpening::FinishItem);
}

void TOpening::FillIn(TOpenJob& made, TOpenRequest request, const QString& name, std::stop_token stop) const
{
    const TPlayList& list = *player.PlayList;
    made.Context = { .Settings = &settings, .JoinedParts = request.JoinedParts, .Stop = std::move(stop) };
    made.Request = std::move(request);
    made.EntryName = name;
    made.Lists = ListSettings();
    made.PlayListIndex = list.IndexOfFile(name);
    const int mostParts = player.Options<TSeamlessOptions>().SeamlessNum; // one more tells that they are too many
    for (int row = made.PlayListIndex + 1; row > 0 && row < list.Count() && made.LaterEntries.size() < mostParts; row++)
        made.LaterEntries += list.GetEntryFileName(row);
}

std::shared_ptr<TOpenJob> TOpening::JobOfOpeners(const QString& name) const
{
    for (const TOpener& opener : openers) {
        if (auto made = opener(name))
            return made;
    }
    return nullptr;
}

// Another part of the file that is open, such as the next track of a CUE sheet, needs no new graph.
bool TOpening::MoveWithinItem(const TOpenRequest& request, const QString& newEntry)
{
    const bool isPart = request.RangeStart > 0 || request.RangeEnd > 0;
    if (!isPart || request.FileName != player.Now.FileName || !player.Playback->Graph() || job)
        return false;
    entryName = newEntry;
    player.PlayList->RememberPlayedFile(newEntry);
    ShowTitle(player.PlayList->GetTitleOfFile(newEntry));
    player.Now.IsRepeating = false; // that was a part of the other song
    player.Now.RepeatStart = player.Now.RepeatEnd = 0;
    player.Playback->PlayRange(request.RangeStart, request.RangeEnd, request.Start);
    if (request.Then)
        request.Then(true);
    NoteInList();
    return true;
}

void TOpening::BeginItem(const TOpenRequest& request, const QString& newEntry)
{
    Log("Opens ", request.FileName);
    failures.IsLatest = false;
    failures.Unanswered = {};
    sayWhyNot = {};
    entryName = newEntry;
    givenTitle.clear();
    joinedParts.clear();
    itemEnds = {};
    Addresses.AddUrlHistory(request.FileName);
    player.PlayList->RememberPlayedFile(newEntry);
    player.Now.FileName = request.FileName;
    player.Now.IsOpening = true;
    player.Now.Title = startPlay;
    host.ShowTitle(player.Now.Title);
    player.Listeners.Tell(&TPlayerListener::StatesChanged);
}

void TOpening::FinishItem(const std::shared_ptr<TOpenJob>& done)
{
    if (!done->Listed.empty()) {
        PlayListed(*done);
    } else if (done->IsMissing || Failed(done->Built.Outcome)) {
        Fail(*done);
    } else {
        ChooseRenderers(done);
        Start(done, &TOpening::Adopt);
    }
}

// The entries of a list take its place. Where there is but one, lists go on naming what it was found behind: a
// station's address may lead to another one tomorrow.
void TOpening::PlayListed(TOpenJob& done)
{
    if (done.ListDepth >= deepestList) {
        done.Built.Outcome = VFW_E_INVALID_FILE_FORMAT;
        Fail(done);
        return;
    }
    const size_t first = FirstToPlay(done.Listed, done.Lists);
    const int focused = RowThatWasFocused(done.Listed);
    TOpenRequest request;
    request.FileName = done.Listed[first].FileName;
    request.Start = done.Request.Start;
    request.SubtitleFile = done.Request.SubtitleFile;
    request.Then = std::exchange(answer, {});

    TPlayList& list = *player.PlayList;
    {
        const TPlayList::TUpdate update(list);
        const int place = list.IndexOfFile(done.EntryName);
        if (place >= 0 && done.Listed.size() == 1) {
            list.LeadOn(place, done.Listed.front());
            list.SelectRow(place);
        } else {
            const auto places = list.Unfold(done.EntryName, std::move(done.Listed));
            list.SelectRow(places[focused < 0 ? first : size_t(focused)]);
        }
    }
    Open(std::move(request), done.ListDepth + 1);
}

// ---- an item that doesn't play --------------------------------------------------------------------

bool TOpening::IsAmongMusic() const { return isMusic || FileTypes.MayBeMusic(entryName); }

void TOpening::RetryAfter(const QString& entry)
{
    player.PlayList->SetEntryState(entry, true);
    host.ShowTitle(playFailOpenNextFileMsg);
    const QString title = player.PlayList->GetTitleOfFile(entry);
    host.ShowMessage((title.isEmpty() ? DisplayNameOfPath(entry) : title) + ": " + playFailOpenNextFileMsg);
    const bool isQuick = IsPhoto(entry) && failures.PassesAtOnce(); // a phone may have hundreds in a row
    retryTimer.start(isQuick ? 0 : retryAfter);
}

void TOpening::LeaveFailed(bool triesNext)
{
    const QString entry = entryName;
    const bool isAmongMusic = IsAmongMusic();
    if (triesNext)
        retryTimer.start(retryAfter); // so the window stays as it is
    else
        failures.Forget();
    BecomeIdle(Broken);
    failures.IsLatest = true;
    failures.NoteProblem();
    player.Now.IsAfterMusic = isAmongMusic;
    if (triesNext)
        RetryAfter(entry);
}

void TOpening::BreakOff(const QString& problem)
{
    const bool hasPlayed = player.Playback->GetMediaPosition() >= second;
    failures.NoteBrokenOff(hasPlayed);
    const bool isLive = player.Now.IsTelevision || IsWebAddress(player.Now.FileName); // nobody wants another one
    const bool triesNext = failures.TriesNext({ .IsAmongMusic = IsAmongMusic(),
        .MayComeBack = hasPlayed,
        .StopsList = isLive && player.Now.Duration <= 0 && !player.Playback->EndsProgram(isMusic) });
    LeaveFailed(triesNext);
    if (triesNext)
        host.ShowMessage(problem);
    else if (!player.Playback->EndsUnseen())
        host.ShowProblem(problem);
}

void TOpening::Fail(const TOpenJob& done)
{
    Log("Doesn't play: ", [&] { return ReportOf(done).Text().simplified(); });
    const QString entry = entryName;
    failures.NoteUnopened(done.IsDiskAway && IsPhoto(entry));
    const bool isExplained = done.IsTelevision && !done.Fault.isEmpty();
    const bool lacksInstruments = done.Built.Outcome == E_NO_INSTRUMENTS && player.PlayList->Count() > 1;
    const bool triesNext = failures.TriesNext({ .IsAmongMusic = IsAmongMusic(),
        .MayComeBack = done.IsMissing,
        .IsChannel = IsWebAddress(entry) && IsOfTypes(entry, "ts"),
        .IsPhoto = IsPhoto(entry),
        .LacksInstruments = lacksInstruments,
        .StopsList = isExplained });
    const auto asker = std::exchange(answer, {});
    TErrand::Fail(done.Request.FileName + '\n' + (isExplained ? done.Fault : ReportOf(done).Sentence));
    LeaveFailed(triesNext);
    if (triesNext && IsPhoto(entry))
        sayWhyNot = [this, report = ReportOf(done)] { host.ShowReport(report); };
    if (!done.Untrusted.isEmpty())
        failures.Unanswered = { entry, ServerTrust::ServerOf(done.Untrusted) };
    if (asker)
        asker(false); // it may open another item, which then stops the timer
    if (done.Built.Outcome == E_LOGIN_CANCELLED || TServerCertificate::IsAsked(done.Untrusted))
        return; // whoever did it knows why nothing plays, or reads the question
    if (!triesNext && player.Playback->EndsUnseen())
        return;
    if (isExplained) {
        host.ShowProblem(done.Fault);
    } else if (lacksInstruments) {
        host.ShowMessage(ReportOf(done).ErrorText.section('\n', 0, 0));
    } else if (done.IsMissing && !triesNext) {
        host.ShowProblem(done.Request.FileName + '\n' + ReportOf(done).Sentence);
    } else if (!triesNext) {
        host.ShowReport(ReportOf(done));
    }
}

void TOpening::PlayNextEntry()
{
    host.ShowTitle(player.Now.Title); // there may be none
    player.PlayList->PlayPastFailure([this] {
        if (!player.Now.FileName.isEmpty()) // what played before a missing file plays on
            return;
        const auto say = player.Playback->EndsProgram(isMusic) ? nullptr : std::exchange(sayWhyNot, {});
        player.Playback->ListEnded();
        if (say && !job && player.Now.FileName.isEmpty())
            say();
    });
    if (!job && player.Now.FileName.isEmpty()) // there is none
        player.Listeners.Tell(&TPlayerListener::BecameIdle, Options.RestoreNormal);
}

void TOpening::StopRetrying() { retryTimer.stop(); }
