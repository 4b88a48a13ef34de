#include "skin/window/VideoLayout.h"

#include "engine/CurrentSubtitles.h"
#include "engine/Player.h"
#include "engine/renderers/RendererSetup.h"
#include "platform/gpu/Screen.h"
#include "skin/SkinHost.h"
#include "skin/controls/SkinPanel.h"
#include "skin/window/FilmView.h"
#include "skin/window/GeometryOptions.h"
#include "video/presenters/Presenter.h"
#include "video/transform/TransformOptions.h"

#include <QEvent>
#include <QScreen>

// The part of a height that the band for subtitles takes.
static int BandIn(int height, int percent) { return int(height / (percent / 100.0 + 1)) * percent / 100; }

TVideoLayout::TVideoLayout(TPlayer& player, TFilmView& film)
    : TPlayerListener(player.Listeners)
    , Options(player.Options<TGeometryOptions>())
    , player(player)
    , film(film)
    , stage(player.Skin->MainPanel())
{
    stage.installEventFilter(this);
    player.Window->installEventFilter(this);
    Options.OnChange(this, [this](const TOptionRow&) {
        SelectAspectPreset();
        UpdateVideoLayout();
    });
    SelectAspectPreset();
}

TMonitorShape TVideoLayout::MonitorShape() const
{
    const QSize physical[] = { {}, { 4, 3 }, { 16, 9 }, { 185, 100 }, { 235, 100 } };
    const size_t mode = size_t(int(Options.MonDeskARDiff));
    return { mode < std::size(physical) ? physical[mode] : QSize(Options.CustomARDifWidth, Options.CustomARDifHeight),
        player.Window->screen()->size() };
}

TVideoShape TVideoLayout::Shape() const
{
    const TNowPlaying& now = player.Now;
    TVideoShape shape { now.PictureSize, now.ShownSize, TScreenRatio(int(Options.PersistScreen)),
        { Options.CustomWidth, Options.CustomHeight }, MonitorShape() };
    if (!now.HasPicture || shape.Aspect.isEmpty())
        shape.Native = shape.Aspect = player.Skin->IdleWindowSize();
    if (shape.Ratio().isEmpty())
        shape.Mode = NoRatio;
    return shape;
}

void TVideoLayout::SelectAspectPreset()
{
    if (Options.AutoCalPersist)
        Options.PersistScreen.Use(player.Now.HasPicture ? NearestRatio(Shape().Display()) : NoRatio);
}

QSize TVideoLayout::StageSize() const { return stage.size(); }

int TVideoLayout::GetCaptionBottomSpace() const
{
    if (!player.Now.IsFilm || player.Now.IsOpening || GetVideoTransform(player))
        return 0;
    const auto& margins = player.Options<TTransformOptions>();
    return player.Subtitles->HasSubtitles() || !margins.NoMarginCaption ? std::max(int(margins.BottomSpace), 0) : 0;
}

std::optional<QRect> TVideoLayout::GetVideoRect() const
{
    return player.Now.HasPicture && !player.Now.IsOpening ? std::optional(videoRect) : std::nullopt;
}

void TVideoLayout::SetFullScreenKind(TFullScreen newKind)
{
    kind = newKind;
    UpdateVideoLayout();
}

void TVideoLayout::StopStretching()
{
    if (kind == TFullScreen::Stretched)
        SetFullScreenKind(TFullScreen::Fitting);
}

void TVideoLayout::AdjustVideoMargins(const TPanScan& change, bool absolute)
{
    margins = absolute ? change : margins.After(change);
    UpdateVideoLayout();
}

// A window whose frame keeps the ratio is filled, unless a window manager has given it another shape.
bool TVideoLayout::KeepsRatio(TVideoShape shape) const
{
    const QWidget& window = *player.Window;
    if (window.isFullScreen())
        return kind != TFullScreen::Stretched;
    if (shape.Mode == NoRatio || window.isMaximized() || !Options.UseFrameForPersist)
        return shape.Mode != NoRatio;
    shape.Aspect = shape.Display();
    const int height = shape.HeightFor(stage.width());
    constexpr int rounding = 2; // pixels
    return std::abs(height + height * GetCaptionBottomSpace() / 100 - stage.height()) > rounding;
}

// Before pan and scan.
QRect TVideoLayout::BaseRect() const
{
    const TVideoShape shape = Shape();
    const bool isFullScreen = player.Window->isFullScreen();
    if (const auto frameSize = TFrameSize(int(Options.VideoFrameSize)); frameSize != FitsWindow)
        return CalcVideoRect(shape, frameSize, stage.size(), isFullScreen);
    if (!KeepsRatio(shape))
        return stage.rect();

    const bool fills = Options.LargeScreenRatio || (isFullScreen && kind == TFullScreen::Cut);
    const int band = GetCaptionBottomSpace();
    QSize size = FittedSize(shape, stage.size() - QSize(0, BandIn(stage.height(), band)), fills);
    size.rheight() += size.height() * band / 100;
    return CentredIn(size, stage.rect());
}

void TVideoLayout::UpdateVideoLayout()
{
    if (player.Now.HasPicture)
        SetVideoRect(margins.AppliedTo(BaseRect()));
}

void TVideoLayout::SetVideoRect(const QRect& place)
{
    const QRect picture = place.adjusted(0, 0, 0, -BandIn(place.height(), GetCaptionBottomSpace()));
    film.PictureScreen()->SetPlace(picture);
    if (const auto presenter = player.Renderers ? player.Renderers->Presentation.ShownPresenter() : nullptr)
        presenter->PictureMoved();
    const bool isNew = videoRect != place || toldStage != stage.size();
    videoRect = place;
    toldStage = stage.size();
    if (isNew)
        player.Listeners.Tell(&TPlayerListener::PictureMoved, picture, stage.size());
}

void TVideoLayout::ItemOpened()
{
    toldStage = {}; // the new item's parts haven't heard anything yet
    PictureChanged();
}

void TVideoLayout::PictureChanged()
{
    SelectAspectPreset();
    UpdateVideoLayout();
    film.Show(player.Now.HasPicture);
    if (!player.Now.HasPicture)
        stage.update(); // it may still show what stands there while nothing plays
}

void TVideoLayout::BecameIdle(bool) { film.Show(false); }

// A window manager answers late and may refuse, so the picture is laid out for the size that came.
bool TVideoLayout::eventFilter(QObject* watched, QEvent* event)
{
    if (watched == &stage && event->type() == QEvent::Resize)
        film.FollowStage();
    if (event->type() == (watched == &stage ? QEvent::Resize : QEvent::WindowStateChange))
        UpdateVideoLayout();
    return false;
}
