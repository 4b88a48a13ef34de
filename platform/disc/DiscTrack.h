// Tracks of a CD are no files, and have names of their own: "/dev/sr0/Track03.cda", "/music/live.cue/Track03.cda",
// "/dev/sr0/MPEGAV/AVSEQ01.DAT". Lists from other systems say "CDA://D,3", where D is the first drive.
#pragma once

#include <QString>

#include <optional>

struct DiscTrack {
    QString Drive;  // a device or an image
    int Number = 0; // of a track with sound
    QString Film;   // else the place of a film on the disc

    QString Name() const;
};

bool IsDiscTrack(const QString& name);                       // looks at nothing but the name
std::optional<DiscTrack> FindDiscTrack(const QString& name); // may ask for the list of drives
