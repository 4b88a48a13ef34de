// A DVD's title set: "VTS_01_1.VOB", "VTS_01_2.VOB" and so on, one behind the other.
#pragma once

#include "platform/filters/PatientFile.h"

#include <QString>

#include <cstddef>
#include <memory>
#include <mutex>
#include <vector>

// One file, in sectors of 2,048 bytes.
class TSectorFile {
public:
    static constexpr int64_t SectorSize = 2048;

    bool Open(const QString& fileName); // in place of the one before
    void Close();
    bool IsOpen() const { return file != nullptr; }

    int64_t SectorCount() const { return file ? file->Size() / SectorSize : 0; }
    size_t ReadSectors(int64_t first, std::span<std::byte> to); // how many whole ones were read
    void Interrupt(bool interrupted);                           // any thread

private:
    std::mutex lock; // guards what follows, which only the reading thread changes
    std::shared_ptr<PatientFile> file;
    bool isInterrupted = false;
};

class TVobFile {
public:
    // A piece with a clock of its own.
    struct TFilm {
        int64_t Start = 0, LastUnit = 0; // in sectors
    };

    // "VTS_01_0.IFO", or another file that begins as that does. False: it isn't one, or its set can't be read.
    bool Open(const QString& ifoName);

    int64_t Size() const { return end - start; }                // in sectors, without the menus
    const std::vector<TFilm>& Films() const { return films; }   // empty: they aren't one behind the other
    size_t ReadSectors(int64_t first, std::span<std::byte> to); // how many were read: fewer at the end of a file
    void Interrupt(bool interrupted) { file.Interrupt(interrupted); }

private:
    void ReadFilms(std::span<const std::byte> table);

    struct TPart {
        QString FileName;
        int64_t Start = 0, End = 0; // in sectors of the set
    };
    std::vector<TPart> parts;
    int64_t start = 0, end = 0; // of the titles
    std::vector<TFilm> films;
    TSectorFile file;
    const TPart* openPart = nullptr;
};
