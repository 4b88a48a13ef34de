/*
 * Answers lines of text from other programs. A line begins with a number, which goes to Answer, or
 * with a command's name, which goes to RunCommand; both run within an errand, and the reply is
 * sent at its end. TSeeks keeps a share of that errand while a seek or an opening is under way,
 * which puts the reply off until the graph has settled.
 */
#include "plugins/messages/OutsideDoor.h"

#include "commands/Dispatcher.h"
#include "commands/QueryCodes.h"
#include "core/CommandNames.h"
#include "core/texts/MessageTable.h"
#include "engine/CurrentSubtitles.h"
#include "engine/Errand.h"
#include "engine/OpenQueue.h"
#include "engine/Playback.h"
#include "platform/text/FileName.h"
#include "plugins/PlugIns.h"
#include "plugins/messages/PlugInMessages.h"
#include "skin/SkinHost.h"

#include <QTimer>

constexpr TMessage unknownCommand { "UnknownCommandMsg", "%s: 그런 명령이 없습니다." };
constexpr TMessage notAvailable { "CommandNotAvailableMsg", "%s: 지금은 사용할 수 없습니다." };

// An errand that has sought a place, or opened an item, lasts until that is to be seen.
class TOutsideDoor::TSeeks : TPlayerListener {
public:
    explicit TSeeks(TPlayer& player)
        : TPlayerListener(player.Listeners)
        , player(player)
    {
        constexpr int soon = 5; // ms
        timer.setInterval(soon);
        QObject::connect(&timer, &QTimer::timeout, [this] { Look(); });
    }

private:
    void Seeks(Time) override { Keep(); } // and nobody waits for the seek before
    void ItemOpened() override { Keep(); }
    void ItemCloses() override { errand.reset(); }

    void Keep()
    {
        // The new errand replaces the one kept before. It is null if the seek didn't come from an
        // errand, and then there is nothing to wait for.
        errand = TErrand::Current();
        if (errand)
            timer.start();
    }
    void Look()
    {
        // An unsettled graph is looked at again 5 ms later; without a graph the errand is let go
        // at once.
        if (const auto& graph = player.Playback->Graph(); errand && graph && !graph->Settle(0))
            return;
        timer.stop();
        errand.reset();
    }

    TPlayer& player;
    std::shared_ptr<TErrand> errand;
    QTimer timer;
};

// "PlayStopCmd", "0x220003 30". Nothing: the second is no number.
static std::optional<std::pair<QByteArray, int>> TwoOf(const QByteArray& text)
{
    const QByteArrayList words = text.split(' ');
    // A missing second word counts as 0, so "PlayStopCmd" alone gives that name and 0.
    bool isNumber = words.value(1).isEmpty();
    const int second = isNumber ? 0 : words[1].toInt(&isNumber);
    return isNumber ? std::optional(std::pair(words[0], second)) : std::nullopt;
}

void TOutsideDoor::Ask(const QByteArray& line, const TReply& reply)
{
    if (!seeks)
        seeks = std::make_shared<TSeeks>(player);
    // Shared, because the reply may come after this method has returned. "0" stands unless
    // something better is found.
    const auto answer = std::make_shared<QByteArray>("0");
    const auto begin = [&] {
        // Only the first blank divides: "100 /my film.mkv" gives 100 and "/my film.mkv".
        const QByteArray word = line.split(' ').first(), rest = line.mid(word.size() + 1);
        bool isNumber = false;
        const int number = word.toInt(&isNumber);
        if (isNumber)
            *answer = Answer(number, rest);
        else if (!word.isEmpty())
            RunCommand(word, rest);
    };
    TErrand::Run(begin, [answer, reply](const QString& problem) {
        // A problem is told only where there is no answer, with its line breaks made blanks so
        // that the reply stays one line.
        const bool hasFailed = *answer == "0" && !problem.isEmpty();
        reply(hasFailed ? "error: " + NativeName(QString(problem).replace(u'\n', u' ')) : *answer);
    });
}

QByteArray TOutsideDoor::Answer(int number, const QByteArray& text)
{
    const auto words = TwoOf(text);
    switch (number) {
    case AddFile:
    case AddFileToo:
        if (!text.isEmpty())
            player.Queue->Add({ NameFromElsewhere(NameFromNative(text), "/") }, true);
        return "0";
    case Request:
        // The argument comes first and the request second: "5 211" asks request 211 with "5".
        return words ? player.PlugIns->Messages->AnswerOutside(words->second, words->first) : "0";
    case Command:
        return words ? AnswerCommand(words->first, words->second) : "0";
    default:
        return player.PlugIns->Messages->AnswerOutside(number, text);
    }
}

void TOutsideDoor::RunCommand(const QByteArray& name, const QByteArray& argument)
{
    const int command = CommandNumberByName(NameFromNative(name));
    if (!player.Commands->Exists(command))
        return TErrand::Fail(unknownCommand.With(NameFromNative(name)));
    if (!player.Commands->QueryCommand(command).IsAvailable)
        return TErrand::Fail(notAvailable.With(NameFromNative(name)));
    player.Skin->HidePopups();
    player.Commands->ExecuteCommand(command, { {}, NameFromNative(argument) });
}

QByteArray TOutsideDoor::AnswerCommand(const QByteArray& nameOrNumber, int argument)
{
    bool isNumber = false;
    // Base 0 also reads hexadecimal, as in "0x220003". A word that is no number is run as a
    // command's name, and the argument is dropped.
    const int number = nameOrNumber.toInt(&isNumber, 0);
    if (!isNumber) {
        RunCommand(nameOrNumber, {});
        return "0";
    }
    if (number == SubtitleClassQuery && argument >= 0) {
        // The lock holds the track still until the name is copied. An index past the last class
        // goes on to the common answer below.
        const std::lock_guard hold(SubtitleLock());
        const TSubtitleTrack& track = *player.Subtitles->GetSubtitleTrack();
        if (argument < track.GetClassCount())
            return track.GetClassName(argument).toUtf8();
    }
    if (player.Commands->Exists(number)) // a program that only asks disturbs nobody
        player.Skin->HidePopups();
    return QByteArray::number(player.Commands->Answer(number, argument));
}
