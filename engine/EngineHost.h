// engine/EngineHost.h
// What the engine asks of the window that it plays in. All calls come on the interface thread and return at once: a
// question or a report is shown, never waited for. A test overrides what it looks at.
#pragma once

#include <QString>

struct TGraphReport;

class IEngineHost {
public:
    virtual ~IEngineHost() = default;

    // Words.
    virtual void ShowTitle(const QString& /*title*/) { }     // of the window, its labels and its tray icon
    virtual void ShowMessage(const QString& /*text*/) { }    // for a moment, over the picture
    virtual void ShowProblem(const QString& /*text*/) { }    // until it has been read
    virtual void ShowReport(const TGraphReport& /*why*/) { } // why an item, or a part of it, doesn't play

    // The life of an item. `TNowPlaying` is right whenever one of these is called.
    virtual void ItemCloses() { } // it still plays: captures end, the window's place is remembered
    virtual void ItemOpened() { } // it plays from now on: layout, sizes, captions
    virtual void SubtitlesLoaded(const QString& /*fileName*/) { } // onto it, as a person wished
    virtual void PictureChanged() { }                             // its size or shape is another one
    virtual void BecameIdle(bool /*restoreWindow*/) { } // nothing is open; `restoreWindow`: leave full screen too
    virtual void StatesChanged() { }                    // running, paused, volume, modes: buttons and menus look again
    virtual void SettingsReplaced() { }                 // another set of options holds: read them all again

    // What others do for it.
    virtual void ShowOpenDialog() { }                             // play was pressed, and there is nothing to play
    virtual void InstallSkinFile(const QString& /*fileName*/) { } // a skin was opened like a film
    virtual bool OpenDevice(const QString& /*name*/)
    {
        return false;
    }                                              // "//VTL-DVD", a disc's folder; false: unknown here
    virtual bool PlayNextAlbum() { return false; } // false: there is none
    virtual void CloseProgram(bool /*powerOff*/) { }
};
