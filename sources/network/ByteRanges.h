// Which bytes of a file have arrived.
#pragma once

#include <cstdint>
#include <map>

class TByteRanges {
public:
    void Add(int64_t from, int64_t to);
    void Remove(int64_t from, int64_t to);
    int64_t EndOf(int64_t position) const; // of the piece that holds it; `position` itself: it isn't there
    bool Has(int64_t from, int64_t to) const { return from >= to || EndOf(from) >= to; }
    int64_t Count() const { return count; }

private:
    std::map<int64_t, int64_t> pieces; // apart from each other: where each begins and ends
    int64_t count = 0;
};
