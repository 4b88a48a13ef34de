#include "engine/visual/Visualization.h"

#include "audio/VisualOptions.h"
#include "audio/visual/VisualizerManager.h"
#include "core/texts/SharedTexts.h"
#include "engine/CurrentSubtitles.h"
#include "engine/EngineHost.h"
#include "engine/Opening.h"
#include "engine/Playback.h"
#include "engine/StreamFacts.h"
#include "engine/TagTitle.h"
#include "engine/builder/registered/Registrations.h"
#include "engine/renderers/RendererSetup.h"
#include "engine/renderers/TransformSetup.h"
#include "filterbase/BuiltInFilters.h"
#include "filterbase/graph/GraphTools.h"
#include "platform/filters/PictureRenderer.h"
#include "platform/graph/Formats.h"
#include "playlist/PlayList.h"
#include "video/VideoOptions.h"
#include "video/source/PictureFiles.h"
#include "video/source/VideoSource.h"
#include "video/transform/Overlays.h"
#include "video/transform/VideoTransform.h"

TVisualization::TVisualization(TPlayer& player)
    : TPlayerListener(player.Listeners)
    , player(player)
{
    player.Visuals = this;
    OfferSlideShows();
}

TVisualization::~TVisualization()
{
    DropSecondGraph();
    RegisterBuiltInFilter(CLSID_VideoSource, {});
    player.Visuals = nullptr;
}

TVisualizerManager& TVisualization::VisualizerManager()
{
    if (!manager) {
        LoadRegistrations(*player.Settings); // among them those of others
        manager = std::make_shared<TVisualizerManager>(player.Settings->OpenIdentity());
    }
    manager->TakeNewEffects();
    return *manager;
}

// The job that opens a photo asks for the playlist. An item is given up before the player ends, and gets no answer
// then.
void TVisualization::OfferSlideShows()
{
    RegisterBuiltInFilter(CLSID_VideoSource, [&player = player](const TBuiltInRequest& request) {
        struct TAnswer {
            QStringList Names;
            bool GoesBack = false, GivesWay = false;
        };
        const auto asked = request.Context.Ask([&player, stop = request.Context.Stop] {
            TAnswer answer;
            if (stop.stop_requested())
                return answer;
            const TPlayList& list = *player.PlayList;
            const TEntryList& entries = list.AlbumEntries();
            for (int i = 0; i < entries.Count(); i++)
                answer.Names += entries.At(i).FileName;
            answer.GoesBack = list.IsGoingBack();
            answer.GivesWay = !list.HasOnlyNeighbours()
                && (list.PlayQueue().Count() > 0 || !std::ranges::all_of(std::as_const(answer.Names), IsPictureName));
            return answer;
        });
        return asked ? std::make_shared<TVideoSource>(request.Context, asked->Names, asked->GoesBack, asked->GivesWay)
                     : nullptr;
    });
}

// ---- starting and stopping ------------------------------------------------------------------------

enum { Always, UnlessMinimised, OnlyInFront, Never }; // "NotUseVisOnTray"

bool TVisualization::ComesWithMusic() const
{
    return IsRunning() && player.Options<TVisualOptions>().NotUseVisOnTray != Never;
}

bool TVisualization::IsWantedAtOpening()
{
    const auto& options = player.Options<TVisualOptions>();
    const TStageFacts stage = Stage();
    if (isChosen)
        return true;
    const bool needsPicture =
        (options.VisOnFullScreen && stage.IsLarge) || stage.HasOnlyPictureControls || player.Subtitles->HasSubtitles();
    if (needsPicture && !player.Now.ShowsCover)
        return true;
    const int rule = options.NotUseVisOnTray;
    return !stage.SkinWantsNoVisual && rule != Never && !(rule == UnlessMinimised && stage.IsMinimised)
        && !(rule == OnlyInFront && !stage.IsInFront);
}

void TVisualization::StartAudioVisualization()
{
    if (player.Now.IsFilm)
        isChosen = false;
    else if (IsWantedAtOpening())
        StartMusic();
}

void TVisualization::StopUnlessWanted()
{
    if (kind == Music && !IsWantedAtOpening())
        StopPictureSource();
}

void TVisualization::StartVisualization(bool alsoWithNextSongs)
{
    if (kind != Nothing || !player.Playback->Graph() || player.Now.IsFilm)
        return;
    isChosen = alsoWithNextSongs;
    StartMusic();
    player.Listeners.Tell(&TPlayerListener::PictureChanged);
    player.Listeners.Tell(&TPlayerListener::StatesChanged);
}

void TVisualization::StartMusic()
{
    VisualizerManager();
    kind = Music;
    if (player.Now.ShowsCover)
        TPicturePath::GiveScreen(*player.Playback->Graph(), nullptr);
    source = std::make_shared<TVideoSource>(
        TFilterContext { .Settings = player.Settings, .Stop = secondEnds.get_token() }, manager, player.Now.FileName);
    GiveTexts();
    BuildSecondGraph();
}

void TVisualization::ShowIdlePicture(const QImage& picture)
{
    if (!player.Now.FileName.isEmpty())
        return;
    DropSecondGraph();
    kind = Idle;
    source = std::make_shared<TVideoSource>(TFilterContext { player.Settings }, picture);
    BuildSecondGraph();
    player.Listeners.Tell(&TPlayerListener::PictureChanged);
}

void TVisualization::StopPictureSource()
{
    if (!secondGraph)
        return;
    isChosen &= kind != Music;
    DropSecondGraph();
    player.Now.HasPicture = false;
    player.Now.PictureSize = player.Now.ShownSize = {};
    if (player.Now.ShowsCover)
        player.Renderers->ShowItemAgain();
    player.Listeners.Tell(&TPlayerListener::PictureChanged);
}

// ---- the second graph -----------------------------------------------------------------------------

// It is wired on its own thread, since a renderer may be slow to make. The window has its size at once.
void TVisualization::BuildSecondGraph()
{
    secondGraph = std::make_shared<FilterGraph>();
    pictureSize = shownSize = PictureSizeOf(source->Output().Types().front());
    ShowFacts();

    const TFilterContext context { .Settings = player.Settings, .Stop = secondEnds.get_token() };
    const std::function<void(std::function<void()>)> post = [stop = context.Stop](std::function<void()> then) {
        Post(QCoreApplication::instance(), [stop, then] {
            if (!stop.stop_requested()) // so the graph is still wanted, and the player lives
                then();
        });
    };
    secondGraph->OnEvent([this, post] { post([this] { SecondGraphNotify(); }); });

    player.Renderers->SetUpSecondGraph = [this, post, context, source = source, graph = secondGraph.get()] {
        isWired = false;
        auto path = player.Renderers->ChooseForSecondGraph();
        graph->Later([this, post, context, source, path = std::move(path)](FilterGraph& graph) {
            if (context.Stop.stop_requested())
                return;
            (void)graph.Stop();
            if (!source->Graph()) {
                const auto plain = std::make_shared<PictureRenderer>(); // the chosen kind takes its place
                (void)graph.Add(source, "Simple Video Source");
                (void)graph.Add(plain, "Video Renderer");
                (void)graph.ConnectDirect(source->Output(), plain->Input());
            }
            const std::shared_ptr<Filter> transform = path.CreateVideoRenderer(graph, context);
            if (!source->Output().IsConnected())
                return graph.Notify({ EC_ERRORABORT, int32_t(VFW_E_CANNOT_RENDER) });
            post([this, transform] {
                player.Renderers->TakeSecondGraph(*secondGraph, transform);
                isWired = true;
                (void)secondGraph->Pause();
                Rest();
            });
        });
    };
    player.Renderers->SetUpSecondGraph();
}

void TVisualization::SecondGraphNotify()
{
    while (const auto event = secondGraph ? secondGraph->NextEvent() : std::nullopt) {
        if (event->code == EC_ERRORABORT) {
            StopPictureSource();
            player.Host->ShowMessage(Texts::DontConnectVideo);
        } else if (event->code == EC_VIDEO_SIZE_CHANGED) {
            TNowPlaying facts;
            ReadStreamFacts(*secondGraph, facts);
            if (!facts.HasPicture || (facts.PictureSize == pictureSize && facts.ShownSize == shownSize))
                continue;
            pictureSize = facts.PictureSize;
            shownSize = facts.ShownSize;
            ShowFacts();
            player.Listeners.Tell(&TPlayerListener::PictureChanged);
        }
    }
}

// The screen is free and empty at once; the graph ends when it can.
void TVisualization::DropSecondGraph()
{
    kind = Nothing;
    isPaused = isWired = false;
    feed.reset();
    source.reset();
    if (!secondGraph)
        return;
    std::exchange(secondEnds, {}).request_stop();
    player.Renderers->ForgetSecondGraph();
    TPicturePath::GiveScreen(*secondGraph, nullptr);
    if (player.Renderers->PictureScreen)
        player.Renderers->PictureScreen->Clear();
    FilterGraph::LetGo(std::move(secondGraph));
}

void TVisualization::ShowFacts()
{
    player.Now.HasPicture = true;
    player.Now.PictureSize = pictureSize;
    player.Now.ShownSize = shownSize;
}

// A paused graph costs nothing, and its transform still draws messages and controls. So a still never runs.
void TVisualization::Rest()
{
    if (kind != Music && kind != Slides)
        return;
    const TStageFacts stage = Stage();
    const bool isUnseen = stage.IsMinimised || stage.IsMinimumSize, rests = isUnseen || isPaused;
    source->SetStopped(isUnseen);
    if (kind == Slides)
        return RestSlides();
    source->SetHeld(!player.Now.IsRunning); // photos wait with their music
    if (const State wanted = rests ? State::Paused : State::Running; isWired && secondGraph->GetState() != wanted)
        (void)(rests ? secondGraph->Pause() : secondGraph->Run());
    if (rests)
        return feed.reset();
    if (!feed)
        feed.emplace(source->Sound()).Outlets = &player.Renderers->Effects.Outlets();
    feed->Listen(true);
}

void TVisualization::RestSlides()
{
    source->SetHeld(isPaused || !player.Now.IsRunning);
    if (TVideoTransform* transform = GetVideoTransform(player)) { // another renderer brings another
        transform->SetRestingSource([slides = std::weak_ptr(source)] {
            if (const auto alive = slides.lock())
                alive->DeliverAgain();
        });
        if (player.Now.IsRunning && transform->Overlays().IsMoving()) // it may have begun during a pause
            source->DeliverAgain();
    }
}

// Among films and songs the list says what follows a photo. Another photo comes within the show, with its transition.
void TVisualization::LeavePhoto()
{
    TPlayList& list = *player.PlayList;
    const bool isQueued = list.PlayQueue().Count() > 0;
    if (player.Playback->GetDirPlayMode() == TPlayback::RepeatItem && !isQueued)
        return;
    if (!nextPhoto.isEmpty()) // it is damaged
        list.RememberPlayedFile(nextPhoto);
    const TStageFacts stage = Stage();
    const bool isSeen = !stage.IsMinimised && !stage.IsMinimumSize;
    const QString next =
        isSeen && !isQueued && player.Playback->PlaysToItsEnd() ? list.NextEntry().FileName : QString();
    if (!IsPictureName(next)
        || list.AlbumEntries().FindAll(next).size() != 1) // a name that is listed twice has no place
        return player.Playback->PlaybackEnded();
    nextPhoto = next;
    list.SetEntryState(player.Now.FileName, true);
    source->GoOnTo(next);
}

void TVisualization::GiveTexts()
{
    TMediaTags tags = player.Now.Tags.value_or(TMediaTags());
    if (player.Playback->HasRange() || player.Playback->IsStation()) { // its tags are those of all its songs
        tags.Artist.clear();
        tags.TrackNumber.clear();
        tags.TrackText.clear();
        tags.Title = WithoutNumber(player.Now.Title);
    }
    QStringList lines;
    for (const QString& format : QString(player.Options<TVideoOptions>().SVAlbumInfo).split(u'\n')) {
        if (const QString line = FormatTagTitle(player, player.Now.FileName, tags, format).trimmed(); !line.isEmpty())
            lines += line;
    }
    source->SetTexts(player.Now.Title, lines);
}

// ---- what a person does ---------------------------------------------------------------------------

bool TVisualization::ShowsPictures() const
{
    return kind == Slides || (kind == Music && player.Options<TVisualOptions>().AudioVisScreen == TVideoSource::Album);
}

void TVisualization::Step(bool forward)
{
    if (ShowsPictures())
        source->StepPicture(forward);
    else if (kind == Music)
        manager->StepPreset(!forward);
}

void TVisualization::TogglePause()
{
    isPaused = !isPaused && source;
    Rest();
}

// ---- the item -------------------------------------------------------------------------------------

void TVisualization::ItemOpened()
{
    if (auto slides = FindFilterByInterface<TVideoSource>(*player.Playback->Graph())) {
        kind = Slides;
        source = std::move(slides);
        shownPhoto = player.Now.FileName;
        nextPhoto.clear();
        Rest();
    }
    if (source)
        GiveTexts();
}

void TVisualization::Seeks(Time)
{
    if (source)
        source->Sound()->FallSilent();
}

void TVisualization::ItemCloses()
{
    const TStageFacts stage = Stage();
    // Who shrinks the window to its panels has seen enough. A strip is unfolded again.
    isChosen &= !stage.IsMinimumSize || stage.IsFolded;
    DropSecondGraph();
}

void TVisualization::BecameIdle(bool) { DropSecondGraph(); }

void TVisualization::StatesChanged()
{
    if (kind == Idle && player.Now.IsOpening)
        DropSecondGraph();
}

void TVisualization::Heartbeat(bool isSlow)
{
    if (secondGraph)
        ShowFacts(); // whoever reads the item's streams afresh finds no picture there
    if (kind != Music && kind != Slides)
        return;
    Rest();
    const QString photo = kind == Slides && !player.Opening->IsUnderWay() ? source->FileName() : QString();
    if (!photo.isEmpty() && std::exchange(shownPhoto, photo) != photo) {
        nextPhoto.clear();
        player.Opening->GoOnTo(photo);
    }
    if (isSlow)
        GiveTexts();
    if (kind == Music && !player.Now.IsRunning)
        source->Sound()->FallSilent();
    if (feed)
        autoChange.Check(*manager, *player.Settings);
    if (!photo.isEmpty() && player.Now.IsRunning && !isPaused && source->HasStood())
        LeavePhoto(); // which may close the item
}
