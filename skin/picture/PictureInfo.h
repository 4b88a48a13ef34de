// Words that stand in the picture by themselves: the title of a film that starts, the time, the playback information.
// The transform draws them into its frames; without one, or if a person prefers it, they are a presenter's layer.
#pragma once

#include "core/settings/Unlisted.h"
#include "engine/Listeners.h"
#include "skin/picture/InfoLines.h"

#include <QObject>

struct TMessageOptions;

// Never stored: change it with Use.
struct TPlayInfoSwitch : TOptionGroup {
    TRemembered<bool> PlayInfoOnScreen { *this, "PlayInfoOnScreen", false };
};

class TPictureInfo : QObject, TPlayerListener {
public:
    explicit TPictureInfo(TPlayer& player);
    TPlaybackInfo Gather(); // what stands there now

private:
    void ItemOpened() override;
    void PictureChanged() override { Refresh(); }
    void Heartbeat(bool isSlow) override;

    void ShowStartMessage();
    void Refresh();
    void ShowVideoInfo(const TCaptionPicture& pieces); // as a layer
    bool TimeOnScreen() const;
    QStringList Times() const;

    TPlayer& player;
    TMessageOptions& options;
    TPlayInfoSwitch& playInfo;
    TInfoLines lines;
    TInfoPainter painter;
    bool isInTransform = false, isInLayer = false;
    int infoRefreshCount = 0;
};
