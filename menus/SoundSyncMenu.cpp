#include "menus/SoundSyncMenu.h"

#include "engine/EngineHost.h"
#include "engine/renderers/RendererSetup.h"
#include "forms/tools/AVResyncForm.h"

constexpr TMessage avSyncValueMsg { "AVSyncValueMsg", "소리 싱크: %dms" };

TMenuNode SoundSyncMenu(TPlayer& player)
{
    TSoundEffects& effects = player.Renderers->Effects;
    const auto canMove = [&player] { return !player.Renderers->Transforms().Audio.empty(); };
    const auto step = [&](const char* name, const char* caption, const char* keys, int milliseconds) {
        const auto move = [&player, &effects, milliseconds] {
            effects.SetAudioSyncOffset(effects.AudioSyncOffset() + milliseconds);
            player.Host->ShowMessage(avSyncValueMsg.With(effects.AudioSyncOffset()));
        };
        return Item(name, caption, keys, move).EnabledIf(canMove);
    };
    const auto ask = [&player, &effects] { (new TAVResyncForm(effects, player.Window))->Show(); };
    return Menu("SoundSyncMenu", "소리 싱크",
        {
            step("N053", "0.5초 당기기", "Ctrl+Shift+,", -500),
            step("N054", "0.5초 밀기", "Ctrl+Shift+.", 500),
            step("N516", "0.05초 당기기", "Shift+,", -50),
            step("N501", "0.05초 밀기", "Shift+.", 50),
            step("N517", "0.005초 당기기", "Shift+Alt+,", -5),
            step("N518", "0.005초 밀기", "Shift+Alt+.", 5),
            Line(),
            Item("N280", "직접 입력...", {}, ask).EnabledIf(canMove),
        });
}
