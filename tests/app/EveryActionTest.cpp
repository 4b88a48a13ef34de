// Every row and every command does something, in the real main window. The table is joined from the files in actions/.
#include "app/start/Profile.h"
#include "core/CommandNames.h"
#include "forms/tools/PowerOff.h"
#include "skin/SkinCommands.h"
#include "tests/app/actions/Actions.h"

#include <QApplication>
#include <QDirIterator>
#include <QMenu>

namespace {

const QString sources = QStringLiteral(TEST_FILES "/../..");

const char* const commandNames[] = {
#define COMMAND(name, number) #name,
#define MENU(name, number) #name,
#include "core/CommandNames.inc"
#undef COMMAND
#undef MENU
};

std::vector<TActions::TTable (*)()>& Tables()
{
    static std::vector<TActions::TTable (*)()> all;
    return all;
}

// A main window on a fresh machine, whose calls to the outside end in a file.
class TMachine : public FreshMachine {
public:
    explicit TMachine(const QString& name = {})
    {
        const QString home = qEnvironmentVariable("HOME"), opener = home + "/bin/xdg-open";
        MakeFolders(home + "/bin");
        WriteFile(opener, "#!/bin/sh\necho \"$@\" >>\"$HOME/outside\"\n");
        QFile::setPermissions(opener, QFile::ReadOwner | QFile::ExeOwner);
        qputenv("PATH", home.toUtf8() + "/bin:" + path);
        PowerOffMachine = [home] { WriteFile(home + "/outside", "power off"); };
        MakeFolders(home + "/program");
        QFile::link(sources + "/data/shipped", home + "/program/data");

        window.emplace(profile, Settings, translator);
        window->Start({});
        Trial.emplace(*window, name);
    }
    ~TMachine() override
    {
        while (QWidget* open = Trial->Shown({}))
            open->hide();
        window.reset();
        EXPECT_TRUE(TOpening::AllGone(60 * second)); // filters read the settings until they have ended
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        qputenv("PATH", path);
        PowerOffMachine = powerOff;
    }

    std::optional<TTrial> Trial;

private:
    void TestBody() override { }

    const QByteArray path = qgetenv("PATH");
    const std::function<void()> powerOff = PowerOffMachine;
    TProfile profile;
    TTranslator translator { Settings };
    std::optional<TMainForm> window;
};

// Clicks the action's row, if it has one. `commands` gets those that click the row.
void Try(const TAction& action, const QString& name, const QString& by, QStringList* commands = nullptr)
{
    SCOPED_TRACE(by.toStdString());
    TMachine machine(name);
    TTrial& trial = *machine.Trial;
    trial.Enter(action.Scene);
    if (action.Prepare)
        action.Prepare(trial);
    const TCheck holds = action.Demand(trial);
    ASSERT_FALSE(holds()) << "it is so before the action";

    QStringList own;
    for (const char* command : commandNames) {
        if (commands && trial.Player.Commands->RowOf(CommandNumberByName(QString(command))) == name)
            own += command;
    }
    // A command only clicks its row, so the first one tries both.
    if (own.isEmpty())
        trial.Fire(by);
    else
        trial.Player.Commands->Run(own.takeFirst());
    bool hasHeld = false;
    EXPECT_TRUE(Until([&] { return hasHeld = hasHeld || holds(); })) << "nothing came of it";
    if (commands)
        *commands = own;
}

class TTableTest : public testing::Test {
public:
    explicit TTableTest(TActions::TTable (*table)())
        : table(table)
    {
    }

private:
    void TestBody() override
    {
        const QStringList only = qEnvironmentVariable("ACTIONS").split(' ', Qt::SkipEmptyParts); // while one is mended
        for (const TAction& action : table()) {
            for (const QString& name : action.Names.split(' ', Qt::SkipEmptyParts)) {
                QStringList furtherCommands;
                if (only.isEmpty() || only.contains(name))
                    Try(action, name, name, &furtherCommands);
                for (const QString& command : furtherCommands)
                    Try(action, name, command);
            }
        }
    }

    TActions::TTable (*table)();
};

void ForEachRow(const TMenuNode& menu, bool withListed, const std::function<void(const TMenuNode&)>& visit)
{
    for (const TMenuNode& row : menu.Items) {
        if (!row.List && !row.IsLine())
            visit(row);
        ForEachRow(row.List && withListed ? Menu({}, {}, row.List()) : row, withListed, visit);
    }
}

bool ListsActions(const TMenuNode& row) // and not only sub-menus, which have another place
{
    if (!row.List)
        return false;
    const TMenuNode::TRows rows = row.List();
    return rows.empty() || !std::ranges::all_of(rows, &TMenuNode::IsMenu);
}

bool HasKorean(const QString& text)
{
    return std::ranges::any_of(text, [](QChar each) { return each.script() == QChar::Script_Hangul; });
}

std::string Joined(const QStringList& names) { return names.join(' ').toStdString(); }

} // namespace

TActions::TActions(const char* menu, TTable (*table)())
{
    Tables().push_back(table);
    testing::RegisterTest("EveryAction", menu, nullptr, nullptr, __FILE__, __LINE__,
        [table]() -> testing::Test* { return new TTableTest(table); });
}

TEST(EveryAction, IsTried)
{
    QSet<QString> tried; // "Menu/" for its listed rows
    for (const auto table : Tables()) {
        for (const TAction& action : table())
            for (const QString& name : action.Names.split(' '))
                tried += name.section('/', 0, 0, QString::SectionIncludeTrailingSep).section('=', 0, 0);
    }
    TMachine machine;
    TPlayer& player = machine.Trial->Player;

    QStringList untried, missing, twice;
    QSet<QString> seen;
    std::set<int> numbers;
    ForEachRow(player.Menus->Root(), false, [&](const TMenuNode& row) {
        if (!row.IsMenu() && !tried.contains(row.Name))
            untried += row.Name.isEmpty() ? row.Caption : row.Name;
        if (std::ranges::any_of(row.Items, ListsActions) && !tried.contains(row.Name + '/'))
            untried += row.Name + '/';
        if (!row.Name.isEmpty() && seen.contains(row.Name.toLower()))
            twice += row.Name;
        seen += row.Name.toLower();
        if (row.Number && !numbers.insert(*row.Number).second)
            twice += QString::number(*row.Number);
    });
    QSet<int> triedCommands;
    for (const QString& name : tried)
        triedCommands += CommandNumberByName(name);
    for (const QString name : commandNames) {
        const int command = CommandNumberByName(name);
        if (command == PanelChangeCommand || command == SkinChangeCommand)
            continue; // they never leave the skin, whose tests try them
        if (!player.Commands->Exists(command))
            missing += name;
        else if (player.Commands->RowOf(command).isEmpty() && !triedCommands.contains(command))
            untried += name;
    }
    EXPECT_EQ(Joined(untried), "") << "these need a case in actions/";
    EXPECT_EQ(Joined(missing), "") << "these commands do nothing";
    EXPECT_EQ(Joined(twice), "") << "two rows have this name or number";
}

TEST(EveryAction, SubMenusPopUpByTheirCommands)
{
    TMachine machine;
    TTrial& trial = *machine.Trial;
    trial.Enter(Film);
    for (const QString name : commandNames) {
        const int command = CommandNumberByName(name);
        const TMenuTree::TRow row = trial.Player.Menus->FindFixed(trial.Player.Commands->RowOf(command));
        if (!row || !row->IsEnabled() || !HasVisibleRows(row->Items))
            continue;
        trial.Player.Commands->Run(name);
        auto* popup = qobject_cast<QMenu*>(QApplication::activePopupWidget());
        EXPECT_TRUE(popup && popup->objectName() == row->Name && !popup->isEmpty()) << name.toStdString();
        if (popup)
            popup->close();
    }
}

TEST(EveryAction, HasEnglish)
{
    QSet<QString> keys;
    for (const char* room : { "/menus", "/video" }) {
        for (QDirIterator files(sources + room, { "*.ini" }, QDir::Files, QDirIterator::Subdirectories);
             files.hasNext();) {
            for (const QString& key : TIniFile(files.next()).ReadSection(u"MainForm"))
                keys += key;
        }
    }
    TMachine machine;
    QStringList korean;
    ForEachRow(machine.Trial->Player.Menus->Root(), false, [&](const TMenuNode& row) {
        const bool hasEnglish = keys.remove(row.Name + ".Caption");
        if (!row.Text && HasKorean(row.Caption) && !hasEnglish)
            korean += row.Name;
    });
    EXPECT_EQ(Joined(korean), "") << "these need a NAME.Caption under [MainForm] in their English file";
    EXPECT_EQ(Joined(keys.values()), "") << "no row has these names";
}

TEST(EveryAction, HasItsKeyAlone)
{
    for (const TScene scene : { Idle, Film, Music }) {
        TMachine machine;
        machine.Trial->Enter(scene);
        std::map<TShortCut, QString> owners;
        ForEachRow(machine.Trial->Player.Menus->Root(), true, [&](const TMenuNode& row) {
            const TShortCut keys = TextToShortCut(row.Keys);
            EXPECT_TRUE(keys || row.Keys.isEmpty())
                << row.Name.toStdString() << ": no key is " << row.Keys.toStdString();
            // The same row may have two places.
            if (keys && row.IsEnabled() && owners.emplace(keys, row.Name).first->second != row.Name)
                ADD_FAILURE() << Joined({ row.Keys + ":", owners[keys], "and", row.Name });
        });
    }
}
