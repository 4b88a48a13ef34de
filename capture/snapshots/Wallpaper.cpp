/*
 * Makes a picture the desktop's background and brings the former one back. `SetWallpaper` saves
 * the picture as a file, tries the desktop's own settings and, where these fail, paints the root
 * window. What was there before goes into the options and, for the root window, into a file, from
 * which `RestoreWallpaper` undoes whichever way was used.
 */
#include "capture/snapshots/Wallpaper.h"

#include "capture/CaptureFiles.h"
#include "capture/CapturedPicture.h"
#include "capture/snapshots/WallpaperSettings.h"
#include "core/texts/MessageTable.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"

namespace {

constexpr TMessage notTaken { "WallpaperNotTakenMsg",
    "이 데스크톱에서는 바탕 화면을 바꿀 수 없습니다. 그림은 다음 파일로 저장했습니다." };
constexpr TMessage notRestored { "WallpaperNotRestoredMsg", "원래 바탕 화면으로 복구할 수 없습니다." };

// This name is also how `SetInSettings` recognises a wallpaper of ours, so a change would make it
// keep our own picture as the former one.
constexpr auto ownName = "VTLBitmap.bmp";
QString OldRootFile() { return UserFolder() + "VTLOldBitmap.png"; }

// Held by both public functions, since workers share the files and the kept options.
std::mutex oneAtATime;

bool SetInSettings(const QString& fileName, BackgroundStyle style, TCaptureOptions& kept)
{
    const TWallpaperSettings* settings = TWallpaperSettings::OfDesktop();
    const auto old = settings ? settings->Read() : std::nullopt;
    if (!old)
        return false;
    // When a second snapshot follows the first, the settings already name ours; the values kept
    // earlier are still the user's and must stay.
    if (!old->Picture.contains(ownName)) {
        kept.OldWallpaper.Set(old->Picture);
        kept.OldWallpaperStyle.Set(old->Style);
        kept.OldDarkWallpaper.Set(old->DarkPicture);
    }
    return settings->Write(settings->With(fileName, style, *old));
}

// ---- the root window ------------------------------------------------------------------------------

bool SetOnRoot(const TPixels& picture, BackgroundStyle style, const QList<QRect>& monitors, TCaptureOptions& kept)
{
    RootBackground root;
    if (!root.IsSeen())
        return false;
    // The same rule for the root window, by the id of its picture: it is saved unless it is the
    // one we set last.
    if (root.PictureId() == 0 || root.PictureId() != uint32_t(kept.OwnRootPicture)) {
        TPixels old;
        old.LoadFromImage(root.Picture());
        SaveSnapshotPicture(old, OldRootFile());
    }
    if (!root.Set(picture.Image(), style, monitors))
        return false;
    // Read after `Set`, as the id belongs to the new picture.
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

void SetWallpaper(const TPixels& picture, BackgroundStyle style, const QList<QRect>& monitors, TCaptureOptions& kept)
{
    std::lock_guard hold(oneAtATime);
    const QString fileName = UserFolder() + ownName;
    // The file comes first, since the settings only refer to it, and the failure message names it
    // as well.
    SaveSnapshotPicture(picture, fileName);
    if (!SetInSettings(fileName, style, kept) && !SetOnRoot(picture, style, monitors, kept))
        throw ECaptureFailure(notTaken.Text() + '\n' + fileName);
}

void RestoreWallpaper(TCaptureOptions& kept)
{
    std::lock_guard hold(oneAtATime);
    if (const QString old = kept.OldWallpaper; !old.isEmpty()) {
        const TWallpaperSettings* settings = TWallpaperSettings::OfDesktop();
        if (!settings || !settings->Write({ old, kept.OldDarkWallpaper, kept.OldWallpaperStyle }))
            throw ECaptureFailure(notRestored);
        // Forgotten only after it was written, so a failed attempt can be repeated.
        kept.OldWallpaper.Set({});
    }
    if (kept.OwnRootPicture != 0) {
        if (!RestoreRoot(uint32_t(kept.OwnRootPicture)))
            throw ECaptureFailure(notRestored);
        // The id and the saved picture also go only after success.
        kept.OwnRootPicture.Set(0);
        RemoveFile(OldRootFile());
    }
}
