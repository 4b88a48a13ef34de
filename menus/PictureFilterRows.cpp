#include "menus/PictureFilterRows.h"

#include "engine/EngineHost.h"
#include "engine/Player.h"
#include "forms/tools/ShaderCombineForm.h"
#include "forms/tools/ShaderEditorForm.h"
#include "video/VideoOptions.h"
#include "video/filters/SimpleFilters.h"

namespace {

// Switches a mode off, or on again as it was.
TMenuNode RememberedToggle(TPlayer& player, const QString& name, const QString& caption, const QString& keys,
    TOption<int>& mode, TOption<int>& old, const TMessageArray<2>& says)
{
    const auto click = [&player, &mode, &old, says] {
        if (mode != 0)
            old.Set(mode);
        mode.Set(mode != 0 ? 0 : old >= 1 ? int(old) : old.Standard().toInt());
        player.Host->ShowMessage(says[mode != 0]);
    };
    return Item(name, caption, keys, click).OncePerPress().CheckedIf([&mode] { return mode != 0; });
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
    special.push_back(Toggle(player, "N203", "히스토그램", {}, filters.HistogramFilter,
        TMessageArray("HistogramMsg", "히스토그램을 감춥니다.", "히스토그램을 보여줍니다.")));
    TMenuNode::TRows rows = rowsOf(SimpleFilters::plain);
    rows.push_back(Menu("UselessVFilterMenu", "특수 효과", special));
    rows.push_back(Line());
    rows.push_back(Toggle(player, "N114", "좌우 바꾸기", "Ctrl+F10", filters.ChangeLRFilter,
        TMessageArray("LRChangeMsg", "영상의 좌우를 바꾸지 않습니다.", "영상의 좌우를 바꿉니다.")));
    return rows;
}

TMenuNode::TRows AdvancedFilterRows(TPlayer& player)
{
    auto& filters = player.Options<TVideoFilterSettings>();
    return {
        RememberedToggle(player, "N180", "디인터레이스", "Alt+I", filters.DeInterlace, filters.OldDeinterlace,
            TMessageArray("DeinterlaceMsg", "디인터레이스를 사용하지 않습니다.", "디인터레이스를 사용합니다.")),
        RememberedToggle(player, "N170", "후처리 (블록 제거)", "Alt+H", filters.PostProcessMode,
            filters.OldPostProcessMode,
            TMessageArray("PostProcessMsg", "후처리를 사용하지 않습니다.", "후처리를 사용합니다.")),
        RememberedToggle(player, "N205", "선명하게 (고급)", "Alt+S", filters.SharpenMode, filters.OldSharpenMode,
            TMessageArray("SharpenModeMsg", "영상을 선명하게 하지 않습니다.", "영상을 선명하게 합니다.")),
        Toggle(player, "Warsharpen1", "워프 샤픈", "Alt+W", filters.UseWarSharpen,
            TMessageArray("WarSharpenModeMsg", "워프 샤픈을 사용하지 않습니다.", "워프 샤픈을 사용합니다.")),
        Toggle(player, "N204", "흐리게", "Alt+B", filters.Soften,
            TMessageArray("SoftenMsg", "영상을 부드럽게 하지 않습니다.", "영상을 부드럽게 합니다.")),
        Toggle(player, "N163", "시간축 잡음 제거", "Alt+N", filters.Denoise,
            TMessageArray("DenoiseMsg", "시간축 잡음 제거를 사용하지 않습니다.", "시간축 잡음 제거를 사용합니다.")),
        Toggle(player, "N3D4", "3D 잡음 제거", "Alt+U", filters.Denoise3DUse,
            TMessageArray("Denoise3DMsg", "3D 잡음 제거를 사용하지 않습니다.", "3D 잡음 제거를 사용합니다.")),
        Toggle(player, "N207", "레벨 조절", "Alt+Z", filters.LevelControl,
            TMessageArray("LevelControlMsg", "레벨 조절을 사용하지 않습니다.", "레벨 조절을 사용합니다.")),
        Toggle(player, "DScaler1", "외부 영상 필터", "Alt+D", player.Options<TVideoOptions>().UseDScalerFilter,
            TMessageArray("UseDScalerMsg", "외부 영상 필터를 사용하지 않습니다.", "외부 영상 필터를 사용합니다.")),
        Toggle(player, "N357", "영상 위치 보정", {}, filters.ImageOffset,
            TMessageArray("ImageOffsetMsg", "영상 위치 보정을 사용하지 않습니다.", "영상 위치 보정을 사용합니다.")),
        Toggle(player, "AddNoise1", "잡음 추가", {}, filters.AddNoise,
            TMessageArray("AddNoiseMsg", "영상에 잡음을 추가하지 않습니다.", "영상에 잡음을 추가합니다.")),
        Line(),
    };
}

TMenuNode::TRows ShaderToolRows(TPlayer& player)
{
    return {
        Item("VMR92D3DOnly1", "픽셀 셰이더 편집기...", {}, [&player] { TShaderEditorForm::ShowFor(player); }),
        Item("N15", "픽셀 셰이더 조합 편집...", {}, [&player] { (new TShaderCombineForm(player))->Show(); }),
        Line(),
    };
}

TMenuNode WithRows(TMenuNode menu, QStringView before, TMenuNode::TRows rows)
{
    menu.Items.insert(std::ranges::find(menu.Items, before, &TMenuNode::Name), rows.begin(), rows.end());
    return menu;
}
