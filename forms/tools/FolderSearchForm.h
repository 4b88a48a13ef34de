// A browser of folders over the picture, for watching from the sofa: large letters, and the arrow keys do all.
#pragma once

#include "engine/Player.h"
#include "platform/text/Files.h"
#include "widgets/Dialog.h"

class QListWidget;

class TFolderSearchForm : public TDialog, TPlayerListener {
public:
    enum TMode { Media, Subtitles, Albums }; // Tab changes between them

    // Opens it, or closes the one that is open. An empty folder stands for that of the last file.
    static void ShowFolderBrowser(
        TPlayer& player, TMode mode, const QString& mediaFolder, const QString& subtitleFolder);

private:
    TFolderSearchForm(TPlayer& player, TMode mode, const QStringList& folders);
    bool eventFilter(QObject* watched, QEvent* event) override;
    void ItemCloses() override { close(); }
    bool FormKeyDown(QKeyEvent& event); // false: the list's own
    void Place();
    void GoTo(const QString& folder, const QString& chosen);
    void GoToAlbum(const QString& name, const QString& chosen); // no name: all of them
    void Fill(const QString& chosen, const QStringList& captions = {});
    void PlayOfAlbum(int row);
    void Enter(bool opensFile);

    TPlayer& player;
    TMode mode;
    QStringList folders; // for films and for subtitles, with "/" at the end
    QString album;       // whose entries are listed
    std::vector<FileEntry> entries;
    int listings = 0; // only the latest is shown
    QLabel* heading;
    QLabel* path;
    QListWidget* list;
};
