/*
 * Plays a movie over and over in a widget, with a filter graph built in the background and a tap
 * that copies out its pictures. Build starts the work, Take receives the outcome, and ApplyState
 * passes the volume and the wanted state to a finished graph. ReadEvents replaces the graph when a
 * pass ends. Work from other threads is posted to the application and dropped if its graph is no
 * longer the current one.
 */
#include "skin/controls/FlashMovie.h"

#include "engine/MediaLibraries.h"
#include "engine/renderers/Wiring.h"
#include "filterbase/graph/GraphTools.h"
#include "platform/filters/MachineFilters.h"
#include "platform/filters/PictureRenderer.h"
#include "platform/gpu/Screen.h"
#include "platform/graph/Formats.h"
#include "platform/threads/Background.h"
#include "platform/threads/Post.h"

namespace {

// Hands on each picture when it is due.
class TPictureTap : public RendererFilter {
public:
    explicit TPictureTap(std::function<void(QImage)> show)
        : show(std::move(show))
    {
    }

protected:
    bool AcceptsInput(const MediaType& type) const override
    {
        // Receive reads the frame as RGB32, so no other format may connect.
        return type.subtype == MEDIASUBTYPE_RGB32 && BitmapOf(type);
    }

    Result Receive(SampleRef sample) override
    {
        SetReady();
        if (!WaitForStreamTime(sample->start.value_or(0)))
            return S_FALSE;
        const Frame frame = FrameOf(sample);
        // The image only borrows the sample's memory, and it is shown later on another thread, so
        // it needs pixels of its own.
        if (frame.plane[0] && frame.pitch[0] > 0)
            show(QImage(frame.plane[0], frame.size.width(), frame.size.height(), frame.pitch[0], QImage::Format_RGB32)
                     .copy());
        end = sample->stop.value_or(0);
        return S_OK;
    }
    // Waits for the stop time of the last sample, so the last picture stays for its full length.
    void EndOfStream() override { WaitForStreamTime(end); }

private:
    const std::function<void(QImage)> show;
    Time end = 0; // the stream's thread only
};

Result BuildMovie(FilterGraph& graph, const QString& name, std::function<void(QImage)> show)
{
    LoadMediaLibraries();
    // The graph is first built as for any file, then its video renderer gives way to the tap. The
    // pin above must be found while the renderer is still connected.
    const std::shared_ptr<Filter> renderer = Succeeded(RenderFile(graph, name)) ? FindVideoRenderer(graph) : nullptr;
    OutputPin* from = renderer ? Above(*renderer) : nullptr;
    if (!from)
        return VFW_E_INVALID_FILE_FORMAT;
    const auto tap = std::make_shared<TPictureTap>(std::move(show));
    (void)graph.Remove(renderer);
    (void)graph.Add(tap, "Movie");
    return graph.ConnectDirect(*from, tap->Input());
}

} // namespace

TFlashMovie::TFlashMovie(QWidget& parent)
    : QWidget(&parent)
{
    setAttribute(Qt::WA_TransparentForMouseEvents);
}

TFlashMovie::~TFlashMovie() { StopMovie(); }

void TFlashMovie::LoadMovie(const QString& fileOrUrl)
{
    // Stopping first drops the old graph, so Run builds one for the new name instead of going on
    // with the old movie.
    StopMovie();
    movie = fileOrUrl;
    picture = {};
    Run();
}

void TFlashMovie::Run()
{
    state = State::Running;
    // While a graph is still being built, ApplyState does nothing; Take applies the state that is
    // wanted by then. So a Pause during the build isn't lost.
    graph ? ApplyState() : Build();
}

void TFlashMovie::Pause()
{
    state = State::Paused;
    ApplyState();
}

void TFlashMovie::StopMovie()
{
    state = State::Stopped;
    isBuilt = false;
    FilterGraph::LetGo(std::move(graph));
}

void TFlashMovie::SetVolume(int hundredthsOfDecibel)
{
    // Kept beyond this graph, as each pass starts with a new one that has to be told again.
    volume = hundredthsOfDecibel;
    ApplyState();
}

// Such a movie can't be sought, so each pass has a graph of its own.
void TFlashMovie::Build()
{
    graph = std::make_shared<FilterGraph>();
    hasShown = false;
    // Other threads reach this through the application, and only while the graph is still its own.
    const auto post = [self = QPointer(this), own = std::weak_ptr(graph)](std::function<void()> work) {
        if (QObject* application = QCoreApplication::instance()) {
            Post(application, [=] {
                // Neither pointer ordered before the other means both share one owner, so this is
                // the same graph. The weak pointer lets the graph's own event handler hold this
                // check without keeping the graph alive, and `self` turns null when the widget is
                // gone.
                if (self && self->graph && !own.owner_before(self->graph) && !self->graph.owner_before(own))
                    work();
            });
        }
    };
    const auto show = [this, post](QImage next) {
        post([this, next] {
            picture = next;
            hasShown = true;
            update();
        });
    };
    graph->OnEvent([this, post] { post([this] { ReadEvents(); }); });
    // The task holds the graph itself, so StopMovie during the build can't destroy it under the
    // worker. The name is copied for the same reason.
    RunInBackground([this, post, show, graph = graph, name = movie] {
        const Result outcome = BuildMovie(*graph, name, show);
        post([this, outcome] { Take(outcome); });
    });
}

void TFlashMovie::Take(Result outcome)
{
    isBuilt = Succeeded(outcome);
    if (isBuilt) {
        ApplyState();
        return;
    }
    // Stopped before the callback, so a handler that loads another movie doesn't have it stopped
    // again.
    StopMovie();
    if (OnFailure)
        OnFailure();
}

void TFlashMovie::ApplyState()
{
    if (!isBuilt)
        return;
    // The volume goes first, so the sound doesn't start at another one.
    for (const auto& sound : ListFiltersByInterface<IBasicAudio>(*graph))
        (void)sound->SetVolume(volume);
    (void)(state == State::Running ? graph->Run() : graph->Pause());
}

void TFlashMovie::ReadEvents()
{
    while (const auto event = graph->NextEvent()) {
        if (event->code != EC_COMPLETE && event->code != EC_ERRORABORT)
            continue;
        // A pass that ends without a picture counts as a failure; otherwise a movie with nothing
        // to show would be rebuilt without end.
        if (event->code == EC_ERRORABORT || !hasShown) {
            Take(E_FAIL);
        } else {
            // The picture is kept, so the last one stays on the screen until the new graph
            // delivers.
            StopMovie();
            Run();
        }
        // The graph has been dropped or replaced by now, so the loop must not ask it for more
        // events.
        return;
    }
}

void TFlashMovie::paintEvent(QPaintEvent*)
{
    if (picture.isNull())
        return;
    QPainter painter(this);
    painter.fillRect(rect(), Qt::black);
    // A picture of 320 by 240 in a widget of 800 by 400 becomes 533 by 400, with black left and
    // right.
    QRect place(QPoint(), picture.size().scaled(size(), Qt::KeepAspectRatio));
    place.moveCenter(rect().center());
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.drawImage(place, picture);
}
