// Asks for files to play. A strip of buttons below the list opens whole folders, joins the chosen files to one film,
// and leads to the folders and files that a person has stored.
#pragma once

#include <QFileDialog>

class QListWidget;
class QMenu;
class QPushButton;
class TSettingsStore;
struct TPlayer;

class TWideOpenDialog : public QFileDialog {
public:
    TWideOpenDialog(TPlayer& player, TSettingsStore& settings, QWidget* owner);

    void GoTo(const QString& name); // a folder, or a file in its folder; once a worker has found it

    std::function<void(const QStringList& names)> OnChosen;
    bool OnlyAdds = false; // what is chosen goes to the end of the playlist, and nothing starts

private:
    void AddForeignNames();
    QStringList ChosenNames() const;
    void AddButtons();
    void FillDirectGo();
    void OpenAll(bool withSubfolders);
    void PlayJoined();

    TPlayer& player;
    TSettingsStore& settings;
    QListWidget* foreign = nullptr;
    QMenu* directGo = nullptr;
};

// The player's one: what is chosen in it plays. It begins at `chosen`, a folder or a file.
TWideOpenDialog& ShowOpenDialog(TPlayer& player, const QString& chosen = {});
