#include "engine/EngineHost.h"
#include "engine/renderers/RendererSetup.h"
#include "menus/FilmColors.h"
#include "menus/PictureFilterRows.h"
#include "menus/PictureMenus.h"
#include "skin/window/WindowFrame.h"
#include "video/VideoOptions.h"
#include "video/transform/VideoFilterSettings.h"

namespace {

constexpr TMessage brightnessMsg { "BightnessSettingMsg", "밝기를 %d%%로 합니다." };

constexpr int plainBrightness = 64;

TMenuNode BrightnessRow(TPlayer& player, const char* name, const char* caption, const char* keys, int step)
{
    auto& brightness = player.Options<TVideoFilterSettings>().BrightnessAmp;
    const auto click = [&player, &brightness, step] {
        const int value = brightness + step;
        TFilmColors::Set(
            player, brightness, std::abs(value - plainBrightness) < std::abs(step) ? plainBrightness : value);
        TFilmColors::Say(player, brightnessMsg.With(brightness * 100 / plainBrightness));
    };
    return Item(name, caption, keys, click).CheckedIf([&brightness, step] {
        return (brightness - plainBrightness) * step > 0;
    });
}

TMenuNode RotateImageMenu(TPlayer& player)
{
    auto& rotation = player.Options<TVideoFilterSettings>().RotateImage;
    const auto row = [&](const char* name, int mode, const char* caption) {
        const auto click = [&player, &rotation, mode] {
            if (player.Renderers->Transforms().Video && (rotation > 0) != (mode > 0))
                player.Frame->FitWindowToVideoAspect();
            rotation.Set(mode);
        };
        return Item(name, caption, {}, click).ChosenIf([&rotation, mode] { return rotation == mode; });
    };
    return Menu("RotateImageMenu", "영상 회전",
        {
            row("N115", 0, "회전하지 않음"),
            row("N902", 1, "90도 회전하고 상하 뒤집기"),
            row("N1801", 2, "270도 회전 (오른쪽으로)"),
            row("N2701", 3, "90도 회전 (왼쪽으로)"),
            row("N3601", 4, "90도 회전하고 좌우 바꾸기"),
        });
}

} // namespace

TMenuNode VideoControlMenu(TPlayer& player)
{
    auto& filters = player.Options<TVideoFilterSettings>();
    const TMenuNode menu = Menu("VideoControlMenu", "영상 효과",
        {
            BrightnessRow(player, "N121", "어둡게", "Ctrl+PgDn", -5),
            BrightnessRow(player, "N120", "밝게", "Ctrl+PgUp", 5),
            Line(),
            Toggle(player, "N113", "입력 영상 상하 뒤집기", "Ctrl+F11", filters.ChangeTBFilter,
                TMessageArray("TBChangeMsg", "입력 영상을 뒤집지 않습니다.", "입력 영상의 위아래를 뒤집습니다.")),
            Toggle(player, "N118", "출력 영상 상하 뒤집기", "Ctrl+F12", filters.ScreenReverse,
                TMessageArray("ScreenChangeMsg", "출력 영상을 뒤집지 않습니다.", "출력 영상의 위아래를 뒤집습니다.")),
            RotateImageMenu(player),
            Line(),
            Toggle(player, "N116", "모든 영상 설정 무시", "Ctrl+Backspace", filters.IgnoreVideoFilter,
                TMessageArray("IgnoreVideoMsg", "영상 설정을 적용합니다.", "모든 영상 설정을 무시합니다.")),
            Toggle(player, "N12", "비디오 플러그인 사용", {}, player.Options<TVideoOptions>().UseVideoPlugIn,
                TMessageArray(
                    "UseVideoPlugInMsg", "비디오 플러그인을 사용하지 않습니다.", "비디오 플러그인을 사용합니다.")),
        });
    return WithRows(menu, u"N113", SimpleFilterRows(player));
}
