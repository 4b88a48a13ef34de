// app/MainForm.h
// The main window. It owns the parts of the player, and fixes the order in which they start and end; what they do is
// their own matter.
#pragma once

#include "app/CommandLine.h"
#include "app/Controls.h"
#include "app/FilmView.h"
#include "app/Heartbeat.h"
#include "app/History.h"
#include "app/OpenQueue.h"
#include "app/Player.h"
#include "app/RoomOptions.h"
#include "app/Translator.h"
#include "app/Tray.h"
#include "app/WindowHost.h"
#include "app/WindowOptions.h"
#include "app/WindowPlace.h"
#include "engine/CurrentSubtitles.h"
#include "engine/Opening.h"
#include "engine/Playback.h"
#include "engine/RendererSetup.h"
#include "playlist/PlayList.h"
#include "skin/SkinHost.h"

#include <QWidget>

class TProfile;

class TMainForm : public QWidget {
public:
    TMainForm(const TProfile& profile, TTntRegistry& settings, TTranslator& translator);
    ~TMainForm() override;

    void Start(const TCommandLine& line);               // shows it, and does what it was started for
    void Obey(const TCommandLine& line);                // of a later start
    void ReloadSettings() { opening.ReloadSettings(); } // after they were changed in the store

    const TPlayer& Player() const { return player; }

protected:
    void keyPressEvent(QKeyEvent* event) override { controls.Press(*event); }
    void wheelEvent(QWheelEvent* event) override { controls.Turn(*event); }
    void showEvent(QShowEvent* event) override;
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dropEvent(QDropEvent* event) override;
    void closeEvent(QCloseEvent* event) override;

private:
    void RunInitOperation();
    bool PlayLastFile();
    void ItemOpened();
    void Fulfil(const TCommandLine& line);
    void OpenSource(TCommandLine::TSource source, const QString& name);
    void ChooseChannels(int channels);
    void ForgetUpdate();
    void ShowOpenDialog(const QString& chosen = {});
    void ShowFolderDialog();
    void TranslateAll();
    void LoadOptions();
    void ApplyStayOnTop();

    const TProfile& profile;
    TTntRegistry& settings;
    TTranslator& translator;
    TWindowOptions options;
    TRoomOptions roomOptions;
    bool isAbove = false;        // other windows
    bool staysMinimised = false; // for the film that it was started with

    // In the order in which they start. They end the other way round.
    TPlayer player;
    TWindowHost host;
    TPlayList playList;
    THistory history;
    TCurrentSubtitles subtitles;
    TRendererSetup renderers;
    TPlayback playback;
    TOpening opening;
    TOpenQueue queue;
    TControls controls;
    TSkinHost skin;
    TFilmView film;
    TWindowPlace place;
    TTray tray;
    THeartbeat heartbeat;
};
