#include "menus/PictureFilterRows.h"

#include "engine/EngineHost.h"
#include "engine/Player.h"
#include "forms/tools/ShaderCombineForm.h"
#include "forms/tools/ShaderEditorForm.h"
#include "video/VideoOptions.h"
#include "video/filters/PostProcessPass.h"
#include "video/filters/SimpleFilters.h"

namespace {

int ModeToBringBack(const TOption<int>& old) { return old >= 1 ? int(old) : old.Standard().toInt(); }

// Switches a mode off, or on again as it was.
TMenuNode RememberedToggle(TPlayer& player, const QString& name, const QString& caption, const QString& keys,
    TOption<int>& mode, TOption<int>& old, const TMessageArray<2>& says)
{
    const auto click = [&player, &mode, &old, says] {
        if (mode != 0)
            old.Set(mode);
        mode.Set(mode != 0 ? 0 : ModeToBringBack(old));
        player.Host->ShowMessage(says[mode != 0]);
    };
    return Item(name, caption, keys, click).CheckedIf([&mode] { return mode != 0; });
}

} // namespace

TMenuNode::TRows SimpleFilterRows(TPlayer& player)
{
    auto& filters = player.Options<TVideoFilterSettings>();
    const auto rowsOf = [&](std::span<const TSimpleFilter> some) {
        TMenuNode::TRows rows;
        for (const TSimpleFilter& one : some)
            rows.push_back(Toggle(player, one.Row, one.Caption, one.Keys, filters.*one.IsOn, one.Says));
        return rows;
    };
    TMenuNode::TRows special = rowsOf(SimpleFilters::special);
    special.push_back(Toggle(player, "N203", "히스토그램", {}, filters.HistogramFilter, Texts::HistogramMsg));
    TMenuNode::TRows rows = rowsOf(SimpleFilters::plain);
    rows.push_back(Menu("UselessVFilterMenu", "특수 효과", special));
    rows.push_back(Line());
    rows.push_back(Toggle(player, "N114", "좌우 바꾸기", "Ctrl+F10", filters.ChangeLRFilter, Texts::LRChangeMsg));
    return rows;
}

TMenuNode::TRows AdvancedFilterRows(TPlayer& player)
{
    auto& filters = player.Options<TVideoFilterSettings>();
    return {
        RememberedToggle(
            player, "N180", "디인터레이스", "Alt+I", filters.DeInterlace, filters.OldDeinterlace, Texts::DeinterlaceMsg)
            .EnabledIf([&filters] {
                return filters.DeInterlace != 0
                    || !TPostProcessPass::IsDeinterlacerMissing(ModeToBringBack(filters.OldDeinterlace));
            }),
        RememberedToggle(player, "N170", "후처리 (블록 제거)", "Alt+H", filters.PostProcessMode,
            filters.OldPostProcessMode, Texts::PostProcessMsg)
            .EnabledIf(
                [&filters] { return filters.PostProcessMode != 0 || !TPostProcessPass::IsDeblockerMissing(filters); }),
        RememberedToggle(player, "N205", "선명하게 (고급)", "Alt+S", filters.SharpenMode, filters.OldSharpenMode,
            Texts::SharpenModeMsg),
        Toggle(player, "Warsharpen1", "워프 샤픈", "Alt+W", filters.UseWarSharpen, Texts::WarSharpenModeMsg),
        Toggle(player, "N204", "흐리게", "Alt+B", filters.Soften, Texts::SoftenMsg),
        Toggle(player, "N163", "시간축 잡음 제거", "Alt+N", filters.Denoise, Texts::DenoiseMsg),
        Toggle(player, "N3D4", "3D 잡음 제거", "Alt+U", filters.Denoise3DUse, Texts::Denoise3DMsg),
        Toggle(player, "N207", "레벨 조절", "Alt+Z", filters.LevelControl, Texts::LevelControlMsg),
        Toggle(player, "DScaler1", "외부 영상 필터", "Alt+D", player.Options<TVideoOptions>().UseDScalerFilter,
            Texts::UseDScalerMsg),
        Toggle(player, "N357", "영상 위치 보정", {}, filters.ImageOffset, Texts::ImageOffsetMsg),
        Toggle(player, "AddNoise1", "잡음 추가", {}, filters.AddNoise, Texts::AddNoiseMsg),
        Line(),
    };
}

TMenuNode::TRows ShaderToolRows(TPlayer& player)
{
    return {
        Item("VMR92D3DOnly1", "픽셀 세이더 편집기...", {}, [&player] { TShaderEditorForm::ShowFor(player); }),
        Item("N15", "픽셀 세이더 조합 편집...", {}, [&player] { (new TShaderCombineForm(player))->Show(); }),
        Line(),
    };
}

TMenuNode WithRows(TMenuNode menu, QStringView before, TMenuNode::TRows rows)
{
    menu.Items.insert(std::ranges::find(menu.Items, before, &TMenuNode::Name), rows.begin(), rows.end());
    return menu;
}
