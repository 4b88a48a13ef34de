// app/Player.h
// Where the parts of the player meet. A part reaches another only through here; a test fills in
// those that it needs.
#pragma once

#include "platform/graph/Time.h"

#include <QString>
#include <QStringList>

#include <functional>

class TOpening;
class TPlayback;
class TPlayList;
class TScreenMessages;
class TSkinHost;
// ... one line for each part

// What is open. Written by the engine on the interface thread, read by everyone.
struct TNowPlaying {
    QString FileName; // empty: nothing
    QString Title;
    bool IsOpening = false;
    bool HasPicture = false;
    Time Position = 0; // as of the last heartbeat
    Time Duration = 0;
};

// Everything that an open is asked to do. Who opens fills one in and returns at once; a newer
// request replaces one that is still under way.
struct TOpenRequest {
    QString FileName;
    QStringList JoinedParts; // played with it as one timeline
    Time Start = 0;
    Time RangeStart = 0;
    Time RangeEnd = 0; // both 0: all of it
    bool IsReopened = false;
    bool SearchSubtitles = true;
    QString SubtitleFile;
    std::function<void(bool opened)> Then; // on the interface thread, once it plays or has failed
};

struct TPlayer {
    TNowPlaying Now;
    TOpening* Opening = nullptr;
    TPlayback* Playback = nullptr;
    TPlayList* PlayList = nullptr;
    TScreenMessages* Messages = nullptr;
    TSkinHost* Skin = nullptr;
};
