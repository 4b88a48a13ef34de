#include "engine/Playback.h"

#include "core/EqualizerBands.h"
#include "core/texts/MessageTable.h"
#include "core/texts/TimeTexts.h"
#include "engine/EngineHost.h"
#include "engine/KeyFrames.h"
#include "engine/OpenJob.h"
#include "engine/Opening.h"
#include "engine/PlaybackOptions.h"
#include "filterbase/graph/GraphTools.h"
#include "platform/disc/DvdRoles.h"
#include "platform/filters/SplitterEvents.h"
#include "platform/text/FileName.h"
#include "platform/threads/Background.h"
#include "platform/threads/Post.h"
#include "playlist/PlayList.h"

#include <QCoreApplication>

#include <cmath>

namespace {

constexpr TMessage leftBuffer { "LeftBufferMsg", "버퍼: %d초" };

constexpr int longWait = 1; // heartbeats; a seek or a quick opening needs no notice

// A disc's menu waits for a button as it is, and paused it would take none.
bool ShowsDiscMenu(const FilterGraph& graph)
{
    const auto disc = FindFilterByInterface<IDvdInfo>(graph);
    return disc && disc->Place().Domain == DvdPlace::Menu;
}

} // namespace

TPlayback::TPlayback(TPlayer& player, TSettingsStore& settings, IEngineHost& host)
    : Options(settings.Options().Get<TPlaybackOptions>())
    , player(player)
    , host(host)
{
    if (Options.AudioPitchReset && Options.AudioPitch != normalRate)
        Options.AudioPitch.Set(normalRate);
    Options.AudioPitch.Hold(); // the rate belongs to this run, whichever profile is chosen
    player.Now.Rate = Options.AudioPitch;
    TakeOptions();
    FollowSoundOptions();
    endTimer.setSingleShot(true);
    endTimer.setTimerType(Qt::PreciseTimer);
    QObject::connect(&endTimer, &QTimer::timeout, [this] {
        if (HasRepeatEnd())
            CheckPosition();
        CheckSkippedEnd();
    });
    frameTimer.setSingleShot(true);
    frameTimer.setTimerType(Qt::PreciseTimer);
    exactTimer.setSingleShot(true);
    QObject::connect(&exactTimer, &QTimer::timeout, [this] { GiveUpExactness(); });
    QObject::connect(&frameTimer, &QTimer::timeout, [this] { MakeSteps(); });
}

TPlayback::~TPlayback()
{
    starvedBeats = 0; // nobody is there to show it
    FilterGraph::LetGo(Detach());
}

void TPlayback::TakeOptions()
{
    // What ends the program is meant for the run in which it was chosen.
    for (TOption<int>* mode : { &Options.VideoPlayNextMode, &Options.AudioPlayNextMode }) {
        if (*mode >= ExitAfterItem && !mode->IsHeld())
            mode->Set(PlayDown);
    }
    for (TOption<int>* mode : { &Options.VideoCompOperation, &Options.AudioCompOperation }) {
        if (*mode == PowerOffAtEnd && !mode->IsHeld())
            mode->Set(StopAtEnd);
    }

    TEqualizerBands bands;
    std::copy(Options.Equalizer.begin(), Options.Equalizer.end(), bands.begin());
    ApplyEqualizerBands(bands);
    loadedEqualizer = EqualizerRevision();
}

void TPlayback::StoreLevels()
{
    if (EqualizerRevision() == loadedEqualizer)
        return;
    const TEqualizerTables equalizer = CurrentEqualizer();
    for (size_t i = 0; i < Options.Equalizer.size(); i++)
        Options.Equalizer[i].Set(int(std::nearbyint(equalizer.Bands[i])));
    loadedEqualizer = equalizer.Revision;
}

// ---- the open item --------------------------------------------------------------------------------

void TPlayback::Take(std::shared_ptr<FilterGraph> opened, std::unique_ptr<ITransport> own, Time start, Time end)
{
    graph = std::move(opened);
    const bool isDisc = own != nullptr;
    transport = own ? std::move(own) : TransportOfGraph(*graph);
    guessesLength = !isDisc && transport->Duration() <= 0;
    graph->OnEvent([alive = std::weak_ptr(alive), this] {
        PostOnce(QCoreApplication::instance(), EC_COMPLETE, [alive, this] {
            if (!alive.expired())
                GraphNotify();
        });
    });
    SetRange(start, end);
    tooLongGap = IsWebAddress(player.Now.FileName) ? 0 : std::numeric_limits<Time>::max();
    wasTooLong = false;
    RepeatCount = Options.NorRepeatCnt;
    RepeatPasses = 0;
    heardBranch = 0;
    graphRate = graph->Rate();
    ApplySound();
    ApplyRate();
}

std::shared_ptr<FilterGraph> TPlayback::Detach()
{
    rangeStart = rangeEnd = 0;
    keyFrames.clear();
    lastSeekTarget.reset();
    wantedPlace.reset();
    exactTimer.stop();
    frameTimer.stop();
    framesLeft = 0;
    downloadBeats = 0;
    EndWaiting();
    endWaits = false;
    standsSince.reset();
    player.Now.Downloaded.reset();
    transport.reset();
    return std::exchange(graph, nullptr);
}

void TPlayback::SetRange(Time start, Time end)
{
    hasEnded = WasSeen = false;
    rangeStart = start;
    rangeEnd = end == 0 && start > 0 ? transport->Duration() : end;
    player.Now.Duration = GetMediaDuration();
    player.Now.CanSeek = transport->CanSeek() && player.Now.Duration > 0;
}

void TPlayback::SetKeyFrames(std::vector<Time> times)
{
    keyFrames = std::move(times);
    player.Now.HasKeyFrames = !keyFrames.empty();
}

Time TPlayback::GetMediaPosition() const
{
    return graph && !player.Now.IsOpening ? std::max<Time>(transport->Position() - rangeStart, 0) : 0;
}

Time TPlayback::GetMediaDuration() const
{
    if (!graph || player.Now.IsOpening)
        return 0;
    return rangeEnd > 0 ? std::max<Time>(rangeEnd - rangeStart, 0) : transport->Duration();
}

QString TPlayback::PositionTitleText() const
{
    const Time duration = GetMediaDuration();
    if (duration <= 0)
        return {};
    // On its way to a key frame the graph still names the place beside it, and a disc the one before.
    const auto target = lastSeekTarget ? lastSeekTarget : wantedPlace;
    const Time position = ShowsEnd() ? duration : target ? std::max<Time>(*target - rangeStart, 0) : GetMediaPosition();
    return QStringLiteral(" - [%1 / %2%]").arg(FormatSecondsText(position / second)).arg(position * 100 / duration);
}

void TPlayback::Expect(const std::shared_ptr<TOpenJob>& opening)
{
    expected = opening;
    EndWaiting();
}

void TPlayback::ShowWaiting(int percent)
{
    const QString text = QStringLiteral("Buffering: %1%").arg(percent);
    host.ShowTitle(text);
    host.ShowState(text);
}

// Says whether the notice of waiting was shown.
bool TPlayback::EndWaiting()
{
    const bool wasShown = std::exchange(starvedBeats, 0) > longWait;
    if (wasShown)
        host.ShowState({});
    return wasShown;
}

// A film whose table stands at its end may have to arrive whole before it opens.
void TPlayback::CheckOpening()
{
    const auto opening = expected.lock();
    if (!opening || !opening->Graph) // playing has it already
        return;
    for (const auto& source : ListFiltersByInterface<IAMOpenProgress>(*opening->Graph)) {
        if (const double arrived = source->QueryProgress(); arrived < 1 && ++starvedBeats > longWait)
            ShowWaiting(int(arrived * 100));
    }
}

void TPlayback::CheckBuffering()
{
    if (player.Now.IsOpening)
        CheckOpening();
    else if (!graph)
        EndWaiting();
    if (!graph || player.Now.IsOpening)
        return;
    constexpr int nearlyFull = 90;
    int filled = 100;
    for (const auto& source : ListFiltersByInterface<IBuffering>(*graph)) {
        if (source->IsStarved())
            filled = std::min(filled, source->Filled());
    }
    if (filled < nearlyFull) {
        if (++starvedBeats > longWait)
            ShowWaiting(filled);
    } else if (EndWaiting()) {
        host.ShowTitle(player.Now.Title);
    }
}

void TPlayback::CheckDownload()
{
    constexpr int64_t soon = 7; // seconds
    if (!graph || player.Now.IsOpening)
        return;
    const auto before = std::exchange(player.Now.Downloaded, std::nullopt);
    QString cache;
    for (const auto& source : ListFiltersByInterface<IAMOpenProgress>(*graph)) {
        cache = source->CacheName();
        const double share = source->QueryProgress();
        if (share >= 1)
            continue;
        player.Now.Downloaded = share;
        const auto length = source->PresentLength();
        const bool hasGap = length && *length < player.Now.Duration;
        const int64_t left = hasGap ? std::max<Time>(*length - transport->Position(), 0) / second : soon;
        if (left < soon && downloadBeats++ % 2 == 0)
            host.ShowMessage(leftBuffer.With(left));
    }
    if (before && !player.Now.Downloaded && player.Now.IsFilm && (Options.UseAVIKeyFrame || Options.UseDirKeyFrame))
        ReadKeyFramesOf(cache);
}

// The film has arrived, and its index can be read now.
void TPlayback::ReadKeyFramesOf(const QString& cache)
{
    const auto times = std::make_shared<std::vector<Time>>();
    RunInBackground([times, cache] { *times = ReadKeyFrames(cache, {}); },
        [this, times, alive = std::weak_ptr(alive), of = std::weak_ptr(graph)] {
            if (!alive.expired() && graph && of.lock() == graph)
                SetKeyFrames(std::move(*times));
        });
}

// ---- run and pause --------------------------------------------------------------------------------

void TPlayback::ShowState(TState state)
{
    player.Now.IsRunning = state == Running;
    player.Now.IsPaused = state == Paused;
    player.Listeners.Tell(&TPlayerListener::StatesChanged);
}

void TPlayback::ResumePlayback()
{
    if (!graph)
        return;
    (void)graph->Run();
    ShowState(Running);
}

void TPlayback::PausePlayback()
{
    if (!graph || ShowsDiscMenu(*graph))
        return;
    (void)graph->Pause();
    ShowState(Paused);
}

void TPlayback::PlayPause()
{
    if (player.Now.IsOpening)
        return;
    if (graph)
        player.Now.IsRunning ? PausePlayback() : ResumePlayback();
    else if (player.PlayList->Count() == 0 || !player.PlayList->PlayLoadedAlbum())
        host.ShowOpenDialog();
}

void TPlayback::ExecutePlayControl(TPlayControl control)
{
    TPlayList& list = *player.PlayList;
    switch (control) {
    case PlayPauseControl:
        PlayPause();
        break;
    case StopControl:
        player.Opening->EnterIdleState();
        break;
    case PreviousControl:
        list.PlayNextBackward(true, true);
        break;
    case NextControl:
        if (list.PlayNextForward(true, true))
            break;
        list.ClearEntryStates();
        list.PlayNextForward(true, false);
        break;
    }
}
