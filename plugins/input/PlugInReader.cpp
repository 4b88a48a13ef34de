/*
 * Asks the plug-ins in turn for a stream by that name and wraps the first usable one as a
 * QIODevice, which the reader then owns and which releases the stream when it is destroyed.
 */
#include "plugins/input/PlugInReader.h"

namespace {

class TPlugInStream : public QIODevice {
public:
    TPlugInStream(IStream* stream, TCodecModule library)
        : library(std::move(library))
        , stream(stream)
        , length(stream->table->Size ? stream->table->Size(stream) : -1)
    {
        open(ReadOnly | Unbuffered);
    }
    ~TPlugInStream() override
    {
        if (stream->table->Release)
            stream->table->Release(stream);
    }
    qint64 size() const override { return std::max<qint64>(length, 0); }

protected:
    qint64 readData(char* data, qint64 bytes) override
    {
        const qint64 read = stream->table->Read(stream, pos(), data, bytes);
        // A count above what was asked for can't be true, so it becomes -1, QIODevice's sign of an
        // error.
        return read > bytes ? -1 : read;
    }
    qint64 writeData(const char*, qint64) override { return -1; }

private:
    const TCodecModule library; // whose functions are called
    IStream* const stream;
    const qint64 length;
};

} // namespace

TPlugInReader::TPlugInReader(std::vector<TWinampGenPlugin> plugIns)
    : plugIns(std::move(plugIns))
{
}

Result TPlugInReader::Load(const QString& name, const MediaType* type)
{
    fileName = name;
    for (const TWinampGenPlugin& plugIn : plugIns) {
        IStream* stream = nullptr;
        char16_t* given = nullptr;
        const bool serves = plugIn.GetIStream(reinterpret_cast<const char16_t*>(name.utf16()), 0, &stream, &given) == 0;
        // Owns the title however the call went, so it is freed on `continue` too, and the reader
        // has to keep a copy.
        const std::unique_ptr<char16_t, void (*)(void*)> freed(given, free);
        if (!serves || !stream || !stream->table || !stream->table->Read)
            continue;
        auto device = std::make_unique<TPlugInStream>(stream, plugIn.Library);
        // Must come before the move, which leaves `device` empty. This pointer owns nothing.
        source = device.get();
        title = given ? QString::fromUtf16(given) : QString();
        Take(std::move(device), type);
        return S_OK;
    }
    return VFW_E_NOT_FOUND;
}
