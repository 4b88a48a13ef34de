// What a person can do with the playlist's entries and albums. Each deed is a row of the list's menu; keys and skin
// buttons click these rows, with or without the window.
#pragma once

#include "commands/MenuNode.h"
#include "commands/ShortCut.h"

// One for each TTextList::TSortMode. The main menu has them too, under other names.
TMenuNode::TRows SortRows(TPlayList& list, const std::array<const char*, 7>& names);

class TPlayListCommands {
public:
    explicit TPlayListCommands(TPlayer& player);

    const TMenuNode& Menu() const { return menu; }
    void Click(const QString& name);
    bool Press(TShortCut keys); // false: no row has them

    void AddDroppedFiles(int position, const QStringList& names); // before that row; -1: at the end

private:
    TMenuNode::TRows MakeRows();
    void Find(bool next);

    TPlayer& player;
    QString findText;
    TMenuNode menu;
};
