// Snapshots, recordings and copies of what plays.
#pragma once

#include "commands/MenuNode.h"

TMenuNode CaptureSetMenu(TPlayer& player);
