/*
 * Lets a splitter pull bytes through an output pin. The pin passes reads, lengths and flushes to
 * the TAsyncIo that SetStream makes; before that, reads and lengths give E_UNEXPECTED and flushes
 * do nothing.
 */
#include "sources/readers/AsyncReader.h"

#include "platform/graph/Formats.h"

TAsyncOutputPin::TAsyncOutputPin(TAsyncReader& reader)
    : OutputPin(reader, "Output")
    , reader(reader)
{
}

TAsyncIo* TAsyncOutputPin::Io() const { return reader.io.get(); }

// CheckConnect clears the flag, a question for IAsyncReader sets it, and Connected refuses a
// partner that hasn't asked.
std::shared_ptr<Object> TAsyncOutputPin::AnsweringFor(const std::type_info& role)
{
    if (role == typeid(IAsyncReader))
        queriedForAsyncReader = true;
    return OutputPin::AnsweringFor(role);
}

Result TAsyncOutputPin::CheckConnect(Pin& other)
{
    queriedForAsyncReader = false;
    return OutputPin::CheckConnect(other);
}

std::vector<MediaType> TAsyncOutputPin::Types() const
{
    // A stream whose subtype is GUID_NULL already would be offered twice, so it is listed once.
    MediaType any = reader.type;
    any.subtype = GUID_NULL;
    return any == reader.type ? std::vector { any } : std::vector { reader.type, any };
}

bool TAsyncOutputPin::Accepts(const MediaType& type) const { return type.major == MEDIATYPE_Stream; }

Result TAsyncOutputPin::Connected() { return queriedForAsyncReader ? S_OK : VFW_E_NO_TRANSPORT; }

Result TAsyncOutputPin::SyncRead(int64_t position, std::span<std::byte> to, size_t& actual)
{
    actual = 0;
    return Io() ? Io()->SyncRead(position, to, actual) : E_UNEXPECTED;
}

Result TAsyncOutputPin::Length(int64_t& total, int64_t& available)
{
    if (!Io())
        return E_UNEXPECTED;
    total = Io()->Stream().Size(available);
    return S_OK;
}

void TAsyncOutputPin::BeginFlush()
{
    if (Io())
        Io()->BeginFlush();
}

void TAsyncOutputPin::EndFlush()
{
    if (Io())
        Io()->EndFlush();
}

TAsyncReader::TAsyncReader()
    : output(*this)
{
}

void TAsyncReader::SetStream(std::unique_ptr<TAsyncStream> stream, const MediaType& streamType)
{
    // The former TAsyncIo dies here, and with it each pointer that Io() gave out.
    io = std::make_unique<TAsyncIo>(std::move(stream));
    type = streamType;
}
