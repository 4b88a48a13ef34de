// What the pages in a skin may open.
#pragma once

#include <QString>

struct TPlayer;

void OpenLink(TPlayer& player, const QString& target); // what follows "vtl:"; only media files and web addresses
