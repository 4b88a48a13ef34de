// The table of EveryActionTest: what each row and each command must bring about. Each menu has a file here.
//
//     static const TActions actions("PlayControlMenu", [] { return TActions::TTable {
//         { "N37", Film, Becomes([](TTrial& t) { return !t.Player.Now.IsPaused; }) },
//         { "N511 N43 N45", Film, Rises(Position) },
//         { "N51", Music, SoundChanges(), After("N52") },
//         { "N375", Film, OpensWindow("PlayPositionForm") },
//         { "BookmarkMenu/00:20", Film, Falls(Position), After("BookmarkAddCmd N43") },
//     }; });
//
// A name is a row, a command that has no row ("Name=argument"), or "Menu/text": the first listed row of that menu which
// is named so or has the text in its caption. Each is tried in a main window of its own. A row's commands are tried
// with its case, and sub-menus need none. A message, a mark or a stored value will do only where the row does nothing
// more.
#pragma once

#include "app/MainForm.h"
#include "engine/Opening.h"
#include "tests/FreshMachine.h"
#include "tests/Media.h"

enum TScene {
    Idle,
    Film,  // 320 x 240 with sound, two minutes, a key frame each second; paused at 20 s; the second of three entries
    Still, // a running film whose pictures are all alike, with the sound of Music
    Music, // running: steady tones, some on the left, some on the right and some on both
};

// Before a window among a fixture's members: when it is gone, filters read the settings until they have ended.
struct TFarewell {
    ~TFarewell() { EXPECT_TRUE(TOpening::AllGone(60 * second)); }
};

class TTrial {
public:
    TTrial(TMainForm& window, const QString& name);

    TMainForm& Window;
    TPlayer& Player;
    const QString Name; // that is tried, as the table has it

    void Fire(const QString& names); // as the table names them
    void Open(const QString& file);  // and wait until it runs
    void Enter(TScene scene);
    QWidget* Shown(const QString& objectName) const; // a window that is open, or null
    bool HasSettled() const;                         // the film has done what it was last told
    QImage Picture() const;                          // what a person sees of the film
    std::vector<double> Sound() const; // the strength of the scenes' tones, left then right; empty: not steady
    QString Outside() const;           // what "xdg-open" was given, and "power off"
};

// A demand looks at the player before the action, and gives the check for after it. That is asked until it holds; it
// must not hold before.
using TCheck = std::function<bool()>;
using TDemand = std::function<TCheck(TTrial&)>;
using TPreparation = std::function<void(TTrial&)>;

TDemand Becomes(std::function<bool(TTrial&)> holds);
TDemand Rises(std::function<double(TTrial&)> value);
TDemand Falls(std::function<double(TTrial&)> value);
template <class Probe> TDemand Changes(Probe probe) // gives anything that can be compared
{
    return [probe](
               TTrial& trial) -> TCheck { return [probe, &trial, was = probe(trial)] { return probe(trial) != was; }; };
}
TDemand PictureChanges();
TDemand SoundChanges();
TDemand WindowChanges(); // its place, size or state
TDemand OpensWindow(const QString& objectName = {});
TDemand CallsOutside(const QString& part);
TDemand Says(const QString& part = {});
TDemand Stores(const QString& setting); // another value than before
TDemand Both(TDemand first, TDemand second);
TDemand Then(TPreparation step, TDemand demand); // the action opens a window; `step` answers it

double Position(TTrial& trial); // in seconds
TPreparation After(const QString& names);

struct TAction {
    QString Names; // with blanks between them
    TScene Scene;
    TDemand Demand;
    TPreparation Prepare = {}; // in the scene, before the demand looks
};

struct TActions {
    using TTable = std::vector<TAction>;
    TActions(const char* menu, TTable (*table)()); // becomes the test EveryAction.menu
};
