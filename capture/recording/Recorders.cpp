#include "capture/recording/Recorders.h"

#include "audio/effects/AudioFilter.h"
#include "audio/switchers/SoundSwitcher.h"
#include "audio/transform/AudioTransform.h"
#include "capture/CaptureFiles.h"
#include "capture/recording/Writers.h"
#include "core/texts/SharedTexts.h"
#include "engine/CurrentSubtitles.h"
#include "engine/EngineHost.h"
#include "engine/Playback.h"
#include "engine/PlaybackOptions.h"
#include "engine/SoundTracks.h"
#include "engine/renderers/RendererSetup.h"
#include "filterbase/graph/GraphTools.h"
#include "platform/filters/PictureDecoder.h"
#include "platform/filters/UprightFilter.h"
#include "platform/graph/FilterGraph.h"

constexpr TMessage picturesCapturedMsg { "CaptureStopingMsg", "%d장을 캡처했습니다." };
constexpr TMessage audioCaptureStartMsg { "AudioCaptureStartMsg", "소리 녹음을 시작합니다." };
constexpr TMessage audioCaptureStopMsg { "AudioCaptureStopMsg", "소리 녹음을 마쳤습니다." };
constexpr TMessage soundNotRecordedMsg { "AudoCaptureInitErrorMsg", "소리 녹음을 시작할 수 없습니다." };

static constexpr int normalRate = 1000;
static constexpr Time timeRounding = 2 * millisecond; // of a file, and of the seek to a first picture
static constexpr TMessage nothingCame { "CaptureNothingMsg", "캡처된 내용이 없습니다." };

static constexpr TMessage notCoded { "CaptureNotCodedMsg", "이 영상은 인코딩하지 않고 저장할 수 없습니다." };

// In recorded screens and slides the next picture may be long in coming, and the one on the screen has passed.
static bool IsNextPictureFar(const TPlayer& player)
{
    TVideoTransform* const transform = player.Now.IsFilm ? GetVideoTransform(player) : nullptr;
    const auto shown = transform ? transform->ShownPosition() : std::nullopt;
    const auto next = transform ? transform->PlaceAfter(TVideoTransform::On) : std::nullopt;
    return shown && next && *next - *shown > second / 2;
}

static bool WillRewind(const TPlayer& player, bool needsPictures = true)
{
    return player.Now.CanSeek && (player.Now.IsPaused || (needsPictures && IsNextPictureFar(player)));
}

static std::shared_ptr<PictureDecoder> DecoderOf(const TPlayer& player)
{
    const auto graph = player.Playback->Graph();
    return graph ? FindFilterByInterface<PictureDecoder>(*graph) : nullptr;
}

static QString FileAbove(Filter* filter)
{
    for (; filter; filter = GetUpstreamFilter(*filter)) {
        if (const auto source = Query<IFileSourceFilter>(filter))
            return source->FileName();
    }
    return {};
}

static QString FileOf(const TSoundTrack& track)
{
    const auto switcher = Query<TSoundSwitcher>(track.Switcher);
    const auto inputs = switcher ? switcher->Streams() : std::vector<InputPin*>();
    const OutputPin* const from = track.Input < std::ssize(inputs) ? inputs[size_t(track.Input)]->Peer() : nullptr;
    return FileAbove(from ? &from->filter : track.Splitter.get());
}

// The film's file has what comes before the first picture that is heard of, and another one may have the sound.
static TLeadWishes LeadOf(const TPlayer& player)
{
    TLeadWishes wishes { player.Now.IsDisc || player.Now.IsTelevision ? QString() : player.Now.FileName, {}, 0,
        PositionOnScreen(player) + player.Playback->RangeStart(),
        player.Renderers->Effects.AudioSyncOffset() * millisecond };
    const auto graph = player.Playback->Graph();
    const auto tracks = graph ? SoundTracks(*graph) : std::vector<TSoundTrack>();
    const auto chosen = std::ranges::find_if(tracks, &TSoundTrack::IsChosen);
    const QString file = chosen != tracks.end() ? FileOf(*chosen) : QString();
    wishes.SoundTrack =
        int(std::count_if(tracks.begin(), chosen, [&](const auto& each) { return FileOf(each) == file; }));
    if (const auto decoder = DecoderOf(player); decoder && file != FileAbove(decoder.get()))
        wishes.SoundFile = file;
    return wishes;
}

// A second set of them, for sound that comes past twice.
static std::function<void(TSoundBlock&)> EffectsOf(const TPlayer& player)
{
    const auto& options = player.Options<TAudioOptions>();
    const auto& playback = player.Options<TPlaybackOptions>();
    const TEffectWishes wishes { playback.AudioRmLeft, playback.AudioRmRight, playback.AudioMergeRL };
    return [&options, wishes, effects = std::make_shared<TAudioFilter>(options)](TSoundBlock& block) {
        block.ConvertTo(std::max(block.Format().Depth, br16BitInteger)); // as what plays
        if (!options.IgnoreAudioFilter)
            effects->Process(block, wishes);
    };
}

static Orientation TurnOf(const TPlayer& player)
{
    const auto decoder = DecoderOf(player);
    OutputPin* const above = decoder ? decoder->Input().Peer() : nullptr;
    return above ? UprightFilter::StillNeededAt(*above) : Orientation();
}

// A film's pictures and a song's cover; what moves to music doesn't.
static bool ComeWithTheItem(const TPlayer& player)
{
    const auto& transform = player.Renderers->Transforms().Video;
    return player.Now.IsFilm || (transform && transform->Graph() == player.Playback->Graph().get());
}

// Music's pictures come from a graph of their own, without times.
static TVideoTransform::TWatch TimedByTheSound(std::shared_ptr<FilterGraph> graph, TVideoTransform::TWatch take)
{
    return [graph = std::move(graph), take = std::move(take)](const TPlanarImage& picture, TWatchedSample sample) {
        if (graph)
            sample.start = sample.Position = graph->Position();
        take(picture, sample);
    };
}

TRecorder::TRecorder(TPlayer& player)
    : TPlayerListener(player.Listeners)
    , player(player)
    , options(player.Options<TCaptureOptions>())
{
}

TRecorder::~TRecorder()
{
    StopCapture();
    for (const auto& recording : unfinished)
        recording->WaitUntilOver();
}

bool TRecorder::HasPicturesOrSaysNo() const
{
    if (!GetVideoTransform(player))
        player.Host->ShowProblem(WhyNoPicture(player));
    return GetVideoTransform(player) != nullptr;
}

std::optional<TSoundFormat> TRecorder::SoundFormat() const
{
    const auto& transforms = player.Renderers->Transforms().Audio;
    const auto transform = transforms.empty() ? nullptr : Query<TAudioTransform>(transforms.front());
    return transform ? SoundFormatOf(transform->Output().Type()) : std::nullopt;
}

std::shared_ptr<TRecording> TRecorder::Begin(std::unique_ptr<IRecordingWriter> writer)
{
    StopCapture();
    current = latest = TRecording::Start(std::move(writer), [this, alive = QPointer<QObject>(this)](const auto& ended) {
        if (alive)
            Ended(ended);
    });
    return unfinished.emplace_back(current);
}

void TRecorder::TapSound(bool afterProcessing, bool rewinds)
{
    soundTap = std::make_shared<TSoundTap>(TSoundTap {
        afterProcessing ? TSoundTap::AfterProcess : TSoundTap::BeforeProcess,
        [recording = current](const TSoundBlock& block, Time position) { recording->TakeSound(block, position); } });
    soundTap->TakeBack = [recording = current](Time from) { recording->TakeBackSound(from); };
    const auto graph = player.Playback->Graph();
    if (!rewinds && graph)                   // what is heard next has passed already
        soundTap->Since = graph->Position(); // a DVD's position is that in its title
    player.Renderers->Effects.Outlets().AddTap(soundTap);
}

void TRecorder::TapPictures(TVideoTransform::TWatcher who, TVideoTransform::TWatch take)
{
    watcher = who;
    const bool isOfItem = ComeWithTheItem(player);
    watch = isOfItem ? std::move(take) : TimedByTheSound(player.Playback->Graph(), std::move(take));
    waitsForRewinding = WillRewind(player) && isOfItem;
    if (waitsForRewinding) // it watches, so that nothing comes before its picture
        watched = Query<TVideoTransform>(player.Renderers->Transforms().Video);
    else
        FollowTransform();
}

bool TRecorder::TapCodedPictures()
{
    const auto decoder = DecoderOf(player);
    if (!decoder || player.Now.IsDisc) // whose pictures come in pieces
        return false;
    tapped = decoder;
    decoder->SetSampleHook([recording = current, &input = decoder->Input()](const Sample& sample) {
        recording->TakeCoded({ sample, input.SegmentStart(), input.Rate() });
    });
    return true;
}

// What passes the transform is shown a few pictures later.
TVideoTransform::TWatch TRecorder::WatchOf(TVideoTransform& transform) const
{
    return [watch = watch, recording = current, &transform](const TPlanarImage& picture, const TWatchedSample& sample) {
        recording->HasShown(transform.ShownPosition());
        watch(picture, sample);
    };
}

void TRecorder::TellWhatIsShown()
{
    TVideoTransform* const transform = GetVideoTransform(player);
    const std::optional<Time> shown = transform ? transform->ShownPosition() : std::nullopt;
    current->HasShown(shown ? std::optional(*shown + timeRounding) : std::nullopt);
}

void TRecorder::FollowTransform()
{
    const auto transform = Query<TVideoTransform>(player.Renderers->Transforms().Video);
    watched = transform;
    if (transform)
        transform->Watch(watcher, WatchOf(*transform));
}

// A cover came before, and doesn't come again while its song plays.
void TRecorder::TakeCover()
{
    const auto transform = watched.lock();
    if (transform && !player.Now.IsFilm && ComeWithTheItem(player) && !WillRewind(player))
        transform->GrabShown(false, TimedByTheSound(player.Playback->Graph(), watch));
}

// What is seen and heard next has passed the transforms already. While it is paused nobody notices that it is fetched
// again, and the recording begins with the very picture on the screen.
void TRecorder::RewindIfPaused()
{
    if (!std::exchange(waitsForRewinding, false) && !WillRewind(player, false))
        return;
    const Time position = PositionOnScreen(player);
    // A picture that is still on its way would come before the first.
    if (const auto transform = watched.lock(); transform && ComeWithTheItem(player)) {
        const Time stale = transform->Input().SegmentStart();
        transform->Watch(watcher,
            [watch = WatchOf(*transform), &input = transform->Input(), stale,
                hasBegun = stale == position + player.Playback->RangeStart()](
                const TPlanarImage& picture, const TWatchedSample& sample) mutable {
                hasBegun |= input.SegmentStart() != stale;
                if (hasBegun)
                    watch(picture, sample);
            });
    }
    isRewinding = true;
    player.Playback->SeekTo(position, { true, false });
    isRewinding = false;
}

void TRecorder::StopCapture(bool itemEnded)
{
    if (const auto transform = std::exchange(watched, {}).lock())
        transform->Watch(watcher, {});
    if (const auto decoder = std::exchange(tapped, {}).lock())
        decoder->SetSampleHook({});
    watch = {};
    soundTap.reset();
    if (!current)
        return;
    TellWhatIsShown();
    std::exchange(current, nullptr)->Stop(itemEnded);
}

TRecordingProgress TRecorder::Progress() const { return latest ? latest->Progress() : TRecordingProgress(); }

// Another renderer brings another transform, and the fast modes none. Music's picture lacks one while it is built.
void TRecorder::Heartbeat(bool)
{
    if (!watch)
        return;
    TellWhatIsShown(); // the next picture may be long in coming
    if (!GetVideoTransform(player) && (player.Now.IsFilm || !player.Now.HasPicture)) {
        StopCapture();
        player.Host->ShowLoss(Texts::CaptureErrorMessage);
    } else if (watched.lock().get() != GetVideoTransform(player)) {
        FollowTransform();
    }
}

void TRecorder::Ended(const TRecording& recording)
{
    if (current.get() == &recording)
        StopCapture();
    std::erase_if(unfinished, [&](const auto& each) { return each.get() == &recording; });
    if (const TRecordingProgress result = recording.Progress(); !result.Failure.isEmpty())
        player.Host->ShowLoss(result.Failure);
    else
        player.Host->ShowMessage(result.FileName.isEmpty() ? nothingCame.Text() : EndText(result));
}

// ---- sound ----------------------------------------------------------------------------------------

bool TSoundRecorder::Start(const QString& fileName)
{
    if (!CanStart()) {
        player.Host->ShowProblem(soundNotRecordedMsg);
        return false;
    }
    const TAudioEncoderArray encoders =
        options.SoundEncoder ? LoadAudioEncoderPlugins(AudioEncoderFolder()) : TAudioEncoderArray();
    if (const TEncoderData* encoder = FindAudioEncoder(encoders, uint32_t(int(options.SoundEncoder))))
        Begin(MakeSoundWriter(fileName, *encoder));
    else
        Begin(MakeSoundWriter(fileName, { TSoundCodec(int(options.SoundCodec)), options.SoundBitRate }));
    Current()->HoldLatestSound();
    TapSound(options.SoundAfterProcessing, WillRewind(player, false));
    RewindIfPaused();
    player.Host->ShowMessage(audioCaptureStartMsg);
    return true;
}

void TSoundRecorder::ItemEnded()
{
    const TPlayback& playback = *player.Playback;
    const Time end = playback.RangeStart() + playback.GetMediaDuration();
    if (IsRecording() && playback.HasRange() && end != playback.Graph()->Duration())
        Current()->TakeBackSound(end); // the next song of the file is on its way to the ear
    StopCapture(true);
}

QString TSoundRecorder::EndText(const TRecordingProgress&) const { return audioCaptureStopMsg; }

// ---- clips ----------------------------------------------------------------------------------------

bool TClipRecorder::Start(const QString& fileName)
{
    if (!HasPicturesOrSaysNo())
        return false;
    TClipWishes wishes { fileName, TClipContainer(int(options.ClipContainer)), options.ClipEncoder,
        options.ClipQuality };
    if (const auto format = SoundFormat()) {
        wishes.Sound = { TSoundCodec(int(options.ClipSoundCodec)), options.ClipBitRate };
        wishes.SoundFormat = *format;
    } else if (options.ClipSoundCodec != NoSound && player.Now.Sound.Channels > 0) {
        player.Host->ShowProblem(soundNotRecordedMsg);
        return false;
    }
    if (options.ClipWithSubtitles)
        wishes.Captions = player.Subtitles->CaptionSource();
    if (player.Now.Rate != normalRate)
        player.Playback->ChangePlaybackRate(0);

    const bool isEncoded = options.ClipEncoder != NotEncoded;
    if (!isEncoded) {
        wishes.Lead = LeadOf(player);
        if (options.ClipAfterProcessing)
            wishes.Lead.Effects = EffectsOf(player);
        wishes.Turn = TurnOf(player);
    }
    const auto recording = Begin(MakeClipWriter(wishes));
    if (player.Now.IsFilm)
        recording->HoldUnseenPictures();
    if (!isEncoded && !TapCodedPictures()) {
        StopCapture();
        player.Host->ShowProblem(notCoded);
        return false;
    }
    if (wishes.Sound.Codec != NoSound)
        TapSound(options.ClipAfterProcessing, isEncoded && WillRewind(player));
    if (!isEncoded) {
        player.Host->ShowMessage(Texts::CaptureStartingMsg);
        return true;
    }
    TapPictures(options.ClipWithSubtitles ? TVideoTransform::CaptureDrawn : TVideoTransform::CapturePlain,
        [recording](
            const TPlanarImage& picture, const TWatchedSample& sample) { recording->TakePicture(picture, sample); });
    TakeCover();
    RewindIfPaused();
    player.Host->ShowMessage(Texts::CaptureStartingMsg);
    return true;
}

void TClipRecorder::Seeks(Time)
{
    if (!isRewinding)
        StopCapture();
}

void TClipRecorder::Heartbeat(bool isSlow)
{
    if (player.Now.Rate != normalRate)
        StopCapture();
    TRecorder::Heartbeat(isSlow);
}

QString TClipRecorder::EndText(const TRecordingProgress& result) const { return FileSavedText(result.FileName); }

// ---- series ---------------------------------------------------------------------------------------

bool TSeriesRecorder::Start(const QString& folder)
{
    if (!HasPicturesOrSaysNo())
        return false;
    const auto recording = Begin(MakeSeriesWriter({ folder + NameOfItem(player) + '_', options.SeriesFormat,
        options.SeriesHasSize ? QSize(options.SeriesWidth, options.SeriesHeight) : QSize(),
        options.SeriesWithSubtitles ? player.Subtitles->CaptionSource() : nullptr }));

    // Steps are counted from the first picture, so that they don't drift.
    const Time interval = options.SeriesHasInterval ? options.SeriesInterval * millisecond : 0;
    TapPictures(options.SeriesWithSubtitles ? TVideoTransform::GrabDrawn : TVideoTransform::GrabPlain,
        [recording, interval, first = std::optional<Time>(), lastStep = Time(-1)](
            const TPlanarImage& picture, const TWatchedSample& sample) mutable {
            if (sample.IsStill)
                return;
            if (interval > 0) {
                if (!first || sample.Position < *first) {
                    first = sample.Position;
                    lastStep = -1;
                }
                const Time step = (sample.Position - *first + timeRounding) / interval;
                if (std::exchange(lastStep, step) == step)
                    return;
            }
            recording->TakePicture(picture, sample);
        });
    RewindIfPaused();
    player.Host->ShowMessage(Texts::CaptureStartingMsg);
    return true;
}

QString TSeriesRecorder::EndText(const TRecordingProgress& result) const
{
    return picturesCapturedMsg.With(qlonglong(result.Pictures));
}
