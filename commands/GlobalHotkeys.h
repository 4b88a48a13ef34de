// Keys that click a row from any program's window. The settings' list "GlobalHotkeyList" has a TShortCut for each name
// of a row.
#pragma once

#include "engine/Player.h"

#include <QObject>

#include <memory>

class HotKeys;

class TGlobalHotkeys : TPlayerListener {
public:
    explicit TGlobalHotkeys(TPlayer& player);
    ~TGlobalHotkeys() override;

    void RegisterGlobalHotkeys(); // in the place of the earlier ones

private:
    void SettingsReplaced() override { RegisterGlobalHotkeys(); }

    TPlayer& player;
    std::unique_ptr<HotKeys> hotKeys;
    QObject listening; // ends first
};
