#include "plugins/input/ServedFiles.h"

#include "platform/text/FileName.h"
#include "sources/readers/AsyncFileReader.h"

#include <dlfcn.h>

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
        return read > bytes ? -1 : read;
    }
    qint64 writeData(const char*, qint64) override { return -1; }

private:
    const TCodecModule library; // whose functions are called
    IStream* const stream;
    const qint64 length;
};

QString TakeText(char16_t* given)
{
    const std::unique_ptr<char16_t, void (*)(void*)> freed(given, free);
    return given ? QString::fromUtf16(given) : QString();
}

TServedFile AskForBytes(const TWinampGenPlugin& plugIn, const QString& fileName, FilterGraph& graph)
{
    IStream* stream = nullptr;
    char16_t* title = nullptr;
    const auto* name = reinterpret_cast<const char16_t*>(fileName.utf16());
    const bool serves = plugIn.GetIStream(name, reinterpret_cast<uintptr_t>(&graph), &stream, &title) == 0;
    TServedFile served { .Source = nullptr, .Title = TakeText(title) };
    if (serves && stream && stream->table && stream->table->Read)
        served.Source =
            std::make_shared<TIStreamReader>(std::make_unique<TPlugInStream>(stream, plugIn.Library), fileName);
    return served;
}

TServedFile AskForFilter(const TWinampGenPlugin& plugIn, const QString& fileName, FilterGraph& graph)
try {
    std::shared_ptr<Filter> filter;
    char16_t* title = nullptr;
    const auto* name = reinterpret_cast<const char16_t*>(fileName.utf16());
    const bool serves = plugIn.GetIBaseFilter(name, &graph, &filter, &title) == 0;
    TServedFile served { .Source = serves ? filter : nullptr, .Title = TakeText(title) };
    if (filter) // nobody can know how long something of it lives, so its module stays until the program ends
        (void)dlopen(NativeName(plugIn.Path).constData(), RTLD_LAZY | RTLD_NOLOAD | RTLD_NODELETE);
    return served;
} catch (const std::exception& fault) {
    NotePlugInProblem(plugIn.Path, QString::fromUtf8(fault.what()));
    return {};
}

} // namespace

TServedFile ServeFileFrom(const std::vector<TWinampGenPlugin>& plugIns, const QString& fileName, FilterGraph& graph)
{
    for (const TWinampGenPlugin& plugIn : plugIns) {
        TServedFile served;
        if (plugIn.GetIStream)
            served = AskForBytes(plugIn, fileName, graph);
        if (!served.Source && plugIn.GetIBaseFilter)
            served = AskForFilter(plugIn, fileName, graph);
        if (served.Source)
            return served;
    }
    return {};
}
