// A colour as settings, skins and scripts store it: red in the lowest byte, blue in the third.
#pragma once

#include <QColor>

inline QColor ColorOfSetting(int stored) { return { stored & 255, stored >> 8 & 255, stored >> 16 & 255 }; }
inline int SettingOfColor(const QColor& color) { return color.red() | color.green() << 8 | color.blue() << 16; }
