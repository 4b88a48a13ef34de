// A clip that isn't encoded can only begin with a key frame, which what plays has left behind. So the film is read once
// more, from there to where the player was heard of first.
#pragma once

#include "audio/SoundBlock.h"
#include "capture/recording/CodedPictures.h"

#include <functional>

struct TLeadWishes {
    QString FileName;                               // or its address; empty: there is nothing to read
    QString SoundFile = {};                         // that was added for its sound; empty: the film's own plays
    int SoundTrack = -1;                            // of that file's
    Time From = 0;                                  // the first position that is wanted
    Time SoundDelay = 0;                            // by which it is heard later than the file says
    std::function<void(TSoundBlock&)> Effects = {}; // null: none are recorded
};

struct TClipLead {
    std::vector<TCodedPicture> Pictures;
    std::vector<std::pair<TSoundBlock, Time>> Sound; // it may reach beyond them
};

// `next` is the first picture that came from what plays. Empty where the file doesn't lead to it.
TClipLead ReadClipLead(const TLeadWishes& wishes, const TCodedPicture& next);
