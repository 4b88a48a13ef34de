#include "capture/television/Television.h"

TTelevision::TTelevision(TPlayer& player)
    : TPlayerListener(player.Listeners)
    , player(player)
{
    player.Television = this;
}

TTelevision::~TTelevision() { player.Television = nullptr; }
