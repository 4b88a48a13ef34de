// menus/OutsideMessages.h
// What other programs of the same user, and the pages in a skin, may ask of the player. Only numbers and text come in.
#pragma once

#include <QByteArrayList>
#include <QString>

struct TPlayer;

enum TOutsideMessage { // and their arguments
    EndedMessage = 2,
    AddFileMessage = 100,        // a name
    ScreenCommandMessage = 1207, // the Tag of a row of the screen menu
    SetTitleMessage = 1250,      // the title
    PlayProgramFolderMessage = 1260,
    OpenTextMessage = 1300, // a name
    CommandMessage = 22000, // a command's name or number, or a query's code; a number
};

QString AnswerMessage(TPlayer& player, int message, const QByteArrayList& arguments); // a number, or a name

void OpenLink(TPlayer& player, const QString& target); // what follows "vtl:"; only media files and web addresses
