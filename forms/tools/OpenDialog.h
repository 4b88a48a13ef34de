// Asks for files to play. A strip of buttons below the list opens whole folders, joins the chosen files to one film,
// and leads to the folders and files that a person has stored.
#pragma once

#include "forms/tools/FileDialog.h"

class QMenu;
class TSettingsStore;
struct TPlayer;

class TWideOpenDialog : public TFileDialog {
public:
    TWideOpenDialog(TPlayer& player, TSettingsStore& settings, QWidget* owner);

    bool OnlyAdds = false; // what is chosen goes to the end of the playlist, and nothing starts

private:
    void AddButtons();
    void FillDirectGo();
    void OpenAll(bool withSubfolders);
    void PlayJoined();

    TPlayer& player;
    TSettingsStore& settings;
    QMenu* directGo = nullptr;
};

// The player's one: what is chosen in it plays. It begins at `chosen`, a folder or a file. Without an owner it belongs
// to the main window.
TWideOpenDialog& ShowOpenDialog(TPlayer& player, const QString& chosen = {}, QWidget* owner = nullptr);
