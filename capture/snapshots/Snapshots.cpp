/*
 * Takes the picture on the screen and saves it, copies it or makes it the wallpaper.
 * `CaptureCurrentFrame` collects what it needs from the player on the interface thread; a worker
 * then waits for the picture, adds colours and captions and passes it to the caller's `use`. That
 * answers with a function, which `Work` runs back on the interface thread, where messages, dialogs
 * and the clipboard belong. A thrown ECaptureFailure takes the same way back as a message.
 */
#include "capture/snapshots/Snapshots.h"

#include "capture/CaptureFiles.h"
#include "capture/CapturedPicture.h"
#include "capture/snapshots/Wallpaper.h"
#include "core/texts/SharedTexts.h"
#include "engine/CurrentSubtitles.h"
#include "engine/EngineHost.h"
#include "engine/Playback.h"
#include "engine/Player.h"
#include "engine/renderers/RendererSetup.h"
#include "platform/graph/FilterGraph.h"
#include "platform/text/FileName.h"
#include "platform/threads/Background.h"
#include "skin/window/VideoLayout.h"
#include "video/presenters/Presenter.h"

#include <QBuffer>
#include <QClipboard>
#include <QGuiApplication>
#include <QMimeData>
#include <QScreen>
#include <QTime>
#include <QWidget>

namespace {

constexpr TMessage captureClipboardMsg { "CaptureClipboardMsg", "현재 화면을 클립보드로 복사합니다." };
constexpr TMessage captureDesktopMsg { "CaptureDesktopMsg", "현재 화면을 바탕 화면으로 설정합니다." };

// Bounds `WaitForPicture`: with steps of 10 ms it makes at most 300 turns.
constexpr Time longestSeek = 3 * second;

// In the screen's own pixels, and even.
QSize SizeOnScreen(const TPlayer& player)
{
    // Without a layout or a video rectangle the size is empty, which further on means the
    // picture's own size.
    const std::optional<QRect> place = player.Layout ? player.Layout->GetVideoRect() : std::nullopt;
    if (!place)
        return {};
    const QSize size = place->size() * player.Window->devicePixelRatio();
    // An odd side grows by one: 427x240 at a ratio of 1.5 is 641x360 after rounding, and then
    // 642x360.
    return { size.width() + size.width() % 2, size.height() + size.height() % 2 };
}

QString NumberAt(Time position, double rate)
{
    return FillPlaceholders(u"(%.6d)", { qlonglong(double(std::max<Time>(position, 0)) / second * rate) });
}

// The transform's count runs ahead of the screen.
QString NumberOnScreen(const TPlayer& player)
{
    const TVideoTransform* transform = GetVideoTransform(player);
    if (!transform)
        return {};
    const double rate = player.Now.FrameRate;
    // Without a rate no number can be worked out from a time, so the transform's own count has to
    // do.
    if (rate <= 0)
        return FillPlaceholders(u"(%.6d)", { transform->Facts().Frames });
    const auto graph = player.Playback->Graph();
    const bool restsAfterEnd = graph && RestsAfterEnd(*graph);
    // The last picture begins one picture's length before the end: for 10 seconds at 25 a second
    // that is 9.96 seconds, number 249.
    const Time last = player.Now.Duration - Time(second / rate) + InsidePicture(rate);
    return NumberAt(restsAfterEnd ? last : PositionOnScreen(player), rate);
}

// Gives names such as "Film[(000125)14-03-59].JPG". The number may be empty and brings its own
// parentheses.
QString TimedName(const QString& film, const QString& number, QTime time, const QString& extension)
{
    return film + '[' + number + time.toString(u"hh-mm-ss") + "]." + extension;
}

// During a seek the next picture is waited for; while one seek follows another, the first that comes between them.
std::optional<TCapturedPicture> WaitForPicture(TVideoTransform& transform, FilterGraph* graph)
{
    constexpr Time moment = 10 * millisecond;
    // Tried once before any waiting, so a picture that is already there costs no delay. Without a
    // graph this is the only try.
    auto shown = GrabShownPicture(transform, true);
    for (Time waited = 0; !shown && graph && waited < longestSeek; waited += moment) {
        // The graph is asked before and after the grab. If it was settled both times, no picture
        // is on its way and waiting longer is pointless; if a new seek began in between, the
        // second answer is no and the loop goes on.
        const bool wasSettled = graph->Settle(moment);
        shown = GrabShownPicture(transform, true);
        if (wasSettled && graph->Settle(0))
            break;
    }
    return shown;
}

// With the colours and shaders of the screen, which change the film but not the subtitles over it.
TPixels AsSeen(TCapturedPicture& shown, const TPresenter* presenter, ICaptionSource& captions, QSize size)
{
    QImage changed =
        presenter ? presenter->DrawApart(shown.View(), size.isEmpty() ? shown.ShownSize() : size) : QImage();
    // No presenter, or none that gave an image: the captions are drawn into the captured picture
    // itself and the size is applied at the conversion. Otherwise they go onto the changed image,
    // after the colours, so that these leave them alone.
    if (changed.isNull()) {
        TOverlayBlender blender;
        shown.DrawCaptions(captions, blender);
        return shown.ToRgb(size);
    }
    shown.DrawCaptions(captions, changed);
    TPixels picture;
    picture.LoadFromImage(changed);
    return picture;
}

QList<QRect> Monitors()
{
    QList<QRect> monitors;
    // The corner is taken as it is and only the size is multiplied: 1280x720 at a ratio of 1.5
    // becomes 1920x1080.
    for (const QScreen* screen : QGuiApplication::screens())
        monitors += QRect(screen->geometry().topLeft(), screen->size() * screen->devicePixelRatio());
    return monitors;
}

} // namespace

TSnapshots::TSnapshots(TPlayer& player)
    : player(player)
{
}

// Either source is enough, as `CaptureCurrentFrame` can use both. A yes doesn't promise a picture;
// the worker may still find none and throw.
bool TSnapshots::HasPictureOrSaysNo() const
{
    if (GetVideoTransform(player) || player.Renderers->Presentation.ShownPresenter())
        return true;
    player.Host->ShowProblem(WhyNoPicture(player));
    return false;
}

QString TSnapshots::Extension() const
{
    return ExtensionOfFormat(player.Options<TCaptureOptions>().DirectCaptureFormat);
}

// With the time, names differ from one snapshot to the next; without it the name is just that of
// the film.
QString TSnapshots::MakeSnapshotFileName(const QString& extension, bool withTime) const
{
    const QString film = CaptureFolderOf(player) + NameOfItem(player);
    return withTime ? TimedName(film, NumberOnScreen(player), QTime::currentTime(), extension) : film + '.' + extension;
}

void TSnapshots::SaveAs(bool scaleToWindow, std::function<void(const TSave&)> ask)
{
    // The worker only copies the picture. The shared pointer keeps that copy for as long as the
    // question is open, and copying the functions around it doesn't copy pixels.
    CaptureCurrentFrame(scaleToWindow, [this, ask](const TPixels& taken, const QString&) -> TThen {
        return [this, ask, picture = std::make_shared<const TPixels>(taken)] {
            ask([this, picture](const QString& fileName) { SaveUnder(fileName, picture); });
        };
    });
}

void TSnapshots::SaveUnder(const QString& fileName, const std::shared_ptr<const TPixels>& picture)
{
    const QString name = PictureFileName(fileName, player.Options<TCaptureOptions>().DirectCaptureFormat);
    // The name counts as agreed only if `PictureFileName` left it as it was given. Just then may
    // an existing file be replaced.
    Work([this, name, picture, isAgreed = name == fileName] {
        if (!isAgreed) // nobody was asked about a file of that name
            return SaysSaved(SaveNewPicture(*picture, name));
        SaveSnapshotPicture(*picture, name);
        return SaysSaved(name);
    });
}

void TSnapshots::SaveAtOnce(bool scaleToWindow)
{
    // Film name and time are fixed at the moment of the call, not after the wait for the picture.
    // The picture number comes from the worker, which knows what was really captured.
    CaptureCurrentFrame(scaleToWindow,
        [this, film = CaptureFolderOf(player) + NameOfItem(player), time = QTime::currentTime(),
            extension = Extension()](const TPixels& picture, const QString& number) {
            return SaysSaved(SaveNewPicture(picture, TimedName(film, number, time, extension)));
        });
}

void TSnapshots::CopyToClipboard(bool scaleToWindow)
{
    CaptureCurrentFrame(scaleToWindow, [this](const TPixels& picture, const QString&) -> TThen {
        // Conversion and packing happen on the worker; only the finished data goes to the
        // interface thread, where the clipboard has to be used.
        const QImage image = picture.Image().convertToFormat(QImage::Format_RGB888);
        // Others ask for PNG and wait a few seconds. Qt would pack it only then, while the player stands still.
        constexpr int packedQuickly = 90;
        QBuffer png;
        // PNG loses nothing at any quality. A higher number only means less packing and so less
        // time.
        image.save(&png, "PNG", packedQuickly);
        return [this, image, bytes = png.data()] {
            // The clipboard takes ownership, so this isn't deleted here.
            auto* copied = new QMimeData;
            copied->setImageData(image);
            copied->setData("image/png", bytes);
            QGuiApplication::clipboard()->setMimeData(copied);
            player.Host->ShowMessage(captureClipboardMsg);
        };
    });
}

void TSnapshots::SetWallpaper(BackgroundStyle style)
{
    TCaptureOptions& options = player.Options<TCaptureOptions>();
    // The monitors are listed in the capture, thus on the interface thread, while the wallpaper is
    // set on the worker. The picture keeps its own size, as `style` decides how it fills the
    // desktop.
    CaptureCurrentFrame(
        false, [this, style, &options, monitors = Monitors()](const TPixels& picture, const QString&) -> TThen {
            ::SetWallpaper(picture, style, monitors, options);
            return [this] { player.Host->ShowMessage(captureDesktopMsg); };
        });
}

void TSnapshots::RestoreWallpaper()
{
    // Success is silent: the empty function tells `Work` that there is nothing left to do.
    Work([&options = player.Options<TCaptureOptions>()] {
        ::RestoreWallpaper(options);
        return TThen();
    });
}

// Without a transform, or while the film rests after its end, only the presenter has one, with the messages over it.
void TSnapshots::CaptureCurrentFrame(bool scaleToWindow, TUse use)
{
    if (!HasPictureOrSaysNo())
        return;
    // The capture list is evaluated here, on the interface thread, and the worker uses these
    // values instead of asking the player. It is `mutable` because the number may be corrected
    // below.
    Work([use, transform = Query<TVideoTransform>(player.Renderers->Transforms().Video),
             presenter = player.Renderers->Presentation.ShownPresenter(), captions = player.Subtitles->CaptionSource(),
             graph = player.Playback->Graph(), size = scaleToWindow ? SizeOnScreen(player) : QSize(),
             number = NumberOnScreen(player), rate = player.Now.FrameRate,
             begin = player.Playback->RangeStart()]() mutable {
        auto shown = transform ? WaitForPicture(*transform, graph.get()) : std::nullopt;
        TPixels picture;
        if (shown) {
            // The start of the range is taken off, so the number counts from the beginning of the
            // film. Without a rate the earlier number stays.
            if (rate > 0) // another may have come since it was asked for
                number = NumberAt(shown->Sample.Began - begin + InsidePicture(rate), rate);
            picture = AsSeen(*shown, presenter.get(), *captions, size);
        } else if (presenter) {
            // The presenter's image can be larger than the picture, so only the picture's
            // rectangle is cut out. It is first limited to the image, because `copy` would fill
            // whatever lies outside.
            const QImage stage = presenter->GetCurrentImage();
            picture.LoadFromImage(stage.copy(presenter->Geometry().picture & stage.rect()));
        }
        // So `use` never gets an empty picture.
        if (picture.IsEmpty())
            throw ECaptureFailure(Texts::CaptureErrorMessage);
        return use(picture, number);
    });
}

void TSnapshots::Work(std::function<TThen()> work)
{
    // Runs on the worker. A failure becomes a function like any other result, so its message too
    // is shown on the interface thread.
    const auto orSayWhyNot = [this, work = std::move(work)]() -> TThen {
        try {
            return work();
        } catch (const ECaptureFailure& failure) {
            return [this, text = failure.Text] { player.Host->ShowProblem(text); };
        }
    };
    RunInBackground(this, orSayWhyNot, [](const TThen& then) {
        // Calling an empty std::function would throw.
        if (then)
            then();
    });
}

// Called on workers, so it shows nothing itself and only returns what is to be run later.
TSnapshots::TThen TSnapshots::SaysSaved(const QString& fileName)
{
    return [this, fileName] { player.Host->ShowMessage(PictureSavedText(fileName)); };
}
