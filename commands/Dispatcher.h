// Commands by their names and numbers (core/CommandNames.inc), as skins, the mouse and other programs send them. Most
// click a row. What is no row, a menu's file adds while it makes its rows:
//
//     player.Commands->Add(u"AudioTempoResetCmd", { [&] { playback.ChangePlaybackRate(0); } });
//     player.Commands->AddLevel(VolumeLevel, { [&] { return int(options.VolumeLevel); }, [&](int to) { ... } });
#pragma once

#include "commands/Command.h"

#include <functional>
#include <span>
#include <unordered_map>

struct TPlayer;

class TDispatcher {
public:
    explicit TDispatcher(TPlayer& player);

    // ---- commands. One that has neither a row nor an action is not available.
    void ExecuteCommand(int command, const TCommandSender& sender = {});
    void Run(QStringView name, const TCommandSender& sender = {});
    TCommandState QueryCommand(int command);
    bool Exists(int command);
    const TCommandSender& Sender() const { return sender; } // of the command that runs

    struct TCommand { // what is left unset, its row answers
        std::function<void()> Run = {};
        std::function<bool()> IsOn = {};
        std::function<bool()> IsAvailable = {};
    };
    void Add(QStringView name, TCommand command);
    void AddRow(QStringView name, const QString& row);
    QString RowOf(int command); // empty: it has an action of its own, or none

    // ---- what a skin's sliders set (TrackBarKindByName), and what its labels show (LabelKindByName).
    struct TLevel {
        std::function<std::optional<int>()> Get; // none: not now, and the slider is disabled
        std::function<void(int)> Set;
    };
    void AddLevel(int kind, TLevel level);
    std::optional<int> Level(int kind);
    void SetLevel(int kind, int value);

    using TLabel = std::function<QString(bool asNumber)>;
    void AddLabel(int kind, TLabel text);
    QString LabelText(int kind, bool asNumber);

    // ---- what programs ask (commands/QueryCodes.h). Records don't leave the process.
    using TQuery = std::function<int(int argument)>;
    void AddQuery(int code, TQuery answer);
    int Answer(int code, int argument); // runs a command, and answers 0 to that and to what it doesn't know

    using TRecordUse = std::function<void(std::span<char> record)>;
    void AddRecord(int code, size_t size, TRecordUse use);
    bool Exchange(int code, std::span<char> record); // false: there is no such record, or this one is too small

private:
    template <class Value> const Value* Find(const std::unordered_map<int, Value>& table, int key);
    TCommand Resolve(int command);

    TPlayer& player;
    TCommandSender sender;
    std::unordered_map<int, QString> rows;
    std::unordered_map<int, TCommand> commands;
    std::unordered_map<int, TLevel> levels;
    std::unordered_map<int, TLabel> labels;
    std::unordered_map<int, TQuery> queries;
    std::unordered_map<int, std::pair<size_t, TRecordUse>> records;
};
