#include "core/settings/IniFile.h"
#include "filterbase/pictures/Pixels.h"
#include "platform/text/Files.h"
#include "skin/package/ColorTheme.h"
#include "skin/package/SkinPackage.h"
#include "tests/Exercise.h"

#include <QTemporaryDir>

namespace {

// An archive, or else the only picture of a skin in a folder.
void LoadSkinFiles(const QByteArray& bytes)
{
    static const QTemporaryDir folder;
    const QString place = folder.path() + "/", skins = place + "user/Skins/";
    SetFoldersForTests(place, place + "user/");
    MakeFolders(skins + "Plain/");
    const bool isArchive = bytes.startsWith("PK");
    if (!WriteQuickly(skins + (isArchive ? "Packed.vsf" : "Plain/Strip.bmp"), bytes))
        return;
    static const TColorTheme theme;
    static TSkinPackage package(theme);
    package.Select(isArchive ? "Packed.vsf" : "*Plain");
    TPixels picture;
    package.LoadDIB("Strip.bmp", picture);
    if (const auto layout = isArchive ? package.LoadLayout("Skin.ini") : std::nullopt) {
        for (const QString& section : layout->ReadSections())
            package.LoadDIB(layout->ReadString(section, u"Image"), picture);
    }
}

// clang-format off
const TExercise exercises[] = {
    { "skins", LoadSkinFiles },
};
// clang-format on

} // namespace

std::span<const TExercise> SkinExercises() { return exercises; }
