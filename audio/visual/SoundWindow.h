// Stands between the sound's thread and one that draws. The first puts the stretch that is heard from now on; the
// second takes the part of it that sounds when it asks. Neither waits for more than a copy.
#pragma once

#include "audio/SoundBlock.h"
#include "platform/graph/Time.h"

class TSoundWindow {
public:
    void Put(const TSoundBlock& block);
    void FallSilent(); // a pause or a seek: what was put won't be heard

    // So many frames, or all that there are. Soon after the end of the stretch they are silent. False: nothing has
    // come.
    bool Take(size_t frames, TSoundBlock& window) const;

private:
    mutable std::mutex lock; // guards what follows
    TSoundBlock stretch;
    Time start = 0; // on the machine's clock
    bool isSilent = false;
};
