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

static std::pair<QByteArray, int> TwoOf(const QByteArray& text)
{
    const QByteArrayList words = text.split(' ');
    return { words.value(0), words.value(1).toInt() };
}

QByteArray TOutsideDoor::Answer(int number, const QByteArray& text)
{
    const auto [first, second] = TwoOf(text);
    switch (number) {
    case AddFile:
    case AddFileToo:
        if (!text.isEmpty())
            player.Queue->Add({ NameFromElsewhere(NameFromNative(text), "/") });
        return "0";
    case Request:
        return player.PlugIns->Messages->AnswerOutside(second, first);
    case Command:
        return AnswerCommand(first, second);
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
        const TSmiAnalysis& track = *player.Subtitles->GetSubtitleTrack();
        if (argument < track.GetClassCount())
            return track.GetClassName(argument).toUtf8();
    }
    const int code = isNumber ? number : CommandNumberByName(QString::fromLatin1(nameOrNumber));
    if (player.Commands->Exists(code)) // a program that only asks disturbs nobody
        player.Skin->HidePopups();
    return QByteArray::number(player.Commands->Answer(code, argument));
}
