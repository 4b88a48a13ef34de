// Shortcuts of another system (".lnk"), as they lie beside films on drives that it has filled.
#pragma once

#include <QString>

// The file or folder that it leads to, found from where the shortcut lies; empty when it isn't there.
QString TargetOfShortcut(const QString& fileName);
