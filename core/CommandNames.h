// What skins, key maps and language files call the player's actions, as numbers. Names ignore case and the blanks
// around them; an unknown name is -1.
#pragma once

#include <QString>

int CommandNumberByName(QStringView name); // "PlayPlayCmd"
bool IsSubMenuCommand(int command);        // opens a popup menu instead of doing something

// What a skin's sliders, track bars and labels show.
int SliderKindByName(QStringView name);   // "SliderVolume"
int TrackBarKindByName(QStringView name); // "TrackBarEQ1"; the names of sliders count too
int LabelKindByName(QStringView name);    // "LabelTitle"
