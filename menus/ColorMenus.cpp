#include "commands/Dispatcher.h"
#include "engine/EngineHost.h"
#include "menus/PictureMenus.h"
#include "video/presenters/PresenterOptions.h"
#include "video/transform/VideoFilterSettings.h"

namespace {

// One value of the colours: three rows, and a slider.
struct TColorControl {
    struct TRow {
        const char* Name;
        const char* Keys;
        TMessage Says;
    };

    const char* Caption;
    TOption<int>& Value;
    int Step;
    int Least, Most;
    int Zero, Whole; // the value that is said as 0 %, and how much more is 100 %
    int SliderKind;
    TRow Up, Base, Down;
};

void Restore(TOption<int>& option) { option.Set(option.Standard().toInt()); }

// Whatever sets a value switches the control on.
void AddColorControl(TPlayer& player, TMenuNode& menu, TOption<bool>& isOn, const TColorControl& control)
{
    const auto set = [&isOn, control](int value) {
        control.Value.Set(std::clamp(value, control.Least, control.Most));
        isOn.Set(true);
    };
    const auto add = [&](const TColorControl::TRow& row, const char* what, int step) {
        const auto click = [&player, control, set, says = row.Says, step] {
            const int value = step ? std::clamp<int>(control.Value, control.Least, control.Most) + step
                                   : control.Value.Standard().toInt();
            set(value);
            player.Host->ShowMessage(says.With((value - control.Zero) * 100 / control.Whole));
        };
        menu.Items.push_back(Item(row.Name, QString(control.Caption) + ' ' + what, row.Keys, click));
    };
    menu.Items.push_back(Line());
    add(control.Up, "증가", control.Step);
    add(control.Base, "기본", 0);
    add(control.Down, "감소", -control.Step);
    player.Commands->AddLevel(control.SliderKind, { [&value = control.Value] { return int(value); }, set });
}

TMenuNode ColorMenu(TPlayer& player, TMenuNode menu, TOption<bool>& isOn, std::span<const TColorControl> controls)
{
    for (const TColorControl& control : controls)
        AddColorControl(player, menu, isOn, control);
    return menu;
}

void ResetAllColors(TPlayer& player)
{
    auto& screen = player.Options<TOverlayColorOptions>();
    auto& filters = player.Options<TVideoFilterSettings>();
    screen.OverlayControlUse.Set(false);
    filters.PictureProperty.Set(false);
    for (TOption<int>* option :
        std::initializer_list<TOption<int>*> { &screen.OverlayBrightness, &screen.OverlayContrast, &screen.OverlayHUE,
            &screen.OverlaySaturation, &screen.OverlayGamma, &screen.OverlaySharpness, &filters.LumOffset,
            &filters.LumGain, &filters.Saturation, &filters.HUE, &filters.GammaCorrection, &filters.GammaCorrectionR,
            &filters.GammaCorrectionG, &filters.GammaCorrectionB, &filters.BrightnessAmp })
        Restore(*option);
    player.Host->ShowMessage(Texts::DefaultHWSWSettingMsg);
}

} // namespace

TMenuNode AdvVideoHWMenu(TPlayer& player)
{
    using namespace Texts;
    auto& options = player.Options<TOverlayColorOptions>();
    // clang-format off
    const TColorControl controls[] = {
        { "밝기", options.OverlayBrightness, 30, 0, 10000, 0, 750, 15,
          { "N226", "E", OverlayBrightnessInc }, { "N240", "W", OverlayBrightnessBase }, { "N227", "Q", OverlayBrightnessDec } },
        { "색감", options.OverlaySaturation, 200, 0, 20000, 0, 10000, 18,
          { "N228", "D", OverlaySaturationInc }, { "N241", "S", OverlaySaturationBase }, { "N229", "A", OverlaySaturationDec } },
        { "명암", options.OverlayContrast, 200, 0, 20000, 0, 10000, 16,
          { "N244", "C", OverlayContrastInc }, { "N231", "X", OverlayContrastBase }, { "N242", "Z", OverlayContrastDec } },
        { "색조", options.OverlayHUE, 2, -180, 180, 0, 180, 17,
          { "N478", "", OverlayHUEInc }, { "N479", "", OverlayHUEBase }, { "N480", "", OverlayHUEDec } },
        { "감마", options.OverlayGamma, 50, 1, 500, 0, 100, 32,
          { "N482", "", OverlayGammaInc }, { "N483", "", OverlayGammaBase }, { "N484", "", OverlayGammaDec } },
    };
    // clang-format on
    const TMenuNode use = Toggle(player, "N441", "사용", {}, options.OverlayControlUse, HWColorControlUseMsg);
    TMenuNode menu =
        ColorMenu(player, Menu("AdvVideoHWMenu", "하드웨어 컬러 컨트롤", { use }), options.OverlayControlUse, controls);
    menu.Items.push_back(Line());
    menu.Items.push_back(Item("N304", "초기화", "R", [&player] { ResetAllColors(player); }));
    return menu;
}

TMenuNode AdvVideoSWMenu(TPlayer& player)
{
    using namespace Texts;
    auto& options = player.Options<TVideoFilterSettings>();
    // clang-format off
    const TColorControl controls[] = {
        { "밝기", options.LumOffset, 5, -256, 256, -256, 256, 19,
          { "N234", "U", SoftwareBrightnessInc }, { "N245", "Y", SoftwareBrightnessBase }, { "N235", "T", SoftwareBrightnessDec } },
        { "색감", options.Saturation, 5, 0, 128, 0, 64, 22,
          { "N236", "J", SoftwareSaturationInc }, { "N246", "H", SoftwareSaturationBase }, { "N237", "G", SoftwareSaturationDec } },
        { "명암", options.LumGain, 5, 0, 256, 0, 128, 20,
          { "N238", "N", SoftwareContrastInc }, { "N239", "B", SoftwareContrastBase }, { "N247", "V", SoftwareContrastDec } },
        { "색조", options.HUE, 2, -180, 180, 0, 180, 21,
          { "N486", "", SoftwareHUEInc }, { "N488", "", SoftwareHUEBase }, { "N487", "", SoftwareHUEDec } },
        { "감마", options.GammaCorrection, 5, 1, 400, 0, 100, 31,
          { "N490", "", SoftwareGammaInc }, { "N491", "", SoftwareGammaBase }, { "N492", "", SoftwareGammaDec } },
    };
    // clang-format on
    const TMenuNode use = Toggle(player, "N443", "사용", "Alt+P", options.PictureProperty, SWColorControlUseMsg);
    return ColorMenu(
        player, Menu("AdvVideoSWMenu", "소프트웨어 컬러 컨트롤", { use }), options.PictureProperty, controls);
}
