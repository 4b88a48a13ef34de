/*
 * Picks the layout file for what plays and says whether the window has to be built anew. Choose
 * tries a named file, then the mode's own, then the skin's "Skin.ini" and last the built-in one.
 * Take must follow with the answer, for it records skin and mode; Choose forces a build by
 * spoiling what Take compares, builtSkin or Current.
 */
#include "skin/layout/LayoutChoice.h"

#include "engine/Player.h"
#include "skin/package/SkinPackage.h"

#include <utility>

TSkinMode SkinModeFor(const TNowPlaying& now)
{
    return now.IsDisc            ? TSkinMode::Disc
        : now.IsTelevision       ? TSkinMode::Television
        : now.FileName.isEmpty() ? TSkinMode::Idle
        : now.IsFilm             ? TSkinMode::Picture
                                 : TSkinMode::Sound;
}

bool IniNameFitsMode(const QString& fileName, TSkinMode playing)
{
    constexpr std::pair<TSkinMode, QLatin1String> words[] = {
        { TSkinMode::Disc, QLatin1String("DVD") },
        { TSkinMode::Television, QLatin1String("WDM") },
        { TSkinMode::Sound, QLatin1String("AUDIO") },
        { TSkinMode::Picture, QLatin1String("VIDEO") },
    };
    if (playing == TSkinMode::Idle)
        return true;
    if (fileName.compare(u"Skin.ini", Qt::CaseInsensitive) == 0)
        return false;
    // Another mode's word rules a name out even beside the right one: "DVDAudio.ini" isn't worn
    // for a disc, while "Blue.ini" fits every mode.
    for (const auto& [mode, word] : words)
        if (mode != playing && fileName.contains(word, Qt::CaseInsensitive))
            return false;
    return true;
}

TLayoutChoice::TAnswer TLayoutChoice::Choose(const TSkinPackage& package, TSkinMode playing, const QString& asked)
{
    QString named = asked;
    if (playing == TSkinMode::Idle && !CommandLine.isEmpty()) {
        named = CommandLine;
        builtSkin.clear();
    }

    std::optional<TIniFile> file;
    TSkinMode mode = playing;
    if (!IsOnlyBase) {
        // When Current is one playing mode and another begins, a name is passed over and the new
        // mode's own file is tried.
        const bool mayBeNamed = playing == TSkinMode::Idle || Current == TSkinMode::Idle || Current == playing;
        if (mayBeNamed && !(named.isEmpty() && Explicit.isEmpty())) {
            if (Explicit.isEmpty() || !named.isEmpty())
                Current = TSkinMode::Unknown;
            if (!named.isEmpty())
                Explicit = named;
            if (IniNameFitsMode(Explicit, playing))
                file = package.LoadLayout(Explicit);
            else
                builtSkin.clear();
            if (Requested != TSkinMode::Unknown)
                mode = Requested;
            // A named file stays on when play starts: Current takes the new mode, so for the same
            // skin Take finds no difference and nothing is built.
            if (file && Current == TSkinMode::Idle)
                Current = mode;
        }
        if (!file) {
            constexpr std::pair<TSkinMode, const char*> files[] = {
                { TSkinMode::Disc, "DVDSkin" },
                { TSkinMode::Television, "WDMSkin" },
                { TSkinMode::Sound, "AudioSkin" },
                { TSkinMode::Picture, "VideoSkin" },
            };
            const TSkinMode wanted = mode;
            mode = TSkinMode::Idle;
            // With nothing requested, idle matches no entry and goes on to "Skin.ini".
            for (const auto& [fileMode, name] : files) {
                if (fileMode != Requested && fileMode != wanted)
                    continue;
                mode = fileMode;
                Explicit.clear();
                if (IsFastest)
                    file = package.LoadLayout(QString(name) + "F.ini", true);
                if (!file)
                    file = package.LoadLayout(QString(name) + ".ini", true);
                break;
            }
        }
    }
    // Reached with IsOnlyBase, when no entry matched, or when loading failed. The mode becomes
    // Idle whatever plays, so a later choice may wear a named file again.
    if (!file) {
        file = package.LoadLayout("Skin.ini");
        if (!file)
            file = package.LoadBuiltInLayout("Skin.ini");
        mode = TSkinMode::Idle;
        Explicit.clear();
    }
    Requested = TSkinMode::Unknown;
    return { std::move(file), mode };
}

bool TLayoutChoice::Take(const TAnswer& answer, const QString& skinName)
{
    if (builtSkin == skinName && Current == answer.Mode)
        return false;
    builtSkin = skinName;
    Current = answer.Mode;
    return true;
}
