#include "core/texts/SharedTexts.h"
#include "forms/playlist/PlayListCommands.h"
#include "forms/playlist/PlayListForm.h"
#include "forms/playlist/PlayListSide.h"
#include "platform/text/FileName.h"
#include "playlist/Albums.h"
#include "playlist/PlayListOptions.h"
#include "skin/controls/SkinButton.h"
#include "tests/app/actions/Steps.h"

#include <QApplication>
#include <QClipboard>
#include <QLineEdit>
#include <QMenu>
#include <QMimeData>
#include <QUrl>

namespace {

TPlayListForm& Form(TTrial& t) { return t.Player.PlayListSide->Form(); }

// "aBc": the first letters of the files' names, capitals for those that are selected.
TDemand Lists(const QString& expected)
{
    return Becomes([expected](TTrial& t) {
        const TPlayList& list = *t.Player.PlayList;
        QString letters;
        for (int i = 0; i < list.Count(); i++) {
            const QChar letter = NameInFolder(list.GetEntryFileName(i)).front();
            letters += list.Entries().IsSelected(i) ? letter.toUpper() : letter;
        }
        return letters == expected;
    });
}

TDemand Shows(const QString& album)
{
    return Becomes([album](TTrial& t) { return t.Player.Albums->AlbumName() == album; });
}

void Loads(TTrial& t)
{
    const auto isLoaded = std::make_shared<bool>();
    t.Player.Albums->WhenLoaded([isLoaded] { *isLoaded = true; });
    EXPECT_TRUE(Until([&] { return *isLoaded; }));
}

// "aBcd", of which the last is missing.
void HasRows(TTrial& t)
{
    Loads(t);
    MakeFolders(Folder() + "/rows");
    for (const FileEntry& old : ListFolder(Folder() + "/rows"))
        RemoveFile(old.Name);
    for (const QChar letter : QString("abcd")) {
        const QString name = Folder() + "/rows/" + letter + ".wav";
        t.Player.PlayList->AddEntry({ name });
        if (letter != u'd')
            WriteFile(name, "");
    }
    t.Player.PlayList->SelectRow(1);
}

void HasAlbums(TTrial& t)
{
    for (const QString name : { "x", "y", "z" }) {
        t.Player.Albums->NewAlbum(name, {});
        t.Player.PlayList->AddEntry({ Beep("albums/" + name + ".wav") });
    }
    t.Player.Albums->LoadAlbum("y");
}

TPreparation Types(const char* edit, const QString& text, const char* button)
{
    return [=](TTrial& t) {
        ControlOf<QLineEdit>(t, edit).setText(text);
        Press(t, button);
    };
}

TPreparation Presses(const QString& keys, TPreparation then = {})
{
    return [=](TTrial& t) {
        for (const QString& each : keys.split(' ')) {
            const QKeyCombination key = *CombinationOf(TextToShortCut(each));
            QKeyEvent press(QEvent::KeyPress, key.key(), key.keyboardModifiers());
            QApplication::sendEvent(&Form(t).Rows(), &press);
        }
        if (then)
            then(t);
    };
}

void DragsToTheEnd(TTrial& t)
{
    TPlayListBox& rows = Form(t).Rows();
    for (const auto& [type, row] : { std::pair(QEvent::MouseButtonPress, 1), std::pair(QEvent::MouseMove, 9),
             std::pair(QEvent::MouseButtonRelease, 9) }) {
        const QPoint place(50, row * rows.ItemHeight() + 2);
        QMouseEvent mouse(type, place, rows.mapToGlobal(place), Qt::LeftButton, Qt::LeftButton, {});
        QApplication::sendEvent(&rows, &mouse);
    }
}

QWidget* MessageBox() // it is the only dialog without a name
{
    for (QWidget* window : QApplication::topLevelWidgets()) {
        if (window->isVisible() && qobject_cast<QDialog*>(window) && window->objectName().isEmpty())
            return window;
    }
    return nullptr;
}

void Agrees(TTrial&) { MessageBox()->findChild<QAbstractButton*>()->click(); }

void AgreesToLoss(TTrial& t)
{
    ASSERT_EQ(t.Player.PlayList->Count(), 1) << "without a question";
    Agrees(t);
}

// Enter keeps the others, Yes doesn't.
void RemovesOthersOnSecondThought(TTrial& t)
{
    ASSERT_TRUE(MessageBox()) << "without a question";
    QKeyEvent enter(QEvent::KeyPress, Qt::Key_Return, {});
    QApplication::sendEvent(MessageBox()->focusWidget(), &enter);
    EXPECT_EQ(t.Player.PlayList->Count(), 4);
    Presses("Ctrl+Del", Agrees)(t);
}

void WearsSkin(TTrial& t, const std::map<QString, QByteArray>& files)
{
    const QString folder = UserFolder() + "Skins/Made/";
    MakeFolders(folder);
    for (const auto& [name, text] : files)
        WriteFile(folder + name, text);
    t.Player.Skin->SelectSkin("*Made");
}

void WearsDockingSkin(TTrial& t)
{
    WearsSkin(t, { { "Skin.ini", "[Side]\nType=PANEL\nAlign=RIGHT\nWidth=200\nHavePlaylist=1\n" } });
}

bool IsDocked(TTrial& t) { return Form(t).isVisible() && !Form(t).isWindow() && Form(t).Rows().isVisible(); }

bool HasMenu(TTrial&) { return qobject_cast<QMenu*>(QApplication::activePopupWidget()); }

} // namespace

static const TActions actions("PlayListWindow", [] {
    const auto inWindow = [](TPreparation step, TDemand demand) {
        return TAction { "PlayListMenu", Idle, Then(step, demand), HasRows };
    };
    const auto opacity = [](TTrial& t) { return Form(t).windowOpacity(); };
    const auto isSaved = [](TTrial& t) {
        return EntriesOfListFile(PlayListFolder() + "list.PLS").size() == 4
            && t.Player.Albums->BoxNames().contains("list");
    };
    const auto ownList = [] {
        MakeFolders(PlayListFolder());
        return PlayListFolder() + "list";
    };
    const auto drops = [](const QStringList& names) {
        return [names](TTrial& t) { t.Player.PlayListSide->Commands().AddDroppedFiles(1, names); };
    };
    const auto pastesFiles = [](TTrial& t) {
        auto* copied = new QMimeData;
        copied->setUrls({ QUrl("file:///f.avi") });
        QApplication::clipboard()->setMimeData(copied);
        Presses("Ctrl+V")(t);
    };
    const auto findsOldName = [](TTrial& t) {
        t.Player.PlayList->AddEntry({ NameFromNative("/old/e\xC7\xD1.avi") }); // in CP949
        Presses("Ctrl+F", Types("TntEdit1", "E한", "Button1"))(t);
    };
    const auto removesPlayed = [](TTrial& t) {
        t.Player.PlayList->SetEntryState(t.Player.PlayList->GetEntryFileName(0), true);
        Presses("End Shift+Alt+Del")(t);
    };
    const auto trashesAllAndASongOfAnAlbum = [](TTrial& t) {
        t.Player.PlayList->AddEntry({ "<1,2>/cd/e.wav" });
        Presses("Ctrl+A Ctrl+Shift+Del")(t);
    };
    const auto hearsNextSongUnderMenu = [](TTrial& t) {
        QContextMenuEvent event(QContextMenuEvent::Keyboard, {}, {});
        QApplication::sendEvent(&Form(t), &event);
        ASSERT_TRUE(HasMenu(t));
        t.Player.PlayList->SelectRow(3);
        QApplication::activePopupWidget()->close(); // as a click on a row does first
        t.Player.PlayListSide->Commands().Click("MenuItem5");
    };
    const auto outlivesPanel = [](TTrial& t) {
        WearsDockingSkin(t);
        t.Fire("PlayListMenu");
        EXPECT_TRUE(Until([&] { return IsDocked(t); }));
        t.Player.Skin->ReloadSkin();
        EXPECT_TRUE(IsDocked(t));
        t.Player.Skin->SelectSkin(Texts::DefaultSkin);
    };
    const auto hasTwoLayouts = [](TTrial& t) {
        WearsSkin(t, { { "PlayList.ini", "[INFO]\nType=INFO" }, { "Wide.ini", "[INFO]\nType=INFO\nMinWidth=555" } });
    };
    const auto hasOwnMenu = [](TTrial& t) {
        HasRows(t);
        WearsSkin(t,
            { { "PlayList.ini", "[M]\nType=USERMENU\n1=*N4\n[B]\nType=BUTTON\nCommand=PopupUserMenu\nUserMenu=M" } });
    };
    const auto usesOwnMenu = [](TTrial& t) {
        static_cast<TSkinButton*>(Form(t).findChild<QWidget*>("B"))->Click();
        ASSERT_TRUE(Until([&] { return HasMenu(t); }));
        QApplication::activePopupWidget()->actions().first()->trigger();
    };
    const auto namesAddress = [](TTrial& t) {
        ControlOf<QWidget>(t, "ComboBox1").setProperty("currentText", "http://host/z");
        Press(t, "OkButton");
    };
    const auto hasStoredRows = [](TTrial& t) {
        t.Player.Albums->NewAlbum("x", {});
        HasRows(t);
    };
    const auto asksForName = Types("TntEdit1", "New", "OkButton");
    return TActions::TTable {
        { "PlayListMenu", Idle, OpensWindow("PlayListForm") },
        { "PlayListCloseButtonCmd", Idle, Becomes([](TTrial& t) { return !t.Shown({}); }), After("PlayListMenu") },
        { "PlayListMenuButtonCmd AlbumListCmd", Idle, Becomes(HasMenu) },
        { "PlayListSkinChangeCmd=Wide.ini", Idle, Becomes([](TTrial& t) { return Form(t).width() == 555; }),
            hasTwoLayouts },
        { "PlayListMenu", Idle, Becomes([](TTrial& t) { return !t.Shown("PlayListForm"); }), outlivesPanel },
        { "PlayListMenu", Idle, Then(usesOwnMenu, Lists("ABCD")), hasOwnMenu },
        { "_Alpha2Menu_1 _Alpha2Menu_2 _Alpha2Menu_3 _Alpha2Menu_4 _Alpha2Menu_5 _Alpha2Menu_6 _Alpha2Menu_7 "
          "_Alpha2Menu_8 _Alpha2Menu_9",
            Idle, Falls(opacity) },
        { "_Alpha2Menu_10", Idle, Rises(opacity),
            [](TTrial& t) { t.Player.Options<TPlayListOptions>().PLAlphaValue.Set(99); } },

        { "PlayListAddUrlCmd", Idle, Then(namesAddress, Lists("aBcdz")), HasRows },
        { "PlayListItemDelCmd", Idle, Lists("aCd"), HasRows },
        { "PlayListUpItemCmd", Idle, Lists("Bacd"), HasRows },
        { "PlayListDownItemCmd", Idle, Lists("acBd"), HasRows },
        { "PlayListItemCheckCmd", Idle, Lists("aBc"), HasRows },
        { "PlayListSaveListCmd", Idle, Then(ChoosesFile(ownList), Becomes(isSaved)), HasRows },
        inWindow(Presses("Shift+Down Ctrl+Up Ctrl+Up Ctrl+I"), Lists("bcAD")),
        inWindow(Presses("Shift+End Ctrl+C Del Home Ctrl+V Up"), Lists("Abcd")),
        inWindow(pastesFiles, Lists("abFcd")),
        inWindow(Presses("Shift+Down Ctrl+Del"), Lists("BC")),
        inWindow(removesPlayed, Lists("bcD")),
        inWindow(Presses("Ctrl+F", Types("TntEdit1", "D.WAV", "Button1")), Lists("abcD")),
        inWindow(findsOldName, Lists("abcdE")),
        inWindow(Presses("Shift+Down Ctrl+I Alt+R", Types("TntEdit1", "x.wav", "Button1")), Lists("XbcD")),
        inWindow(Presses("Alt+R", Types("TntEdit1", "x.wav", "Button1")), Lists("aXcd")),
        inWindow(Presses("Alt+R", Types("TntEdit1", "a.wav", "Button1")),
            Becomes([](TTrial&) { return MessageBox() && FileExists(Folder() + "/rows/b.wav"); })),
        { "PlayListMenu", Idle, Then(Presses("Alt+R", Types("TntEdit1", "new.wav", "Button1")), Plays("new.wav")),
            [](TTrial& t) { t.Open(Beep("renamed/old.wav")); } },
        inWindow(Presses("Ctrl+Shift+Del"),
            Both(Lists("aCd"), Becomes([](TTrial&) { return !FileExists(Folder() + "/rows/b.wav"); }))),
        inWindow(trashesAllAndASongOfAnAlbum, Lists("E")),
        inWindow(Presses("Del Esc"), Both(Lists("aCd"), Becomes([](TTrial& t) {
            return !t.Shown("PlayListForm") && !t.Player.Window->isMinimized();
        }))),
        inWindow(DragsToTheEnd, Lists("acdB")),
        inWindow(drops({ "/e.txt", "/f.avi", "/p.jpg", "http://host/g" }), Lists("aFgbcd")),
        inWindow(drops({ "/e.txt", "/p.jpg" }), Lists("aPbcd")),
        inWindow(drops({ "/p.webp" }), Lists("aPbcd")),
        inWindow(hearsNextSongUnderMenu, Lists("aCd")),

        { "PlayListNewAlbumCmd", Idle, Then(asksForName, Both(Shows("New"), Lists(""))), HasAlbums },
        { "PlayListRenAlbumCmd PlayListCopyAlbumCmd", Idle, Then(asksForName, Shows("New")), HasAlbums },
        { "PlayListDelAlbumCmd", Idle, Then(Agrees, Shows(TAlbum::DefaultName)), HasAlbums },
        { "PlaylistClearMenu", Idle, Then(AgreesToLoss, Lists("")), HasAlbums },
        { "PlayListMenu", Idle, Then(Presses("Alt+Del", AgreesToLoss), Lists("")), HasAlbums },
        { "PlayListMenu", Idle, Then(Presses("Ctrl+Del", RemovesOthersOnSecondThought), Lists("B")), hasStoredRows },
        { "N252 AlbumOpenMenu/_AlbumMenu0", Idle, Plays("x.wav"), HasAlbums },
        { "N253", Idle, Plays("z.wav"), HasAlbums },
    };
});
