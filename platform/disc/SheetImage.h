// A CD that lies in files, as its CUE sheet describes it: one image, or one for each song or so. Sheets come from
// strangers, and libcdio trusts them, so it reads nothing but drives.
#pragma once

#include "platform/disc/RawDisc.h"
#include "platform/filters/PatientFile.h"

#include <map>

class SheetImage {
public:
    static std::unique_ptr<SheetImage> Open(const QString& sheet); // null: it describes no CD, or an image is missing

    const std::vector<CDTrack>& Tracks() const { return tracks; }
    CDText Text(int track) const;
    bool Read(int64_t sector, std::span<std::byte> to); // whole sectors

private:
    struct Part {
        QString Name;
        bool IsSwapped = false;     // the high byte of each sample goes first
        int64_t Start = 0, End = 0; // in sectors of the whole
    };

    bool AddPart(const QString& name, const QString& kind, const QString& sheet);

    std::vector<Part> parts;
    std::unique_ptr<PatientFile> file; // of the part that was read last
    const Part* openPart = nullptr;
    std::vector<CDTrack> tracks;
    std::map<int, CDText> texts; // by tracks; 0: of the whole
};
