#include "menus/VisualizationMenu.h"

#include "audio/VisualOptions.h"
#include "audio/visual/VisualizerManager.h"
#include "commands/Dispatcher.h"
#include "commands/QueryCodes.h"
#include "engine/EngineHost.h"
#include "forms/tools/AutoVisForm.h"
#include "menus/SpecialRows.h"
#include "plugins/PlugIns.h"
#include "plugins/visual/VisualPlugIns.h"
#include "skin/window/VisualStage.h"
#include "video/source/VideoSource.h"
#include "widgets/Captions.h"

constexpr TMessageArray audioVisScreenMsg { "AudioVisScreenMsg", "시각화를 보여줍니다.", "단순한 화면을 보여줍니다.",
    "화면을 검게 둡니다.", "슬라이드 쇼를 보여줍니다." };
constexpr TMessageArray prevNextEffectMsg { "PrevNextEffectMsg", "다음 시각화를 보여줍니다.",
    "이전 시각화를 보여줍니다." };
constexpr TMessage visualShowTagText { "VisualShowTagText", "슬라이드 쇼에 곡 정보 표시" };

TMenuNode::TRows BuildEffectMenu(TPlayer& player)
{
    TVisualizerManager& effects = player.Visuals->VisualizerManager();
    TMenuNode::TRows menus;
    for (const TEffectEntry& effect : effects.FillEffectList()) {
        TMenuNode::TRows rows;
        for (const auto& [number, title] : effect.Presets) {
            const TVisualChoice choice { effect.Number, number };
            rows.push_back(Item({}, Literal(title), {}, [&effects, choice] {
                effects.Select(choice);
            }).ChosenIf([&effects, choice] { return effects.Current() == choice; }));
        }
        menus.push_back(Menu({}, Literal(effect.Title), std::move(rows)).ChosenIf([&effects, number = effect.Number] {
            return effects.Current().Effect == number;
        }));
    }
    return menus;
}

static constexpr TMessage stopVisual { "VisStopMsg", "시각화 중지" };

// Those that the player has found by now.
static TMenuNode::TRows PlugInRows(TPlayer& player)
{
    TVisualPlugIns& visuals = *player.PlugIns->Visuals;
    TMenuNode::TRows menus;
    for (const auto& item : visuals.Plugins()) {
        const auto isRunning = [item](int module) { return item->GetCurrentIndex() == module; };
        const auto stop = [&visuals, item] { visuals.StopModule(*item); };
        TMenuNode::TRows rows { DataItem({}, stopVisual, stop), Line() };
        for (int module = 0; module < int(item->Modules().size()); module++) {
            const auto flip = [&visuals, item, isRunning, module] {
                isRunning(module) ? visuals.StopModule(*item) : visuals.StartModule(*item, module);
            };
            rows.push_back(
                DataItem({}, Literal(item->Modules()[size_t(module)].Name), flip).ChosenIf([isRunning, module] {
                    return isRunning(module);
                }));
        }
        menus.push_back(DataMenu({}, Literal(item->GetPluginName()), std::move(rows)).CheckedIf([isRunning] {
            return !isRunning(-1);
        }));
    }
    if (!menus.empty())
        menus.push_back(Line());
    return menus;
}

TMenuNode VisualizationMenu(TPlayer& player)
{
    TVisualization& visuals = *player.Visuals;
    TVisualOptions& options = player.Options<TVisualOptions>();
    player.Commands->Add(
        u"ScreenVisOn", { [&player] { ToggleVisualization(player); }, [&visuals] { return visuals.IsRunning(); } });
    player.Commands->AddQuery(StartVisualizationQuery, [&visuals](int) {
        visuals.StartVisualization();
        return 0;
    });

    const auto isMusic = [&now = player.Now] { return !now.FileName.isEmpty() && !now.IsOpening && !now.IsFilm; };
    const auto hasRows = [isMusic, &visuals] { return isMusic() || visuals.IsSlideShow(); };
    const auto hasSource = [&visuals] { return visuals.IsRunning() || visuals.IsSlideShow(); };
    const auto showsEffects = [&] { return visuals.IsRunning() && options.AudioVisScreen == TVideoSource::Effects; };
    const auto canStep = [showsEffects, &visuals] { return showsEffects() || visuals.ShowsPictures(); };
    const auto showsAlbum = [isMusic, &options] { return isMusic() && options.AudioVisScreen == TVideoSource::Album; };

    const auto screenRow = [&](const char* name, int screen, const char* caption) {
        return Choice(player, name, caption, {}, options.AudioVisScreen, screen, audioVisScreenMsg[screen])
            .VisibleIf(isMusic);
    };
    const auto stepRow = [&](const char* name, const char* caption, const char* keys, bool forward) {
        const auto step = [&player, &visuals, forward] {
            visuals.Step(forward);
            if (!visuals.ShowsPictures())
                player.Host->ShowMessage(prevNextEffectMsg[!forward]);
        };
        return Item(name, caption, keys, step).VisibleIf(canStep).EnabledIf(canStep);
    };
    return Menu("VisualizationMenu", "시각화",
        {
            Listed([&player] { return PlugInRows(player); }).OnlyShown(),
            Item("N129", "시각화 열기/닫기", {}, [&player] { ToggleVisualization(player); }).VisibleIf(isMusic),
            Item("N206", "시각화 일시 정지/재생", {}, [&visuals] { visuals.TogglePause(); })
                .CheckedIf([&visuals] { return visuals.IsPaused(); })
                .EnabledIf(hasSource),
            Line().VisibleIf(isMusic),
            screenRow("N131", TVideoSource::Effects, "주파수와 파형 보기"),
            screenRow("N133", TVideoSource::Shapes, "단순한 화면 보기"),
            screenRow("N90", TVideoSource::Black, "검은 화면"),
            screenRow("N464", TVideoSource::Album, "슬라이드 쇼"),
            Line("N143").VisibleIf(canStep),
            stepRow("N171", "이전 시각화/그림", "Shift+Up", false),
            stepRow("N172", "다음 시각화/그림", "Shift+Down", true),
            Line().VisibleIf([=] { return showsEffects() || showsAlbum(); }),
            Listed([&player, showsEffects] { return showsEffects() ? BuildEffectMenu(player) : TMenuNode::TRows(); }),
            Line().VisibleIf(showsEffects),
            TextItem("VisualAutoSelect", TMessage("VisAutoSelCmd", "시각화 자동 전환"), "Shift+V",
                [&player] { (new TAutoVisForm(player))->Show(); })
                .VisibleIf(showsEffects)
                .EnabledIf(showsEffects),
            Toggle(player, "VisualOnOffText", {}, {}, options.AudioVisText,
                TMessageArray("VisualShowTagTextMsg", "슬라이드 쇼에 곡 정보를 표시하지 않습니다.",
                    "슬라이드 쇼에 곡 정보를 표시합니다."))
                .Titled([] { return visualShowTagText.Text(); })
                .VisibleIf(showsAlbum),
        })
        .VisibleIf(hasRows)
        .EnabledIf(hasRows);
}
