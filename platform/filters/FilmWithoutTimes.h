// Bare H.264, HEVC or VVC, as cameras save it. Such pictures only follow each other, and libavformat can't go back to
// one. So their times are counted, and the key frames that were read lead to a place.
#pragma once

#include "platform/filters/Container.h"

template <class Kind> // Container, or ArrivingFilm
class FilmWithoutTimes : public Kind {
public:
    using Kind::Kind;

protected:
    int ReadPacket(AVPacket& packet) override;
    bool NoteProgress(const AVPacket& packet) override;
    bool Jump(Time position, Container::KeyFrame which) override;

private:
    bool GoToKeyFrame(Time position);

    using Kind::context, Kind::ForgetEnd, Kind::ForgetRead, Kind::GuessDuration, Kind::mainStream, Kind::StartTime,
        Kind::TimeOf;

    int64_t nextTime = 0;              // of the stream
    std::map<Time, int64_t> keyFrames; // where they stand, in bytes
};
