#include "sources/network/StreamingReader.h"

#include "filterbase/BuiltInFilters.h"
#include "filterbase/ServerAnswer.h"
#include "platform/graph/FilterGraph.h"
#include "platform/graph/Formats.h"
#include "platform/text/FileName.h"

// With the stream's own thread, which may outlast the filter.
struct TStreamingReader::TShared {
    std::mutex Lock; // guards what follows
    QString Title;
    std::function<void()> Leave;
    bool IsLeft = false;
};

class TStreamingReader::TStream : public TAsyncStream {
public:
    explicit TStream(std::unique_ptr<TStreamingCache> stream)
        : stream(std::move(stream))
    {
    }

    Result Read(int64_t position, std::span<std::byte> to, size_t& actual) override
    {
        if (!stream->seek(position))
            return E_FAIL;
        for (bool goesOn = true; goesOn && actual < to.size();) {
            const qint64 got = stream->read(reinterpret_cast<char*>(to.data() + actual), qint64(to.size() - actual));
            if (got < 0)
                return E_ABORT;
            actual += size_t(got);
            goesOn = got > 0;
        }
        return actual == 0 && stream->IsLost() ? VFW_E_TIMEOUT : S_OK;
    }
    int64_t Size(int64_t& available) override { return available = -1; }
    void Interrupt(bool interrupted) override { stream->Interrupt(interrupted); }

private:
    const std::unique_ptr<TStreamingCache> stream;
};

TStreamingReader::TStreamingReader(TFilterContext context)
    : context(std::move(context))
    , shared(std::make_shared<TShared>())
{
}

Guid TStreamingReader::ClassId() const { return CLSID_StreammingReader; }

Result TStreamingReader::Load(const QString& name, const MediaType*)
{
    address = name;
    if (!context.Server || context.Server->Length > 0 || context.Server->IsText)
        return E_FAIL;
    const auto place = ParseURL(NativeName(context.Server->Url));
    if (!place || !IsPlainHTTP(*place))
        return E_FAIL;
    auto source = std::make_unique<THTTPTempStream>();
    {
        std::lock_guard hold(shared->Lock);
        if (shared->IsLeft)
            return E_ABORT;
        shared->Leave = [stream = source.get()] { stream->Leave(); };
    }
    source->OnTitle = [shared = shared](const QString& title) {
        std::lock_guard hold(shared->Lock);
        shared->Title = title;
    };
    const bool isOpen = source->Open(name);
    std::lock_guard hold(shared->Lock);
    shared->Leave = {};
    if (!isOpen || shared->IsLeft)
        return E_FAIL;
    auto stream = std::make_unique<TStreamingCache>(std::move(source));
    shared->Leave = [stream = stream.get()] { stream->Leave(); };
    SetStream(
        std::make_unique<TStream>(std::move(stream)), { MEDIATYPE_Stream, GUID_NULL, GUID_NULL, true, 1, true, {} });
    return S_OK;
}

void TStreamingReader::Interrupt()
{
    std::lock_guard hold(shared->Lock);
    shared->IsLeft = true;
    if (shared->Leave)
        shared->Leave();
}

QString TStreamingReader::StreamTitle() const
{
    std::lock_guard hold(shared->Lock);
    return shared->Title;
}
