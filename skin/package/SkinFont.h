#pragma once

#include <QFont>

// The font that a layout asks for. A skin's boxes are measured in pixels, so its points are too: 96 to the inch on
// every screen. A font that isn't there becomes the one that the language file names, or the player's own.
QFont SkinFont(const QString& family, int points, bool isBold);
