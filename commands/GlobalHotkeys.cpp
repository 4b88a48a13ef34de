/*
 * Reads the stored key list and hands its usable keys to HotKeys, which clicks menu rows by name.
 * It does so again when the settings are replaced, or when the player becomes active while some
 * keys are still not held.
 */
#include "commands/GlobalHotkeys.h"

#include "commands/CommandOptions.h"
#include "commands/MenuTree.h"
#include "commands/ShortCut.h"
#include "platform/window/Keyboard.h"

#include <QGuiApplication>

TGlobalHotkeys::TGlobalHotkeys(TPlayer& player)
    : TPlayerListener(player.Listeners)
    , player(player)
{
    // Another window of the player may have held them, and be closed by now.
    QObject::connect(
        qGuiApp, &QGuiApplication::applicationStateChanged, &listening, [this](Qt::ApplicationState state) {
            if (state == Qt::ApplicationActive && hotKeys && !hotKeys->HasAll())
                RegisterGlobalHotkeys();
        });
}

TGlobalHotkeys::~TGlobalHotkeys() = default;

void TGlobalHotkeys::RegisterGlobalHotkeys()
{
    // The old keys are let go before the new ones are asked for, and also when the option is off.
    hotKeys.reset();
    if (!player.Options<TCommandOptions>().UseGlobalHotkey)
        return;
    const TSettingsKey list = player.Settings->OpenArea().Open("GlobalHotkeyList");
    QStringList rows;
    std::vector<QKeyCombination> keys;
    for (const QString& row : list.GetValueNames()) {
        if (const auto key = CombinationOf(list.ReadInteger(row))) {
            rows += row;
            keys.push_back(*key);
        }
    }
    // Holds its own copy of the names; index 0 is the first row with a usable key, not the first
    // in the list.
    const auto click = [&menus = *player.Menus, rows](size_t index) { menus.Click(rows[qsizetype(index)]); };
    if (!keys.empty())
        hotKeys = std::make_unique<HotKeys>(keys, click);
}
