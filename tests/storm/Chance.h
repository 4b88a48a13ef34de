#pragma once

#include <random>

// The same seed gives the same choices everywhere.
class TChance {
public:
    explicit TChance(unsigned seed)
        : random(seed)
    {
    }
    int Below(int count) { return int(random() % unsigned(count)); }
    bool Once(int outOf) { return Below(outOf) == 0; }
    template <class List> auto& AnyOf(List&& list) { return list[size_t(Below(int(std::size(list))))]; }

private:
    std::mt19937 random;
};
