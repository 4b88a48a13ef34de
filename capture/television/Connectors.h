// The sockets of a card (IAMCrossbar::TKind, and those that are rarer), by their numbers.
#pragma once

#include <QString>

// As menus call it: "Video Tuner". Empty: no such kind.
QString PhysicalConnectorName(int kind);

// As the skin's labels call it: "Tuner", or its digit for a label of pictures. Empty: they don't know it.
QString ConnectorLabel(int kind, bool asNumber);

constexpr bool IsSoundConnector(int kind) { return kind >= 0x1000; }
