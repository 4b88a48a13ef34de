#include "engine/NextSong.h"

#include "audio/SoundOutlets.h"
#include "audio/transform/AudioTransform.h"
#include "core/archives/ArchiveEntry.h"
#include "engine/FileTypes.h"
#include "engine/OpenJob.h"
#include "engine/Opening.h"
#include "engine/Playback.h"
#include "engine/PlaybackOptions.h"
#include "engine/StreamFacts.h"
#include "engine/builder/PlugInSources.h"
#include "engine/builder/SeamlessOptions.h"
#include "engine/renderers/RendererSetup.h"
#include "filterbase/graph/GraphTools.h"
#include "platform/filters/ServerTrust.h"
#include "platform/filters/SoundRenderer.h"
#include "platform/filters/SplitterEvents.h"
#include "platform/text/FileName.h"
#include "platform/threads/Background.h"
#include "playlist/PlayList.h"

namespace {

bool IsOnServerOf(const QString& song, const QString& next)
{
    return next.startsWith(u"http", Qt::CaseInsensitive) && IsWebAddress(next)
        && ServerTrust::ServerOf(next) == ServerTrust::ServerOf(song);
}

// On a slow line the song that plays needs all of it.
bool HasArrived(const FilterGraph& graph)
{
    return std::ranges::all_of(ListFiltersByInterface<IAMOpenProgress>(graph),
        [](const auto& download) { return download->QueryProgress() >= 1; });
}

bool GoOn(const std::vector<std::shared_ptr<SoundRenderer>>& ending,
    const std::vector<std::shared_ptr<SoundRenderer>>& beginning)
{
    return !ending.empty() && std::ranges::equal(ending, beginning, [](const auto& one, const auto& next) {
        return one->GoOnWith(*next);
    });
}

// An equaliser that begins anew would click.
void RingOn(const FilterGraph& ended, const FilterGraph& next)
{
    const auto from = FindFilterByInterface<TAudioTransform>(ended);
    const auto to = FindFilterByInterface<TAudioTransform>(next);
    if (from && to)
        to->GoOnFrom(*from);
}

} // namespace

TNextSong::TNextSong(TPlayer& player, TMakeJob make)
    : TPlayerListener(player.Listeners)
    , player(player)
    , makeJob(std::move(make))
{
}

QString TNextSong::Following() const
{
    constexpr Time lead = 8 * second; // a disk may have to wake up
    const TNowPlaying& now = player.Now;
    const TPlayback& playback = *player.Playback;
    const Time left = now.Duration - playback.GetMediaPosition();
    if (!playback.IsSound() || now.Duration <= 0 || left * 1000 / now.Rate > lead || !playback.PlaysToItsEnd()
        || player.Opening->IsUnderWay()
        || player.Options<TSeamlessOptions>().SeamlessCondition != TSeamlessOptions::Never)
        return {};
    QString next = player.PlayList->NextEntry().FileName;
    if (constexpr QStringView whole = u"<0,0>"; next.startsWith(whole)) // from a CUE sheet with a file for each song
        next.remove(0, whole.size());
    const bool isLocal = next.startsWith(u'/') && !next.startsWith(u"//") && !next.startsWith(u"/dev/"); // a drive
    const bool isPacked = IsInArchive(next) && IsInArchive(now.FileName);
    const bool isReachable = isLocal || isPacked || (IsOnServerOf(now.FileName, next) && HasArrived(*playback.Graph()));
    return isReachable && player.Opening->FileTypes.MayBeMusic(next) ? next : QString();
}

// Volume and rate are given to it when it plays.
unsigned TNextSong::OptionsRevision() const
{
    unsigned sum = 0;
    for (const TOptionGroup* group : player.Settings->Options().All())
        sum += group != &player.Playback->Options ? group->Revision() : 0;
    return sum;
}

void TNextSong::LookAhead()
{
    const QString next = Following();
    if (!entry.isEmpty() && (next != entry || options != OptionsRevision()))
        Drop();
    if (isReady && !isJoined)
        Join();
    if (next.isEmpty() || !entry.isEmpty() || !player.Now.IsRunning)
        return;
    entry = next;
    options = OptionsRevision();
    TOpenRequest request;
    request.FileName = next;
    job = makeJob(std::move(request), ends.get_token());
    if (job)
        Run(&TNextSong::ChooseRenderers);
}

void TNextSong::Run(void (TNextSong::*then)())
{
    RunInBackground([job = job] { job->Run(); },
        [this, then, started = std::weak_ptr(job), stop = ends.get_token()] {
            if (!stop.stop_requested() && job && started.lock() == job)
                (this->*then)();
        });
}

void TNextSong::ChooseRenderers()
{
    TNowPlaying facts;
    facts.FileName = job->Request.FileName;
    const bool isThere = job->Listed.empty() && !job->IsMissing && Succeeded(job->Built.Outcome);
    if (isThere)
        ReadStreamFacts(*job->Graph, facts);
    if (!isThere || facts.IsFilm || FindFilterByInterface<IPlugInPlayer>(*job->Graph)) {
        job.reset(); // whatever is wrong with it is said in its turn
        return;
    }
    std::swap(player.Now, facts); // the choice depends on the item
    job->Renderers = player.Renderers->Choose();
    std::swap(player.Now, facts);
    Run(&TNextSong::BecomeReady);
}

void TNextSong::BecomeReady()
{
    isReady = Succeeded(job->Built.Outcome);
    LookAhead();
}

// Otherwise a seek comes first, and the next song can't follow without a gap.
bool TNextSong::BeginsAtItsStart() const
{
    const TPlaybackOptions& playing = player.Playback->Options;
    const bool isSkipped = playing.SkipStarModet == TPlaybackOptions::SkipStart && !playing.UseSkipOnlyVideo;
    return !isSkipped && player.Opening->PlaceLeftIn(entry) == 0;
}

std::vector<std::shared_ptr<SoundRenderer>> TNextSong::Ending() const
{
    const TSoundOutlets& outlets = player.Renderers->Effects.Outlets();
    const bool isRecorded = outlets.IsTapped(TSoundTap::BeforeProcess) || outlets.IsTapped(TSoundTap::AfterProcess);
    auto renderers = ListFiltersByInterface<SoundRenderer>(*player.Playback->Graph());
    if (isRecorded || !std::ranges::all_of(renderers, &SoundRenderer::IsEnding)) // a recording ends with its item
        renderers.clear();
    return renderers;
}

bool TNextSong::GoesRound()
{
    const TPlayback& playback = *player.Playback;
    const bool isRepeated = player.Now.IsRunning && playback.IsSound()
        && playback.GetDirPlayMode() == TPlayback::RepeatItem && player.PlayList->PlayQueue().Count() == 0;
    if (!isRepeated || !playback.PlaysToItsEnd() || !playback.ComesBack() || player.Opening->IsUnderWay())
        return false;
    const auto ending = Ending();
    if (!GoOn(ending, ending))
        return false;
    RingOn(*playback.Graph(), *playback.Graph());
    return true;
}

void TNextSong::Join()
{
    if (const double rate = player.Playback->Graph()->Rate(); job->Graph->Rate() != rate) {
        (void)job->Graph->SetRate(rate); // until the next heartbeat
        return;
    }
    isJoined = BeginsAtItsStart() && GoOn(Ending(), ListFiltersByInterface<SoundRenderer>(*job->Graph));
    if (!isJoined)
        return;
    RingOn(*player.Playback->Graph(), *job->Graph);
    (void)job->Graph->Pause();
}

void TNextSong::Seeks(Time)
{
    if (isJoined)
        Drop();
}

void TNextSong::Drop()
{
    if (job)
        job->Interrupt();
    ends.request_stop();
    ends = {};
    job.reset();
    entry.clear();
    isReady = isJoined = false;
}

TNextSong::TOpened TNextSong::Take(const TOpenRequest& request)
{
    const bool isPlain = request.Start == 0 && request.RangeStart == 0 && request.RangeEnd == 0 && !request.IsReopened
        && request.JoinedParts.isEmpty() && request.SubtitleFile.isEmpty() && request.SearchSubtitles;
    TOpened opened;
    if (job && isPlain && player.Opening->ExternalAudioFiles.isEmpty() && request.FileName == entry
        && options == OptionsRevision()
        && std::ranges::none_of(ListFiltersByInterface<SoundRenderer>(*job->Graph), &SoundRenderer::IsBound))
        opened = { std::exchange(job, nullptr), std::exchange(ends, {}) };
    if (opened.Job)
        opened.Job->IsAhead = false;
    Drop();
    return opened;
}
