#include "sources/frames/WavAC3DTSSource.h"

#include "filterbase/BuiltInFilters.h"
#include "filterbase/streams/ASyncReaderStream.h"
#include "platform/graph/Formats.h"
#include "platform/text/Files.h"

static bool IsWave(const QString& name)
{
    QFile file;
    const QByteArray start = OpenFile(file, name, QIODevice::ReadOnly) ? file.read(12) : QByteArray();
    return start.startsWith("RIFF") && start.endsWith("WAVE");
}

TWavAC3DTSSource::TWavAC3DTSSource()
    : TAC3DTSSource(CLSID_WavAC3DTSSource)
    , input(*this)
{
}

std::vector<Pin*> TWavAC3DTSSource::Pins()
{
    std::vector<Pin*> all = TAC3DTSSource::Pins();
    all.push_back(&input);
    return all;
}

// Behind a reader, it is that which has the file.
std::shared_ptr<Object> TWavAC3DTSSource::AnsweringFor(const std::type_info& role)
{
    return role == typeid(IFileSourceFilter) && input.IsConnected() ? nullptr : Shared();
}

Result TWavAC3DTSSource::Load(const QString& name, const MediaType*)
{
    const auto file = IsWave(name) ? Open(name) : nullptr;
    return file && Take(file, true) ? S_OK : E_FAIL;
}

TWavAC3DTSSource::TWavAC3DTSStreamInput::TWavAC3DTSStreamInput(TWavAC3DTSSource& source)
    : InputPin(source, "WaveDTSAC3In")
    , source(source)
{
}

// A source that has opened a file by itself has no use for its input.
bool TWavAC3DTSSource::TWavAC3DTSStreamInput::Accepts(const MediaType& type) const
{
    return source.FileName().isEmpty() && type.major == MEDIATYPE_Stream;
}

Result TWavAC3DTSSource::TWavAC3DTSStreamInput::Connected()
try {
    auto reader = Query<IAsyncReader>(ConnectedTo());
    if (!reader || !reader->CanSeek())
        return E_NOINTERFACE;
    return source.Take(std::make_shared<TASyncReaderStream>(std::move(reader)), true) ? S_OK : E_FAIL;
} catch (const EReadFailed&) {
    return E_FAIL;
}
