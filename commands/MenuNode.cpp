/*
 * Builds menu rows as plain values. Item, Menu, Line and Listed make a row, and the chained
 * methods each change one trait of that temporary and move it on, so a whole tree can be written
 * as one expression. Toggle and Choice combine these with an option, so that click, message and
 * check mark all work from the same stored value.
 */
#include "commands/MenuNode.h"

#include "engine/EngineHost.h"

TMenuNode TMenuNode::CheckedIf(TQuestion question) &&
{
    Checked = std::move(question);
    return std::move(*this);
}

// The mark is asked for as with CheckedIf; IsRadio only changes how it is drawn and handled in a
// menu.
TMenuNode TMenuNode::ChosenIf(TQuestion question) &&
{
    IsRadio = true;
    return std::move(*this).CheckedIf(std::move(question));
}

TMenuNode TMenuNode::Chosen(bool isChosen) &&
{
    return std::move(*this).ChosenIf([isChosen] { return isChosen; });
}

TMenuNode TMenuNode::OncePerPress() &&
{
    IsOncePerPress = true;
    return std::move(*this);
}

TMenuNode TMenuNode::EnabledIf(TQuestion question) &&
{
    Enabled = std::move(question);
    return std::move(*this);
}

TMenuNode TMenuNode::VisibleIf(TQuestion question) &&
{
    Visible = std::move(question);
    return std::move(*this);
}

TMenuNode TMenuNode::Titled(std::function<QString()> text) &&
{
    Text = std::move(text);
    return std::move(*this);
}

TMenuNode TMenuNode::Numbered(int number) &&
{
    Number = number;
    return std::move(*this);
}

TMenuNode TMenuNode::OnlyShown() &&
{
    IsSearched = false;
    return std::move(*this);
}

TMenuNode TMenuNode::ForPerson(bool isOn) &&
{
    IsForPerson = isOn;
    return std::move(*this);
}

TMenuNode Item(const QString& name, const QString& caption, const QString& keys, TMenuNode::TAction click)
{
    TMenuNode row;
    row.Name = name;
    row.Caption = caption;
    row.Keys = keys;
    row.Click = std::move(click);
    return row;
}

TMenuNode Menu(const QString& name, const QString& caption, TMenuNode::TRows items)
{
    TMenuNode row = Item(name, caption, {}, {});
    row.Items = std::move(items);
    return row;
}

TMenuNode Line(const QString& name) { return Item(name, "-", {}, {}); }

// The row itself has no name or caption and stays out of sight: only what the function returns is
// shown or found.
TMenuNode Listed(std::function<TMenuNode::TRows()> list)
{
    TMenuNode row;
    row.List = std::move(list);
    return row;
}

TMenuNode Toggle(TPlayer& player, const QString& name, const QString& caption, const QString& keys,
    TOption<bool>& option, const TMessageArray<2>& says)
{
    // Player and option are held by reference and must outlive the row; the messages are copied.
    const auto flip = [&player, &option, says] {
        option.Set(!option);
        // The option is already flipped here, so the text at 0 tells that it is now off and the
        // one at 1 that it is on.
        player.Host->ShowMessage(says[option]);
    };
    return Item(name, caption, keys, flip).OncePerPress().CheckedIf([&option] { return bool(option); });
}

TMenuNode Choice(TPlayer& player, const QString& name, const QString& caption, const QString& keys, TOptionRow& option,
    int value, const TMessage& says)
{
    const auto choose = [&player, &option, value, says] {
        option.Take(value);
        option.Save();
        player.Host->ShowMessage(says);
    };
    // Compares as a number, so the mark follows the option however it was changed.
    return Item(name, caption, keys, choose).ChosenIf([&option, value] { return option.Value().toInt() == value; });
}
