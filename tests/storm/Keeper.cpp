/*
 * Writes rising numbers into four kinds of stored data, and can read back what the files hold of
 * them. A timer drives Step, which waits for the main window, then raises the number, picks one
 * kind by chance, makes the change through the player's own objects and tells it. The kinds share
 * one counter, so a number belongs to a single kind. TellStored needs no running player: it opens
 * the files itself and tells one value for each kind, under the same names.
 */
#include "tests/storm/Keeper.h"

#include "core/settings/IniFile.h"
#include "engine/BookmarkFile.h"
#include "playlist/AlbumFile.h"
#include "playlist/Albums.h"
#include "prefs/ConfigForm.h"
#include "prefs/Preferences.h"
#include "tests/storm/MainWindow.h"
#include "tests/storm/Tell.h"

#include <QLineEdit>
#include <QPushButton>
#include <QTreeWidget>
#include <QTreeWidgetItemIterator>

static const QString settingName = "StormNumber", albumName = "Storm", film = "/storm.mkv", markKey = "00:00:01";

TKeeper::TKeeper(unsigned seed, int firstNumber, TWatch& watch)
    : chance(seed)
    , number(firstNumber)
    , watch(watch)
{
    connect(&timer, &QTimer::timeout, this, &TKeeper::Step);
    timer.start(10);
}

void TKeeper::Step()
{
    watch.Answers();
    // Until the window exists the timer keeps its 10 ms beat; this block then runs once, as it
    // sets `player`.
    if (!player) {
        const TMainForm* window = MainWindow();
        if (!window)
            return;
        player = &window->Player();
        if (player->Albums->IsNameFree(albumName))
            player->Albums->NewAlbum(albumName, PlayListFolder() + albumName + ".vpl");
        else
            player->Albums->LoadAlbum(albumName);
    }
    // The next change comes 10 to 109 ms later.
    timer.start(10 + chance.Below(100));
    number++;
    constexpr std::pair<const char*, void (TKeeper::*)()> kinds[] = { { "setting", &TKeeper::ChangeSetting },
        { "album", &TKeeper::ChangeAlbum }, { "bookmark", &TKeeper::ChangeBookmark }, { "key", &TKeeper::ChangeKey } };
    const auto [kind, change] = chance.AnyOf(kinds);
    (this->*change)();
    const std::chrono::duration<double> now = std::chrono::steady_clock::now().time_since_epoch();
    // Told only after the change has returned, so a number that was told had already been handed
    // to the player.
    Tell(kind, QStringLiteral("%1 at %2").arg(number).arg(now.count(), 0, 'f', 3));
}

void TKeeper::ChangeSetting() { player->Settings->OpenArea().WriteInteger(settingName, number); }

void TKeeper::ChangeAlbum()
{
    // The film is added only if the list lacks it; later changes just give the same entry a new
    // title.
    if (player->PlayList->IndexOfFile(film) < 0)
        player->PlayList->AddEntry({ film });
    player->PlayList->RetitleEntry(player->PlayList->IndexOfFile(film), QString::number(number));
}

void TKeeper::ChangeBookmark() { player->Bookmarks->SetLabel({ film, markKey, second }, QString::number(number)); }

void TKeeper::ChangeKey()
{
    const QWidget& page = player->Preferences->Show("ConfigKeyForm");
    auto* actions = page.findChild<QTreeWidget*>("Actions");
    auto* give = page.findChild<QPushButton*>("GiveButton");
    // Selecting an action is what may enable the button, so the loop tries one after the other and
    // stops at the first that does. If the button is enabled already, the selection stays.
    for (QTreeWidgetItemIterator item(actions); *item && !give->isEnabled(); ++item)
        actions->setCurrentItem(*item); // until it is one that can have a key
    page.findChild<QLineEdit*>("Edit11")->setText(QString::number(number));
    give->click();
}

void TKeeper::TellStored()
{
    TSettingsStore settings(FindSettingsFile());
    Tell("setting", QString::number(settings.OpenArea().ReadInteger(settingName)));

    const auto album = ReadAlbumFile(TAlbumStore(settings).Read(albumName).File, {});
    Tell("album", album ? album->At(0).Title : "unreadable");

    TBookmarkFile marks;
    const bool isRead = marks.Load(UserFolder() + "BookMark.ini");
    // Takes all that follows the first star: "a*b*c" would give "b*c".
    Tell("bookmark", isRead ? marks.LinesOf(film)[markKey].section('*', 1) : "unreadable");

    const TIniFile keys(UserFolder() + "VTLKey.ini");
    int key = 0;
    for (const QString& section : keys.ReadSections()) {
        // Numbers only rise, so the highest is the latest. A value that isn't a number counts as
        // 0.
        for (const QString& value : keys.ReadSectionValues(section))
            key = std::max(key, value.toInt());
    }
    Tell("key", QString::number(key));
}
