// A CD as its drive reads it, or as a CUE sheet describes it: tracks of raw sectors. An audio CD has no file system,
// and of a video CD's films a mounted one gives only a part.
#pragma once

#include <QString>

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

struct CDTrack {
    int Number = 0;
    bool IsSound = false;
    int64_t Start = 0, End = 0; // in sectors
};

struct CDText {
    QString Title, Performer;
};

struct CDFilm {
    QString Place; // "/MPEGAV/AVSEQ01.DAT"
    int64_t Start = 0, End = 0;
};

// For one thread at a time. Each call may wait for the drive.
class RawDisc {
public:
    static std::unique_ptr<RawDisc> Open(const QString& place); // null: no CD is there
    ~RawDisc();

    const std::vector<CDTrack>& Tracks() const { return tracks; }
    const CDTrack* FindSound(int number) const; // that track; of one with data, the next with sound, if it is near
    CDText Text(int track) const;               // 0: of the whole disc
    std::vector<CDFilm> Films();                // of a video CD, in the order in which it plays

    static constexpr int SectorSize = 2352;
    static constexpr int SectorsOfSecond = 75;

    // `to` has room for whole sectors. False: one of them can't be read. Of a film's sector a drive leaves out the
    // first 16 bytes, which say where it lies.
    bool ReadSound(int64_t sector, std::span<std::byte> to);
    bool ReadFilm(int64_t sector, std::span<std::byte> to);

private:
    struct Handle;
    explicit RawDisc(std::unique_ptr<Handle> handle);

    const std::unique_ptr<Handle> handle;
    std::vector<CDTrack> tracks;
};
