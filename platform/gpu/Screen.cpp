#include "platform/gpu/Screen.h"

#include "platform/gpu/GlCanvas.h"
#include "platform/gpu/GlContext.h"
#include "platform/gpu/PictureWindow.h"
#include "platform/gpu/PixelCanvas.h"
#include "platform/gpu/ShaderTranslator.h"
#include "platform/text/Log.h"

#include <QGuiApplication>
#include <QPointer>

#include <cmath>
#include <deque>
#include <thread>

namespace {

constexpr Time never = std::numeric_limits<Time>::max();

QRect Scaled(QRect place, double ratio)
{
    const QPoint from(qRound(place.left() * ratio), qRound(place.top() * ratio));
    const QPoint past(qRound((place.right() + 1) * ratio), qRound((place.bottom() + 1) * ratio));
    return { from, past - QPoint(1, 1) };
}

Scene Scaled(Scene scene, double ratio)
{
    scene.size *= ratio;
    scene.place = scene.place.isEmpty() ? QRect({}, scene.size) : Scaled(scene.place, ratio);
    return scene;
}

// Names what holds up the pictures.
template <class Work> void LogIfSlow(const char* what, const Work& work)
{
    constexpr Time slow = 50 * millisecond; // longer than any screen makes one wait for its next turn
    const Time start = MachineTime();
    work();
    if (const Time taken = MachineTime() - start; taken > slow)
        Log(what, InSeconds(taken), " s");
}

} // namespace

class Screen::Worker {
public:
    Worker(QWindow* panel, QSize size);
    ~Worker();

    void Show(Frame frame, Time due);
    void SetLayer(size_t index, Layer layer, Time due);
    void SetSmoothLayers(bool smooth);
    bool ShowNext();
    void Resume(Time later);
    void StayUntilNext();
    void Forget(bool pictureToo);
    QImage Grab();
    bool Runs(const std::string& shader); // one of the scene's
    Stats GetStats() const;
    Frame Shown() const;
    std::pair<Scene, double> SceneAndRatio() const;

    // Has the thread look at what was changed.
    template <class Change> void Set(Change change)
    {
        std::lock_guard hold(lock);
        change();
        changed = true;
        wake.notify_all();
    }

    // The same for what is drawn, which may be as it was: drawing a large photo takes a while.
    template <class Change> void SetScene(Change change)
    {
        Set([&] {
            const Scene before = scene;
            change(scene);
            version += scene != before;
        });
    }
    template <class Change> void SetAndRepaint(Change change)
    {
        Set([&] {
            change();
            ++version;
            staysUntilNext = false;
        });
    }

    // Guarded by lock.
    bool held = false;
    bool alwaysOpenGl = false;

private:
    using Lock = std::unique_lock<std::mutex>;

    struct Picture {
        Frame frame;
        Time due = atOnce;
        uint64_t number = 0; // 0: none
    };

    struct WaitingLayer {
        size_t index;
        Layer layer;
        Time due;
    };

    // A picture together with the scene in which it was drawn.
    struct Drawn {
        uint64_t number = 0;
        uint64_t version = 0;
        bool operator==(const Drawn&) const = default;
    };

    void Run();
    void ChangeCanvas(Lock& hold);
    void DropOvertaken(Time now);
    void TakeLayersDueBy(Time time);
    Time NextLayerDue() const { return held || waitingLayers.empty() ? never : waitingLayers.front().due; }
    bool NeedsOpenGl() const { return alwaysOpenGl || !scene.shaders->empty(); }
    bool IsWorthRepainting(Time untilNext) const;
    bool MayShowNext() const;
    void ShowNext(Lock& hold);
    void Draw(Lock& hold, const Picture& picture);
    void Present(Lock& hold);
    void AnswerGrabs(Lock& hold);
    void TryShader(Lock& hold);
    void LeaveWindow();

    // Guarded by lock.
    mutable std::mutex lock;
    std::condition_variable wake;     // for the thread
    std::condition_variable answered; // for those who wait for it
    bool changed = false;
    bool ending = false;

    std::deque<Picture> waiting;
    Picture current;
    uint64_t lastNumber = 0;
    Stats stats;
    int64_t timed = 0; // pictures that the lateness is the mean of
    Time latenessSum = 0;
    double latenessSquares = 0;

    Scene scene;      // in the panel's units
    double ratio = 1; // pixels for each of them
    uint64_t version = 1;
    Drawn onScreen, prepared;
    bool staysUntilNext = false; // though the scene has changed

    Layers layers;
    std::deque<WaitingLayer> waitingLayers; // by their times
    bool layersChanged = false;             // since they were presented

    uint32_t window = 0; // to be drawn into; 0: there is none now
    uint32_t windowInUse = 0;
    bool neededOpenGl = false;
    bool exposed = false;
    uint64_t grabsAsked = 0, grabsDone = 0;
    QImage grabbed;
    const std::string* shaderToTry = nullptr; // of one who waits for the answer
    bool shaderRuns = false;

    // The thread's own.
    std::unique_ptr<Canvas> canvas;
    bool cardIsSlow = false; // no better than the processor: not worth another try

    // The interface's.
    QPointer<PictureWindow> pictureWindow; // the panel's child, which may take it along

    std::thread thread;
};

Screen::Worker::Worker(QWindow* panel, QSize size)
{
    scene.size = size;
    canvas = std::make_unique<PixelCanvas>(MemoryTarget());
    thread = std::thread([this] { Run(); });
    if (!panel || QGuiApplication::platformName() != "xcb")
        return;

    PictureWindow::Watcher watcher;
    watcher.Came = [this](WId id) { Set([&] { window = uint32_t(id); }); };
    watcher.Goes = [this] { LeaveWindow(); };
    watcher.Exposed = [this](bool now) { SetAndRepaint([&] { exposed = now; }); };
    watcher.Sized = [this](QSize size, double pixels) {
        SetAndRepaint([&] {
            scene.size = size;
            ratio = pixels;
        });
    };
    pictureWindow = new PictureWindow(panel, std::move(watcher));
}

Screen::Worker::~Worker()
{
    Set([&] { ending = true; }); // first, or it would start OpenGL once more, without the window
    delete pictureWindow;
    thread.join();
}

void Screen::Worker::LeaveWindow()
{
    Set([&] {
        window = 0;
        exposed = false;
    });
    Lock hold(lock);
    answered.wait(hold, [&] { return windowInUse == 0; });
}

void Screen::Worker::Show(Frame frame, Time due)
{
    Set([&] {
        Picture picture { std::move(frame), due, ++lastNumber };
        const bool overtakes = due == atOnce && !waiting.empty() && waiting.front().due == atOnce;
        if (overtakes) {
            waiting.front() = std::move(picture);
            ++stats.dropped;
        } else if (due == atOnce) {
            waiting.push_front(std::move(picture));
        } else {
            waiting.push_back(std::move(picture));
        }
    });
}

void Screen::Worker::SetLayer(size_t index, Layer layer, Time due)
{
    Set([&] {
        std::erase_if(waitingLayers, [&](const WaitingLayer& one) { return one.index == index && one.due >= due; });
        if (due == atOnce) {
            layersChanged |= !layer.pieces.empty() || !layers.all[index].pieces.empty();
            std::swap(layers.all[index], layer);
        } else {
            const auto later = std::ranges::upper_bound(waitingLayers, due, {}, &WaitingLayer::due);
            waitingLayers.insert(later, { index, std::move(layer), due });
        }
    });
}

void Screen::Worker::SetSmoothLayers(bool smooth)
{
    Set([&] { layersChanged |= std::exchange(layers.smooth, smooth) != smooth; });
}

void Screen::Worker::TakeLayersDueBy(Time time)
{
    for (; NextLayerDue() <= time; waitingLayers.pop_front()) {
        layers.all[waitingLayers.front().index] = std::move(waitingLayers.front().layer);
        layersChanged = true;
    }
}

bool Screen::Worker::ShowNext()
{
    bool isThere = false;
    Set([&] {
        const auto next = std::ranges::find_if(waiting, [](const Picture& picture) { return picture.due != atOnce; });
        isThere = next != waiting.end();
        if (!isThere)
            return;
        next->due = atOnce;
        stats.dropped += int(next - waiting.begin());
        waiting.erase(waiting.begin(), next);
    });
    return isThere;
}

void Screen::Worker::Resume(Time later)
{
    Set([&] {
        held = false;
        for (WaitingLayer& layer : waitingLayers)
            layer.due += later;
        for (Picture& picture : waiting) {
            if (picture.due != atOnce)
                picture.due += later;
        }
    });
}

void Screen::Worker::StayUntilNext()
{
    Set([&] { staysUntilNext = onScreen == Drawn { current.number, version }; }); // else something is to go first
}

void Screen::Worker::Forget(bool pictureToo)
{
    // Their owners are let go outside the lock: that may wake who waits for a free buffer.
    std::deque<Picture> forgotten;
    Picture last;
    Set([&] {
        forgotten.swap(waiting);
        waitingLayers.clear();
        if (!pictureToo)
            return;
        std::swap(last, current);
        ++version;
        staysUntilNext = false;
        stats = {};
        timed = latenessSum = 0;
        latenessSquares = 0;
    });
}

QImage Screen::Worker::Grab()
{
    Lock hold(lock);
    const uint64_t mine = ++grabsAsked;
    changed = true;
    wake.notify_all();
    answered.wait(hold, [&] { return grabsDone >= mine; });
    return grabbed;
}

// Only the thread's own OpenGL knows.
bool Screen::Worker::Runs(const std::string& shader)
{
    Lock hold(lock);
    answered.wait(hold, [&] { return !shaderToTry; });
    shaderToTry = &shader;
    changed = true;
    wake.notify_all();
    answered.wait(hold, [&] { return shaderToTry != &shader; });
    return shaderRuns;
}

Screen::Stats Screen::Worker::GetStats() const
{
    std::lock_guard hold(lock);
    Stats result = stats;
    result.lateness = timed ? latenessSum / timed : 0;
    const double mean = double(result.lateness);
    result.deviation = timed ? Time(std::sqrt(std::max(latenessSquares / double(timed) - mean * mean, 0.0))) : 0;
    return result;
}

Frame Screen::Worker::Shown() const
{
    std::lock_guard hold(lock);
    const bool comesAtOnce = !waiting.empty() && waiting.front().due == atOnce;
    return comesAtOnce ? waiting.front().frame : current.frame;
}

std::pair<Scene, double> Screen::Worker::SceneAndRatio() const
{
    std::lock_guard hold(lock);
    return { scene, ratio };
}

// What has changed is put off until the next picture when that is near. A layer waits as long as films let it.
bool Screen::Worker::IsWorthRepainting(Time untilNext) const
{
    constexpr Time soon = 5 * millisecond, soonForLayers = 42 * millisecond;
    return (!staysUntilNext && onScreen != Drawn { current.number, version } && untilNext > soon)
        || (layersChanged && untilNext > soonForLayers);
}

void Screen::Worker::Run()
{
    Lock hold(lock);
    while (!ending) {
        changed = false;
        if (window != windowInUse || NeedsOpenGl() != neededOpenGl) {
            ChangeCanvas(hold);
            continue;
        }
        const Time now = MachineTime();
        DropOvertaken(now);
        TakeLayersDueBy(now);
        const Time due = MayShowNext() ? waiting.front().due : never;
        if (shaderToTry) {
            TryShader(hold);
        } else if (due <= now) {
            ShowNext(hold);
        } else if (exposed && IsWorthRepainting(due - now)) {
            Draw(hold, current);
            Present(hold);
        } else if (grabsAsked != grabsDone) {
            AnswerGrabs(hold);
        } else if (exposed && due != never && prepared != Drawn { waiting.front().number, version }) {
            Draw(hold, waiting.front());
        } else {
            WaitUntil(wake, hold, std::min(due, NextLayerDue()), [&] { return changed; });
        }
    }
    hold.unlock();
    canvas.reset(); // here, since its OpenGL knows no other thread
    hold.lock();
    windowInUse = 0;
    answered.notify_all();
}

void Screen::Worker::ChangeCanvas(Lock& hold)
{
    hold.unlock();
    canvas.reset();
    hold.lock();
    // Already in use: drivers crash where a window goes while they start in it.
    const uint32_t wanted = windowInUse = window;
    const bool needsOpenGl = neededOpenGl = NeedsOpenGl();
    answered.notify_all();
    hold.unlock();
    if (needsOpenGl || (wanted && HasGraphicsCard() && !cardIsSlow)) {
        canvas = MakeGlCanvas(wanted, needsOpenGl);
        cardIsSlow = !canvas;
    }
    if (!canvas) {
        Log("Draws without OpenGL");
        std::unique_ptr<PixelTarget> target = wanted ? WindowTarget(wanted) : nullptr;
        canvas = std::make_unique<PixelCanvas>(target ? std::move(target) : MemoryTarget());
    }
    hold.lock();
    onScreen = prepared = {};
}

bool Screen::Worker::MayShowNext() const { return !waiting.empty() && (!held || waiting.front().due == atOnce); }

void Screen::Worker::DropOvertaken(Time now)
{
    while (!held && waiting.size() > 1 && waiting[1].due <= now) {
        Log("Leaves out a picture, since the next is ", InSeconds(now - waiting[1].due), " s late");
        waiting.pop_front();
        ++stats.dropped;
    }
}

void Screen::Worker::ShowNext(Lock& hold)
{
    Picture last = std::exchange(current, std::move(waiting.front()));
    waiting.pop_front();
    staysUntilNext = false;
    const Time due = current.due;
    if (due != atOnce)
        TakeLayersDueBy(due + millisecond); // times that were worked out twice differ by a hair
    if (exposed) {
        if (prepared != Drawn { current.number, version })
            Draw(hold, current);
        Present(hold);
    }
    ++stats.shown;
    stats.lastDue = due;
    if (due != atOnce) {
        const Time lateness = MachineTime() - due;
        ++timed;
        latenessSum += lateness;
        latenessSquares += double(lateness) * double(lateness);
        stats.worst = std::max(stats.worst, lateness);
        if (constexpr Time visible = 25 * millisecond; lateness > visible)
            Log("Shows a picture ", InSeconds(lateness), " s late");
    }
    hold.unlock();
    last = {}; // its owner may wake who waits for a free buffer
    hold.lock();
}

void Screen::Worker::Draw(Lock& hold, const Picture& picture)
{
    const Picture copy = picture;
    const Scene now = Scaled(scene, ratio);
    const Drawn result { copy.number, version };
    hold.unlock();
    LogIfSlow("Drawing a picture takes ", [&] { canvas->Draw(copy.number ? &copy.frame : nullptr, now); });
    hold.lock();
    prepared = result;
}

void Screen::Worker::Present(Lock& hold)
{
    const Layers over = layers;
    layersChanged = false;
    hold.unlock();
    LogIfSlow("Showing a picture takes ", [&] { canvas->Present(over); });
    hold.lock();
    onScreen = std::exchange(prepared, {});
}

void Screen::Worker::AnswerGrabs(Lock& hold)
{
    const uint64_t answering = grabsAsked;
    if (IsWorthRepainting(never)) {
        Draw(hold, current);
        Present(hold);
    }
    hold.unlock();
    QImage picture = canvas->Grab();
    hold.lock();
    grabbed = std::move(picture);
    grabsDone = answering;
    answered.notify_all();
}

void Screen::Worker::TryShader(Lock& hold)
{
    const std::string& shader = *shaderToTry;
    hold.unlock();
    const bool runs = canvas->Runs(shader);
    hold.lock();
    shaderRuns = runs;
    shaderToTry = nullptr;
    answered.notify_all();
}

Screen::Screen(QWindow* panel, QSize size)
    : worker(std::make_unique<Worker>(panel, size))
{
}
Screen::~Screen() = default;

void Screen::Show(Frame frame, Time due) { worker->Show(std::move(frame), due); }
void Screen::Hold()
{
    worker->Set([&] { worker->held = true; });
}
bool Screen::ShowNext() { return worker->ShowNext(); }
void Screen::Resume(Time later) { worker->Resume(later); }
void Screen::Flush() { worker->Forget(false); }
void Screen::Clear() { worker->Forget(true); }
void Screen::StayUntilNext() { worker->StayUntilNext(); }
void Screen::Repaint()
{
    worker->SetAndRepaint([] {});
}

Frame Screen::Shown() const { return worker->Shown(); }
double Screen::PixelRatio() const { return worker->SceneAndRatio().second; }

void Screen::SetPlace(QRect picture)
{
    worker->SetScene([&](Scene& scene) { scene.place = picture; });
}

QRect Screen::Place() const
{
    const Scene scene = worker->SceneAndRatio().first;
    return scene.place.isEmpty() ? QRect({}, scene.size) : scene.place;
}

Screen::Geometry Screen::InPixels() const
{
    const auto [scene, ratio] = worker->SceneAndRatio();
    const Scene pixels = Scaled(scene, ratio);
    return { pixels.size, pixels.place };
}

void Screen::SetBorder(QRgb color)
{
    worker->SetScene([&](Scene& scene) { scene.border = color; });
}

void Screen::SetScaling(Scaling scaling)
{
    worker->SetScene([&](Scene& scene) { scene.scaling = scaling; });
}

void Screen::SetOpenGl(bool always)
{
    worker->Set([&] { worker->alwaysOpenGl = always; });
}

bool Screen::HasOpenGl()
{
    static const bool has = GlContext::ForMemory() != nullptr;
    return has;
}

void Screen::SetColors(const Colors& colors)
{
    worker->SetScene([&](Scene& scene) { scene.colors = colors; });
}

void Screen::SetLayer(int index, std::vector<Piece> pieces, Blend blend, Time due)
{
    if (index >= 0 && index < layerCount)
        worker->SetLayer(size_t(index), MakeLayer(std::move(pieces), blend), due);
}

void Screen::SetLayer(int index, QImage picture, QRect place, Blend blend, int alpha)
{
    std::vector<Piece> pieces;
    pieces.push_back({ std::move(picture), place, alpha });
    SetLayer(index, std::move(pieces), blend);
}

void Screen::SetSmoothLayers(bool smooth) { worker->SetSmoothLayers(smooth); }

QString Screen::SetShader(int index, const QString& source, const QString& profile)
{
    if (source.isEmpty() || profile.isEmpty())
        return QStringLiteral("Src or Trager invalid!");
    const TranslatedShader shader = TranslateShader(source);
    worker->SetScene([&](Scene& scene) {
        auto chain = std::make_shared<std::vector<std::string>>(*scene.shaders);
        chain->resize(size_t(std::clamp(index, 0, int(chain->size())))); // what followed it is dropped
        chain->push_back(shader.source);
        scene.shaders = std::move(chain);
    });
    if (shader.complaint.isEmpty() && !worker->Runs(shader.source))
        return QStringLiteral("CreatePixelShader error!");
    return shader.complaint;
}

void Screen::ClearShaders()
{
    worker->SetScene([](Scene& scene) { scene.shaders = std::make_shared<std::vector<std::string>>(); });
}

QImage Screen::Grab() { return worker->Grab(); }

bool Screen::ChangesPictures() const
{
    const Scene scene = worker->SceneAndRatio().first;
    return scene.colors != Colors() || !scene.shaders->empty();
}

QImage Screen::DrawApart(Frame picture, QSize size) const
{
    Worker apart(nullptr, size);
    apart.SetScene([own = worker->SceneAndRatio().first](Scene& scene) {
        scene.colors = own.colors;
        scene.shaders = own.shaders;
    });
    apart.Show(std::move(picture), atOnce);
    return apart.Grab();
}

Screen::Stats Screen::GetStats() const { return worker->GetStats(); }
