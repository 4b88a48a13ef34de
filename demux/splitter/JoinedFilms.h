// A reader whose bytes are several films, one behind the other, each with a clock of its own.
#pragma once

#include <cstdint>
#include <vector>

class IJoinedFilms {
public:
    virtual ~IJoinedFilms() = default;
    virtual std::vector<int64_t> FilmStarts() const = 0; // in bytes, from 0 on; empty: it is one film
};
