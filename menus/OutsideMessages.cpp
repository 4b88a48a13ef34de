#include "menus/OutsideMessages.h"

#include "engine/Player.h"
#include "platform/text/FileName.h"
#include "plugins/PlugIns.h"
#include "plugins/messages/OutsideDoor.h"

QString AnswerMessage(TPlayer& player, int message, const QByteArrayList& arguments)
{
    return NameFromNative(player.PlugIns->Door->Answer(message, arguments.join(' ')));
}
