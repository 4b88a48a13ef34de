// The part of the sound menu that tells the audio transform what to do, with its commands and the skin's sliders.
#pragma once

#include "commands/MenuNode.h"

TMenuNode::TRows AudioEffectRows(TPlayer& player);
TMenuNode::TRows AudioChannelRows(TPlayer& player); // both channels, or one of them on both sides
