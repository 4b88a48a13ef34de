// platform/filters/StreamTitle.h
// How stations name what they play.
#pragma once

#include <QString>

// "StreamTitle='Don't Stop';StreamUrl='';" Empty: it names none.
QString StreamTitleIn(const QByteArray& text);

// Its own name, from the headers of its answer.
QString StationName(const QByteArray& name, const QByteArray& description);
