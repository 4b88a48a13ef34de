/*
 * Offers a file, or a device that is handed over, as a stream whose type names its container. Load
 * wraps the file into a device, with a cache around it if one is wanted; Take looks for the format
 * and gives the stream to the base class. Reads then pass through TAsyncFileStream and
 * TDeviceSource to the device. Filter and stream share one TFile, so that an interrupt reaches a
 * read that waits.
 */
#include "sources/readers/AsyncFileReader.h"

#include "core/streams/CachedStream.h"
#include "filterbase/BuiltInFilters.h"
#include "platform/graph/Formats.h"
#include "platform/text/Files.h"
#include "sources/readers/FormatSniffer.h"

namespace {

class TPatientDevice : public QIODevice {
public:
    explicit TPatientDevice(std::shared_ptr<PatientFile> file)
        : file(std::move(file))
    {
        // QIODevice's own buffer would read more than was asked for.
        open(ReadOnly | Unbuffered);
    }
    qint64 size() const override { return file->Size(); }

protected:
    qint64 readData(char* data, qint64 length) override
    {
        size_t actual = 0;
        const Result result = file->Read(pos(), std::as_writable_bytes(std::span(data, size_t(length))), actual);
        // A failure must not look like 0 bytes, which TDeviceSource takes for the end.
        return Failed(result) ? -1 : qint64(actual);
    }
    qint64 writeData(const char*, qint64) override { return -1; }

private:
    const std::shared_ptr<PatientFile> file;
};

class TDeviceSource : public IByteSource {
public:
    explicit TDeviceSource(QIODevice& device)
        : device(device)
    {
    }
    int64_t Size() override { return device.size(); }

    size_t ReadAt(int64_t position, std::span<std::byte> to) override
    {
        size_t had = 0;
        // One read may bring less than was asked for: of 100 bytes perhaps 60, then 40. Only 0
        // bytes mean the end. A seek that fails gives 0 bytes and no exception.
        for (bool goesOn = device.seek(position); goesOn && had < to.size();) {
            const qint64 got = device.read(reinterpret_cast<char*>(to.data() + had), qint64(to.size() - had));
            if (got < 0)
                throw EReadFailed(device.errorString().toStdString());
            had += size_t(got);
            goesOn = got > 0;
        }
        return had;
    }

private:
    QIODevice& device;
};

} // namespace

struct TAsyncFileReader::TFile : PatientFile {
    std::atomic<bool> IsLeft { false }; // interrupted for good
};

// What stands before the container is left out.
class TAsyncFileReader::TAsyncFileStream : public TAsyncStream {
public:
    // `size` is taken from the member, as the parameter has been moved from; `source` must
    // therefore be declared before `size`.
    TAsyncFileStream(std::unique_ptr<QIODevice> device, int64_t base, std::shared_ptr<TFile> file)
        : source(std::move(device))
        , base(base)
        , file(std::move(file))
        , size(source->size())
    {
    }

    Result Read(int64_t position, std::span<std::byte> to, size_t& actual) override
    try {
        actual = TDeviceSource(*source).ReadAt(base + position, to);
        // Size may be called on any thread while a read uses the device, so it gets this atomic
        // copy and never asks the device itself.
        size = source->size(); // it may grow
        return S_OK;
    } catch (const EReadFailed&) {
        return E_FAIL;
    }

    // -1 stays -1, whatever the base: TAsyncIo then doesn't cut requests at an end.
    int64_t Size(int64_t& available) override { return available = size < 0 ? -1 : size - base; }

    // Once the filter has been left, the end of a flush can't let reads wait again.
    void Interrupt(bool interrupted) override
    {
        if (file)
            file->Interrupt(interrupted || file->IsLeft);
    }

private:
    const std::unique_ptr<QIODevice> source;
    const int64_t base;
    const std::shared_ptr<TFile> file; // null: a cache reads on during a flush
    std::atomic<int64_t> size;
};

TAsyncFileReader::TAsyncFileReader(int cacheOption)
    : cacheOption(cacheOption)
    , file(std::make_shared<TFile>())
{
}

Guid TAsyncFileReader::ClassId() const { return CLSID_AsyncFileReader; }

Result TAsyncFileReader::Load(const QString& name, const MediaType* type)
{
    fileName = name;
    const auto entry = LookAt(name);
    if (!entry || entry->Size <= 0 || Failed(file->Open(name))) // a pipe has no size, and can't be looked into
        return E_FAIL;
    std::unique_ptr<QIODevice> source = std::make_unique<TPatientDevice>(file);
    // An option of 4 gives 4 * 1048576 + 128 = 4194432.
    if (cacheOption > 0)
        source = std::make_unique<TCachedStream>(std::move(source), (int64_t(cacheOption) << 20) + 128);
    Take(std::move(source), type);
    // An interrupt may have come while the format was looked for. The stream is set all the same,
    // but the caller learns of it.
    return file->IsLeft ? E_ABORT : S_OK;
}

// A given type is believed: nothing is sniffed then. The two fields set below hold for it too.
void TAsyncFileReader::Take(std::unique_ptr<QIODevice> source, const MediaType* given)
{
    TDeviceSource bytes(*source);
    const TSniffedFormat found = given ? TSniffedFormat {} : SniffFormat(bytes);
    MediaType type = given ? *given : MediaType { MEDIATYPE_Stream, found.Subtype, GUID_NULL, true, 1, true, {} };
    type.temporalCompression = true;
    type.sampleSize = 1;
    SetStream(
        std::make_unique<TAsyncFileStream>(std::move(source), found.Base, cacheOption > 0 ? nullptr : file), type);
}

void TAsyncFileReader::Interrupt()
{
    // The flag comes first, so that an Interrupt(false) of the stream from now on turns into true.
    file->IsLeft = true;
    file->Interrupt(true);
}

PatientFile::Kind TAsyncFileReader::FileKind() const { return file->GetKind(); }

void TAsyncFileReader::PassOverSpots() { file->PassOverSpots(); }

// The pointer is taken before Take moves the stream away. It stays good because the base class
// keeps the device inside its stream.
TIStreamReader::TIStreamReader(std::unique_ptr<QIODevice> stream, const QString& fileName)
    : fileName(fileName)
    , source(stream.get())
{
    Take(std::move(stream), nullptr);
}
