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
#include "video/transform/VideoFilterSettings.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QScreen>
#include <QTime>
#include <QWidget>

namespace {

constexpr TMessage captureClipboardMsg { "CaptureClipboardMsg", "현재 화면을 클립보드로 복사합니다." };
constexpr TMessage captureDesktopMsg { "CaptureDesktopMsg", "현재 화면을 바탕 화면으로 설정합니다." };

constexpr Time longestSeek = 3 * second;

// In the screen's own pixels, and even.
QSize SizeOnScreen(const TPlayer& player)
{
    const std::optional<QRect> place = player.Layout ? player.Layout->GetVideoRect() : std::nullopt;
    if (!place)
        return {};
    const QSize size = place->size() * player.Window->devicePixelRatio();
    return { size.width() + size.width() % 2, size.height() + size.height() % 2 };
}

// The transform's count runs ahead of the screen.
qlonglong NumberOfShownPicture(const TPlayer& player, const TVideoTransform& transform)
{
    const auto graph = player.Playback->Graph();
    const bool restsAfterEnd = graph && RestsAfterEnd(*graph);
    const double seconds = double(restsAfterEnd ? player.Now.Duration : PositionOnScreen(player)) / second;
    return player.Now.FrameRate > 0 ? std::max(qlonglong(seconds * player.Now.FrameRate) - restsAfterEnd, 0LL)
                                    : transform.Facts().Frames;
}

// With the colours and shaders of the screen, which change the film but not the subtitles over it.
TPixels AsSeen(TCapturedPicture& shown, const TPresenter* presenter, ICaptionSource& captions, QSize size)
{
    QImage changed =
        presenter ? presenter->DrawApart(shown.View(), size.isEmpty() ? shown.ShownSize() : size) : QImage();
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
    for (const QScreen* screen : QGuiApplication::screens())
        monitors += QRect(screen->geometry().topLeft(), screen->size() * screen->devicePixelRatio());
    return monitors;
}

} // namespace

TSnapshots::TSnapshots(TPlayer& player)
    : player(player)
{
}

bool TSnapshots::HasPictureOrSaysNo() const
{
    if (GetVideoTransform(player) || player.Renderers->Presentation.ShownPresenter())
        return true;
    player.Host->ShowProblem(Texts::CaptureErrorMessage);
    return false;
}

QString TSnapshots::Extension() const
{
    return ExtensionOfFormat(player.Options<TCaptureOptions>().DirectCaptureFormat);
}

QString TSnapshots::MakeSnapshotFileName(const QString& extension, bool withTime) const
{
    QString name = CaptureFolderOf(player) + NameOfItem(player);
    if (withTime) {
        const TVideoTransform* transform = GetVideoTransform(player);
        const QString number =
            transform ? FillPlaceholders(u"(%.6d)", { NumberOfShownPicture(player, *transform) }) : QString();
        name += '[' + number + QTime::currentTime().toString(u"hh-mm-ss") + ']';
    }
    return name + '.' + extension;
}

void TSnapshots::SaveAs(bool scaleToWindow, std::function<void(const TSave&)> ask)
{
    CaptureCurrentFrame(scaleToWindow, [this, ask](const TPixels& taken) -> TThen {
        return [this, ask, picture = std::make_shared<const TPixels>(taken)] {
            ask([this, picture](const QString& fileName) { SaveUnder(fileName, picture); });
        };
    });
}

void TSnapshots::SaveUnder(const QString& fileName, const std::shared_ptr<const TPixels>& picture)
{
    const QString name = PictureFileName(fileName, player.Options<TCaptureOptions>().DirectCaptureFormat);
    Work([this, name, picture, isAgreed = name == fileName] {
        if (!isAgreed) // nobody was asked about a file of that name
            return SaysSaved(SaveNewPicture(*picture, name));
        SaveSnapshotPicture(*picture, name);
        return SaysSaved(name);
    });
}

void TSnapshots::SaveAtOnce(bool scaleToWindow)
{
    CaptureCurrentFrame(scaleToWindow, [this, name = MakeSnapshotFileName(Extension(), true)](const TPixels& picture) {
        return SaysSaved(SaveNewPicture(picture, name));
    });
}

void TSnapshots::CopyToClipboard(bool scaleToWindow)
{
    CaptureCurrentFrame(scaleToWindow, [this](const TPixels& picture) -> TThen {
        return [this, image = picture.Image().convertToFormat(QImage::Format_RGB888)] {
            QGuiApplication::clipboard()->setImage(image);
            player.Host->ShowMessage(captureClipboardMsg);
        };
    });
}

void TSnapshots::SetWallpaper(BackgroundStyle style)
{
    TCaptureOptions& options = player.Options<TCaptureOptions>();
    CaptureCurrentFrame(false, [this, style, &options, monitors = Monitors()](const TPixels& picture) -> TThen {
        ::SetWallpaper(picture, style, monitors, options);
        return [this] { player.Host->ShowMessage(captureDesktopMsg); };
    });
}

void TSnapshots::RestoreWallpaper()
{
    Work([&options = player.Options<TCaptureOptions>()] {
        ::RestoreWallpaper(options);
        return TThen();
    });
}

// During a seek the next picture is waited for. Without a transform, or while the film rests after its end, only the
// presenter has one, with the messages over it.
void TSnapshots::CaptureCurrentFrame(bool scaleToWindow, std::function<TThen(const TPixels&)> use)
{
    if (!HasPictureOrSaysNo())
        return;
    Work([use, transform = Query<TVideoTransform>(player.Renderers->Transforms().Video),
             presenter = player.Renderers->Presentation.ShownPresenter(), captions = player.Subtitles->CaptionSource(),
             graph = player.Playback->Graph(), size = scaleToWindow ? SizeOnScreen(player) : QSize(),
             isTurnedOver = bool(player.Options<TVideoFilterSettings>().ScreenReverse)] {
        auto shown = transform ? GrabShownPicture(*transform, true) : std::nullopt;
        if (!shown && transform && graph && graph->Settle(longestSeek))
            shown = GrabShownPicture(*transform, true);
        TPixels picture;
        if (shown) {
            if (isTurnedOver)
                shown->TurnOver();
            picture = AsSeen(*shown, presenter.get(), *captions, size);
        } else if (presenter) {
            const QImage stage = presenter->GetCurrentImage();
            picture.LoadFromImage(stage.copy(presenter->Geometry().picture & stage.rect()));
        }
        if (picture.IsEmpty())
            throw ECaptureFailure(Texts::CaptureErrorMessage);
        return use(picture);
    });
}

void TSnapshots::Work(std::function<TThen()> work)
{
    const auto orSayWhyNot = [this, work = std::move(work)]() -> TThen {
        try {
            return work();
        } catch (const ECaptureFailure& failure) {
            return [this, text = failure.Text] { player.Host->ShowProblem(text); };
        }
    };
    RunInBackground(this, orSayWhyNot, [](const TThen& then) {
        if (then)
            then();
    });
}

TSnapshots::TThen TSnapshots::SaysSaved(const QString& fileName)
{
    return [this, fileName] { player.Host->ShowMessage(PictureSavedText(fileName)); };
}
