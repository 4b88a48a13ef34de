#pragma once

#include <QString>

#include <functional>

struct TPlayer;

// What the playlist calls to have an entry's tags read. However many it asks for, one worker reads them, and their
// titles and lengths come back a few at a time.
std::function<void(const QString& fileName, bool isWish)> MakeTagReader(TPlayer& player);
