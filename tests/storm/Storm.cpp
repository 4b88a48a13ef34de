/*
 * Drives the running player with random actions until the time is up, then closes its window. Step
 * runs off a single-shot timer: it first waits for the main window, and from then on sets the time
 * of the next step, draws an action from `kinds` by weight and does it. Some actions call the
 * player's objects directly, others go through THands as real input. A second timer asks `watch`
 * every 100 ms, independent of the steps. All choices come from one TChance, so an added or
 * removed draw shifts every later one.
 */
#include "tests/storm/Storm.h"

#include "core/CommandNames.h"
#include "platform/text/FileName.h"
#include "playlist/PlayList.h"
#include "plugins/PlugIns.h"
#include "plugins/messages/OutsideDoor.h"
#include "prefs/ConfigForm.h"
#include "prefs/PageTree.h"
#include "prefs/Preferences.h"
#include "tests/storm/MainWindow.h"
#include "tests/storm/Options.h"
#include "tests/storm/Tell.h"

#include <QApplication>
#include <QClipboard>
#include <QDropEvent>
#include <QMimeData>
#include <QUrl>

#include <numeric>

// The list of names is included with both macros turning an entry into its text, so the table
// follows that list by itself.
static const char* const commandNames[] = {
#define COMMAND(name, number) #name,
#define MENU(name, number) #name,
#include "core/CommandNames.inc"
#undef COMMAND
#undef MENU
};

// A weight is a share of the sum, which is 185: UseMouse with 40 comes in about every fifth step.
// The order matters too, as the same draw picks by position.
const std::vector<TStorm::TKind> TStorm::kinds = {
    { 30, &TStorm::ClickRow },
    { 12, &TStorm::ClickListedRow },
    { 10, &TStorm::SendCommand },
    { 5, &TStorm::MoveSlider },
    { 5, &TStorm::AskFromOutside },
    { 2, &TStorm::StartAgain },
    { 20, &TStorm::PressKeys },
    { 5, &TStorm::PasteName },
    { 40, &TStorm::UseMouse },
    { 8, &TStorm::OpenMedia },
    { 8, &TStorm::DropMedia },
    { 15, &TStorm::SetOption },
    { 5, &TStorm::ShowPreferences },
    { 20, &TStorm::CloseWindow },
};

TStorm::TStorm(unsigned seed, int seconds, const QStringList& media, TWatch& watch)
    : chance(seed)
    , seconds(seconds)
    , media(media)
{
    sinceStart.start();
    // Single shot, because each step sets its own delay for the next one.
    stepping.setSingleShot(true);
    connect(&stepping, &QTimer::timeout, this, &TStorm::Step);
    stepping.start(0);
    connect(&answering, &QTimer::timeout, this, [&watch] { watch.Answers(); });
    answering.start(100);
}

bool TStorm::FindPlayer()
{
    window = MainWindow();
    if (!window)
        return false;
    player = &window->Player();
    NoteRows(player->Menus->Root());
    // Made only now, since THands connects to the screen and the program has one once its window
    // exists.
    hands.emplace();
    return true;
}

void TStorm::Step()
{
    if (!window && !FindPlayer()) {
        // No window yet: look again in 10 ms.
        stepping.start(10);
    } else if (sinceStart.elapsed() > seconds * 1000) {
        // The timer isn't started again here, so no step follows the closing.
        Tell("The end");
        answering.stop(); // a player that lives on has a fault
        window->close();
    } else {
        // Tells only a change of item; an empty name means that nothing runs.
        if (const QString item = player->Now.IsRunning ? player->Now.FileName : QString(); item != playing)
            Tell("Plays", playing = item);
        // Most steps follow each other closely. Now and then a person watches what comes of it. The next one is due
        // before this one begins, which may wait for an answer.
        stepping.start(chance.Once(20) ? chance.Below(3000) : chance.Once(4) ? chance.Below(500) : chance.Below(50));
        static const int allWeights = std::accumulate(
            kinds.begin(), kinds.end(), 0, [](int sum, const TKind& kind) { return sum + kind.Weight; });
        // The draw is lowered by each weight until it falls below 0. With 45: 45 - 30 = 15, 15 -
        // 12 = 3, 3 - 10 = -7, so SendCommand is done. The draw is less than the sum, so a kind is
        // always found.
        int place = chance.Below(allWeights);
        const auto kind = std::ranges::find_if(kinds, [&](const TKind& each) { return (place -= each.Weight) < 0; });
        (this->*kind->Do)();
    }
}

// Sorts the whole menu tree into rows that make their list when asked and all others, submenus
// included. It keeps pointers, so the nodes must stay where they are as long as the storm lasts.
void TStorm::NoteRows(const TMenuNode& menu)
{
    for (const TMenuNode& row : menu.Items) {
        (row.List ? lists : rows).push_back(&row);
        NoteRows(row);
    }
}

// ---- what a person chooses ------------------------------------------------------------------------

void TStorm::ClickRow()
{
    const TMenuNode& row = *chance.AnyOf(rows);
    Tell("Row", row.Name + ' ' + row.Caption);
    player->Menus->Click(row);
}

void TStorm::ClickListedRow()
{
    Tell("List", {});
    TMenuNode::TRows listed = chance.AnyOf(lists)->List();
    // Goes down one level at a time until it meets a row that is neither a menu nor a list, and
    // clicks that. An empty level ends the search without a click.
    while (!listed.empty()) {
        // A copy, because `listed` is replaced below while the row is still being read.
        const TMenuNode row = chance.AnyOf(listed);
        if (!row.IsMenu() && !row.List) {
            Tell("Listed row", row.Name + ' ' + CaptionOf(row));
            player->Menus->Click(row);
            return;
        }
        listed = row.List ? row.List() : row.Items;
    }
}

void TStorm::SendCommand()
{
    const char* name = chance.AnyOf(commandNames);
    // Either a media name or a number from 0 to 19, whether or not the command can use it.
    const QString argument = chance.Once(2) ? chance.AnyOf(media) : QString::number(chance.Below(20));
    Tell("Command", name + (' ' + argument));
    player->Commands->Run(QString(name), { SomeWindow(), argument });
}

void TStorm::MoveSlider()
{
    constexpr int kindCount = 40;
    // The value runs from -100 to 1099, so it also tries negative levels.
    const int kind = chance.Below(kindCount), value = chance.Below(1200) - 100;
    Tell("Slider", QStringLiteral("%1 to %2").arg(kind).arg(value));
    player->Commands->SetLevel(kind, value);
    player->Commands->LabelText(kind, chance.Once(2));
}

void TStorm::AskFromOutside()
{
    constexpr int codes[] = { TOutsideDoor::AddFile, TOutsideDoor::AddFileToo, TOutsideDoor::Request };
    constexpr int queryGroups[] = { 0x210000, 0x220000, 0x220100, 0x220200 };
    // Half of the messages are commands, an eighth use one of the listed codes, and the rest any
    // number below 1300.
    const int code = chance.Once(2) ? int(TOutsideDoor::Command)
        : chance.Once(4)            ? chance.AnyOf(codes)
                                    : chance.Below(1300);
    // A command's text is a number from one of the groups, raised by 0 to 21, and a value from -10
    // to 189.
    const QString text = code == TOutsideDoor::Command
        ? QStringLiteral("%1 %2").arg(chance.AnyOf(queryGroups) + chance.Below(0x16)).arg(chance.Below(200) - 10)
        : chance.Once(2) ? chance.AnyOf(media)
                         : QStringLiteral("%1 %2").arg(chance.Below(300)).arg(chance.Below(1300));
    Tell("From outside", QString::number(code) + ' ' + text);
    player->PlugIns->Door->Answer(code, text.toUtf8());
}

void TStorm::StartAgain()
{
    constexpr const char* switches[] = { "/ADD", "/FULLSCREEN", "/DESKTOP", "/CH:LEFT", "/CH:RIGHT", "/CH:ALL", "/DVD",
        "/CD", "/WDM", "/START:3", "/ADD" };
    QList<QByteArray> arguments;
    for (const QString& name : SomeMedia())
        arguments += name.toUtf8();
    if (chance.Once(2))
        arguments += chance.AnyOf(switches);
    Tell("Start", arguments.join(' '));
    // The arguments go to the window that is already open; no second process is started.
    window->Obey(TCommandLine::Parse(arguments, "/"));
}

void TStorm::SetOption() { ChangeAnOption(player->Settings->Options(), chance, media); }

void TStorm::ShowPreferences()
{
    const auto pages = PageTree();
    const char* name = chance.AnyOf(pages).Name;
    Tell("Page", name);
    player->Preferences->Show(name);
}

// ---- mouse and keys -------------------------------------------------------------------------------

QWidget* TStorm::SomeWindow()
{
    // An open popup is chosen three times out of four before the other windows get a chance.
    if (QWidget* popup = QApplication::activePopupWidget(); popup && !chance.Once(4))
        return popup;
    QWidgetList open = QApplication::topLevelWidgets();
    open.removeIf([](QWidget* each) { return !each->isVisible(); });
    // With nothing visible the main window is the answer, so callers get no null once Step has
    // found it.
    return open.isEmpty() ? window : chance.AnyOf(open);
}

QPoint TStorm::SomePlaceIn(const QWidget& in)
{
    QWidgetList parts = in.findChildren<QWidget*>();
    // Hidden, disabled and empty parts are left out; if none remain, the place lies in the window
    // itself.
    parts.removeIf([](QWidget* each) { return !each->isVisible() || !each->isEnabled() || each->size().isEmpty(); });
    const QWidget& part = parts.isEmpty() ? in : *chance.AnyOf(parts);
    // The + 1 lets the point fall just past the edge: a width of 10 gives 0 to 10, while the
    // pixels end at 9. It also keeps the count above 0.
    return part.mapToGlobal(QPoint(chance.Below(part.width() + 1), chance.Below(part.height() + 1)));
}

void TStorm::PressKeys()
{
    std::vector<int> held;
    for (const int key : { THands::Shift, THands::Ctrl, THands::Alt }) {
        if (chance.Once(4))
            held.push_back(key);
    }
    // Key codes from 9 to 134. One of the held keys may be drawn here again.
    const int key = THands::Escape + chance.Below(THands::LastKey - THands::Escape);
    Tell("Key", QStringLiteral("%1 with %2 others").arg(key).arg(held.size()));
    hands->Press(key, held);
}

void TStorm::PasteName()
{
    const QString name = chance.AnyOf(media);
    Tell("Paste", name);
    // The clipboard must be filled before Ctrl+V is sent.
    QApplication::clipboard()->setText(name);
    hands->Press(THands::V, { THands::Ctrl });
}

void TStorm::UseMouse()
{
    QWidget& on = *SomeWindow();
    const QPoint place = SomePlaceIn(on);
    // A third of the time any of the seven buttons, wheel directions included; otherwise the left
    // one.
    const auto button = chance.Once(3) ? THands::TButton(1 + chance.Below(THands::WheelRight)) : THands::Left;
    const bool drags = chance.Once(6);
    Tell(drags ? "Drag" : "Click",
        QStringLiteral("%1 %2,%3 button %4").arg(on.objectName()).arg(place.x()).arg(place.y()).arg(button));
    // Half of the drags end in the window where they began, the others wherever SomeWindow points.
    if (drags)
        hands->Drag(place, SomePlaceIn(chance.Once(2) ? on : *SomeWindow()), button);
    else
        hands->Click(place, button, chance.Once(5) ? 2 : 1);
}

void TStorm::CloseWindow()
{
    QWidget* which = SomeWindow();
    // The main window is spared, as its closing belongs to the end of the time in Step.
    if (which == window)
        return;
    Tell("Close", which->objectName());
    which->close();
}

// ---- media ----------------------------------------------------------------------------------------

QStringList TStorm::SomeMedia()
{
    QStringList names;
    // At least one name, and after each an even chance of another; the same name can come twice.
    do
        names += chance.AnyOf(media);
    while (chance.Once(2));
    return names;
}

void TStorm::OpenMedia()
{
    const QStringList names = SomeMedia();
    const bool adds = chance.Once(4);
    Tell(adds ? "Add" : "Open", names.join(' '));
    if (adds)
        player->Queue->Add(names);
    else
        player->Queue->Open({ .Names = names, .Start = chance.Once(4) ? chance.Below(10) * second : 0 });
}

void TStorm::DropMedia()
{
    QWidgetList takers = QApplication::allWidgets();
    takers.removeIf([](QWidget* each) { return !each->isVisible() || !each->acceptDrops(); });
    if (takers.isEmpty())
        return;
    QWidget& on = *chance.AnyOf(takers);
    const QStringList names = SomeMedia();
    Tell("Drop", on.objectName() + ' ' + names.join(' '));

    QMimeData data;
    QList<QUrl> addresses;
    // A name with "://" is an address already; any other is taken as a path.
    for (const QString& name : names)
        addresses += name.contains("://") ? QUrl(name) : QUrl::fromLocalFile(name);
    data.setUrls(addresses);
    const QPoint place(chance.Below(on.width() + 1), chance.Below(on.height() + 1));
    // The widget may be deleted while it handles the first event; the pointer then turns null and
    // the drop is left out.
    const QPointer<QWidget> alive = &on;
    QDragEnterEvent enter(place, Qt::CopyAction, &data, Qt::LeftButton, {});
    // sendEvent returns only after the event is handled, so `data` can live on the stack.
    QApplication::sendEvent(&on, &enter);
    QDropEvent drop(place, Qt::CopyAction, &data, Qt::LeftButton, {});
    // As in a real drag, the drop follows only if the widget accepted the entering.
    if (alive && enter.isAccepted())
        QApplication::sendEvent(&on, &drop);
}
