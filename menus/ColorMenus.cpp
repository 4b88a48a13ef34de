/*
 * Builds the two colour menus, one for the overlay's hardware colours and one for the software
 * filter's. Each menu function describes its five controls in a table, and `ColorMenu` turns each
 * table entry into three rows (more, default, less) and a slider level in the dispatcher. Rows and
 * sliders write into the same options, so they share one state per menu, together with the switch
 * that turns the colour control on. A row's click sets the value, switches the control on and then
 * shows the new value as a percentage; a slider does the first two without a message.
 */
#include "commands/Dispatcher.h"
#include "engine/EngineHost.h"
#include "menus/FilmColors.h"
#include "menus/PictureMenus.h"
#include "video/presenters/PresenterOptions.h"
#include "video/transform/VideoFilterSettings.h"

namespace {

constexpr TMessage colorsResetMsg { "DefaultHWSWSettingMsg", "색을 원래대로 되돌렸습니다." };

// One value of the colours: three rows, and a slider.
struct TColorControl {
    // `Name` identifies the menu item and `Keys` is its shortcut, empty where there is none.
    // `Says` is the text shown after a click; where it holds a `%d`, the percentage goes there.
    struct TRow {
        const char* Name;
        const char* Keys;
        TMessage Says;
    };

    const char* Caption;
    // A reference to the player's option, not a copy. Copies of this struct therefore still write
    // into the same option, which must outlive the menu rows.
    TOption<int>& Value;
    int Step;
    // Both ends are allowed values. Clicks and slider moves are clamped to them before they are
    // stored.
    int Least, Most;
    int Zero, Whole; // the value that is said as 0 %, and how much more is 100 %
    // The number under which the dispatcher gets this control's reader and writer. The ten
    // controls below use ten different ones.
    int SliderKind;
    TRow Up, Base, Down;
};

// Whatever sets a value switches the control on.
void AddColorControl(TPlayer& player, TMenuNode& menu, TOption<bool>& isOn, const TColorControl& control)
{
    // `control` is captured by copy because the table it comes from is a local array of the menu
    // function and is gone when the slider moves. `isOn` is a reference to the option itself.
    const auto slide = [&isOn, control](int value) {
        control.Value.Set(std::clamp(value, control.Least, control.Most));
        isOn.Set(true);
    };
    // A `step` of 0 marks the default row; any other step is added to the present value.
    const auto add = [&](const TColorControl::TRow& row, const char* what, int step) {
        const auto click = [&player, &isOn, control, says = row.Says, step] {
            // The stored value is clamped before the step is added, so a value outside the range
            // reacts to the first click. For example, a contrast of 400 with a limit of 256 goes
            // to 251 on one step of -5.
            const int value = step ? std::clamp<int>(control.Value, control.Least, control.Most) + step
                                   : control.Value.Standard().toInt();
            TFilmColors::Set(player, control.Value, std::clamp(value, control.Least, control.Most));
            TFilmColors::Set(player, isOn, true);
            // The percentage is an integer division counted from `Zero`. Hardware brightness 30
            // gives 30 * 100 / 750 = 4 %. Software brightness 0 gives (0 + 256) * 100 / 256 = 100
            // %, since its range starts at -256.
            TFilmColors::Say(player, says.With((value - control.Zero) * 100 / control.Whole));
        };
        menu.Items.push_back(Item(row.Name, QString(control.Caption) + ' ' + what, row.Keys, click));
    };
    menu.Items.push_back(Line());
    add(control.Up, "증가", control.Step);
    add(control.Base, "기본", 0);
    add(control.Down, "감소", -control.Step);
    // The reader gets the option by reference and so reports the value of the moment, also after a
    // row or a reset has changed it.
    player.Commands->AddLevel(control.SliderKind, { [&value = control.Value] { return int(value); }, slide });
}

// Takes the menu with its first rows already in it and appends a separator and three rows for each
// control, in the order of the table.
TMenuNode ColorMenu(TPlayer& player, TMenuNode menu, TOption<bool>& isOn, std::span<const TColorControl> controls)
{
    for (const TColorControl& control : controls)
        AddColorControl(player, menu, isOn, control);
    return menu;
}

void ResetAllColors(TPlayer& player)
{
    TFilmColors::Reset(player);
    player.Host->ShowMessage(colorsResetMsg);
}

} // namespace

// The columns of the table follow the fields of `TColorControl`: caption, option, step, least,
// most, zero, whole, slider number, then the three rows. A new entry must keep `Whole` other than
// 0, because the percentage is divided by it.
TMenuNode AdvVideoHWMenu(TPlayer& player)
{
    auto& options = player.Options<TOverlayColorOptions>();
    // clang-format off
    const TColorControl controls[] = {
        { "밝기", options.OverlayBrightness, 30, 0, 10000, 0, 750, 15,
          { "N226", "E", TMessage("OverlayBrightnessInc", "하드웨어 색: 밝기 증가 (%d%%)") },
          { "N240", "W", TMessage("OverlayBrightnessBase", "하드웨어 색: 기본 밝기") },
          { "N227", "Q", TMessage("OverlayBrightnessDec", "하드웨어 색: 밝기 감소 (%d%%)") } },
        { "색감", options.OverlaySaturation, 200, 0, 20000, 0, 10000, 18,
          { "N228", "D", TMessage("OverlaySaturationInc", "하드웨어 색: 색감 증가 (%d%%)") },
          { "N241", "S", TMessage("OverlaySaturationBase", "하드웨어 색: 기본 색감") },
          { "N229", "A", TMessage("OverlaySaturationDec", "하드웨어 색: 색감 감소 (%d%%)") } },
        { "명암", options.OverlayContrast, 200, 0, 20000, 0, 10000, 16,
          { "N244", "C", TMessage("OverlayContrastInc", "하드웨어 색: 명암 증가 (%d%%)") },
          { "N231", "X", TMessage("OverlayContrastBase", "하드웨어 색: 기본 명암") },
          { "N242", "Z", TMessage("OverlayContrastDec", "하드웨어 색: 명암 감소 (%d%%)") } },
        { "색조", options.OverlayHUE, 2, -180, 180, 0, 180, 17,
          { "N478", "", TMessage("OverlayHUEInc", "하드웨어 색: 색조 증가 (%d%%)") },
          { "N479", "", TMessage("OverlayHUEBase", "하드웨어 색: 기본 색조") },
          { "N480", "", TMessage("OverlayHUEDec", "하드웨어 색: 색조 감소 (%d%%)") } },
        { "감마", options.OverlayGamma, 50, 1, 500, 0, 100, 32,
          { "N482", "", TMessage("OverlayGammaInc", "하드웨어 색: 감마 증가 (%d%%)") },
          { "N483", "", TMessage("OverlayGammaBase", "하드웨어 색: 기본 감마") },
          { "N484", "", TMessage("OverlayGammaDec", "하드웨어 색: 감마 감소 (%d%%)") } },
    };
    // clang-format on
    const TMenuNode use = Toggle(player, "N441", "사용", {}, options.OverlayControlUse,
        TMessageArray("HWColorControlUseMsg", "하드웨어 색을 조절하지 않습니다.", "하드웨어 색을 조절합니다."));
    // The same option serves the "use" toggle and the colour rows, so a click on any colour row
    // also changes what the toggle shows.
    TMenuNode menu =
        ColorMenu(player, Menu("AdvVideoHWMenu", "하드웨어 색", { use }), options.OverlayControlUse, controls);
    menu.Items.push_back(Line());
    menu.Items.push_back(Item("N304", "모든 색을 원래대로", "R", [&player] { ResetAllColors(player); }));
    return menu;
}

// Built like the hardware menu but on the filter's settings, and without a row that resets
// everything. Brightness is the one control whose `Zero` isn't 0: it runs from -256 to 256 and is
// said as 0 % to 200 %.
TMenuNode AdvVideoSWMenu(TPlayer& player)
{
    auto& options = player.Options<TVideoFilterSettings>();
    // clang-format off
    const TColorControl controls[] = {
        { "밝기", options.LumOffset, 5, -256, 256, -256, 256, 19,
          { "N234", "U", TMessage("SoftwareBrightnessInc", "색: 밝기 증가 (%d%%)") },
          { "N245", "Y", TMessage("SoftwareBrightnessBase", "색: 기본 밝기") },
          { "N235", "T", TMessage("SoftwareBrightnessDec", "색: 밝기 감소 (%d%%)") } },
        { "색감", options.Saturation, 5, 0, 128, 0, 64, 22,
          { "N236", "J", TMessage("SoftwareSaturationInc", "색: 색감 증가 (%d%%)") },
          { "N246", "H", TMessage("SoftwareSaturationBase", "색: 기본 색감") },
          { "N237", "G", TMessage("SoftwareSaturationDec", "색: 색감 감소 (%d%%)") } },
        { "명암", options.LumGain, 5, 0, 256, 0, 128, 20,
          { "N238", "N", TMessage("SoftwareContrastInc", "색: 명암 증가 (%d%%)") },
          { "N239", "B", TMessage("SoftwareContrastBase", "색: 기본 명암") },
          { "N247", "V", TMessage("SoftwareContrastDec", "색: 명암 감소 (%d%%)") } },
        { "색조", options.HUE, 2, -180, 180, 0, 180, 21,
          { "N486", "", TMessage("SoftwareHUEInc", "색: 색조 증가 (%d%%)") },
          { "N488", "", TMessage("SoftwareHUEBase", "색: 기본 색조") },
          { "N487", "", TMessage("SoftwareHUEDec", "색: 색조 감소 (%d%%)") } },
        { "감마", options.GammaCorrection, 5, 1, 400, 0, 100, 31,
          { "N490", "", TMessage("SoftwareGammaInc", "색: 감마 증가 (%d%%)") },
          { "N491", "", TMessage("SoftwareGammaBase", "색: 기본 감마") },
          { "N492", "", TMessage("SoftwareGammaDec", "색: 감마 감소 (%d%%)") } },
    };
    // clang-format on
    const TMenuNode use = Toggle(player, "N443", "사용", "Alt+P", options.PictureProperty,
        TMessageArray("SWColorControlUseMsg", "색을 조절하지 않습니다.", "색을 조절합니다."));
    return ColorMenu(player, Menu("AdvVideoSWMenu", "색", { use }), options.PictureProperty, controls);
}
