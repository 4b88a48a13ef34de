// Which layout file the main window wears. Each mode has a file of its own; a skin's button, the command line or the
// last session may name another one, which is worn as long as it suits what plays.
#pragma once

#include "core/settings/IniFile.h"
#include "skin/SkinMode.h"

#include <optional>

class TSkinPackage;

class TLayoutChoice {
public:
    // Kept between choices.
    TSkinMode Current = TSkinMode::Unknown;   // Unknown: the next choice builds in any case
    TSkinMode Requested = TSkinMode::Unknown; // of the last session; used once
    QString Explicit;                         // the named file that is worn
    QString CommandLine;                      // worn while nothing plays

    // Settings.
    bool IsFastest = false;  // lighter layouts go first
    bool IsOnlyBase = false; // always "Skin.ini"

    struct TAnswer {
        std::optional<TIniFile> File;
        TSkinMode Mode;
    };
    // `named` is a file that has just been asked for; mostly none.
    TAnswer Choose(const TSkinPackage& package, TSkinMode playing, const QString& named);

    // Whether what was chosen has to be built; it is then the current one.
    bool Take(const TAnswer& answer, const QString& skinName);
    void Forget() { builtSkin.clear(); }

private:
    QString builtSkin; // whose layout stands
};

// A layout named for another mode isn't worn.
bool IniNameFitsMode(const QString& fileName, TSkinMode playing);
