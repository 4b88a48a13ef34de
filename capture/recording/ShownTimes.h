// AVI has a place for every picture, in the order of decoding, and doesn't say when it is shown. FFmpeg knows that of
// those to which no other refers. Each of the rest is shown in the place of the next of its kind.
#pragma once

#include "capture/recording/CodedPictures.h"

class TShownTimes {
public:
    // Those whose time is known now, in their order. Who has a time keeps it.
    std::vector<TCodedPicture> Add(TCodedPicture picture);
    std::vector<TCodedPicture> Finish();

private:
    std::vector<TCodedPicture> TimedBy(int64_t nextPlace);

    std::vector<TCodedPicture> held;                     // the first one waits for its time
    bool isReordered = false;                            // else each is shown in its own place
    int64_t first = std::numeric_limits<int64_t>::max(); // place that was seen
};
