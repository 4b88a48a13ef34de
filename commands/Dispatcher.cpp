/*
 * Turns the numbers and names sent by skins, the mouse and other programs into actions, levels,
 * label texts and answers. Menu code fills the tables through the Add calls while the tree is
 * made, and every lookup goes through Find, which has the tree made first. Resolve joins a
 * command's own action with the row it is tied to; ExecuteCommand, QueryCommand and Exists work on
 * that result.
 */
#include "commands/Dispatcher.h"

#include "commands/MenuTree.h"
#include "core/CommandNames.h"

#include <QWidget>

TDispatcher::TDispatcher(TPlayer& player)
    : player(player)
{
}

// Null when the table has no such key. The pointer leads into the table, so a later Add under the
// same key changes what it shows.
template <class Value> const Value* TDispatcher::Find(const std::unordered_map<int, Value>& table, int key)
{
    player.Menus->Root(); // the menus fill the tables
    const auto found = table.find(key);
    return found == table.end() ? nullptr : &found->second;
}

// ---- commands -------------------------------------------------------------------------------------

void TDispatcher::Add(QStringView name, TCommand command) { commands[CommandNumberByName(name)] = std::move(command); }

void TDispatcher::AddRow(QStringView name, const QString& row) { rows[CommandNumberByName(name)] = row; }

QString TDispatcher::RowOf(int command)
{
    const TCommand* own = Find(commands, command);
    const QString* row = Find(rows, command);
    return row && !(own && own->Run) ? *row : QString();
}

TDispatcher::TCommand TDispatcher::Resolve(int command)
{
    const TCommand* own = Find(commands, command);
    TCommand whole = own ? *own : TCommand();
    const QString* name = Find(rows, command);
    const TMenuTree::TRow row = name ? player.Menus->FindFixed(*name) : nullptr;
    if (!row)
        return whole;
    // A row without a check mark leaves this unset, and QueryCommand then answers with no state
    // rather than with off.
    if (!whole.IsOn)
        whole.IsOn = row->Checked;
    // Must come before Run is filled in below, as an unset Run still tells here that the row will
    // act. A command with its own action doesn't take over the row's enabled state.
    if (!whole.Run && !whole.IsAvailable)
        whole.IsAvailable = [row] { return row->IsEnabled(); };
    if (!whole.Run)
        whole.Run = [this, row] { player.Menus->Click(*row, sender.Control); };
    return whole;
}

bool TDispatcher::Exists(int command) { return bool(Resolve(command).Run); }

TCommandState TDispatcher::QueryCommand(int number)
{
    const TCommand command = Resolve(number);
    if (!command.Run)
        return { false, {} };
    return { !command.IsAvailable || command.IsAvailable(),
        command.IsOn ? std::optional(command.IsOn()) : std::nullopt };
}

void TDispatcher::ExecuteCommand(int number, const TCommandSender& from)
{
    const TCommand command = Resolve(number);
    if (!command.Run || (command.IsAvailable && !command.IsAvailable()))
        return;
    const TCommandSender outer = std::exchange(sender, from); // one command may run another
    command.Run();
    sender = outer;
    player.Listeners.Tell(&TPlayerListener::StatesChanged);
}

void TDispatcher::Run(QStringView name, const TCommandSender& from) { ExecuteCommand(CommandNumberByName(name), from); }

// ---- sliders and labels ---------------------------------------------------------------------------

void TDispatcher::AddLevel(int kind, TLevel level) { levels[kind] = std::move(level); }

std::optional<int> TDispatcher::Level(int kind)
{
    const TLevel* level = Find(levels, kind);
    return level ? level->Get() : std::nullopt;
}

void TDispatcher::SetLevel(int kind, int value)
{
    if (const TLevel* level = Find(levels, kind))
        level->Set(value);
}

void TDispatcher::AddLabel(int kind, TLabel text) { labels[kind] = std::move(text); }

QString TDispatcher::LabelText(int kind, bool asNumber)
{
    const TLabel* text = Find(labels, kind);
    return text ? (*text)(asNumber) : QString();
}

// ---- queries --------------------------------------------------------------------------------------

void TDispatcher::AddQuery(int code, TQuery answer) { queries[code] = std::move(answer); }

int TDispatcher::Answer(int code, int argument)
{
    if (const TQuery* answer = Find(queries, code))
        return (*answer)(argument);
    // The argument is dropped and the sender is the default one, so a menu opened this way appears
    // at the mouse.
    ExecuteCommand(code);
    return 0;
}

void TDispatcher::AddRecord(int code, size_t size, TRecordUse use) { records[code] = { size, std::move(use) }; }

bool TDispatcher::Exchange(int code, std::span<char> record)
{
    const auto* found = Find(records, code);
    if (!found || record.size() < found->first)
        return false;
    // With 16 bytes registered, a record of 20 is cut to its first 16 here, and one of 12 was
    // refused above.
    found->second(record.first(found->first));
    return true;
}
