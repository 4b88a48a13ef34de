// How stations name what they play.
#pragma once

#include <QString>

#include <optional>

// "StreamTitle='Don't Stop';StreamUrl='';" Empty: no song any more. Nothing: it doesn't say.
std::optional<QString> StreamTitleIn(const QByteArray& text);

// Its own name, from the headers of its answer.
QString StationName(const QByteArray& name, const QByteArray& description);
