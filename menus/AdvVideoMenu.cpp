#include "commands/MenuTree.h"
#include "engine/EngineHost.h"
#include "engine/Opening.h"
#include "engine/Playback.h"
#include "engine/renderers/RendererOptions.h"
#include "engine/renderers/RendererSetup.h"
#include "menus/PictureFilterRows.h"
#include "menus/PictureMenus.h"
#include "menus/SpecialRows.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"
#include "skin/window/WindowFrame.h"
#include "video/VideoOptions.h"
#include "video/transform/TransformOptions.h"
#include "widgets/Captions.h"

namespace {

constexpr TMessageArray fastestModeMsg { "FastestModeMsg", "초고속 모드를 사용하지 않습니다.",
    "초고속 모드를 사용합니다." };
constexpr TMessageArray fastModeMsg { "FastModeMsg", "고속 모드를 사용하지 않습니다.", "고속 모드를 사용합니다." };

// One of the values of an option. `choose` sets it; then the row's caption is shown.
TMenuNode ValueRow(TPlayer& player, const QString& name, const QString& caption, const QString& keys,
    const TOption<int>& option, int value, std::function<void(int)> choose)
{
    const auto click = [&player, name, caption, value, choose] {
        choose(value);
        player.Host->ShowMessage(CaptionOf(name, caption));
    };
    return Item(name, caption, keys, click).ChosenIf([&option, value] { return option == value; });
}

TMenuNode VideoRenSelMenu(TPlayer& player)
{
    TRendererSetup& renderers = *player.Renderers;
    TMenuNode menu = Menu("VideoRenSelMenu", "영상 출력", {});
    for (const auto& [kind, text] : TPicturePath::OfferedKinds()) {
        const QString name = "VideoRenderer" + QString::number(kind);
        const auto click = [&player, &renderers, name, kind = kind, text = text] {
            renderers.ChooseKind(kind);
            player.Host->ShowMessage(CaptionOf(name, text));
        };
        menu.Items.push_back(Item(name, text, {}, click)
                                 .ChosenIf([&renderers, kind = kind] { return renderers.OfferedKind() == kind; })
                                 .EnabledIf([&player, kind = kind] {
                                     return kind != TPicturePath::NoPicture || player.Playback->Graph();
                                 }));
    }
    return menu;
}

TMenuNode VMR9ResizeMenu(TPlayer& player)
{
    auto& option = player.Options<TVideoOptions>().VMR9ResizerMode;
    TMenuNode menu = Menu("VMR9ResizeMenu", "크기 조절 방법", {});
    int mode = 0;
    for (const char* caption :
        { "가장 가까운 화소", "선형 (권장)", "선형 (셰이더)", "3차, 부드럽게", "3차, 보통", "3차, 선명하게" }) {
        menu.Items.push_back(ValueRow(player, "VMR9Resizer" + QString::number(mode), caption, {}, option, mode,
            [&option](int chosen) { option.Set(chosen); }));
        mode++;
    }
    return menu;
}

TMenuNode::TRows ShaderRows(TPlayer& player)
{
    auto& chosen = player.Options<TVideoOptions>().CurrentPixelShader;
    TMenuNode::TRows rows;
    const auto add = [&](const QString& caption, const QString& name) {
        const auto shaderMenuClick = [&player, &chosen, caption, name] {
            player.Host->ShowMessage(caption); // a complaint of the compiler comes after it
            if (QString(chosen) == name)
                player.Renderers->Presentation.LoadPixelShaders(name); // the file may have changed
            chosen.Set(name);
        };
        const int index = int(rows.size());
        rows.push_back(DataItem("_ShaderListMenu" + QString::number(index), Literal(caption), shaderMenuClick)
                           .ChosenIf([&chosen, name] { return QString(chosen) == name; }));
    };
    add(TMessage("PixelShaderOff", "픽셀 셰이더 사용 안 함"), {});
    add(TMessage("PixelShaderCombine", "픽셀 셰이더 조합"), QString::fromUtf16(TPresentation::shaderCombination));
    for (const FileEntry& file : ListShipped(QString::fromUtf16(TPresentation::shaderFolder))) {
        if (!file.IsFolder && file.Name.endsWith(u".txt", Qt::CaseInsensitive))
            add(ReadableNames(NameInFolder(file.Name)), NameInFolder(file.Name));
    }
    return rows;
}

TMenuNode VMR9PixelShaderMenu(TPlayer& player)
{
    TMenuNode menu = Menu("VMR9PixelShaderMenu", "픽셀 셰이더", ShaderToolRows(player));
    menu.Items.push_back(Listed([&player] { return ShaderRows(player); }));
    return menu;
}

TMenuNode VideoReSizeMenu(TPlayer& player)
{
    auto& option = player.Options<TTransformOptions>().DoubleSampling;
    const auto choose = [&player, &option](int mode) {
        if (option != mode)
            player.Frame->FitWindowToVideoAspect();
        option.Set(mode);
    };
    return Menu("VideoReSizeMenu", "영상 크기 조절",
        {
            ValueRow(
                player, "N164", "작은 영상만 크기 조절", "Alt+Num -", option, TTransformOptions::ResizeSmall, choose),
            ValueRow(player, "N165", "항상 크기 조절", "Alt+Num +", option, TTransformOptions::ResizeAlways, choose),
            ValueRow(player, "N166", "크기 조절하지 않음", "Alt+Num *", option, TTransformOptions::ResizeNever, choose),
        });
}

void UseVideoTransformAgain(TRendererOptions& options)
{
    const bool wasByRules = options.OldVideoTransType == TRendererOptions::ByRules;
    if (options.VideoTransType == TRendererOptions::Never)
        options.VideoTransType.Set(wasByRules ? TRendererOptions::ByRules : TRendererOptions::Always);
}

// Plays without any transform, of the picture or the sound.
void ToggleFastestMode(TPlayer& player)
{
    TRendererOptions& options = player.Renderers->Options;
    options.FastestMode.Set(!options.FastestMode);
    UseVideoTransformAgain(options);
    player.Renderers->SetUpAgain();
    player.Host->ShowMessage(fastestModeMsg[options.FastestMode]);
}

// Plays without the picture's transform.
void ToggleFastMode(TPlayer& player)
{
    TRendererOptions& options = player.Renderers->Options;
    if (options.VideoTransType == TRendererOptions::Never) {
        UseVideoTransformAgain(options);
    } else {
        options.OldVideoTransType.Set(options.VideoTransType);
        options.VideoTransType.Set(TRendererOptions::Never);
    }
    options.FastestMode.Set(false);
    options.AudioTransType.Set(TRendererOptions::InPlace);
    player.Renderers->SetUpAgain();
    player.Host->ShowMessage(fastModeMsg[options.VideoTransType == TRendererOptions::Never]);
}

enum TSpeedPreset { SlowMachine, UsualMachine, FastMachine };

void UseSpeedPreset(TPlayer& player, TSpeedPreset preset)
{
    constexpr int asItIs = -1;
    // clang-format off
    static constexpr struct { const char* Name; int Values[3]; } settings[] = {
        { "UseVideoPlugIn",    { 0, 1, 1 } },
        { "UseAudioPlugIn",    { 0, 1, 1 } },
        { "IgnoreVideoFilter", { 1, 0, 0 } },
        { "IgnoreAudioFilter", { 1, 0, 0 } },
        { "DeInterlace",       { 0, 0, 0 } },
        { "PostProcessMode",   { 0, 0, 0 } },
        { "DoubleSampling",    { 2, 0, 0 } },
        { "FastestMode",       { 1, 0, 0 } },
        { "VideoTransType",    { 0, 0, 0 } },
        { "AudioTransType",    { 2, 0, 0 } },
        { "DeBlockStrenth_1",  { asItIs, 256, 350 } },
        { "PPPreset",          { asItIs, 6, 6 } },
        { "VideoRenderDevice", { 1, 3, 5 } },
        { "VMRRenderType",     { asItIs, asItIs, 3 } },
        { "CaptionRenderMode", { 0, 1, 1 } },
        { "CaptionDrawMode",   { 0, 1, 2 } },
        { "VMRForceRGB",       { asItIs, asItIs, 1 } },
        { "HQYV12RGB",         { asItIs, asItIs, 1 } },
        { "CaptionHTML",       { 0, 1, 1 } },
        { "CaptionBlur",       { 0, 1, 1 } },
        { "CaptionFade",       { 0, 0, 0 } },
        { "VMRFixVertSync",    { asItIs, asItIs, 0 } },
    };
    // clang-format on
    const TSettingsKey area = player.Settings->OpenArea();
    for (const auto& setting : settings) {
        if (setting.Values[preset] != asItIs)
            area.WriteInteger(setting.Name, setting.Values[preset]);
    }
    player.Opening->ReloadSettings();
    player.Renderers->SetUpAgain();
    constexpr TMessage says[] = { TMessage("HighSpeedMsg", "느린 컴퓨터에 맞게 설정했습니다."),
        TMessage("BaseSpeedMsg", "보통 컴퓨터에 맞게 설정했습니다."),
        TMessage("HighDensityMsg", "빠른 컴퓨터에 맞게 고화질로 설정했습니다.") };
    player.Host->ShowMessage(says[preset]);
}

} // namespace

TMenuNode AdvVideoMenu(TPlayer& player)
{
    const TRendererOptions& options = player.Renderers->Options;
    const TMenuNode menu = Menu("AdvVideoMenu", "고급 영상 처리",
        {
            VideoRenSelMenu(player),
            VMR9ResizeMenu(player),
            VMR9PixelShaderMenu(player),
            Line(),
            AdvVideoHWMenu(player),
            AdvVideoSWMenu(player),
            VideoReSizeMenu(player),
            Line(),
            Item("N421", "고속 모드", "Ctrl+Alt+F", [&player] { ToggleFastMode(player); })
                .OncePerPress()
                .CheckedIf([&options] { return options.VideoTransType == TRendererOptions::Never; }),
            Item("N76", "초고속 모드", "Alt+F", [&player] { ToggleFastestMode(player); })
                .OncePerPress()
                .CheckedIf([&options] { return bool(options.FastestMode); }),
            Line(),
            Item("N169", "느린 컴퓨터에 맞게 설정", {}, [&player] { UseSpeedPreset(player, SlowMachine); }),
            Item("N178", "보통 컴퓨터에 맞게 설정", {}, [&player] { UseSpeedPreset(player, UsualMachine); }),
            Item("N208", "빠른 컴퓨터에 맞게 고화질로 설정", {}, [&player] { UseSpeedPreset(player, FastMachine); }),
        });
    return WithRows(menu, u"N421", AdvancedFilterRows(player));
}
