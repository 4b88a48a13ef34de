#include "platform/gpu/Screen.h"

#include "platform/gpu/GlCanvas.h"
#include "platform/gpu/GlContext.h"
#include "platform/gpu/PictureWindow.h"
#include "platform/gpu/PixelCanvas.h"
#include "platform/gpu/ShaderTranslator.h"

#include <QGuiApplication>
#include <QPointer>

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

// The picture with its colours premultiplied, as both ways of drawing want it.
QImage Premultiplied(QImage picture, Screen::Blend blend)
{
    switch (blend) {
    case Screen::Blend::Opaque:
        return std::move(picture).convertToFormat(QImage::Format_RGB32);
    case Screen::Blend::Premultiplied:
    case Screen::Blend::Additive:
        return std::move(picture).convertToFormat(QImage::Format_ARGB32_Premultiplied);
    case Screen::Blend::Transparency:
        break;
    }
    // Its alpha has the opposite sense, whatever the picture's own format says about it.
    QImage result(picture.size(), QImage::Format_ARGB32_Premultiplied);
    for (int y = 0; y < picture.height(); ++y) {
        const auto* from = reinterpret_cast<const QRgb*>(picture.constScanLine(y));
        auto* to = reinterpret_cast<QRgb*>(result.scanLine(y));
        for (int x = 0; x < picture.width(); ++x) {
            const uint32_t cover = 255 - (from[x] >> 24);
            const uint32_t red = std::min(from[x] >> 16 & 255, cover), green = std::min(from[x] >> 8 & 255, cover);
            to[x] = cover << 24 | red << 16 | green << 8 | std::min(from[x] & 255, cover);
        }
    }
    return result;
}

// Most of a caption's picture is empty; only the rest is worth drawing with every frame.
QRect UsedPart(const QImage& picture)
{
    if (picture.format() != QImage::Format_ARGB32_Premultiplied)
        return picture.rect();
    QRect used;
    for (int y = 0; y < picture.height(); ++y) {
        const auto* row = reinterpret_cast<const QRgb*>(picture.constScanLine(y));
        const auto* end = row + picture.width();
        const auto* first = std::find_if(row, end, [](QRgb pixel) { return pixel != 0; });
        if (first == end)
            continue;
        const auto* last = end - 1;
        while (*last == 0)
            --last;
        used |= QRect(QPoint(int(first - row), y), QPoint(int(last - row), y));
    }
    return used;
}

} // namespace

class Screen::Worker {
public:
    Worker(QWindow* panel, QSize size);
    ~Worker();

    void Show(Frame frame, Time due);
    void Resume(Time later);
    void Forget(bool pictureToo);
    QImage Grab();
    Stats GetStats() const;

    // Has the thread look at what was changed.
    template <class Change> void Set(Change change)
    {
        std::lock_guard hold(lock);
        change();
        changed = true;
        wake.notify_all();
    }

    // The same for what is drawn.
    template <class Change> void SetScene(Change change)
    {
        Set([&] {
            change(scene);
            ++version;
        });
    }

    bool held = false; // guarded by lock

private:
    using Lock = std::unique_lock<std::mutex>;

    struct Picture {
        Frame frame;
        Time due = atOnce;
        uint64_t number = 0; // 0: none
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
    bool HasShaders() const { return !scene.shaders->empty(); }
    bool MayShowNext() const;
    void ShowNext(Lock& hold);
    void Draw(Lock& hold, const Picture& picture);
    void Present(Lock& hold);
    void AnswerGrabs(Lock& hold);
    Scene SceneInPixels() const;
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

    Scene scene;      // in the panel's units
    double ratio = 1; // pixels for each of them
    uint64_t version = 1;
    Drawn onScreen, prepared;

    uint32_t window = 0; // to be drawn into; 0: there is none now
    uint32_t windowInUse = 0;
    bool shadersInUse = false;
    bool exposed = false;
    uint64_t grabsAsked = 0, grabsDone = 0;
    QImage grabbed;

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
    watcher.Exposed = [this](bool now) { SetScene([&](Scene&) { exposed = now; }); };
    watcher.Sized = [this](QSize size, double pixels) {
        SetScene([&](Scene& scene) {
            scene.size = size;
            ratio = pixels;
        });
    };
    pictureWindow = new PictureWindow(panel, std::move(watcher));
}

Screen::Worker::~Worker()
{
    delete pictureWindow;
    Set([&] { ending = true; });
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

void Screen::Worker::Resume(Time later)
{
    Set([&] {
        held = false;
        for (Picture& picture : waiting) {
            if (picture.due != atOnce)
                picture.due += later;
        }
    });
}

void Screen::Worker::Forget(bool pictureToo)
{
    // Their owners are let go outside the lock: that may wake who waits for a free buffer.
    std::deque<Picture> forgotten;
    Picture last;
    Set([&] {
        forgotten.swap(waiting);
        if (!pictureToo)
            return;
        std::swap(last, current);
        ++version;
        stats = {};
        timed = latenessSum = 0;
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

Screen::Stats Screen::Worker::GetStats() const
{
    std::lock_guard hold(lock);
    Stats result = stats;
    result.lateness = timed ? latenessSum / timed : 0;
    return result;
}

void Screen::Worker::Run()
{
    constexpr Time soon = 5 * millisecond; // a repaint isn't worth it when the next picture is this near
    Lock hold(lock);
    while (!ending) {
        changed = false;
        if (window != windowInUse || HasShaders() != shadersInUse) {
            ChangeCanvas(hold);
            continue;
        }
        const Time now = MachineTime();
        DropOvertaken(now);
        const Time due = MayShowNext() ? waiting.front().due : never;
        if (due <= now) {
            ShowNext(hold);
        } else if (exposed && due - soon > now && onScreen != Drawn { current.number, version }) {
            Draw(hold, current);
            Present(hold);
        } else if (grabsAsked != grabsDone) {
            AnswerGrabs(hold);
        } else if (exposed && due != never && prepared != Drawn { waiting.front().number, version }) {
            Draw(hold, waiting.front());
        } else {
            WaitUntil(wake, hold, due, [&] { return changed; });
        }
    }
}

void Screen::Worker::ChangeCanvas(Lock& hold)
{
    const uint32_t wanted = window;
    const bool shaders = HasShaders();
    hold.unlock();
    canvas.reset();
    if (shaders || (wanted && HasGraphicsCard() && !cardIsSlow)) {
        canvas = MakeGlCanvas(wanted, shaders);
        cardIsSlow = !canvas;
    }
    if (!canvas) {
        std::unique_ptr<PixelTarget> target = wanted ? WindowTarget(wanted) : nullptr;
        canvas = std::make_unique<PixelCanvas>(target ? std::move(target) : MemoryTarget());
    }
    hold.lock();
    windowInUse = wanted;
    shadersInUse = shaders;
    onScreen = prepared = {};
    answered.notify_all();
}

bool Screen::Worker::MayShowNext() const { return !waiting.empty() && (!held || waiting.front().due == atOnce); }

void Screen::Worker::DropOvertaken(Time now)
{
    while (!held && waiting.size() > 1 && waiting[1].due <= now) {
        waiting.pop_front();
        ++stats.dropped;
    }
}

void Screen::Worker::ShowNext(Lock& hold)
{
    Picture last = std::exchange(current, std::move(waiting.front()));
    waiting.pop_front();
    const Time due = current.due;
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
        stats.worst = std::max(stats.worst, lateness);
    }
    hold.unlock();
    last = {}; // its owner may wake who waits for a free buffer
    hold.lock();
}

void Screen::Worker::Draw(Lock& hold, const Picture& picture)
{
    const Picture copy = picture;
    const Scene now = SceneInPixels();
    const Drawn result { copy.number, version };
    hold.unlock();
    canvas->Draw(copy.number ? &copy.frame : nullptr, now);
    hold.lock();
    prepared = result;
}

void Screen::Worker::Present(Lock& hold)
{
    hold.unlock();
    canvas->Present();
    hold.lock();
    onScreen = std::exchange(prepared, {});
}

void Screen::Worker::AnswerGrabs(Lock& hold)
{
    const uint64_t answering = grabsAsked;
    if (onScreen != Drawn { current.number, version }) {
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

Scene Screen::Worker::SceneInPixels() const
{
    Scene pixels = scene;
    pixels.size = scene.size * ratio;
    pixels.place = scene.place.isEmpty() ? QRect({}, pixels.size) : Scaled(scene.place, ratio);
    for (Layer& layer : pixels.layers)
        layer.place = Scaled(layer.place, ratio);
    return pixels;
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
void Screen::Resume(Time later) { worker->Resume(later); }
void Screen::Flush() { worker->Forget(false); }
void Screen::Clear() { worker->Forget(true); }
void Screen::Repaint()
{
    worker->SetScene([](Scene&) {});
}

void Screen::SetPlace(QRect picture)
{
    worker->SetScene([&](Scene& scene) { scene.place = picture; });
}

void Screen::SetBorder(QRgb color)
{
    worker->SetScene([&](Scene& scene) { scene.border = color; });
}

void Screen::SetScaling(Scaling scaling)
{
    worker->SetScene([&](Scene& scene) { scene.scaling = scaling; });
}

void Screen::SetLayer(int index, QImage picture, QRect place, Blend blend, int alpha)
{
    Layer layer { Premultiplied(std::move(picture), blend), {}, place, blend == Blend::Additive, alpha };
    layer.used = UsedPart(layer.picture);
    worker->SetScene([&](Scene& scene) { scene.layers.at(size_t(index)) = std::move(layer); });
}

void Screen::SetSmoothLayers(bool smooth)
{
    worker->SetScene([&](Scene& scene) { scene.smoothLayers = smooth; });
}

QString Screen::SetShader(int index, const QString& source, const QString& profile)
{
    if (source.isEmpty() || profile.isEmpty())
        return QStringLiteral("Src or Trager invalid!");
    TranslatedShader shader = TranslateShader(source);
    worker->SetScene([&](Scene& scene) {
        auto chain = std::make_shared<std::vector<std::string>>(*scene.shaders);
        chain->resize(size_t(std::clamp(index, 0, int(chain->size())))); // what followed it is dropped
        chain->push_back(std::move(shader.source));
        scene.shaders = std::move(chain);
    });
    return shader.complaint;
}

void Screen::ClearShaders()
{
    worker->SetScene([](Scene& scene) { scene.shaders = std::make_shared<std::vector<std::string>>(); });
}

QImage Screen::Grab() { return worker->Grab(); }
Screen::Stats Screen::GetStats() const { return worker->GetStats(); }
