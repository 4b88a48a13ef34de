#include "engine/Listeners.h"

TPlayerListener::TPlayerListener(TListeners& listeners)
    : listeners(listeners)
{
    listeners.all.push_back(this);
}

TPlayerListener::~TPlayerListener() { *std::ranges::find(listeners.all, this) = nullptr; }
