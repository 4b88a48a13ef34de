#pragma once

#include <QString>

#include <optional>

// What the text of an audio CD says of a track (platform/disc/DiscTrack.h).
struct TCDTrackInfo {
    QString Title, Artist, TrackNo;
};
std::optional<TCDTrackInfo> GetCDTrackInfo(
    const QString& fileName); // none: there is no such track. It waits for the drive.
