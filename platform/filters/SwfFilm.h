// It has no key frames, so every place in it is reached from its start.
#pragma once

#include "platform/filters/Container.h"

class SwfFilm : public Container {
public:
    explicit SwfFilm(std::unique_ptr<OpenedFilm> film);
    std::optional<Time> Seek(Time position, KeyFrame which) override;
};
