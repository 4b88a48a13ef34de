// MPEG transport and program streams on the disk. Where recordings were joined, or something was cut out of them, their
// times jump, and the last one says little about the length. So these spots are found when the film is opened.
#pragma once

#include "platform/filters/Container.h"

class MpegFilm : public Container {
public:
    using Container::Container;

protected:
    void FindJumps() override;
    bool GoTo(Time position, KeyFrame which) override;

private:
    struct Place {
        int64_t Byte = 0;
        Time At = 0; // by the file's own times
    };
    std::optional<Place> PlaceBehind(int64_t byte) const;
    bool SeemsToJump(int64_t total) const;
    Time ShiftAcross(Place low, Place high, Time shift);
};
