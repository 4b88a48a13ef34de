// One named action. Menu, key, mouse, skin button and other programs all end here, and each asks the row for its state
// at the moment when it needs it, so nothing can be out of date.
//
//     Menu("PlayMoveMenu", "이동", {
//         Item("N47", "처음으로", "Home", [&] { playback.SeekMedia(TPlayback::AtStart); }).EnabledIf(canSeek),
//         Line(),
//         Toggle(player, "N93", "자막을 굵게 함", "Alt+F5", options.Bold,
//             TMessageArray("CaptionBoldMsg", "자막을 굵게 하지 않습니다.", "자막을 굵게 합니다.")),
//     })
#pragma once

#include "core/texts/MessageTable.h"
#include "engine/Player.h"

struct TMenuNode {
    using TAction = std::function<void()>;
    using TQuestion = std::function<bool()>;
    using TRows = std::vector<TMenuNode>;

    // Language files, key maps, skins and buttons of other programs know the row by it, so it is unique and never
    // changes. A new one says what the row does: "NextFrameSizeMenu".
    QString Name;
    QString Caption;           // built in; the language file's "Name.Caption" takes its place. "-": a line
    QString Keys;              // unless the key map says otherwise: "Ctrl+Num 4"
    std::optional<int> Number; // only where other programs click it by one: message 1207 in docs/plug-ins.md
    TAction Click;
    std::function<TAction()> ClickInMenu; // made when a menu opens, for what may change under it; unset: Click
    TQuestion Checked, Enabled, Visible;  // unset: no mark, enabled, visible
    bool IsRadio = false;
    bool IsOncePerPress = false;   // a key that is held clicks it once, or a switch would end in either state
    std::function<QString()> Text; // a caption that is made when it is shown
    TRows Items;                   // of a sub-menu
    std::function<TRows()> List;   // rows that are made when they are shown or searched; they stand in this one's place
    bool IsSearched = true;        // of a list: for keys and names
    bool IsForPerson = false;      // of a list: only when a person opens the menu, not for a desktop that may show it

    TMenuNode CheckedIf(TQuestion question) &&;
    TMenuNode ChosenIf(TQuestion question) &&; // one of several
    TMenuNode Chosen(bool isChosen) &&;        // the same for a row that a list makes anew each time
    TMenuNode OncePerPress() &&;
    TMenuNode EnabledIf(TQuestion question) &&;
    TMenuNode VisibleIf(TQuestion question) &&;
    TMenuNode Titled(std::function<QString()> text) &&;
    TMenuNode Numbered(int number) &&;
    TMenuNode OnlyShown() &&; // a list that costs time, and whose rows take no keys
    TMenuNode ForPerson(bool isOn = true) &&;

    bool IsLine() const { return Caption == u"-"; }
    bool IsMenu() const { return !Items.empty(); }
    bool IsEnabled() const { return (Click || IsMenu()) && (!Enabled || Enabled()); }
    bool IsVisible() const { return !Visible || Visible(); }
};

TMenuNode Item(const QString& name, const QString& caption, const QString& keys, TMenuNode::TAction click);
TMenuNode Menu(const QString& name, const QString& caption, TMenuNode::TRows items);
TMenuNode Line(const QString& name = {});
TMenuNode Listed(std::function<TMenuNode::TRows()> list);

// Flips the option, stores it and says the new state on the screen; check mark and skin button follow it.
TMenuNode Toggle(TPlayer& player, const QString& name, const QString& caption, const QString& keys,
    TOption<bool>& option, const TMessageArray<2>& says);

// One value of an option: stores it and says so on the screen.
TMenuNode Choice(TPlayer& player, const QString& name, const QString& caption, const QString& keys, TOptionRow& option,
    int value, const TMessage& says);
