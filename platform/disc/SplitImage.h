// A CD whose CUE sheet names several images, one for each song or so: libcdio reads but one. Only its songs are read.
#pragma once

#include "platform/disc/RawDisc.h"
#include "platform/filters/PatientFile.h"

#include <map>

class SplitImage {
public:
    static std::unique_ptr<SplitImage> Open(const QString& sheet); // null: it names one image, or no such ones

    const std::vector<CDTrack>& Tracks() const { return tracks; }
    CDText Text(int track) const;
    bool ReadSound(int64_t sector, std::span<std::byte> to);

private:
    struct Part {
        QString Name;
        int64_t Start = 0, End = 0; // in sectors of the whole
    };

    bool AddPart(const QString& fileName);

    std::vector<Part> parts;
    std::unique_ptr<PatientFile> file; // of the part that was read last
    const Part* openPart = nullptr;
    std::vector<CDTrack> tracks;
    std::map<int, CDText> texts; // by tracks; 0: of the whole
};
