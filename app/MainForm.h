// The main window. It owns the parts of the player, and fixes the order in which they start and end; what they do is
// their own matter.
#pragma once

#include "app/Heartbeat.h"
#include "app/WindowHost.h"
#include "app/desktop/Sleep.h"
#include "app/desktop/Tray.h"
#include "app/start/CommandLine.h"
#include "commands/Dispatcher.h"
#include "commands/GlobalHotkeys.h"
#include "commands/MenuTree.h"
#include "commands/ScreenMessages.h"
#include "commands/Shortcuts.h"
#include "engine/Bookmarks.h"
#include "engine/CurrentSubtitles.h"
#include "engine/History.h"
#include "engine/OpenQueue.h"
#include "engine/Opening.h"
#include "engine/Playback.h"
#include "engine/Player.h"
#include "engine/discs/DvdState.h"
#include "engine/renderers/RendererSetup.h"
#include "menus/ButtonMenus.h"
#include "menus/DvdControls.h"
#include "menus/FilmColors.h"
#include "menus/ShapeNotice.h"
#include "menus/SkinPlayer.h"
#include "menus/TelevisionControls.h"
#include "playlist/PlayList.h"
#include "skin/SkinHost.h"
#include "skin/SkinSubtitles.h"
#include "skin/logos/Logos.h"
#include "skin/picture/PictureInfo.h"
#include "skin/picture/PictureMouse.h"
#include "skin/window/AutoPanScan.h"
#include "skin/window/FilmView.h"
#include "skin/window/WindowFrame.h"
#include "skin/window/WindowMouse.h"
#include "skin/window/WindowPlace.h"
#include "widgets/Translator.h"

#include <QKeyEvent>
#include <QWidget>

class TProfile;
struct TSideParts;
struct TWindowOptions;

// Stands before the window, which listens to it.
struct TPlayerOwner {
    TPlayer player;
};

class TMainForm : public QWidget, TPlayerOwner, TPlayerListener {
public:
    TMainForm(const TProfile& profile, TSettingsStore& settings, TTranslator& translator);
    ~TMainForm() override;

    void Start(const TCommandLine& line);               // shows it, and does what it was started for
    void Obey(const TCommandLine& line);                // of a later start
    void ReloadSettings() { opening.ReloadSettings(); } // after they were changed in the store

    const TPlayer& Player() const { return player; }

protected:
    void keyPressEvent(QKeyEvent* event) override;
    void closeEvent(QCloseEvent* event) override;

private:
    void ItemOpened() override;
    void ItemCloses() override;
    void BecameIdle(bool restoreWindow) override;
    void StatesChanged() override;
    void SettingsReplaced() override;
    void LanguageChanged() override;

    TPlayer& NameParts();
    void JoinCommands();
    void LoadToolTips();
    void RunInitOperation();
    bool AskForNextDisc();
    void ComeToFront();
    void Fulfil(const TCommandLine& line);
    void OpenSource(const TCommandLine& line);
    void ChooseChannels(int channels);
    void ForgetUpdate();

    const TProfile& profile;
    TSettingsStore& settings;
    TTranslator& translator;
    TWindowOptions& options;
    QString nextDiscText;
    bool staysMinimised = false;  // for the film that it was started with
    bool followsByItself = false; // what opens next, since the item before it has ended

    // In the order in which they start. They end the other way round.
    TWindowHost host;
    TPlayList playList;
    THistory history;
    TCurrentSubtitles subtitles;
    TRendererSetup renderers;
    TPlayback playback;
    TOpening opening;
    TOpenQueue queue;
    TBookmarks bookmarks;
    TDvdState dvdState { player };
    TScreenMessages messages { player };
    TSkinPlayer skinPlayer { player };
    TSkinHost skin;
    TFilmView film;
    TVideoLayout layout;
    TWindowFrame frame;
    TAutoPanScan autoPanScan { player };
    TWindowMouse mouse;
    TWindowPlace place;
    TLogos logos { player };
    TSkinSubtitles skinSubtitles { player };
    TTray tray;
    TPictureInfo pictureInfo { player };
    TPictureMouse pictureMouse { player };
    TButtonMenus popups;
    TMenuTree menus { player };
    TDispatcher commands { player };
    TShortcuts shortcuts { player };
    TGlobalHotkeys hotkeys { player };
    TSleepWatch sleep { player };
    TDvdControls dvdControls { player };
    TTelevisionControls wdmControls { player };
    TShapeNotice shapeNotice { player };
    TFilmColors filmColors { player };
    std::unique_ptr<TSideParts> sideParts;
    THeartbeat heartbeat;
};
