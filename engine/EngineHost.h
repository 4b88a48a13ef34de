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
    virtual void ShowState(const QString& /*text*/) { }      // over the picture, until it is taken back
    virtual void ShowProblem(const QString& /*text*/) { }    // until it has been read; in full screen, for a moment
    virtual void ShowReport(const TGraphReport& /*why*/) { } // why an item, or a part of it, doesn't play
    // About a person's own work: until it has been read, in full screen too.
    virtual void ShowLoss(const QString& text) { ShowProblem(text); }

    virtual bool IsFullScreen() const { return false; }

    // What others do for it.
    virtual void ShowWindow() { }                                 // a person wants to see it
    virtual void ShowOpenDialog() { }                             // play was pressed, and there is nothing to play
    virtual void InstallSkinFile(const QString& /*fileName*/) { } // a skin was opened like a film
    virtual bool AskForNextDisc() { return false; } // at the list's end; false: the player wasn't shipped on one
    virtual bool PlayNextAlbum() { return false; }  // false: there is none
    virtual void CloseProgram(bool /*powerOff*/) { }
};
