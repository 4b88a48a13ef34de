// The tree of all bookmarks, by their files: go to one, give it a name, remove it.
#pragma once

#include "engine/Bookmarks.h"
#include "widgets/Dialog.h"

class QTreeWidget;

// Asks first where the file has several.
void DeleteBookmarksOf(QObject* receiver, TBookmarks& bookmarks, const QString& file, std::function<void()> then = {});

class TBookmarkEditForm : public TDialog {
public:
    explicit TBookmarkEditForm(TPlayer& player);

private:
    void Refresh(const QString& addedKey);
    std::optional<TBookmark> Chosen() const; // without a key: all of a file
    void Go();
    void Rename();
    void Remove();

    TBookmarks& bookmarks;
    QTreeWidget* tree;
    std::vector<TBookmark> shown; // one for each row, which knows its index
};
