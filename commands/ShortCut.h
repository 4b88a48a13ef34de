// A key with what is held beside it, as settings store it and as key maps spell it: "Ctrl+Num 4", "PgUp".
#pragma once

#include <QKeyCombination>
#include <QString>

#include <optional>

class QKeyEvent;

using TShortCut = int; // the key's number in bits 0 to 12; 0: none

enum : TShortCut { KeyBits = 0x1FFF, WithShift = 0x2000, WithCtrl = 0x4000, WithAlt = 0x8000 };

enum : TShortCut { // letters and digits are their ASCII capitals
    EnterKey = 13,
    EscKey = 27,
    MenuKey = 93,
    NumSlashKey = 111,
    F10Key = 121,
    BrowserBackKey = 166,
    BrowserForwardKey = 167,
    SlashKey = 191,
};

TShortCut TextToShortCut(QStringView text); // 0 for what isn't one
QString ShortCutToText(TShortCut shortCut);

// The shortcut of an event's plain key (platform/window/Keyboard.h). 0 for Ctrl, Shift and Alt themselves, while Meta
// is held, and for Esc and Enter that repeat themselves.
TShortCut ShortCutOf(const QKeyEvent& event);
std::optional<QKeyCombination> CombinationOf(TShortCut shortCut);

bool IsKeyHeld(); // the latest press was a repetition, and the key is still down
int TypedKey();   // of the latest press, as Qt numbers it: the sign that it types
