// FLV on the disk. A recording that broke off, or is still being written, doesn't state its length, and libavformat
// would read all that lies before a place. Both are found by the times of the tags.
#pragma once

#include "platform/filters/Container.h"

class FlvFilm : public Container {
public:
    explicit FlvFilm(std::unique_ptr<OpenedFilm> film);

protected:
    bool Jump(Time position, KeyFrame which) override;

private:
    void ListKeyFramesAround(int64_t time);

    bool breaksOff = false;
    bool hasGaps = false; // in the index: it only has what was sought or read
};
