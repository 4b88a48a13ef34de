#include "plugins/messages/PlugInMessages.h"

#include "commands/MenuTree.h"
#include "filterbase/PlugInModule.h"
#include "platform/text/FileName.h"
#include "platform/threads/Post.h"
#include "plugins/input/OutModule.h"
#include "plugins/messages/InterfaceCalls.h"
#include "plugins/messages/OutsideDoor.h"
#include "plugins/messages/PlayerRequests.h"

#include <QCoreApplication>
#include <QScopedValueRollback>

#include <cstring>

static TPlugInMessages* current = nullptr; // interface's thread only

TPlugInMessages* TPlugInMessages::Current() { return current; }

TPlugInMessages::TPlugInMessages(TPlayer& player)
    : player(player)
{
    current = this;
    AddPlayerRequests(*this, player);
    AddTitleRequests(*this, player);
    AddWindowMessages(*this, player);
}

TPlugInMessages::~TPlugInMessages() { current = nullptr; }

// ---- who answers ----------------------------------------------------------------------------------

void TPlugInMessages::Add(int request, TRequest answer) { requests[request] = { .Number = std::move(answer) }; }

void TPlugInMessages::AddText(int request, int wideRequest, TTextRequest answer)
{
    if (request)
        requests[request] = { .Text = answer };
    if (wideRequest)
        requests[wideRequest] = { .Text = answer, .IsWide = true };
}

void TPlugInMessages::AddReply(int request, TReply answer) { requests[request] = { .Reply = std::move(answer) }; }

void TPlugInMessages::AddAddress(int request, TRequest answer)
{
    requests[request] = { .Number = std::move(answer), .IsAddress = true };
}

const TPlugInMessages::TAnswer* TPlugInMessages::Find(int request)
{
    player.Menus->Root(); // later rooms add theirs with the menus
    const auto found = requests.find(request);
    return found == requests.end() ? nullptr : &found->second;
}

intptr_t TPlugInMessages::Answer(int number, intptr_t argument)
{
    const TAnswer* found = Find(number);
    if (!found)
        return 0;
    const TAnswer request = *found; // what it does may add another
    if (request.Number)
        return request.Number(argument);
    if (request.Text && !argument)
        return 0;
    if (request.Text)
        return request.Text(request.IsWide ? QString(reinterpret_cast<const QChar*>(argument))
                                           : NameFromNative(reinterpret_cast<const char*>(argument)));
    const QString text = request.Reply(argument);
    if (text.isEmpty())
        return 0;
    reply = NativeName(text);
    return reinterpret_cast<intptr_t>(reply.constData());
}

QByteArray TPlugInMessages::AnswerOutside(int number, const QByteArray& text)
{
    if (number < 0 || number >= Button)
        return "0";
    for (const int kind : { Window, Button, 0 }) {
        const TAnswer* found = Find(kind + number);
        if (!found || found->IsAddress)
            continue;
        const TAnswer request = *found;
        bool isNumber = true;
        const qlonglong value = text.isEmpty() ? 0 : text.toLongLong(&isNumber);
        if (request.Text ? text.isEmpty() : !isNumber) // that asks for nothing
            return "0";
        const QString name = NameFromNative(text);
        const intptr_t argument = !request.Text ? value
            : request.IsWide                    ? reinterpret_cast<intptr_t>(name.utf16())
                                                : reinterpret_cast<intptr_t>(text.constData());
        // Who watches sees the message that it would be. A caption begins now.
        std::optional<intptr_t> answer = kind == Window ? AskWatchers(VTL_USER + uint32_t(number), argument, VTL_NOW)
            : kind == Button                            ? AskWatchers(VTL_COMMAND, number, 0)
                                                        : AskWatchers(VTL_USER, argument, number);
        if (!answer && request.Reply) {
            const QByteArray said = NativeName(request.Reply(argument));
            return said.isEmpty() ? "0" : said;
        }
        if (!answer)
            answer = request.Text ? request.Text(name) : request.Number(argument);
        return QByteArray::number(qlonglong(*answer));
    }
    return "0";
}

int TPlugInMessages::RegisterName(const QString& name)
{
    constexpr int firstId = 70000;
    const qsizetype known = registeredNames.indexOf(name.toUpper());
    if (known >= 0)
        return registeredIds[size_t(known)];
    registeredNames += name.toUpper();
    return registeredIds.emplace_back(registeredIds.empty() ? firstId : registeredIds.back() + 1);
}

// ---- sending --------------------------------------------------------------------------------------

// Not while they are being asked.
void TPlugInMessages::DropWatchersThatLeft()
{
    if (telling == 0)
        std::erase_if(watches, [](const TWatch& watch) { return !watch.Watcher; });
}

std::optional<intptr_t> TPlugInMessages::AskWatchers(uint32_t message, intptr_t argument, intptr_t request)
{
    intptr_t answer = 0;
    bool isTaken = false;
    telling++;
    for (size_t i = 0; i < watches.size() && !isTaken; i++) {
        const TWatch watch = watches[i]; // it may leave while it is asked
        if (!watch.Watcher)
            continue;
        const auto trial = watches[i].FirstWork.Try(watch.FileName);
        CallPlugIn([&] { isTaken = watch.Watcher(watch.User, message, uintptr_t(argument), request, &answer); });
    }
    telling--;
    DropWatchersThatLeft();
    return isTaken ? std::optional(answer) : std::nullopt;
}

intptr_t TPlugInMessages::Send(uint32_t message, intptr_t argument, intptr_t request)
{
    if (const std::optional<intptr_t> answer = AskWatchers(message, argument, request))
        return *answer;
    switch (message) {
    case VTL_USER:
        return request >= 0 && request < Button ? Answer(int(request), argument) : 0;
    case VTL_COMMAND:
        return argument > 0 && argument < Button ? Answer(Button + int(argument), 0) : 0;
    case VTL_COPYDATA:
        return request ? TakeCopy(*reinterpret_cast<const VTLCopyData*>(request)) : 0;
    case VTL_PLAYER_COMMAND:
        return SendCommand(player, int(argument), request);
    case VTL_OPEN:
        OpenText(player,
            argument ? QString(reinterpret_cast<const QChar*>(argument))
                     : NameFromNative(reinterpret_cast<const char*>(request)));
        return 0;
    case VTL_CAPTION:
        if (argument)
            TakeCaption(player, NameFromNative(reinterpret_cast<const char*>(argument)), int(request));
        return 0;
    default:
        return message > VTL_USER && message < Button ? Answer(Window + int(message - VTL_USER), argument) : 0;
    }
}

// What a program can hand to another one: bytes, and a code that says what they are. The door knows those.
intptr_t TPlugInMessages::TakeCopy(const VTLCopyData& copy)
{
    const auto* const text = static_cast<const char*>(copy.data);
    int32_t values[2] {};
    QByteArray words;
    if (!text)
        return 0;
    switch (copy.code) {
    case TOutsideDoor::AddFile:
        words = { text, qsizetype(strnlen(text, copy.size)) };
        break;
    case TOutsideDoor::AddFileToo:
        words = NativeName(QString(reinterpret_cast<const QChar*>(text), copy.size / 2).section(QChar(), 0, 0));
        break;
    case TOutsideDoor::Request:
    case TOutsideDoor::Command:
        if (copy.size < sizeof values)
            return 0;
        std::memcpy(values, text, sizeof values);
        words = QByteArray::number(values[0]) + ' ' + QByteArray::number(values[1]);
        break;
    default:
        if (copy.code < Button)
            Answer(int(copy.code), reinterpret_cast<intptr_t>(text));
        return 0;
    }
    return TOutsideDoor(player).Answer(int(copy.code), words).toLongLong();
}

void TPlugInMessages::Watch(VTLWatcher watcher, void* user)
{
    const void* const function = reinterpret_cast<void*>(watcher);
    if (watcher)
        watches.push_back({ watcher, user, LibraryOf(function), FileOf(function) });
}

void TPlugInMessages::Unwatch(VTLWatcher watcher, void* user)
{
    const auto watch =
        std::ranges::find_if(watches, [&](const TWatch& each) { return each.Watcher == watcher && each.User == user; });
    if (watch != watches.end())
        watch->Watcher = nullptr;
    DropWatchersThatLeft();
}

// ---- the menu -------------------------------------------------------------------------------------

int TPlugInMessages::AddMenuRow(const QString& text, void (*clicked)(void*), void* user, void* from)
{
    menuRows.push_back(
        { ++lastRow, text, clicked, user, LibraryOf(clicked ? reinterpret_cast<void*>(clicked) : from) });
    return lastRow;
}

void TPlugInMessages::RemoveMenuRow(int row)
{
    std::erase_if(menuRows, [row](const TMenuRow& each) { return each.Number == row; });
}

TMenuNode::TRows TPlugInMessages::MenuRows() const
{
    TMenuNode::TRows rows;
    for (const TMenuRow& row : menuRows) {
        const auto click = [number = row.Number] {
            if (current)
                current->ClickMenuRow(number);
        };
        rows.push_back(Item({}, row.Text, {}, row.Clicked ? TMenuNode::TAction(click) : nullptr));
    }
    return rows;
}

// It may have gone while its menu was open.
void TPlugInMessages::ClickMenuRow(int number) const
{
    const auto found = std::ranges::find(menuRows, number, &TMenuRow::Number);
    if (found != menuRows.end())
        CallPlugIn([row = *found] { row.Clicked(row.User); });
}

void TPlugInMessages::Forget(const void* library)
{
    if (!current || !library)
        return;
    const auto isFrom = [library](const auto& each) { return each.Library.get() == library; };
    for (TWatch& watch : current->watches) {
        if (isFrom(watch))
            watch.Watcher = nullptr;
    }
    current->DropWatchersThatLeft();
    std::erase_if(current->menuRows, isFrom);
}

// ---- what the program exports ---------------------------------------------------------------------

using TUse = std::function<void(TPlugInMessages&)>;

// A request may call the plug-in back, and what that throws must not get into the interface's loop.
static void UseCurrent(const TUse& use)
{
    if (current)
        CallPlugIn([&] { use(*current); });
}

static bool DoWithMessages(const TUse& use)
{
    return DoOnInterface([&use] { UseCurrent(use); });
}

static void DoLater(TUse use)
{
    if (QObject* application = QCoreApplication::instance())
        Post(application, [use = std::move(use)] { UseCurrent(use); });
}

intptr_t TPlugInMessages::SendFrom(const void* from, uint32_t message, intptr_t argument, intptr_t request)
{
    intptr_t answer = 0;
    DoWithMessages([&](TPlugInMessages& messages) {
        const QScopedValueRollback here(messages.caller, from);
        answer = messages.Send(message, argument, request);
    });
    return answer;
}

intptr_t VTLSendMessage(uint32_t message, uintptr_t argument, intptr_t request)
{
    return TPlugInMessages::SendFrom(__builtin_return_address(0), message, intptr_t(argument), request);
}

void VTLPostMessage(uint32_t message, uintptr_t argument, intptr_t request)
{
    if (message == VTL_ENDED && FinishPlugInSource()) // later it might be another item's plug-in
        return;
    DoLater([=](TPlugInMessages& to) { to.Send(message, intptr_t(argument), request); });
}

void VTLWatchMessages(VTLWatcher watcher, void* user)
{
    DoWithMessages([&](TPlugInMessages& messages) { messages.Watch(watcher, user); });
}

void VTLUnwatchMessages(VTLWatcher watcher, void* user)
{
    const auto unwatch = [=](TPlugInMessages& messages) { messages.Unwatch(watcher, user); };
    if (!DoWithMessages(unwatch))
        DoLater(unwatch);
}

int32_t VTLAddMenuRow(const char* text, void (*clicked)(void* user), void* user)
{
    void* const caller = __builtin_return_address(0);
    int row = 0;
    DoWithMessages(
        [&](TPlugInMessages& messages) { row = messages.AddMenuRow(NameFromNative(text), clicked, user, caller); });
    return row;
}

void VTLRemoveMenuRow(int32_t row)
{
    const auto remove = [=](TPlugInMessages& messages) { messages.RemoveMenuRow(row); };
    if (!DoWithMessages(remove))
        DoLater(remove);
}
