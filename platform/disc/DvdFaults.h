// libdvdnav ends the program where a damaged disc's commands make no sense, and follows them for ever where they lead
// in a circle. Between the two ends of a guard it throws instead. Who catches that lets go of the disc, and never calls
// the library with it again, not even to close it.
#pragma once

struct DvdFault { };

class DvdGuard {
public:
    DvdGuard();
    ~DvdGuard();
    DvdGuard(const DvdGuard&) = delete;
    DvdGuard& operator=(const DvdGuard&) = delete;
};
