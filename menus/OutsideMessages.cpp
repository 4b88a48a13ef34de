#include "menus/OutsideMessages.h"

#include "commands/Dispatcher.h"
#include "commands/MenuTree.h"
#include "commands/QueryCodes.h"
#include "core/CommandNames.h"
#include "engine/CurrentSubtitles.h"
#include "engine/FileTypes.h"
#include "engine/OpenQueue.h"
#include "engine/OpenRoutes.h"
#include "engine/Opening.h"
#include "engine/Playback.h"
#include "platform/text/CodePage.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"
#include "skin/SkinHost.h"

#include <QUrl>

static QString AnswerCommand(TPlayer& player, const QByteArray& nameOrNumber, int argument)
{
    bool isNumber = false;
    const int number = nameOrNumber.toInt(&isNumber, 0);
    if (number == SubtitleClassQuery && argument >= 0) {
        const std::lock_guard hold(SubtitleLock());
        const TSmiAnalysis& track = *player.Subtitles->GetSubtitleTrack();
        if (argument < track.GetClassCount())
            return track.GetClassName(argument);
    }
    const int code = isNumber ? number : CommandNumberByName(QString::fromLatin1(nameOrNumber));
    if (player.Commands->Exists(code)) // a program that only asks disturbs nobody
        player.Skin->HidePopups();
    return QString::number(player.Commands->Answer(code, argument));
}

QString AnswerMessage(TPlayer& player, int message, const QByteArrayList& arguments)
{
    const QByteArray first = arguments.value(0);
    const auto name = [&] { return NameFromElsewhere(NameFromNative(first), "/"); };
    switch (message) {
    case CommandMessage:
        return AnswerCommand(player, first, arguments.value(1).toInt());
    case EndedMessage:
        if (player.Playback->Graph())
            player.Playback->PlaybackEnded();
        break;
    case AddFileMessage:
        if (!first.isEmpty())
            player.Queue->Add({ name() });
        break;
    case OpenTextMessage:
        if (!first.isEmpty())
            player.Queue->Open({ { name() } });
        break;
    case ScreenCommandMessage:
        player.Menus->ClickMenuItemByTag("ScreenControlMenu", first.toInt());
        break;
    case SetTitleMessage:
        player.Opening->SetTitle(TextFromFile(first).trimmed());
        break;
    case PlayProgramFolderMessage:
        OpenFolder(player, ProgramFolder(), true, TFolderUse::PlayByMode);
        break;
    default:
        break;
    }
    return "0";
}

void OpenLink(TPlayer& player, const QString& target)
{
    const QString scheme = QUrl(target).scheme();
    const TFileTypeOptions& types = player.Options<TFileTypeOptions>();
    const QStringList media = SplitNames(QString(types.Video.Extensions) + u';' + types.Audio.Extensions);
    if (scheme == u"http" || scheme == u"https")
        player.Queue->Open({ { target } });
    else if ((scheme.isEmpty() || scheme == u"file") && !target.startsWith(u"//")
        && media.contains(ExtensionOfFile(target).mid(1), Qt::CaseInsensitive))
        player.Queue->Open({ { NameFromElsewhere(target, "/") } });
}
