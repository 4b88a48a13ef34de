#include "plugins/messages/OutsideDoor.h"

#include "commands/Dispatcher.h"
#include "commands/QueryCodes.h"
#include "core/CommandNames.h"
#include "engine/CurrentSubtitles.h"
#include "engine/OpenQueue.h"
#include "platform/text/FileName.h"
#include "plugins/PlugIns.h"
#include "plugins/messages/PlugInMessages.h"
#include "skin/SkinHost.h"

// "PlayStopCmd", "0x220003 30". Nothing: the second is no number.
static std::optional<std::pair<QByteArray, int>> TwoOf(const QByteArray& text)
{
    const QByteArrayList words = text.split(' ');
    bool isNumber = words.value(1).isEmpty();
    const int second = isNumber ? 0 : words[1].toInt(&isNumber);
    return isNumber ? std::optional(std::pair(words[0], second)) : std::nullopt;
}

QByteArray TOutsideDoor::Answer(int number, const QByteArray& text)
{
    const auto words = TwoOf(text);
    switch (number) {
    case AddFile:
    case AddFileToo:
        if (!text.isEmpty())
            player.Queue->Add({ NameFromElsewhere(NameFromNative(text), "/") });
        return "0";
    case Request:
        return words ? player.PlugIns->Messages->AnswerOutside(words->second, words->first) : "0";
    case Command:
        return words ? AnswerCommand(words->first, words->second) : "0";
    default:
        return player.PlugIns->Messages->AnswerOutside(number, text);
    }
}

QByteArray TOutsideDoor::AnswerCommand(const QByteArray& nameOrNumber, int argument)
{
    bool isNumber = false;
    const int number = nameOrNumber.toInt(&isNumber, 0);
    if (number == SubtitleClassQuery && argument >= 0) {
        const std::lock_guard hold(SubtitleLock());
        const TSubtitleTrack& track = *player.Subtitles->GetSubtitleTrack();
        if (argument < track.GetClassCount())
            return track.GetClassName(argument).toUtf8();
    }
    const int code = isNumber ? number : CommandNumberByName(QString::fromLatin1(nameOrNumber));
    if (player.Commands->Exists(code)) // a program that only asks disturbs nobody
        player.Skin->HidePopups();
    return QByteArray::number(player.Commands->Answer(code, argument));
}
