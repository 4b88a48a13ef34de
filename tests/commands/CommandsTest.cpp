#include "commands/CommandOptions.h"
#include "commands/Dispatcher.h"
#include "commands/MenuTree.h"
#include "commands/MessageOptions.h"
#include "commands/ScreenMessages.h"
#include "commands/Shortcuts.h"
#include "core/CommandNames.h"
#include "tests/FreshMachine.h"

#include <QApplication>
#include <QKeyEvent>
#include <QMenu>

#include <random>

class Commands : public FreshMachine {
protected:
    Commands()
    {
        Player.Settings = &Settings;
        Player.Menus = &Menus;
        Player.Commands = &Dispatcher;
        Player.Shortcuts = &Shortcuts;
        Menus.MakeRoot = [this] {
            const auto row = [this](const char* name, const char* keys) {
                return Item(name, name, keys, [this, name] { Clicked = name; });
            };
            const auto slow = [this] {
                SlowLists++;
                return TMenuNode::TRows();
            };
            Dispatcher.AddRow(u"PlayStopCmd", "Stop");
            Dispatcher.AddRow(u"CloseCmd", "NotBuilt");
            return Menu("MainMenu", {},
                {
                    row("Stop", "Ctrl+S").EnabledIf([this] { return IsOpen; }).CheckedIf([this] { return IsOpen; }),
                    row("Pause", "Space").OncePerPress(),
                    Listed(slow).OnlyShown(),
                    Menu("Inner", "Inner",
                        { row("Save", "Ctrl+S"), row("Ratio", "Num /"), row("Faster", "="), row("Frame", "."),
                            row("Later", "Ctrl+Shift+.") })
                        .VisibleIf([] { return false; }),
                    Listed([row] { return TMenuNode::TRows { row("_Album1", "Shift+1") }; }),
                    row("_Album10", "Shift+0").EnabledIf([this] { return IsOpen; }),
                });
        };
    }

    QString ClickedBy(QStringView keys)
    {
        Clicked.clear();
        const bool isTaken = Shortcuts.Press(TextToShortCut(keys));
        EXPECT_EQ(isTaken, !Clicked.isEmpty());
        return Clicked;
    }

    TPlayer Player;
    TMenuTree Menus { Player };
    TDispatcher Dispatcher { Player };
    TShortcuts Shortcuts { Player };
    QString Clicked;
    bool IsOpen = true;
    int SlowLists = 0;
};

TEST_F(Commands, AKeyClicksTheFirstEnabledRowHiddenOrListed)
{
    EXPECT_EQ(ClickedBy(u"Ctrl+S"), "Stop");
    IsOpen = false;
    EXPECT_EQ(ClickedBy(u"Ctrl+S"), "Save");
    EXPECT_EQ(ClickedBy(u"/"), "Ratio");
    EXPECT_EQ(ClickedBy(u"Shift+1"), "_Album1");
    EXPECT_EQ(ClickedBy(u"S"), "");
    EXPECT_EQ(SlowLists, 0);
}

TEST_F(Commands, AKeyWithShiftIsTheSignThatItTypesUnlessARowHasIt)
{
    QObject window;
    const auto press = [&](QStringView keys, Qt::Key typed) {
        QKeyEvent event(QEvent::KeyPress, typed, Qt::ShiftModifier);
        QCoreApplication::sendEvent(&window, &event);
        return ClickedBy(keys);
    };
    EXPECT_EQ(press(u"Shift+0", Qt::Key_Equal), "_Album10");
    IsOpen = false;
    EXPECT_EQ(press(u"Shift+0", Qt::Key_Equal), "Faster"); // German
    EXPECT_EQ(press(u"Shift+7", Qt::Key_Equal), "Faster"); // Hungarian
    EXPECT_EQ(press(u"Shift+0", Qt::Key_ParenRight), "");  // US
    EXPECT_EQ(press(u"Shift+;", Qt::Key_Period), "Frame"); // French
    EXPECT_EQ(press(u"Shift+;", Qt::Key_Colon), "");       // US
    EXPECT_EQ(press(u"Ctrl+Shift+;", Qt::Key_Period), "Later");
}

TEST_F(Commands, AHeldKeyThatClosedADialogIsNotForTheWindowBehind)
{
    const auto held = [](Qt::Key key) { return ShortCutOf(QKeyEvent(QEvent::KeyPress, key, {}, {}, true)); };
    EXPECT_EQ(held(Qt::Key_Escape), 0);
    EXPECT_EQ(held(Qt::Key_Return), 0);
    EXPECT_EQ(held(Qt::Key_Down), TextToShortCut(u"Down"));

    // Those that Qt takes for new ones.
    QObject dialog;
    QKeyEvent release(QEvent::KeyRelease, Qt::Key_Escape, {}), press(QEvent::KeyPress, Qt::Key_Escape, {});
    release.setTimestamp(5000);
    QCoreApplication::sendEvent(&dialog, &release);
    for (const auto& [time, keys] : { std::pair(5000, 0), std::pair(5001, int(EscKey)) }) {
        press.setTimestamp(quint64(time));
        EXPECT_EQ(ShortCutOf(press), keys);
    }

    QKeyEvent another(QEvent::KeyPress, Qt::Key_Return, {}); // by who types fast
    another.setTimestamp(5000);
    EXPECT_EQ(ShortCutOf(another), EnterKey);
}

TEST_F(Commands, AKeyCountsAsHeldFromItsFirstRepetitionUntilItIsLetGo)
{
    QObject window;
    const struct {
        QEvent::Type Type;
        int Time;
        bool IsRepeated, IsHeld;
    } events[] = { { QEvent::KeyPress, 7000, false, false }, { QEvent::KeyRelease, 7600, true, false },
        { QEvent::KeyPress, 7600, true, true }, { QEvent::KeyRelease, 7640, false, false },
        { QEvent::KeyPress, 7640, false, true }, { QEvent::KeyRelease, 7700, false, false },
        { QEvent::KeyPress, 7750, false, false } };
    for (const auto& each : events) {
        QKeyEvent event(each.Type, Qt::Key_Right, {}, {}, each.IsRepeated);
        event.setTimestamp(quint64(each.Time));
        QCoreApplication::sendEvent(&window, &event);
        EXPECT_EQ(IsKeyHeld(), each.IsHeld) << each.Time;
    }
}

TEST_F(Commands, AHeldKeyClicksASwitchOnceAndOtherRowsAgainAndAgain)
{
    const auto press = [](bool isRepeated) {
        QObject window;
        QKeyEvent event(QEvent::KeyPress, Qt::Key_Space, {}, {}, isRepeated);
        QCoreApplication::sendEvent(&window, &event);
    };
    press(false);
    EXPECT_EQ(ClickedBy(u"Space"), "Pause");
    press(true);
    EXPECT_EQ(ClickedBy(u"Num /"), "Ratio");
    Clicked.clear();
    EXPECT_TRUE(Shortcuts.Press(TextToShortCut(u"Space")));
    EXPECT_EQ(Clicked, "");
}

// Such a desktop asks for the rows once, and may have them on the screen while they change. Each row that comes or goes
// costs it time.
TEST_F(Commands, AMenuThatADesktopShowsIsFilledBeforeAndKeepsItsRows)
{
    const auto row = [this](const QString& name) { return Item(name, name, {}, [this, name] { Clicked = name; }); };
    QStringList listed { "One" };
    int looks = 0; // into a person's folders
    const auto look = [&] {
        looks++;
        return TMenuNode::TRows();
    };
    const auto newest = [&] { return TMenuNode::TRows { row(listed.last()) }; };
    const auto tracks = [&] { return TMenuNode::TRows { Menu("Tracks", "Tracks", newest()) }; };
    bool isAway = false;
    QMenu tray;
    Menus.Fill(tray,
        Menu("Tray", {},
            { row("Restore").VisibleIf([&] { return isAway; }), row("Play").EnabledIf([this] { return IsOpen; }),
                Listed(tracks), Menu("Inner", "Inner", { Listed(look).ForPerson(), Listed(newest) }), Line(),
                row("Quit").VisibleIf([&] { return isAway; }) }));
    Menus.FillAhead(tray);
    const QList<QAction*> rows = tray.actions();
    ASSERT_EQ(rows.size(), 4);
    ASSERT_EQ(rows[2]->menu()->actions().size(), 1);
    rows[2]->menu()->actions()[0]->trigger();
    EXPECT_EQ(Clicked, "One");

    IsOpen = false;
    isAway = true;
    listed += "Two";
    Menus.FillAhead(tray);
    ASSERT_EQ(tray.actions().size(), 6);
    EXPECT_EQ(tray.actions().mid(1, 4), rows);
    EXPECT_FALSE(rows[0]->isEnabled());
    for (const QAction* menu : { rows[1], rows[2] }) {
        Clicked.clear();
        menu->menu()->actions()[0]->trigger();
        EXPECT_EQ(Clicked, "Two");
    }
    EXPECT_EQ(looks, 0);
    Q_EMIT rows[2]->menu()->aboutToShow();
    EXPECT_EQ(looks, 1);
}

// Such a desktop takes the mark off a chosen row that is clicked, and then only hears of changes.
TEST_F(Commands, ADesktopThatShowsAMenuHearsThatTheChosenRowStaysChosen)
{
    QMenu tray;
    Menus.Fill(tray, Menu("Tray", {}, { Item("Once", "Once", {}, [] {}).Chosen(true) }));
    Menus.FillAhead(tray);
    QAction& row = *tray.actions().first();
    bool isMarked = false;
    QObject::connect(&row, &QAction::toggled, &row, [&](bool isOn) { isMarked = isOn; });
    row.trigger();
    EXPECT_TRUE(isMarked);
}

TEST_F(Commands, AKeyMapChangesKeysAndMenuTextsAtOnce)
{
    Ship("VTLKey.ini", "[*Mine]\nstop=shift+ctrl+Num +\nRatio=\n_Album1=PgUp\n[MineVTLRemoteKey]\nStop=1\n");
    EXPECT_EQ(Shortcuts.KeyMaps(), QStringList("Mine"));
    Shortcuts.SelectKeyMap("Mine");
    EXPECT_EQ(ClickedBy(u"Ctrl+Shift+Num +"), "Stop");
    EXPECT_EQ(ClickedBy(u"Num /"), "");
    EXPECT_EQ(ClickedBy(u"PgUp"), "_Album1");

    Menus.Click("MainMenu");
    QWidget* popup = QApplication::activePopupWidget();
    ASSERT_TRUE(popup);
    EXPECT_EQ(popup->actions().first()->text(), "Stop\tCtrl+Shift+Num +");
    EXPECT_TRUE(popup->actions().first()->isChecked());
    popup->close();

    Shortcuts.SelectKeyMap({});
    EXPECT_EQ(ClickedBy(u"Ctrl+S"), "Stop");
    EXPECT_EQ(ClickedBy(u"Num /"), "Ratio");
}

// Or its rows would use a window that is no more. Buttons of a skin are made anew while a menu is open.
TEST_F(Commands, AMenuClosesWithTheWindowThatOpenedIt)
{
    auto window = std::make_unique<QWidget>();
    auto button = std::make_unique<QWidget>(window.get());
    Menus.PopupSubMenuAt(Menus.Root(), button.get());
    button.reset();
    EXPECT_TRUE(Menus.IsMenuOpen());
    window.reset();
    EXPECT_FALSE(Menus.IsMenuOpen());
}

// Desktops that show the tray's menu by themselves open no empty submenu, and ask for its rows only then.
TEST_F(Commands, ASubmenuIsNeverEmpty)
{
    QMenu popup;
    Menus.Fill(popup, Menu("Outer", {}, { Menu("Inner", "Inner", { Item("Save", "Save", {}, [] {}) }) }));
    emit popup.aboutToShow();
    QMenu* inner = popup.actions().first()->menu();
    ASSERT_TRUE(inner);
    EXPECT_FALSE(inner->isEmpty());
    emit inner->aboutToShow();
    ASSERT_EQ(inner->actions().size(), 1);
    EXPECT_EQ(inner->actions().first()->text(), "Save");
}

TEST_F(Commands, ADamagedKeyFileGivesWhatCanBeRead)
{
    std::mt19937 random(1);
    QByteArray noise(20'000, 0);
    std::ranges::generate(noise, [&] { return char(random()); });
    Ship("VTLKey.ini", "[VTLKey]\n=A\nSave=" + QByteArray("Ctrl+").repeated(200'000) + "\nStop=F5\n" + noise);
    EXPECT_EQ(ClickedBy(u"F5"), "Stop");
    EXPECT_EQ(ClickedBy(u"Num /"), "Ratio");
}

TEST_F(Commands, ACommandIsWhatItsRowIs)
{
    const int stop = CommandNumberByName(u"PlayStopCmd");
    EXPECT_EQ(Dispatcher.QueryCommand(stop).IsOn, true);
    EXPECT_FALSE(Dispatcher.QueryCommand(CommandNumberByName(u"CloseCmd")).IsAvailable);
    IsOpen = false;
    EXPECT_FALSE(Dispatcher.QueryCommand(stop).IsAvailable);
    Dispatcher.ExecuteCommand(stop);
    EXPECT_EQ(Clicked, "");
    IsOpen = true;
    EXPECT_EQ(Dispatcher.Answer(stop, 0), 0);
    EXPECT_EQ(Clicked, "Stop");
}

namespace {

struct TMadeWay : IMessageStage {
    bool IsThere() const override { return Exists; }
    void Show(const TScreenMessage& message) override { Shown = message; }
    void Hide() override { Shown.reset(); }
    bool IsSilent() const override { return false; }
    int CoveredTop() const override { return 50; }
    void ShowInLabels(const std::optional<QString>& text) override { Label = text; }

    bool Exists = true;
    std::optional<TScreenMessage> Shown;
    std::optional<QString> Label;
};

} // namespace

TEST_F(Commands, AMessageIsShownInOneWayAndEnds)
{
    TScreenMessages messages(Player);
    auto *control = new TMadeWay, *transform = new TMadeWay, *presenter = new TMadeWay;
    messages.Stage.reset(control);
    messages.Transform.reset(transform);
    messages.Presenter.reset(presenter);
    TMessageOptions& options = Player.Options<TMessageOptions>();
    options.MessageAutoSizeVal.Set(0);

    const struct {
        bool HasTransform, HasPresenter, OverlayMessage, ForceControl;
        TMadeWay* Way;
    } cases[] = {
        { true, true, true, false, presenter },
        { true, true, true, true, control },
        { true, true, false, false, transform },
        { false, true, false, false, presenter },
        { true, false, true, false, control },
    };
    for (const auto& each : cases) {
        transform->Exists = each.HasTransform;
        presenter->Exists = each.HasPresenter;
        options.OverlayMessage.Set(each.OverlayMessage);
        messages.ShowOsdMessage("Tom & Jerry", false, each.ForceControl);
        for (const TMadeWay* way : { control, transform, presenter })
            ASSERT_EQ(way->Shown.has_value(), way == each.Way) << &each - cases;
        EXPECT_EQ(each.Way->Shown->Text, "Tom & Jerry");
        EXPECT_EQ(each.Way->Shown->Place.y(), each.Way == transform ? 10 : 60);
        EXPECT_EQ(each.Way->Shown->LineCount, 1);
    }

    options.VisibleMessage.Set(false);
    messages.ShowOsdMessage("quiet");
    EXPECT_FALSE(control->Shown);
    EXPECT_EQ(control->Label, "quiet");
    EXPECT_TRUE(Until([&] {
        Player.Listeners.Tell(&TPlayerListener::Heartbeat, false);
        return !control->Label;
    }));

    options.VisibleMessage.Set(true);
    messages.ShowState("waits");
    EXPECT_EQ(control->Shown.value().Text, "waits");
    messages.ShowOsdMessage("louder");
    messages.ShowState("still waits");
    EXPECT_EQ(control->Shown.value().Text, "louder");
    EXPECT_TRUE(Until([&] {
        Player.Listeners.Tell(&TPlayerListener::Heartbeat, false);
        return control->Shown.value().Text == "still waits";
    }));
    messages.ShowState({});
    EXPECT_FALSE(control->Shown);
}
