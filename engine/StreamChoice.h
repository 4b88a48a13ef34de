// Which of several sound tracks plays, when a person's wishes decide. Else the splitter has begun with the right one.
#pragma once

#include <QStringList>

class TPlayback;
struct TPlayer;

struct TStreamWishes {
    QStringList AudioLangs;     // best first, in any case
    size_t AddedFiles = 0;      // more sound, behind that of the item: the first of them is heard
    int AudioIndex = -1;        // when no language fits: 0 is the first sound track; -1: the file's own choice
    bool MayBeginLater = false; // else the film would be silent until then
};

void ChooseStreams(TPlayback& playback, const TStreamWishes& wishes);

// A person has chosen this one. Later films begin with theirs in its language, over a restart too, or, where they tell
// none, with that of its number.
void RememberSoundTrack(TPlayer& player, int index);
// Plays it, and remembers it. False: it can't now, which has been said.
bool ChangeSoundTrack(TPlayer& player, int index);
