// menus/OutsideMessages.h
#pragma once

#include "menus/OpenLink.h"

#include <QByteArrayList>

QString AnswerMessage(TPlayer& player, int message, const QByteArrayList& arguments);
