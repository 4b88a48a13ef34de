// A station puts its titles between pieces of sound, when it is asked for them ("Icy-MetaData:1"): after every so many
// bytes comes one that counts blocks of 16 bytes with text, and then those.
#pragma once

#include "sources/network/Incoming.h"

#include <QString>

#include <functional>

class TStationTitles : public IIncoming {
public:
    TStationTitles(IIncoming& from, int64_t interval, std::function<void(const QString&)> onTitle) // 0: there are none
        : from(from)
        , interval(interval)
        , left(interval)
        , onTitle(std::move(onTitle))
    {
    }

    size_t Recv(std::span<char> to) override; // the sound alone

private:
    bool ReadTitle();

    TIncomingReader from;
    const int64_t interval;
    int64_t left; // of the sound, up to the next title
    const std::function<void(const QString&)> onTitle;
};
