#include "app/start/FirstSettings.h"

#include "capture/CaptureOptions.h"
#include "core/AppPaths.h"
#include "core/UserData.h"
#include "core/settings/TntRegistry.h"
#include "platform/threads/Background.h"

#include <QDate>
#include <QLocale>

namespace {

// Ten bands from 80 Hz to 16 kHz, -100 to 100 each.
struct TPreset {
    const char* Name;
    int Bands[10];
};
constexpr TPreset presets[] = {
    { "(Default)", { 0, 0, 0, 0, 0, 0, 0, 0, 0, 0 } },
    { "Classical", { 0, 0, 0, 0, 0, 10, -40, -40, -40, -50 } },
    { "Club", { 0, 0, 10, 20, 20, 20, 10, 0, 0, 0 } },
    { "Dance", { 50, 40, 20, -5, 0, -20, -30, -20, 0, 0 } },
    { "Full Bass", { 50, 50, 50, 30, 10, -10, -30, -50, -50, -50 } },
    { "Full Bass && Treble", { 30, 20, 0, -30, -20, 10, 40, 50, 50, 50 } },
    { "Full Treble", { -50, -50, -50, -20, 10, 50, 80, 80, 80, 90 } },
    { "Laptop", { 15, 50, 25, -20, -10, 5, 15, 30, 50, 60 } },
    { "Large Hall", { 50, 50, 30, 20, 0, -20, -30, -30, 0, 0 } },
    { "Live", { -30, 0, 10, 15, 20, 20, 10, 5, 5, 0 } },
    { "Loudness", { 90, 70, 50, 20, 0, 10, 20, 50, 70, 90 } },
    { "Party", { 30, 30, 0, 0, 0, 0, 0, 0, 30, 30 } },
    { "Pop", { -10, 15, 25, 25, 15, -10, -20, -20, -10, -10 } },
    { "Reggae", { 0, 0, -5, -30, 0, 30, 30, 0, 0, 0 } },
    { "Rock", { 40, 30, -30, -40, -20, 20, 40, 40, 40, 40 } },
    { "Ska", { -10, -20, -10, 0, 10, 20, 30, 35, 30, 25 } },
    { "Soft", { 15, 5, -5, -15, -5, 15, 30, 40, 45, 50 } },
    { "Soft Rock", { 15, 15, 10, -5, -15, -25, -15, -5, 10, 30 } },
    { "Techno", { 30, 30, 0, -30, -20, 0, 20, 30, 30, 20 } },
};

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

void InstallEqualizerPresets(TTntRegistry& settings, bool force)
{
    const TSettingsKey list = settings.OpenIdentity().Open("EqulizerList");
    if (!force && !list.GetKeyNames().isEmpty())
        return;
    for (const TPreset& preset : presets) {
        const TSettingsKey key = list.Open(preset.Name);
        for (int band = 0; band < 10; band++)
            key.WriteInteger(QString::number(band), preset.Bands[band]);
    }
}

void InstallFirstSettings(TTntRegistry& settings)
{
    InstallEqualizerPresets(settings, false);
    InstallPictureShapes(settings.OpenArea());
    MakeUserFolders(settings.OpenIdentity());
    NoteStart(settings.OpenArea());
}
