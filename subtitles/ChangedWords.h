// Which words of a caption a person has changed, and where they are written.
#pragma once

#include "subtitles/SubtitlePlaces.h"
#include "subtitles/SubtitleTrack.h"

struct TChangedWords {
    TFileSpot Old, New; // in the two texts
    bool HasOneStyle;   // the new ones look like the first of the old
};

// By their place. Where words were only added, a neighbour is among them.
std::vector<TChangedWords> ChangedWords(const TCaptionLine& before, const TCaptionLine& after);

// Where each character that a caption shows is written, among its tags and codes. Empty: it isn't written so.
std::vector<TFileSpot> FindCharacters(const QString& written, QStringView shown);
