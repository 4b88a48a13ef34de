// Which key clicks which row: the row's own, unless the key map that a person has chosen in "VTLKey.ini" gives another.
#pragma once

#include "commands/MenuNode.h"
#include "commands/ShortCut.h"

#include <QHash>

class TShortcuts : TPlayerListener {
public:
    explicit TShortcuts(TPlayer& player);

    bool Press(TShortCut keys); // false: nothing takes it

    // For keys that belong to no row. They are asked first, in the order of adding, and answer whether they took it.
    using TTaker = std::function<bool(TShortCut)>;
    void AddTaker(TTaker taker);

    TShortCut ShortCutOfRow(const TMenuNode& row);
    QString KeysOf(const TMenuNode& row); // as a menu shows them
    QString KeysOf(const QString& rowName);

    // A remote control's buttons are rows' too, by the names that its server gives them. In the order of the file.
    QStringList RowsOfButton(const QString& button);
    QString ButtonOf(const TMenuNode& row);

    // Key maps, by the names that a person has given them; the usual one has none.
    QStringList KeyMaps();
    QString KeyMap() const;
    void SelectKeyMap(const QString& name);
    void ApplyKeyMap(); // after the file has changed

    std::function<void()> Changed; // other keys hold now

private:
    void SettingsReplaced() override { ApplyKeyMap(); }
    void Load();

    TPlayer& player;
    std::vector<TTaker> takers;

    bool isLoaded = false;
    QStringList keyMaps;
    QHash<QString, TShortCut> mapped;                 // by the rows' names in small letters
    std::vector<std::pair<QString, QString>> buttons; // a row's name, and the button
};
