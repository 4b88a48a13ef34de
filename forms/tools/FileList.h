// The files of a folder, to choose from. Only workers touch them, so a mount that hangs stands there as the folder that
// it is, and holds up neither the list nor the window. Names in any encoding are listed.
#pragma once

#include "platform/text/Files.h"
#include "platform/text/FolderNames.h"

#include <QHash>
#include <QTreeWidget>

#include <functional>

class TFileList : public QTreeWidget {
public:
    explicit TFileList(QWidget* parent);

    void GoTo(const QString& newFolder);
    const QString& Folder() const { return folder; }      // with its "/" at the end
    void ReadAgain();                                     // where nothing has changed the list stays as it is
    void Filter(const QString& newMask, bool withHidden); // folders are always listed; without a mask only they are

    void Select(const QString& name);                          // now, or as soon as it is listed
    QStringList Selected() const;                              // the files; folders where only they are selected
    std::optional<FileEntry> Known(const QString& name) const; // without a look at it

    std::function<void()> Entered; // another folder

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    class TItem;

    bool IsWanted(const FolderName& entry) const;
    void Fill(const std::vector<FolderName>& names);
    void SelectAgain(const QSet<QString>& names);
    using TLook = std::optional<FileEntry> (*)(const QString& name);
    void AskSizes(QStringList names, TLook lookAt);

    QString folder, mask, sought;
    bool showsHidden = false, isClosed = false;
    int reading = 0, round = 0; // of names, and of their sizes; answers to an earlier one are dropped
    std::vector<FolderName> listed;
    QHash<QString, TItem*> items;
};
