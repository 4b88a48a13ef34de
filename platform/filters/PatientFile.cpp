#include "platform/filters/PatientFile.h"

#include "platform/text/FileName.h"
#include "platform/text/Log.h"

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <condition_variable>
#include <csignal>
#include <cstring>
#include <deque>
#include <list>
#include <mutex>
#include <optional>
#include <thread>
#include <vector>

#include <fcntl.h>
#include <linux/magic.h>
#include <sys/stat.h>
#include <sys/statfs.h>
#include <sys/sysmacros.h>
#include <unistd.h>

namespace {

constexpr size_t fileBlock = 256 * 1024;
constexpr size_t pipeBlock = 32 * 1024; // a slow writer is heard soon
constexpr size_t keptBlocks = 8;
constexpr auto lookAgain = std::chrono::milliseconds(500); // at a file that may grow or be filled in
constexpr auto untilServerIsBack = std::chrono::seconds(60);
constexpr int64_t page = 4096;
constexpr auto longTry = std::chrono::milliseconds(300);
constexpr auto untilSpotIsPassed = std::chrono::seconds(20); // a drive may try each place for seconds

struct Block {
    int64_t start = 0;
    size_t length = 0; // less than its room: the file ended there when it was read
    std::vector<std::byte> bytes;
    Result outcome = S_OK; // of the read behind its last byte
    std::chrono::steady_clock::time_point readAt;
};

Result ResultOf(int error)
{
    switch (error) {
    case ENOENT:
    case ENOTDIR:
        return VFW_E_NOT_FOUND;
    case EACCES:
    case EPERM:
        return E_ACCESSDENIED;
    default:
        return E_FAIL;
    }
}

// A lease for reading is refused while anyone may write. Should a writer come in the moment for which it is held, the
// kernel's signal is one that nobody minds.
bool IsBeingWritten(int file)
{
    if (fcntl(file, F_SETSIG, SIGURG) < 0)
        return false;
    if (fcntl(file, F_SETLEASE, F_RDLCK) < 0)
        return errno == EAGAIN;
    fcntl(file, F_SETLEASE, F_UNLCK);
    return false;
}

bool IsOnServer(int file)
{
    struct statfs place { };
    struct stat about { };
    if (fstatfs(file, &place) < 0 || fstat(file, &about) < 0)
        return false;
    switch (uint32_t(place.f_type)) {
    case NFS_SUPER_MAGIC:
    case SMB_SUPER_MAGIC:
    case CIFS_SUPER_MAGIC:
    case SMB2_SUPER_MAGIC:
    case CEPH_SUPER_MAGIC:
    case AFS_SUPER_MAGIC:
    case AFS_FS_MAGIC:
    case V9FS_MAGIC:
        return true;
    case FUSE_SUPER_MAGIC:
        return major(about.st_dev) == 0; // a disk has a number
    default:
        return false;
    }
}

} // namespace

bool IsStartReadable(int file)
{
    char byte = 0;
    posix_fadvise(file, 0, fileBlock, POSIX_FADV_DONTNEED); // what the system has kept doesn't count
    return pread(file, &byte, 1, 0) >= 0;
}

struct PatientFile::Shared {
    std::mutex lock;
    std::condition_variable changed;

    // Guarded by lock.
    QByteArray name;
    bool isLeft = false; // by its owner
    bool isInterrupted = false;
    std::optional<Result> opened;
    bool canSeek = true;
    Kind kind = Kind::Plain;
    int64_t size = 0;
    bool wantsLook = false;
    std::chrono::steady_clock::time_point lookedAt;
    std::deque<int64_t> wanted;   // starts of blocks for which somebody waits
    std::optional<int64_t> ahead; // the one that will be wanted next
    std::list<Block> blocks;      // the latest first
    int64_t pipeEnd = 0;
    bool passesOver = false;

    // The reading thread only.
    int file = -1;
    bool isOnServer = false;
    bool isGone = false;
    bool readsSinglePages = false;
    int64_t spotStart = 0, spotEnd = 0; // the last that was passed over

    ~Shared()
    {
        if (file >= 0)
            close(file);
    }

    size_t BlockSize() const { return canSeek ? fileBlock : pipeBlock; }

    Block* Find(int64_t start)
    {
        const auto found = std::find_if(blocks.begin(), blocks.end(), [&](const Block& b) { return b.start == start; });
        return found == blocks.end() || IsStale(*found) ? nullptr : &*found;
    }

    bool IsStale(const Block& block) const
    {
        return kind == Kind::BeingWritten && std::chrono::steady_clock::now() - block.readAt > lookAgain;
    }

    Result OpenNow(const QByteArray& path)
    {
        file = open(path.constData(), O_RDONLY | O_CLOEXEC);
        if (file < 0)
            return ResultOf(errno);
        struct stat about { };
        if (fstat(file, &about) < 0)
            return ResultOf(errno);
        if (S_ISDIR(about.st_mode))
            return E_INVALIDARG;
        isOnServer = IsOnServer(file);
        const bool seekable = lseek(file, 0, SEEK_CUR) >= 0;
        const int64_t length = S_ISREG(about.st_mode) || !seekable ? about.st_size : lseek(file, 0, SEEK_END);
        const Kind found = !S_ISREG(about.st_mode) ? Kind::PipeOrDevice
            : IsBeingWritten(file)                 ? Kind::BeingWritten
                                                   : Kind::Plain;
        std::lock_guard hold(lock);
        kind = found;
        canSeek = seekable;
        size = seekable ? length : -1;
        return S_OK;
    }

    // True: a block that can't be read is asked for again. A server may come back, and a connection be made anew: then
    // what was opened over the old one may stay useless.
    bool WaitForServer(int failures)
    {
        if (!isOnServer || isGone)
            return false;
        const auto until = std::chrono::steady_clock::now() + untilServerIsBack;
        while (!IsStartReadable(file)) {
            std::unique_lock hold(lock);
            if (changed.wait_for(hold, lookAgain, [this] { return isLeft; })
                || std::chrono::steady_clock::now() > until)
                return false;
            const QByteArray path = name;
            hold.unlock();
            int again = open(path.constData(), O_RDONLY | O_CLOEXEC);
            // GNOME's shares answer with the useless old file until nobody has it open. This one can't be read either.
            if (again < 0 && errno == EIO)
                again = open("/", O_PATH | O_CLOEXEC);
            if (again >= 0) {
                dup3(again, file, O_CLOEXEC);
                close(again);
            }
            failures = 1;
        }
        return failures == 1;
    }

    // The system reads many pages at once, and gives up all of them for one. False: it doesn't any more.
    bool TurnToSinglePages()
    {
        if (std::exchange(readsSinglePages, true))
            return false;
        posix_fadvise(file, 0, 0, POSIX_FADV_RANDOM);
        posix_fadvise(file, 0, 0, POSIX_FADV_DONTNEED);
        return true;
    }

    bool MayPassOver()
    {
        std::lock_guard hold(lock);
        return passesOver && !isLeft;
    }

    // Looks for its end in ever longer steps. False: nothing behind it can be read, or nobody wants it. A short rest of
    // the file is a spot too, since a film's index may lie there.
    bool FindSpot(int64_t start, int64_t step)
    {
        constexpr int64_t shortRest = 1 << 20;
        const int64_t fileEnd = lseek(file, 0, SEEK_END);
        const auto until = std::chrono::steady_clock::now() + untilSpotIsPassed;
        char byte = 0;
        for (; MayPassOver(); step *= 2) {
            const int64_t end = std::min((start + step) / page * page, fileEnd);
            const bool isRest = end == fileEnd && end > start && end - start <= shortRest;
            if (isRest || pread(file, &byte, 1, end) > 0) {
                Log("Passes over ", end - start, " bytes");
                spotStart = start;
                spotEnd = end;
                return true;
            }
            if (end == fileEnd || std::chrono::steady_clock::now() > until)
                return false;
        }
        return false;
    }

    // A drive that tries for long isn't asked for each page.
    bool PassOver(int64_t start, bool isSlow)
    {
        constexpr int64_t longStep = 128 * 1024;
        return MayPassOver() && ((!isSlow && TurnToSinglePages()) || FindSpot(start, isSlow ? longStep : page));
    }

    // Without the lock: this is where a file system may hang.
    Result Fill(Block& block, bool seekable, size_t room)
    {
        block.bytes.resize(room);
        int failures = 0;
        while (block.length < room) {
            const int64_t at = block.start + int64_t(block.length);
            if (at >= spotStart && at < spotEnd) {
                block.length = size_t(std::min(spotEnd - block.start, int64_t(room)));
                continue;
            }
            const auto from = std::chrono::steady_clock::now();
            const ssize_t got = seekable ? pread(file, block.bytes.data() + block.length, room - block.length, at)
                                         : read(file, block.bytes.data() + block.length, room - block.length);
            if (got < 0 && errno == EINTR)
                continue;
            if (got < 0) {
                const Result result = ResultOf(errno);
                const bool isSlow = std::chrono::steady_clock::now() - from > longTry;
                Log("Can't read at byte ", at, ": ", result);
                if (seekable && WaitForServer(++failures))
                    continue;
                isGone = seekable && !IsStartReadable(file);
                if (seekable && !isGone && PassOver(at, isSlow))
                    continue;
                return result;
            }
            if (got == 0)
                break;
            block.length += size_t(got);
        }
        return S_OK;
    }

    bool IsWanted(int64_t start) const { return std::ranges::count(wanted, start) > 0; }

    void NoteRead(int64_t start, bool isWanted)
    {
        if (isWanted)
            std::erase(wanted, start);
        else
            ahead.reset();
        changed.notify_all();
    }

    // Some servers are asked anew each time, which takes as long as reading.
    bool NeedsLook(bool isWhole) const
    {
        return !isWhole || kind == Kind::BeingWritten || std::chrono::steady_clock::now() - lookedAt > lookAgain;
    }

    // The writer's last bytes are there when it has let go, so the size comes after that question.
    void Look(std::unique_lock<std::mutex>& hold)
    {
        const bool wasWritten = kind == Kind::BeingWritten;
        hold.unlock();
        const bool isWritten = wasWritten && IsBeingWritten(file);
        struct stat about { };
        const bool isKnown = fstat(file, &about) == 0 && S_ISREG(about.st_mode);
        hold.lock();
        if (isGone)
            kind = Kind::Gone;
        else if (wasWritten && !isWritten)
            kind = Kind::Plain;
        if (isKnown)
            size = about.st_size;
        lookedAt = std::chrono::steady_clock::now();
    }

    void Work()
    {
        std::unique_lock hold(lock);
        const QByteArray path = name;
        hold.unlock();
        const Result result = OpenNow(path);
        hold.lock();
        opened = result;
        changed.notify_all();
        while (Succeeded(result)) {
            changed.wait(hold, [this] { return isLeft || !wanted.empty() || ahead || wantsLook; });
            if (isLeft)
                return;
            const bool seekable = canSeek;
            const size_t room = BlockSize();
            if (wanted.empty() && !ahead) {
                Look(hold);
                wantsLook = false;
                continue;
            }
            const bool isWanted = !wanted.empty();
            Block block;
            block.start = isWanted ? wanted.front() : *ahead;
            const Block* present = Find(block.start);
            if (present && (!isWanted || present->length == room)) { // read ahead meanwhile
                NoteRead(block.start, isWanted);
                continue;
            }
            hold.unlock();
            block.outcome = Fill(block, seekable, room);
            hold.lock();
            if (seekable && NeedsLook(block.length == room))
                Look(hold);
            block.readAt = std::chrono::steady_clock::now(); // a slow look mustn't make it stale for who waits
            if (!seekable)
                pipeEnd = block.start + int64_t(block.length);
            const int64_t start = block.start;
            blocks.remove_if([&](const Block& old) { return old.start == start; });
            blocks.push_front(std::move(block));
            if (blocks.size() > keptBlocks)
                blocks.pop_back();
            NoteRead(start, isWanted);
        }
    }
};

PatientFile::PatientFile()
    : shared(std::make_shared<Shared>())
{
}

PatientFile::~PatientFile()
{
    std::lock_guard hold(shared->lock);
    shared->isLeft = true;
    shared->isInterrupted = true;
    shared->changed.notify_all();
}

Result PatientFile::Open(const QString& name)
{
    auto& s = *shared;
    std::unique_lock hold(s.lock);
    if (!s.name.isEmpty())
        return VFW_E_WRONG_STATE;
    s.name = NativeName(name);
    std::thread([shared = shared] { shared->Work(); }).detach();
    s.changed.wait(hold, [&] { return s.opened || s.isInterrupted; });
    return s.opened ? *s.opened : E_ABORT;
}

Result PatientFile::Read(int64_t position, std::span<std::byte> to, size_t& actual)
{
    actual = 0;
    auto& s = *shared;
    std::unique_lock hold(s.lock);
    if (!s.opened || Failed(*s.opened) || position < 0)
        return E_FAIL;
    const int64_t step = int64_t(s.BlockSize());
    bool isFresh = false; // the block at hand was read for this call
    while (actual < to.size()) {
        if (s.isInterrupted)
            return E_ABORT;
        const int64_t at = position + int64_t(actual);
        const int64_t start = at / step * step;
        const Block* block = s.Find(start);
        const int64_t within = at - start;
        if (block && within < int64_t(block->length)) {
            const size_t count = std::min(to.size() - actual, block->length - size_t(within));
            std::memcpy(to.data() + actual, block->bytes.data() + within, count);
            actual += count;
            isFresh = false;
            if (s.canSeek && block->length == size_t(step) && !s.Find(start + step)) {
                s.ahead = start + step;
                s.changed.notify_all();
            }
            continue;
        }
        // A short block may have grown meanwhile; what a pipe has given is gone.
        if (block && (isFresh || !s.canSeek))
            return S_OK;
        if (!s.canSeek && start != s.pipeEnd)
            return E_FAIL;
        if (!s.IsWanted(start))
            s.wanted.push_back(start);
        s.changed.notify_all();
        s.changed.wait(hold, [&] { return s.isInterrupted || !s.IsWanted(start); });
        if (const Block* read = s.Find(start);
            !s.isInterrupted && read && Failed(read->outcome) && within >= int64_t(read->length))
            return read->outcome;
        isFresh = true;
    }
    return S_OK;
}

void PatientFile::PassOverSpots()
{
    std::lock_guard hold(shared->lock);
    shared->passesOver = true;
}

int64_t PatientFile::Size() const
{
    std::lock_guard hold(shared->lock);
    if (shared->canSeek && std::chrono::steady_clock::now() - shared->lookedAt > lookAgain) {
        shared->wantsLook = true;
        shared->changed.notify_all();
    }
    return shared->size;
}

bool PatientFile::CanSeek() const
{
    std::lock_guard hold(shared->lock);
    return shared->canSeek;
}

PatientFile::Kind PatientFile::GetKind() const
{
    std::lock_guard hold(shared->lock);
    return shared->kind;
}

void PatientFile::Interrupt(bool interrupted)
{
    std::lock_guard hold(shared->lock);
    shared->isInterrupted = interrupted;
    shared->changed.notify_all();
}
