// It has no key frames, so every place in it is reached from its start.
#pragma once

#include "platform/filters/Container.h"

class FlashMovie : public Container {
public:
    explicit FlashMovie(std::unique_ptr<OpenedFilm> film);
    std::optional<Time> Seek(Time position, KeyFrame which) override;
};
