#include "capture/snapshots/Wallpaper.h"

#include "capture/CaptureFiles.h"
#include "capture/CapturedPicture.h"
#include "core/texts/MessageTable.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"

#include <QProcess>

namespace {

constexpr TMessage notTaken { "WallpaperNotTakenMsg",
    "이 데스크톱에서는 바탕 화면을 바꿀 수 없습니다. 그림은 다음 파일로 저장했습니다." };
constexpr TMessage notRestored { "WallpaperNotRestoredMsg", "원래 바탕 화면으로 복구할 수 없습니다." };

constexpr auto ownName = "VTLBitmap.bmp";
QString OldRootFile() { return UserFolder() + "VTLOldBitmap.png"; }

std::mutex oneAtATime;

// ---- desktops that read their settings ------------------------------------------------------------

bool DesktopReadsSettings()
{
    return std::ranges::any_of(qEnvironmentVariable("XDG_CURRENT_DESKTOP").split(u':'),
        [](const QString& name) { return MatchesMask(name, u"GNOME*;Unity;Budgie;Pantheon"); });
}

// What it prints; nothing: it has failed.
std::optional<QString> Gsettings(const QString& verb, const QStringList& arguments)
{
    QProcess program;
    program.start("gsettings", QStringList { verb, "org.gnome.desktop.background" } + arguments);
    if (!program.waitForFinished(10'000) || program.exitStatus() != QProcess::NormalExit || program.exitCode() != 0)
        return {};
    return QString::fromUtf8(program.readAllStandardOutput()).trimmed();
}

// Older desktops have no dark picture.
bool WriteSettings(const QString& picture, const QString& darkPicture, const QString& style)
{
    if (!darkPicture.isEmpty())
        Gsettings("set", { "picture-uri-dark", darkPicture });
    return Gsettings("set", { "picture-options", style }) && Gsettings("set", { "picture-uri", picture });
}

bool SetInSettings(const QString& fileName, BackgroundStyle style, TCaptureOptions& kept)
{
    const auto old = Gsettings("get", { "picture-uri" }), oldStyle = Gsettings("get", { "picture-options" });
    if (!old || !oldStyle)
        return false;
    if (!old->contains(ownName)) {
        kept.OldWallpaper.Set(*old);
        kept.OldWallpaperStyle.Set(*oldStyle);
        kept.OldDarkWallpaper.Set(Gsettings("get", { "picture-uri-dark" }).value_or(QString()));
    }
    constexpr const char* styles[] = { "centered", "wallpaper", "stretched" };
    const QString address = "'file://" + QString::fromLatin1(NativeName(fileName).toPercentEncoding("/")) + '\'';
    return WriteSettings(address, address, styles[int(style)]);
}

// ---- the root window ------------------------------------------------------------------------------

bool SetOnRoot(const TFastDIB& picture, BackgroundStyle style, const QList<QRect>& monitors, TCaptureOptions& kept)
{
    RootBackground root;
    if (!root.IsSeen())
        return false;
    if (root.PictureId() == 0 || root.PictureId() != uint32_t(kept.OwnRootPicture)) {
        TFastDIB old;
        old.LoadFromImage(root.Picture());
        SaveSnapshotPicture(old, OldRootFile());
    }
    if (!root.Set(picture.Image(), style, monitors))
        return false;
    kept.OwnRootPicture.Set(int(root.PictureId()));
    return true;
}

// Somebody else's picture that has come since then stays.
bool RestoreRoot(uint32_t own)
{
    RootBackground root;
    if (!root.IsSeen() || root.PictureId() != own)
        return true;
    const QImage old = QImage::fromData(ReadFile(OldRootFile()).value_or(QByteArray()));
    return root.Set(old, BackgroundStyle::Tiled, { old.rect() });
}

} // namespace

void SetWallpaper(const TFastDIB& picture, BackgroundStyle style, const QList<QRect>& monitors, TCaptureOptions& kept)
{
    std::lock_guard hold(oneAtATime);
    const QString fileName = UserFolder() + ownName;
    SaveSnapshotPicture(picture, fileName);
    if (!(DesktopReadsSettings() && SetInSettings(fileName, style, kept)) && !SetOnRoot(picture, style, monitors, kept))
        throw ECaptureFailure(notTaken.Text() + '\n' + fileName);
}

void RestoreWallpaper(TCaptureOptions& kept)
{
    std::lock_guard hold(oneAtATime);
    if (const QString old = kept.OldWallpaper; !old.isEmpty()) {
        if (!WriteSettings(old, kept.OldDarkWallpaper, kept.OldWallpaperStyle))
            throw ECaptureFailure(notRestored);
        kept.OldWallpaper.Set({});
    }
    if (kept.OwnRootPicture != 0) {
        if (!RestoreRoot(uint32_t(kept.OwnRootPicture)))
            throw ECaptureFailure(notRestored);
        kept.OwnRootPicture.Set(0);
        RemoveFile(OldRootFile());
    }
}
