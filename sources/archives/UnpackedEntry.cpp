#include "sources/archives/UnpackedEntry.h"

#include "platform/text/DesktopFolders.h"
#include "platform/text/Files.h"

#include <unistd.h>

namespace {

constexpr qsizetype blockSize = 1 << 20;

// For what memory won't hold. Throws ENotStored.
std::unique_ptr<QTemporaryFile> MakeFileFor(int64_t bytes)
{
    MakeFolders(CacheHome());
    auto file = std::make_unique<QTemporaryFile>(CacheHome() + "unpacked-XXXXXX");
    if (!file->open())
        throw ENotStored(false);
    if (!HasRoomFor(bytes, file->handle()))
        throw ENotStored(true);
    return file;
}

[[noreturn]] void FailToRead(const std::exception_ptr& problem)
try {
    std::rethrow_exception(problem);
} catch (const ENotStored& error) {
    throw EReadFailed(error.what());
} catch (...) {
    throw EReadFailed("the archive is damaged there");
}

} // namespace

ENotStored::ENotStored(bool isDiskFull)
    : runtime_error(isDiskFull ? "no room for what is unpacked" : "the folder for what is unpacked can't be written to")
    , IsDiskFull(isDiskFull)
{
}

class TUnpackedEntry::TTarget : public QIODevice {
public:
    explicit TTarget(TUnpackedEntry& entry)
        : entry(entry)
    {
        open(WriteOnly | Unbuffered);
    }
    bool isSequential() const override { return true; }

    std::exception_ptr Refusal; // why it took no more, unless nobody wants that

protected:
    qint64 readData(char*, qint64) override { return -1; }
    qint64 writeData(const char* data, qint64 length) override
    try {
        return entry.Append(QByteArrayView(data, length)) ? length : -1;
    } catch (const ENotStored&) {
        Refusal = std::current_exception();
        return -1;
    }

private:
    TUnpackedEntry& entry;
};

TUnpackedEntry::TUnpackedEntry(TUnpack unpack, int64_t announced, int64_t mostInMemory)
    : announced(announced)
    , mostInMemory(mostInMemory / blockSize * blockSize)
{
    worker = std::thread([this, unpack = std::move(unpack)] {
        std::exception_ptr thrown;
        TTarget target(*this);
        try {
            if (this->announced > this->mostInMemory) // who waits learns of it before the film begins
                (void)MakeFileFor(this->announced - this->mostInMemory);
            unpack(target);
        } catch (...) {
            thrown = std::current_exception();
        }
        std::lock_guard hold(lock);
        problem = target.Refusal ? target.Refusal : thrown;
        hasEnded = true;
        changed.notify_all();
    });
}

TUnpackedEntry::~TUnpackedEntry()
{
    {
        std::lock_guard hold(lock);
        isUnwanted = true;
    }
    worker.join();
}

int64_t TUnpackedEntry::Size()
{
    std::lock_guard hold(lock);
    return hasEnded ? end : std::max(announced, end);
}

TSupply TUnpackedEntry::Supply()
{
    std::lock_guard hold(lock);
    return hasEnded ? TSupply::AtHand : TSupply::Arriving;
}

void TUnpackedEntry::Interrupt(bool interrupted)
{
    std::lock_guard hold(lock);
    isInterrupted = interrupted;
    changed.notify_all();
}

void TUnpackedEntry::AwaitStart(int64_t bytes)
{
    std::unique_lock hold(lock);
    changed.wait(hold, [&] { return isInterrupted || hasEnded || end >= bytes; });
    if (problem && end < bytes)
        std::rethrow_exception(problem);
}

size_t TUnpackedEntry::ReadAt(int64_t position, std::span<std::byte> to)
{
    if (position < 0)
        return 0;
    std::unique_lock hold(lock);
    const auto wanted = int64_t(to.size());
    changed.wait(hold, [&] { return isInterrupted || hasEnded || end - wanted >= position; });
    if (isInterrupted)
        throw EReadFailed("interrupted");
    if (problem && position >= end)
        FailToRead(problem);
    const int64_t length = std::clamp<int64_t>(end - position, 0, wanted);
    int64_t had = 0;
    for (; had < length && position + had < mostInMemory;) {
        const int64_t at = position + had, within = at % blockSize;
        const int64_t part = std::min<int64_t>(length - had, blockSize - within);
        const QByteArray& block = blocks[size_t(at / blockSize)];
        std::copy_n(reinterpret_cast<const std::byte*>(block.constData()) + within, part, to.data() + had);
        had += part;
    }
    const int file = rest ? rest->handle() : -1;
    hold.unlock(); // the file only grows
    while (had < length) {
        const ssize_t got = pread(file, to.data() + had, size_t(length - had), position + had - mostInMemory);
        if (got <= 0)
            throw EReadFailed("the temporary file can't be read");
        had += got;
    }
    return size_t(length);
}

// False: nobody wants it any more. Throws ENotStored.
bool TUnpackedEntry::Append(QByteArrayView bytes)
{
    std::unique_lock hold(lock);
    while (!bytes.isEmpty() && !isUnwanted && end < mostInMemory) {
        if (blocks.empty() || blocks.back().size() == blockSize)
            blocks.emplace_back().reserve(announced > blockSize ? blockSize : 0);
        const qsizetype part = std::min(bytes.size(), blockSize - blocks.back().size());
        blocks.back().append(bytes.first(part));
        bytes = bytes.sliced(part);
        end += part;
    }
    if (!bytes.isEmpty() && !isUnwanted) {
        if (!rest) // an archive may have announced less
            rest = MakeFileFor(bytes.size());
        hold.unlock();
        if (!HasRoomFor(bytes.size(), rest->handle()) || rest->write(bytes.data(), bytes.size()) != bytes.size()
            || !rest->flush())
            throw ENotStored(true);
        hold.lock();
        end += bytes.size();
    }
    changed.notify_all();
    return !isUnwanted;
}
