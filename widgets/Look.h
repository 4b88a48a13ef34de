// How menus and dialogs look: the default skin's colours.
#pragma once

#include <QColor>

class QWidget;

namespace Look {
inline constexpr QRgb House = 0xFF211F1D; // a window's ground
inline constexpr QRgb Well = 0xFF151413;  // of fields, lists and menus
inline constexpr QRgb Plate = 0xFF3A3631; // buttons
inline constexpr QRgb Line = 0xFF524D46;
inline constexpr QRgb Dim = 0xFF6E6860;  // what can't be used
inline constexpr QRgb Lamp = 0xFFF2B340; // what is chosen
inline constexpr QRgb Ink = 0xFF2A2216;  // on the lamp
inline constexpr QRgb Text = 0xFFECEAE7;
inline constexpr QRgb Quiet = 0xFFA9A6A2;

inline constexpr int Margin = 16; // of a dialog
inline constexpr int RowGap = 8;

inline double LettersScale = 1; // of dialogs, as a person wants it
} // namespace Look

// Before a menu or a dialog is made. Only the first call does anything; the start makes none.
void WearLook();

// Before the controls of a dialog or a page are made, since they take their sizes from its letters.
void TakeLetters(QWidget& form);
