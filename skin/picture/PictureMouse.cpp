#include "skin/picture/PictureMouse.h"

#include "commands/MessageOptions.h"
#include "commands/PictureText.h"
#include "core/Colors.h"
#include "core/CommandNames.h"
#include "core/texts/SharedTexts.h"
#include "core/texts/TimeTexts.h"
#include "engine/Playback.h"
#include "engine/PlaybackOptions.h"
#include "engine/renderers/RendererSetup.h"
#include "filterbase/pictures/Pixels.h"
#include "platform/text/FileName.h"
#include "skin/SkinHost.h"
#include "skin/SkinOptions.h"
#include "skin/controls/SkinPanel.h"
#include "skin/package/SkinPackage.h"
#include "skin/window/DesktopMode.h"
#include "skin/window/WindowFrame.h"
#include "skin/window/WindowMouse.h"

#include <QApplication>
#include <QMouseEvent>

namespace {

constexpr TMessageArray stripTips { "TopMenuString", "끌면 창 이동, 두 번 누르면 최대화", "시스템 메뉴", "최소화",
    "전체 화면", "닫기", "창으로 보기" };
constexpr TMessageArray panelTips { "BtmMenuString", "", "재생/일시 정지", "재생/일시 정지", "정지", "이전 파일",
    "다음 파일", "", "재생 메뉴", "화면 메뉴", "자막 메뉴", "재생 목록", "파일 열기", "" };

constexpr int nothing = TPictureControls::nothing;
constexpr int seekBar = TPictureControls::seekBar, volumeBar = TPictureControls::volumeBar;

int ButtonOfStrip(int element) { return std::max(element, 0) % TPictureControls::stripElements; } // 0: none

TControlPictures PicturesOf(TSkinPackage& package)
{
    const auto load = [&](const char* name, bool isMark = false) {
        TPixels picture;
        package.LoadDIB(name, picture, TSkinPackage::Wanted, false);
        picture.ApplyAlphaMask();
        const QImage image = picture.Image(QImage::Format_ARGB32).copy();
        const bool hasOwnOutline =
            isMark && std::ranges::adjacent_find(picture.AlphaMask, std::not_equal_to()) != picture.AlphaMask.end();
        return hasOwnOutline ? image : image.convertToFormat(QImage::Format_RGB32);
    };
    return { load("TopNMenu.bmp"), load("TopSMenu.bmp"), load("CtrlMenu.bmp"), load("TrackBar.bmp"),
        load("TrBarTip.bmp", true), load("VolTip.bmp", true) };
}

} // namespace

TPictureMouse::TPictureMouse(TPlayer& player)
    : TPlayerListener(player.Listeners)
    , player(player)
    , stage(player.Skin->MainPanel())
{
    player.Mouse->FirstSay.push_back([this](const QMouseEvent& mouse) { return Takes(mouse); });
}

// ---- what they show -------------------------------------------------------------------------------

void TPictureMouse::LoadPictures()
{
    using namespace std::chrono_literals;
    if (coming.valid() && coming.wait_for(0s) == std::future_status::ready) {
        pictures = coming.get();
        dressed.reset();
    }
    if (!coming.valid() && std::exchange(skinName, player.Skin->SkinName()) != player.Skin->SkinName())
        coming = std::async(std::launch::async, [own = player.Skin->Package().Twin()] { return PicturesOf(*own); });
}

TOverlays* TPictureMouse::Target()
{
    const auto transform = std::dynamic_pointer_cast<TVideoTransform>(player.Renderers->Transforms().Video);
    if (!transform || player.Now.IsOpening || player.Skin->Options().ControlMenuType <= 1) {
        if (const auto old = std::exchange(dressed, {}).lock()) {
            old->Overlays().WithControls([](TPictureControls& controls) { controls.SetPictures({}); });
            old->Overlays().SetHoverText({}, {});
        }
        pressed.reset();
        return nullptr;
    }
    LoadPictures();
    if (std::exchange(dressed, transform).lock() != transform) {
        transform->Overlays().SetLook(OsdLook(player));
        transform->Overlays().WithControls([&](TPictureControls& controls) { controls.SetPictures(pictures); });
    }
    return &transform->Overlays();
}

// Notices a mouse that has left, and a picture that has moved under it.
void TPictureMouse::Heartbeat(bool)
{
    TOverlays* overlays = Target();
    if (!overlays)
        return;
    if (!(QApplication::mouseButtons() & Qt::LeftButton))
        pressed.reset();
    const bool isOver = pressed || (stage.underMouse() && !player.Window->isMinimized());
    Move(*overlays, HitTest(*overlays, isOver ? std::optional(stage.mapFromGlobal(QCursor::pos())) : std::nullopt));
}

TPictureMouse::THit TPictureMouse::HitTest(TOverlays& overlays, std::optional<QPoint> onStage)
{
    const QRect video = player.Layout->GetVideoRect().value_or(stage.rect());
    const QSize size = overlays.Size();
    QPoint point(-1, -1);
    if (onStage && !video.isEmpty() && !player.Frame->Desktop().IsOn()) {
        QPoint inVideo = *onStage - video.topLeft();
        if (player.Frame->IsFullScreen()) // a mouse at the screen's edge means the picture's, past the black beside it
            inVideo.setY(std::clamp(inVideo.y(), 0, video.height() - 1));
        point = { int(std::floor(double(inVideo.x()) * size.width() / video.width())),
            int(std::floor(double(inVideo.y()) * size.height() / video.height())) };
    }
    THit hit;
    overlays.WithControls([&](TPictureControls& controls) {
        controls.SetTitle(ReadableNames(player.Now.Title));
        controls.Status = { player.Now.Position, player.Now.Duration, player.Playback->Options.VolumeLevel };
        hit.Position = controls.PositionAt(point);
        hit.Volume = controls.VolumeAt(point);
        if (pressed && (pressed->Panel == seekBar || pressed->Panel == volumeBar)) { // it holds the mouse
            hit.Panel = pressed->Panel;
            if (hit.Panel == seekBar)
                controls.Status.Position = hit.Position;
            else
                controls.Status.Volume = hit.Volume;
            return;
        }
        hit.Strip = controls.HitTestTitleBar(point, player.Frame->IsFullScreen());
        hit.Panel = controls.HitTestControlPanel(hit.Strip == nothing ? point : QPoint(-1, -1));
    });
    return hit;
}

QString TPictureMouse::TipFor(const THit& hit) const
{
    constexpr int leavesFullScreen = 8, itsTip = 5;
    if (hit.Strip != nothing)
        return stripTips[hit.Strip == leavesFullScreen ? itsTip : ButtonOfStrip(hit.Strip)];
    if (hit.Panel == volumeBar)
        return Texts::VolumeLevelMsg.With(int(player.Playback->Options.VolumeLevel));
    if (hit.Panel != seekBar)
        return panelTips[hit.Panel];
    const TNowPlaying& now = player.Now;
    const Time shown = QApplication::keyboardModifiers() == Qt::NoModifier ? hit.Position : now.Position;
    return now.Duration > 0 ? FormatPlayTimeText(PlayedOfTotalTime, false, false, now.Duration, shown) : QString();
}

// ---- what they do ---------------------------------------------------------------------------------

bool TPictureMouse::Takes(const QMouseEvent& mouse)
{
    const QEvent::Type type = mouse.type();
    TOverlays* overlays = Target();
    if (!overlays || (type != QEvent::MouseMove && mouse.button() != Qt::LeftButton))
        return false;

    const THit hit = HitTest(*overlays, mouse.position().toPoint());
    if (type == QEvent::MouseButtonDblClick && hit.Strip != nothing
        && ButtonOfStrip(hit.Strip) == 0) { // as its tip says
        player.Frame->IsNormal() ? player.Frame->Maximise() : player.Frame->LeaveFullScreen();
        return true;
    }
    if ((type == QEvent::MouseButtonPress || type == QEvent::MouseButtonDblClick) && !Press(hit))
        return false;
    const bool isOurs = pressed.has_value();
    Move(*overlays, hit);
    if (type == QEvent::MouseButtonRelease && isOurs)
        Release(hit);
    return isOurs;
}

bool TPictureMouse::Press(const THit& hit)
{
    if (ButtonOfStrip(hit.Strip) == 0 && hit.Panel == nothing)
        return false;
    player.Skin->HidePopups();
    pressed = hit;
    soughtTo.reset();
    return true;
}

void TPictureMouse::Move(TOverlays& overlays, const THit& hit)
{
    const bool follows = player.Skin->Options().UseMouseDirMove || player.Skin->Player().SeeksQuickly();
    if (pressed && pressed->Panel == volumeBar && hit.Volume != player.Playback->Options.VolumeLevel)
        player.Playback->SetVolume(hit.Volume);
    if (pressed && pressed->Panel == seekBar && follows && player.Now.Duration > 0 && soughtTo != hit.Position)
        player.Playback->SeekTo(*(soughtTo = hit.Position), { .IsDragged = true });

    const auto& options = player.Options<TMessageOptions>();
    overlays.SetHoverText(options.VisibleMessage ? TipFor(hit) : QString(), ColorOfSetting(options.ControlMsgColor));
}

void TPictureMouse::Release(const THit& hit)
{
    const THit began = *std::exchange(pressed, {});
    if (began.Panel == seekBar) {
        if (player.Now.Duration > 0)
            player.Playback->SeekTo(hit.Position);
    } else if (began.Strip == hit.Strip && ButtonOfStrip(hit.Strip) > 0) {
        player.Frame->ExecuteWindowButton(ButtonOfStrip(hit.Strip));
    } else if (began.Panel == hit.Panel && hit.Panel != nothing && hit.Panel != volumeBar) {
        RunPanelButton(hit.Panel);
    }
}

void TPictureMouse::RunPanelButton(int element)
{
    constexpr const char16_t* lowerRow[] = { u"PlaybackMenu", u"ScreenMenu", u"CaptionMenu", u"PlaylistViewCmd",
        u"OpenFileCmd" };
    if (element > volumeBar)
        player.Skin->RunCommand(CommandNumberByName(lowerRow[element - volumeBar - 1]), {});
    else if (element < TPlayback::StopControl)
        player.Playback->ExecutePlayControl(TPlayback::PlayPauseControl);
    else
        player.Playback->ExecutePlayControl(TPlayback::TPlayControl(element));
}
