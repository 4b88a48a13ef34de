// Rows whose captions are no row's own, and rows that a worker has to find.
#pragma once

#include "commands/MenuNode.h"
#include "platform/threads/Background.h"
#include "widgets/Dialog.h"

// With a text that language files have under [InternalMessage]. A new row is a plain `Item`.
TMenuNode TextItem(const QString& name, TMessage text, const QString& keys, TMenuNode::TAction click);

// With a caption that no language file replaces: see widgets/Captions.h.
TMenuNode DataItem(const QString& name, const QString& caption, TMenuNode::TAction click);
TMenuNode DataMenu(const QString& name, const QString& caption, TMenuNode::TRows items);

// A menu that isn't there while its list is empty.
TMenuNode ListMenu(const QString& name, const QString& caption, std::function<TMenuNode::TRows()> list);

// Opens a page of the maker's in the browser. It is grey while the address only stands in for one.
TMenuNode WebItem(const QString& name, const QString& caption, std::function<QString()> address);

// Opens a tool window, or brings the one that is open to the front.
template <class Form> void ShowToolWindow(TPlayer& player)
{
    Form* open = OpenForm<Form>(*player.Window);
    (open ? open : new Form(player))->ShowBeside();
}

// Shows nothing itself. Whenever the menu of this name opens, `look` starts something that takes its time, and calls
// `refill` if the menu's rows are others then. Neither a key starts it nor a desktop that only may show the menu.
TMenuNode WhenShown(const QString& menu, std::function<void(TMenuNode::TAction refill)> look);

// The same for a worker's answer. `question` runs here and returns what the worker is to call; a list of the menu
// makes its rows of `known`.
template <class Found, class Question>
TMenuNode Sought(TPlayer& player, const QString& menu, std::shared_ptr<Found> known, Question question)
{
    return WhenShown(menu, [&player, known, question](TMenuNode::TAction refill) {
        RunInBackground(player.Window, question(), [known, refill](Found found) {
            if (found == *known)
                return;
            *known = std::move(found);
            refill();
        });
    });
}
