// A file, a pipe or a device that is read ahead by a thread of its own, so that a file system that hangs holds up
// only that thread: whoever waits for it can be freed at any time. Several threads may read, and the file may grow.
#pragma once

#include "platform/graph/Result.h"

#include <QString>

#include <memory>
#include <span>

class PatientFile {
public:
    PatientFile();
    ~PatientFile(); // never waits; a thread stuck in a system call is left alone with what it holds

    // S_OK, VFW_E_NOT_FOUND, E_ACCESSDENIED, E_INVALIDARG for a folder, or E_ABORT.
    Result Open(const QString& name);

    // Waits until the bytes are there. Fewer than asked for: the file ends there, for now.
    Result Read(int64_t position, std::span<std::byte> to, size_t& actual);

    // From now on a spot that can't be read, as on a scratched disc, is full of zeros where something follows it. For who
    // plays the file; who copies it wants to know.
    void PassOverSpots();

    int64_t Size() const; // at the last look; -1: a pipe. Never waits.
    bool CanSeek() const;

    // At the last look. Only its owner learns that another program has it open for writing; once that has let go, the
    // file is a plain one, and Size has all of it. Gone: its disk was pulled out, so reads fail everywhere.
    enum class Kind { Plain, BeingWritten, PipeOrDevice, Gone };
    Kind GetKind() const;

    // Until it is taken back every call that waits, or would wait, answers E_ABORT.
    void Interrupt(bool interrupted);

private:
    struct Shared;
    std::shared_ptr<Shared> shared;
};

// The start was readable once, and a scratch elsewhere doesn't change that: else the disk was pulled out.
bool IsStartReadable(int file);

// A reader whose bytes are those of such a file.
class IReadsFile {
public:
    virtual ~IReadsFile() = default;
    virtual PatientFile::Kind FileKind() const = 0;
    virtual void PassOverSpots() = 0;
};
