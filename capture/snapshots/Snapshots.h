// The picture on the screen as a file, in the clipboard or on the desktop. Workers do it; success or failure is said
// afterwards. On the interface thread.
#pragma once

#include "platform/window/RootBackground.h"

#include <QObject>

#include <functional>

class TPixels;
struct TPlayer;

class TSnapshots : QObject {
public:
    explicit TSnapshots(TPlayer& player);

    bool HasPictureOrSaysNo() const;
    QString Extension() const; // of the chosen format: "JPG"
    QString MakeSnapshotFileName(const QString& extension, bool withTime) const;

    // `scaleToWindow`: in the size that it has on the screen. The picture is taken before anybody is asked for a name,
    // so that it is the one that was seen. `ask` calls what it gets with the name, or never.
    using TSave = std::function<void(const QString& fileName)>;
    void SaveAs(bool scaleToWindow, std::function<void(const TSave&)> ask);
    void SaveAtOnce(bool scaleToWindow);
    void CopyToClipboard(bool scaleToWindow);

    void SetWallpaper(BackgroundStyle style);
    void RestoreWallpaper();

private:
    // `use` runs on a worker and may throw ECaptureFailure. What it answers with runs here.
    using TThen = std::function<void()>;
    using TUse = std::function<TThen(const TPixels& picture, const QString& number)>; // "(000123)"
    void CaptureCurrentFrame(bool scaleToWindow, TUse use);
    void Work(std::function<TThen()> work);
    void SaveUnder(const QString& fileName, const std::shared_ptr<const TPixels>& picture);
    TThen SaysSaved(const QString& fileName);

    TPlayer& player;
};
