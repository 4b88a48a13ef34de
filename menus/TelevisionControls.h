// Television by the keypad and in the skin's labels, and the question which device is to be opened.
#pragma once

#include "commands/ShortCut.h"
#include "engine/Player.h"

class TTelevisionControls {
public:
    explicit TTelevisionControls(TPlayer& player); // before the menus, whose keys are asked later

private:
    bool TakeKey(TShortCut keys);
    bool AskForDevice(const TOpenRequest& request);
    void AddLabels();

    TPlayer& player;
    bool isAnswered = false; // the item that opens next was asked about
};
