/*
 * Asks general plug-ins for a file one after the other and answers with the first source that one
 * of them gives. Each is asked for a stream of bytes first, and for a filter only if that brought
 * nothing. A stream is wrapped in a Qt device and then in a file reader, so reading the file calls
 * back into the plug-in, while a filter is handed on as it is.
 */
#include "plugins/input/ServedFiles.h"

#include "sources/readers/AsyncFileReader.h"

namespace {

class TPlugInStream : public QIODevice {
public:
    explicit TPlugInStream(IStream* stream)
        : stream(stream)
    {
        // A plug-in without Size, or one that answers below -1, leaves the length at -1.
        CallPlugIn([&] { length = stream->table->Size ? std::max<qint64>(stream->table->Size(stream), -1) : -1; });
        open(ReadOnly | Unbuffered);
    }
    ~TPlugInStream() override
    {
        // The device owns the plug-in's stream, so it must not be released elsewhere once it is
        // wrapped.
        if (stream->table->Release)
            CallPlugIn([this] { stream->table->Release(stream); });
    }
    qint64 size() const override { return length; }

protected:
    qint64 readData(char* data, qint64 bytes) override
    {
        qint64 read = -1;
        CallPlugIn([&] { read = stream->table->Read(stream, pos(), data, bytes); });
        // More than was asked for counts as a failure: 5000 for a request of 4096 becomes -1.
        return read > bytes ? -1 : read;
    }
    qint64 writeData(const char*, qint64) override { return -1; }

private:
    IStream* const stream;
    qint64 length = -1; // nobody knows it
};

QString TakeText(char16_t* given)
{
    // The text is copied before the plug-in's block is freed on return; free does nothing for
    // null.
    const std::unique_ptr<char16_t, void (*)(void*)> freed(given, free);
    return given ? QString::fromUtf16(given) : QString();
}

TServedFile AskForBytes(const TGeneralPlugIn& plugIn, const QString& fileName, FilterGraph& graph)
{
    IStream* stream = nullptr;
    char16_t* title = nullptr;
    const auto* name = reinterpret_cast<const char16_t*>(fileName.utf16());
    const bool serves = plugIn.GetIStream(name, reinterpret_cast<uintptr_t>(&graph), &stream, &title) == 0;
    // The title is taken even when the plug-in refuses, or its block would leak.
    TServedFile served { .Source = nullptr, .Title = TakeText(title) };
    if (serves && stream && stream->table && stream->table->Read)
        served.Source = std::make_shared<TIStreamReader>(std::make_unique<TPlugInStream>(stream), fileName);
    return served;
}

TServedFile AskForFilter(const TGeneralPlugIn& plugIn, const QString& fileName, FilterGraph& graph)
{
    std::shared_ptr<Filter> filter;
    char16_t* title = nullptr;
    const auto* name = reinterpret_cast<const char16_t*>(fileName.utf16());
    const bool serves = plugIn.GetIBaseFilter(name, &graph, &filter, &title) == 0;
    return { .Source = serves ? filter : nullptr, .Title = TakeText(title) };
}

} // namespace

TServedFile ServeFileFrom(const std::vector<TGeneralPlugIn>& plugIns, const QString& fileName, FilterGraph& graph)
{
    for (const TGeneralPlugIn& plugIn : plugIns) {
        TServedFile served;
        const TPlugInTrial trial(plugIn.Path);
        CallPlugIn(plugIn.Path, [&] {
            if (plugIn.GetIStream)
                served = AskForBytes(plugIn, fileName, graph);
            if (!served.Source && plugIn.GetIBaseFilter)
                served = AskForFilter(plugIn, fileName, graph);
        });
        if (served.Source)
            return served;
    }
    return {};
}
