/*
 * Makes a filter of a byte source that a derived class opens. Load opens it, tries one byte, looks
 * for the format and sets the stream; the same source also serves as a QIODevice for SourceStream.
 * Filter and stream share a TWait, which knows the source that may be waiting now and whether the
 * reader has been left. Interrupts go through it, also while Open is still at work.
 */
#include "sources/readers/ByteSourceReader.h"

#include "platform/graph/Formats.h"
#include "sources/readers/FormatSniffer.h"

namespace {

class TSourceDevice : public QIODevice {
public:
    explicit TSourceDevice(std::shared_ptr<IByteSource> source)
        : source(std::move(source))
    {
        open(ReadOnly | Unbuffered);
    }
    qint64 size() const override { return source->Size(); }

protected:
    // The source reports a failure by an exception, while a QIODevice has to answer -1.
    qint64 readData(char* data, qint64 length) override
    try {
        return qint64(source->ReadAt(pos(), std::as_writable_bytes(std::span(data, size_t(length)))));
    } catch (const EReadFailed&) {
        return -1;
    }
    qint64 writeData(const char*, qint64) override { return -1; }

private:
    const std::shared_ptr<IByteSource> source;
};

} // namespace

// Whoever waits is freed here.
struct TByteSourceReader::TWait {
    // The lock is held during the call, so Keep can't exchange the source meanwhile.
    void Interrupt(bool interrupted)
    {
        std::lock_guard hold(lock);
        if (source)
            source->Interrupt(interrupted || isLeft);
    }

    std::mutex lock; // guards what follows
    std::shared_ptr<IByteSource> source;
    bool isLeft = false; // interrupted for good
};

// What stands before the container is left out.
class TByteSourceReader::TStream : public TAsyncStream {
public:
    TStream(std::shared_ptr<TWait> wait, std::shared_ptr<IByteSource> source, int64_t base)
        : wait(std::move(wait))
        , source(std::move(source))
        , base(base)
    {
    }

    Result Read(int64_t position, std::span<std::byte> to, size_t& actual) override
    try {
        actual = source->ReadAt(base + position, to);
        return S_OK;
    } catch (const EReadFailed&) {
        return E_FAIL;
    }

    int64_t Size(int64_t& available) override { return available = source->Size() - base; }
    // Asking the source directly would pass by `isLeft`, and the end of a flush would free a
    // reader that has been left.
    void Interrupt(bool interrupted) override { wait->Interrupt(interrupted); }

private:
    const std::shared_ptr<TWait> wait;
    const std::shared_ptr<IByteSource> source;
    const int64_t base;
};

TByteSourceReader::TByteSourceReader()
    : wait(std::make_shared<TWait>())
{
}

Result TByteSourceReader::Load(const QString& name, const MediaType* given)
try {
    fileName = name;
    // Open may have guarded other sources on its way, such as one that it reads from. Guarding the
    // result makes it the one that interrupts reach from now on.
    const std::shared_ptr<IByteSource> source = Guard(Open(name));
    std::byte first {};
    // If this throws, Load ends with that outcome and no stream is set.
    source->ReadAt(0, { &first, 1 }); // says why where there is nothing
    const TSniffedFormat found = given ? TSniffedFormat {} : SniffFormat(*source);
    SetStream(std::make_unique<TStream>(wait, source, found.Base),
        given ? *given : MediaType { MEDIATYPE_Stream, found.Subtype, GUID_NULL, true, 1, true, {} });
    device = std::make_unique<TSourceDevice>(source);
    // An interrupt needn't have made a read fail, so it is asked for here too.
    std::lock_guard hold(wait->lock);
    return wait->isLeft ? E_ABORT : S_OK;
} catch (const EOpenFailed& error) {
    return error.Outcome;
} catch (const EReadFailed&) {
    return E_FAIL;
}

void TByteSourceReader::Interrupt()
{
    {
        // The lock must be given back before the call below, which takes it again: a std::mutex
        // can't be locked twice by one thread.
        std::lock_guard hold(wait->lock);
        wait->isLeft = true;
    }
    wait->Interrupt(true);
}

QIODevice* TByteSourceReader::SourceStream()
{
    std::lock_guard hold(wait->lock);
    // A device exists only after Load has kept a source, so `source` isn't null where it is asked.
    return device && wait->source->Supply() != TSupply::Arriving ? device.get() : nullptr;
}

// A source that comes after Interrupt has missed it. The call below makes up for that, so an Open
// that goes from one source to the next is stopped at each.
void TByteSourceReader::Keep(std::shared_ptr<IByteSource> source)
{
    {
        std::lock_guard hold(wait->lock);
        wait->source = std::move(source);
    }
    wait->Interrupt(false); // for good, if it has been left
}
