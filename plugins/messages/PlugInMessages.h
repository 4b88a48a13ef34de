// What plug-ins ask the player, and what they hear of it: the functions VTL... of vantorel/plugins.h end here, whatever
// thread calls them. Who can answer a request adds it, from whichever room, at the latest while the menus are made:
//
//     messages.Add(106, [&](intptr_t ms) { playback.SeekTo(ms * millisecond); return 0; });
//     messages.AddRecord<VTLEmbedWindow>(505, [&](VTLEmbedWindow* record) { ... });
#pragma once

#include "commands/MenuNode.h"
#include "filterbase/PlugInModule.h"

#include <vantorel/plugins.h>

#include <cstdint>
#include <memory>
#include <optional>
#include <unordered_map>

class TPlugInMessages {
public:
    explicit TPlugInMessages(TPlayer& player);
    ~TPlugInMessages();
    TPlugInMessages(const TPlugInMessages&) = delete;

    // ---- requests: VTL_USER with a number. Other programs may ask these too, and watchers see it. One of the next two
    // is added to a number that stands for a message of its own: a button of VTL_COMMAND, or the main window's VTL_USER
    // + n.
    static constexpr int Button = 1 << 28, Window = 1 << 29;
    using TRequest = std::function<intptr_t(intptr_t argument)>;
    void Add(int request, TRequest answer);

    // About a text: in UTF-8, or in UTF-16 under the second number. One of them may be 0: there is none. Nobody is
    // asked without a text. The name of a file keeps every byte (platform/text/FileName.h).
    using TTextRequest = std::function<intptr_t(const QString& text)>;
    void AddText(int request, int wideRequest, TTextRequest answer);

    // Answered by a text. A plug-in's copy stays until the next such answer.
    using TReply = std::function<QString(intptr_t argument)>;
    void AddReply(int request, TReply answer);

    // ---- requests about or answered by an address, so they stay in this process. A record is never null.
    void AddAddress(int request, TRequest answer);
    template <class Record> void AddRecord(int request, std::function<intptr_t(Record* record)> answer)
    {
        AddAddress(request, [answer = std::move(answer)](intptr_t argument) {
            return argument ? answer(reinterpret_cast<Record*>(argument)) : 0;
        });
    }

    // ---- for the functions that plug-ins call, on any thread. `from` is an address in the code that has called.
    static intptr_t SendFrom(const void* from, uint32_t message, intptr_t argument, intptr_t request);

    // ---- on the interface's thread
    static TPlugInMessages* Current();                                    // null: the player ends
    intptr_t Send(uint32_t message, intptr_t argument, intptr_t request); // what watches sees it first
    QByteArray AnswerOutside(int request, const QByteArray& text);        // by a number or a text, to another program
    const void* Caller() const { return caller; } // somewhere in the plug-in's code that asks; null: none does

    void Watch(VTLWatcher watcher, void* user);
    void Unwatch(VTLWatcher watcher, void* user);
    bool IsWatched() const { return !watches.empty(); }

    // A plug-in's own message: plug-ins agree on a name, and get a number for it.
    int RegisterName(const QString& name);
    const std::vector<int>& RegisteredIpcIds() const { return registeredIds; } // in their order

    // `from` is somewhere in the code that adds it, for a row that does nothing.
    int AddMenuRow(const QString& text, void (*clicked)(void*), void* user, void* from);
    void RemoveMenuRow(int row);
    TMenuNode::TRows MenuRows() const;

    // A plug-in has ended, and may have left watchers and rows behind. The handle is that which dlopen gave.
    static void Forget(const void* library);

private:
    struct TAnswer { // one of the three is set
        TRequest Number = {};
        TTextRequest Text = {};
        TReply Reply = {};
        bool IsWide = false;    // the text
        bool IsAddress = false; // the number
    };
    struct TWatch {
        VTLWatcher Watcher; // null: it has gone
        void* User;
        std::shared_ptr<void> Library;
        QString FileName; // the library's
        TFirstWork FirstWork = {};
    };
    struct TMenuRow {
        int Number;
        QString Text;
        void (*Clicked)(void*);
        void* User;
        std::shared_ptr<void> Library;
    };

    const TAnswer* Find(int request);
    void DropWatchersThatLeft();
    std::optional<intptr_t> AskWatchers(uint32_t message, intptr_t argument, intptr_t request); // none: nobody took it
    intptr_t Answer(int request, intptr_t argument);
    intptr_t TakeCopy(const VTLCopyData& copy);
    void ClickMenuRow(int number) const;

    TPlayer& player;
    std::unordered_map<int, TAnswer> requests;
    const void* caller = nullptr;
    QByteArray reply; // the last text that a plug-in got
    QStringList registeredNames;
    std::vector<int> registeredIds;

    std::vector<TWatch> watches;
    int telling = 0; // them, of so many messages within each other

    std::vector<TMenuRow> menuRows;
    int lastRow = 0;
};
