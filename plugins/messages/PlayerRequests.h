// What the parts above this room answer to plug-ins and other programs. docs/plug-ins.md lists the numbers.
#pragma once

#include <cstdint>

class QString;
class TPlugInMessages;
struct TPlayer;

void AddPlayerRequests(TPlugInMessages& messages, TPlayer& player); // playing, the playlist, places of files
void AddTitleRequests(TPlugInMessages& messages, TPlayer& player);  // 297 and 298
void AddWindowMessages(TPlugInMessages& messages, TPlayer& player); // VTL_USER + n, and the buttons of VTL_COMMAND

// VTL_PLAYER_COMMAND: a command by its number, or one of commands/QueryCodes.h with a number or a record.
intptr_t SendCommand(TPlayer& player, int code, intptr_t argument);

// VTL_OPEN: a file, or "D:\" for the disc in that drive.
void OpenText(TPlayer& player, const QString& name);

// VTL_CAPTION: a closed caption joins the subtitles, where a person wants that.
void TakeCaption(TPlayer& player, const QString& text, int startMs);

// A block from malloc for who asked: the text's bytes, and zeros behind them. 0 for an empty text.
intptr_t BlockOf(const QString& text);
