#include "menus/PanScanMenu.h"

#include "commands/MenuTree.h"
#include "engine/EngineHost.h"
#include "forms/tools/ImageOffsetForm.h"
#include "forms/tools/PanScanPresetForm.h"
#include "menus/SpecialRows.h"
#include "skin/window/GeometryOptions.h"
#include "skin/window/WindowFrame.h"
#include "video/transform/TransformOptions.h"
#include "widgets/Captions.h"

namespace {

TMenuNode PanScanPresetMenu(TPlayer& player)
{
    const auto last = std::make_shared<int>(-1); // the preset that was applied last
    const auto apply = [&player, last](int index, const TPanScanPreset& preset) {
        *last = index;
        player.Layout->AdjustVideoMargins(preset.Margins, true);
        player.Host->ShowMessage(preset.Name);
    };
    const auto next = [&player, last, apply] {
        const auto presets = ReadPanScanPresets(*player.Settings);
        const int index = *last + 1 < int(presets.size()) ? *last + 1 : 0;
        apply(index, presets[size_t(index)]);
    };
    const auto list = [&player, apply] {
        TMenuNode::TRows rows;
        for (const TPanScanPreset& preset : ReadPanScanPresets(*player.Settings)) {
            const int index = int(rows.size());
            rows.push_back(
                DataItem("_PanScanMenu" + QString::number(index), Literal(preset.Name), [=] { apply(index, preset); }));
        }
        return rows;
    };
    return Menu("PanScanPresetMenu", "프리셋",
        {
            Item("N31", "편집...", {}, [&] { (new TPanScanPresetForm(player.Window, *player.Settings))->Show(); }),
            Item("N467", "다음 프리셋", {}, next),
            Line("N429"),
            Listed(list),
        });
}

TMenuNode ScreenSizeMoveMenu(TPlayer& player)
{
    const auto step = [&](const char* name, const char* caption, const char* keys, TPanScan by) {
        return Item(name, caption, keys, [&player, by] { player.Layout->AdjustVideoMargins(by, false); });
    };
    return Menu("ScreenSizeMoveMenu", "영상 크기/이동",
        {
            Item("N259", "축소", "Num -", [&] { player.Frame->StepWindowSize(false, false); }),
            Item("N260", "확대", "Num +", [&] { player.Frame->StepWindowSize(true, false); }),
            step("N271", "가로로 줄이기", "Ctrl+Num 4", { 1, 0, -2, 0 }),
            step("N272", "가로로 늘리기", "Ctrl+Num 6", { -1, 0, 2, 0 }),
            step("N273", "세로로 줄이기", "Ctrl+Num 2", { 0, 1, 0, -2 }),
            step("N274", "세로로 늘리기", "Ctrl+Num 8", { 0, -1, 0, 2 }),
            Line(),
            step("N275", "왼쪽으로", "Num 4", { -1, 0, 0, 0 }),
            step("N276", "오른쪽으로", "Num 6", { 1, 0, 0, 0 }),
            step("N277", "위로", "Num 8", { 0, -1, 0, 0 }),
            step("N278", "아래로", "Num 2", { 0, 1, 0, 0 }),
        });
}

TMenuNode ExtendRow(TPlayer& player, const QString& name, int mode, const QString& caption)
{
    auto& option = player.Options<TTransformOptions>().VideoExtendMode;
    const auto choose = [&player, &option, name, caption, mode] {
        if (option != mode)
            player.Frame->FitWindowToVideoAspect();
        option.Set(mode);
        player.Host->ShowMessage(CaptionOf(name, caption));
    };
    return Item(name, caption, {}, choose).ChosenIf([&option, mode] { return option == mode; });
}

TMenuNode::TRows ShapeRows(TPlayer& player)
{
    TMenuNode::TRows rows;
    for (const QString& caption : VideoExtendChoices(player.Options<TTransformOptions>())) {
        const int index = int(rows.size());
        const QString name = (index % 2 ? "_VideoCropMenu" : "_VideoExtMenu") + QString::number(index / 2);
        rows.push_back(ExtendRow(player, name, index + 1, caption));
    }
    return rows;
}

} // namespace

TMenuNode PanScanMenu(TPlayer& player)
{
    TWindowFrame& frame = *player.Frame;
    auto& automatic = player.Layout->Options.AutoPanAndScanUse; // TAutoPanScan follows it
    const auto isNormal = [&frame] { return frame.IsNormal(); };
    const auto reset = [&] {
        player.Layout->AdjustVideoMargins({}, true);
        player.Layout->StopStretching();
    };
    const auto askForMargins = [&] {
        (new TImageOffsetForm(player.Window, player.Settings->Options(), [&] {
            frame.FitWindowToVideoAspect();
        }))->Show();
    };
    return Menu("PanScanMenu", "팬 && 스캔",
        {
            PanScanPresetMenu(player),
            ScreenSizeMoveMenu(player),
            Item("N269", "기본 크기로", "Num 5", reset),
            Item("N500", "자동 팬 && 스캔", {}, [&] { automatic.Set(!automatic); }).CheckedIf([&] {
                return bool(automatic);
            }),
            Item("SmallerWindowMenu", "창을 작게", {}, [&] { frame.StepWindowSize(false, true); }).EnabledIf(isNormal),
            Item("LargerWindowMenu", "창을 크게", {}, [&] { frame.StepWindowSize(true, true); }).EnabledIf(isNormal),
            Line(),
            ExtendRow(player, "N333", 0, "늘리거나 자르지 않음"),
            Listed([&] { return ShapeRows(player); }),
            Line("N334"),
            Item("AdvVideoOffsetMenu", "영상 여백...", {}, askForMargins),
        });
}
