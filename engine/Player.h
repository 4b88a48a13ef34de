// Where the parts of the player meet. A part reaches another only through here; a test fills in
// those that it needs.
#pragma once

#include "core/settings/Option.h"
#include "engine/Listeners.h"
#include "platform/graph/Roles.h"
#include "tags/MediaTags.h"

#include <QSize>
#include <QString>
#include <QStringList>

#include <functional>
#include <optional>
#include <vector>

class IEngineHost;
class QWidget;
class TAlbums;
class TBookmarks;
class TCaptures;
class TControlBoxSide;
class TCurrentSubtitles;
class TDispatcher;
class THistory;
class TInformation;
class TLogos;
class TMenuTree;
class TOpening;
class TOpenQueue;
class TPlayback;
class TPlayList;
class TPlayListSide;
class TPreferences;
class TRendererSetup;
class TScreenMessages;
class TShortcuts;
class TSkinHost;
class TSubtitleTools;
class TTelevision;
class TTranslator;
class TVideoLayout;
class TVisualization;
class TWindowFrame;
class TWindowMouse;

struct TPlugIns;

// What the open item's sound is; empty or 0: not known.
struct TSoundFacts {
    QString Type;          // "mp3"
    int TypeCode = 0;      // 1 mp3 or mp1, 2 mp2, 3 ac3, 4 dts, 6 ogg, 7 lpcm, 8 aac
    QString Tag;           // the format's number in hexadecimal: "55"
    int CodecChannels = 0; // of the stream
    int BitRate = 0;       // of the stream, kbit/s
    int Channels = 0;      // as it is played, like the next two
    int SampleRate = 0;
    int BitsPerSample = 0;
};

// One of the streams among which a person can choose.
struct TTrackFacts {
    enum TKind { Picture, Sound, Subtitles };

    TKind Kind = Picture;
    QString Name;
    QString Language; // "eng", "pt-BR", or empty
    bool IsChosen = false;
};

// One of the files that play as one item.
struct TJoinedPart {
    QString FileName;
    Time Start = 0; // in the item
};

// What is open. Written by the engine on the interface thread, read by everyone.
struct TNowPlaying {
    QString FileName; // empty: nothing
    QString Title;
    bool IsOpening = false;
    bool IsFilm = false;       // it has pictures of its own; otherwise it is music, whatever is shown with it
    bool ShowsCover = false;   // music whose album has a picture; it shows unless a visualisation does
    bool IsAfterMusic = false; // nothing plays, since a song has failed: the modes of music still hold
    bool HasPicture = false;   // something is on the stage, be it only a visualisation
    bool IsDisc = false;       // a DVD
    bool IsTelevision = false; // a tuner or another capture device
    bool IsRunning = false;    // neither paused nor stopped
    bool IsPaused = false;
    bool CanSeek = false;
    Time Position = 0; // as of the last heartbeat
    Time Duration = 0;
    Time RepeatStart = 0; // of the part that is repeated; 0: not set
    Time RepeatEnd = 0;
    std::vector<TJoinedPart> Parts; // empty: it is one file
    std::vector<Time> BookMarks;
    std::vector<Chapter> Chapters;
    std::vector<TTrackFacts> Tracks;
    std::optional<TMediaTags> Tags;
    std::optional<double> Downloaded; // the share from 0 to 1, while the item is still coming
    bool HasKeyFrames = false;        // their places are known, so seeking is quick
    TSoundFacts Sound;
    QString VideoFourCC;
    QSize PictureSize;    // as it is stored
    QSize ShownSize;      // with the shape of its pixels
    double FrameRate = 0; // 0: not known
    bool IsRepeating = false;
    int Rate = 1000; // of playing, in thousandths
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

// The same for names that a person has chosen, dropped or typed.
struct TListRequest {
    QStringList Names;
    QString FirstToPlay = {}; // empty: the first in their order
    Time Start = 0;           // of that one, like the subtitles
    QString SubtitleFile = {};
    std::function<void()> Then = {}; // once they stand in the playlist, or never will
};

struct TPlayer {
    TNowPlaying Now;
    TListeners Listeners;

    TSettingsStore* Settings = nullptr;
    template <class Group> Group& Options(const QString& suffix = {}) const
    {
        return Settings->Options().Get<Group>(suffix);
    }

    // One line for each part, by rooms.
    TPlayList* PlayList = nullptr;
    TAlbums* Albums = nullptr;
    TTranslator* Translator = nullptr;

    IEngineHost* Host = nullptr;
    THistory* History = nullptr;
    TCurrentSubtitles* Subtitles = nullptr;
    TRendererSetup* Renderers = nullptr;
    TPlayback* Playback = nullptr;
    TOpening* Opening = nullptr;
    TOpenQueue* Queue = nullptr;
    TBookmarks* Bookmarks = nullptr;
    TVisualization* Visuals = nullptr;

    TMenuTree* Menus = nullptr;
    TDispatcher* Commands = nullptr;
    TShortcuts* Shortcuts = nullptr;
    TScreenMessages* Messages = nullptr;

    TSkinHost* Skin = nullptr;
    TLogos* Logos = nullptr;
    TVideoLayout* Layout = nullptr;
    TWindowFrame* Frame = nullptr;
    TWindowMouse* Mouse = nullptr;
    QWidget* Window = nullptr; // the main one

    TTelevision* Television = nullptr;
    TPlugIns* PlugIns = nullptr;

    // Each of these makes its windows when they are first needed.
    TCaptures* Captures = nullptr;
    TPlayListSide* PlayListSide = nullptr;
    TInformation* Information = nullptr;
    TSubtitleTools* SubtitleTools = nullptr;
    TControlBoxSide* ControlBox = nullptr;
    TPreferences* Preferences = nullptr;
};
