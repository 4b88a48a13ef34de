// Lists of file types, as settings store them: "MP3;AAC;WAV", with or without "*." before each.
#pragma once

#include <QString>
#include <QStringView>

// Whether an extension ("mp3", ".mp3" or "*.mp3") is in the list. "?" and "*" in the list are wild, case is ignored.
bool MatchesExtensionMask(QStringView maskList, QStringView extension);

bool IsSkinFile(QStringView name); // "Name.vsf"
