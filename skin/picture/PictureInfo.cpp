#include "skin/picture/PictureInfo.h"

#include "commands/MessageOptions.h"
#include "commands/PictureText.h"
#include "core/Colors.h"
#include "core/texts/SharedTexts.h"
#include "core/texts/TimeTexts.h"
#include "engine/Playback.h"
#include "engine/renderers/RendererSetup.h"
#include "engine/visual/Visualization.h"
#include "platform/text/FileName.h"
#include "platform/window/LockKeys.h"
#include "skin/SkinOptions.h"
#include "video/presenters/Presenter.h"

#include <QLocale>
#include <QTime>

#include <limits>

namespace {

constexpr int infoLayer = 1;

// The stored formats call minutes "n" and the half of the day "am/pm".
QString ClockText(QString format)
{
    format.replace("am/pm", "ap", Qt::CaseInsensitive).replace("n", "m", Qt::CaseInsensitive);
    const QString text = QTime::currentTime().toString(format);
    return text.isEmpty() ? QLocale::system().toString(QTime::currentTime(), QLocale::ShortFormat) : text;
}

// The part that is being repeated, and which pass this is.
QString RepeatText(const TPlayback& playback, const TNowPlaying& now)
{
    return QStringLiteral("%1 - %2(%3/%4)")
        .arg(FormatSecondsText(now.RepeatStart / second), FormatSecondsText(now.RepeatEnd / second))
        .arg(playback.RepeatPasses + 1)
        .arg(playback.RepeatCount);
}

} // namespace

TPictureInfo::TPictureInfo(TPlayer& player)
    : TPlayerListener(player.Listeners)
    , player(player)
    , options(player.Options<TMessageOptions>())
    , playInfo(player.Options<TPlayInfoSwitch>())
    , lines(player)
{
    playInfo.PlayInfoOnScreen.Hold();
    playInfo.OnChange(this, [this](const TOptionRow&) { Refresh(); });
}

// The first picture doesn't wait for a font.
void TPictureInfo::ItemOpened()
{
    Post(this, [this] { ShowStartMessage(); });
}

void TPictureInfo::ShowStartMessage()
{
    constexpr QPoint bottomLeft(0, std::numeric_limits<short>::max()); // it is moved up into the picture
    // A photo would be drawn anew, with all its pixels, for each step of the fading.
    const bool isPhoto = player.Visuals && player.Visuals->IsSlideShow();
    if (options.ShowStartMsg && options.VisibleMessage && (player.Now.IsFilm || player.Now.ShowsCover) && !isPhoto)
        DrawPictureText(player, bottomLeft, ReadableNames(player.Now.Title), ColorOfSetting(options.ControlMsgColor));
}

void TPictureInfo::Heartbeat(bool isSlow)
{
    if (infoRefreshCount++ % 2 == 0 || isSlow) // at rest it may be the only one in a second
        Refresh();
}

bool TPictureInfo::TimeOnScreen() const
{
    return options.TimeDisplayCond == TMessageOptions::WithScrollLock
        ? IsScrollLockOn()
        : options.TimeDisplayCond != TMessageOptions::Never;
}

QStringList TPictureInfo::Times() const
{
    const auto& skin = player.Options<TSkinOptions>();
    const TNowPlaying& now = player.Now;
    QStringList times;
    if (skin.TimeDisplay != TSkinOptions::NoTime) {
        times += now.IsRepeating && now.RepeatEnd > now.RepeatStart ? RepeatText(*player.Playback, now)
            : now.Duration > 0
            ? FormatPlayTimeText(skin.TimeDisplay, skin.DisplayPercent, false, now.Duration, now.Position)
            : Texts::OSDNoTimeInfoStr.Text();
    }
    if (options.DisplayNowTime)
        times += ClockText(options.DisplayTimeFormat);
    return times;
}

TPlaybackInfo TPictureInfo::Gather()
{
    TPlaybackInfo info;
    if (!player.Now.HasPicture || player.Now.IsOpening || !player.Playback->Graph())
        return info;
    if (playInfo.PlayInfoOnScreen)
        info.Lines = lines.Gather();
    if (TimeOnScreen())
        info.Times = Times();
    if (info.Lines.empty() && info.Times.isEmpty())
        return info;
    info.FontName = options.PlaybackInfoFont;
    info.AutoSize = options.PlaybackInfoAutoSzVal;
    info.TimeFontName = options.TimeDisplayFont;
    info.TimeAutoSize = options.TimeDisplayAutoSizeVal;
    info.TimeColor = ColorOfSetting(options.TimeDisplayColor);
    info.TimeMargins = { options.TimeDisplayHMargin, options.TimeDisplayVMargin };
    info.Outline = OsdLook(player).Outline;
    info.LettersAcross = options.MessageAutoSizeVal;
    info.Opacity = std::clamp<int>(options.PlaybackInfoAlpha, 0, 255);
    return info;
}

void TPictureInfo::ShowVideoInfo(const TCaptionPicture& pieces)
{
    TPresenter::TPieces layer;
    for (const TCaptionPiece& piece : pieces)
        layer.push_back({ piece.Image, piece.Rect(), piece.Opacity });
    if (const auto presenter = player.Renderers->Presentation.ShownPresenter())
        presenter->SetOsdLayer(infoLayer, std::move(layer));
}

void TPictureInfo::Refresh()
{
    TPlaybackInfo info = Gather();
    const bool isShown = !info.Lines.empty() || !info.Times.isEmpty();
    TVideoTransform* transform = GetVideoTransform(player);
    const auto presenter = player.Renderers->Presentation.ShownPresenter();
    const bool wasInLayer =
        std::exchange(isInLayer, isShown && presenter && (options.OverlayInfoMessage || !transform));
    const bool wasInTransform = std::exchange(isInTransform, isShown && transform && !isInLayer);

    if (isInLayer)
        ShowVideoInfo(painter.DrawPlaybackInfo(info, presenter->Geometry().panel));
    else if (wasInLayer)
        ShowVideoInfo({});
    if (isInTransform) {
        TOverlays& overlays = transform->Overlays();
        info.PixelShape = overlays.PixelShape();
        overlays.SetInfoPicture(painter.DrawPlaybackInfo(info, overlays.Size()));
    } else if (wasInTransform && transform)
        transform->Overlays().SetInfoPicture({});
}
