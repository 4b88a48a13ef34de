// The playlist as a person meets it: its albums, its commands and its window, which is made when it is first shown. A
// skin may keep that window in a panel of the main one.
#pragma once

#include "engine/Listeners.h"

#include <QObject>

#include <memory>

class TAlbums;
class TPlayListCommands;
class TPlayListForm;
class TSkinPanel;
struct TPlayer;

class TPlayListSide : public QObject, TPlayerListener {
public:
    explicit TPlayListSide(TPlayer& player);
    ~TPlayListSide() override;

    bool IsShown() const;
    bool IsDocked() const { return dock != nullptr; }
    void SetShown(bool show);

    TPlayListForm& Form();
    TPlayListCommands& Commands();
    QWidget* Owner() const; // of questions: the window while it is seen, else the main one

private:
    void Heartbeat(bool isSlow) override;
    void LanguageChanged() override { AlbumsChanged(); }
    bool eventFilter(QObject* watched, QEvent* event) override;

    void AlbumsChanged();
    void ShowMainTabs();
    void MainLayoutBuilt();
    void Dock(TSkinPanel& panel);
    void Undock();
    void StandInForMain();

    TPlayer& player;
    std::unique_ptr<TAlbums> albums;
    std::unique_ptr<TPlayListCommands> commands;
    std::unique_ptr<TPlayListForm> form;
    TSkinPanel* dock = nullptr;
    bool wasShown = false; // in a dock that has gone with its layout
    QString skinName;      // whose layout was looked at
    QString shownAlbum;
};
