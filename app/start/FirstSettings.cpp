#include "app/start/FirstSettings.h"

#include "audio/EqualizerPresets.h"
#include "capture/CaptureOptions.h"
#include "core/AppPaths.h"
#include "core/UserData.h"
#include "core/settings/SettingsStore.h"
#include "platform/text/Files.h"
#include "platform/text/Log.h"
#include "platform/threads/Background.h"
#include "playlist/AlbumStore.h"

#include <QDate>
#include <QDir>
#include <QLocale>

namespace {

// The shapes of pictures that a person can choose: 4:3, 16:9, 1.85:1, 2.35:1. Two lists, one for each side.
constexpr double shapeWidths[] = { 4, 16, 1.85, 2.35 };
constexpr double shapeHeights[] = { 3, 9, 1, 1 };

template <size_t count> QByteArray BytesOf(const double (&numbers)[count])
{
    return QByteArray(reinterpret_cast<const char*>(numbers), sizeof numbers);
}

void InstallPictureShapes(const TSettingsKey& area)
{
    if (!area.ReadBinaryData("ImageExtXScale").isEmpty() && !area.ReadBinaryData("ImageExtYScale").isEmpty())
        return;
    area.WriteBinaryData("ImageExtXScale", BytesOf(shapeWidths));
    area.WriteBinaryData("ImageExtYScale", BytesOf(shapeHeights));
}

// With another language, desktops give the documents a folder of another name, and leave in the old one what it holds.
void TakeListsAlong(const TSettingsKey& identity)
{
    const QString before = identity.ReadString("PlayListFolder"), now = PlayListFolder(), home = QDir::homePath() + '/';
    if (before == now)
        return;
    if (!IsPortable() && before.startsWith(home) && now.startsWith(home) && LookAt(before) && !LookAt(now)) {
        MakeFolders(GetUserDataFolder());
        Log("Playlists move to ", now, RenameFile(before.chopped(1), now.chopped(1)) ? "" : ", but can't");
    }
    identity.WriteString("PlayListFolder", now);
}

void MakeUserFolders(const TSettingsKey& identity)
{
    const QString folder = GetUserDataFolder();
    TCaptureOptions options;
    options.Load(identity);
    const QString captures = ExpandAppRelativePath(options.CaptureFolder);
    RunInBackground([folder, captures] {
        MakeFolders(folder + "Logo");
        MakeFolders(folder + "PlayList");
        MakeFolders(captures);
    });
}

void NoteStart(const TSettingsKey& area)
{
    area.WriteString("InstallPath", ProgramFolder() + "vantorel");
    area.WriteString("ExeDate", QLocale::system().toString(QDate::currentDate(), QLocale::ShortFormat));
}

} // namespace

void InstallFirstSettings(TSettingsStore& settings)
{
    InstallEqualizerPresets(settings, false);
    InstallPictureShapes(settings.OpenArea());
    TakeListsAlong(settings.OpenIdentity());
    MakeUserFolders(settings.OpenIdentity());
    NoteStart(settings.OpenArea());
}

QVariantHash FirstOptionValues()
{
    return { { "ImageExtXScale", BytesOf(shapeWidths) }, { "ImageExtYScale", BytesOf(shapeHeights) } };
}
