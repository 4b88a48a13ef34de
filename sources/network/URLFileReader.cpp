#include "sources/network/URLFileReader.h"

#include "filterbase/BuiltInFilters.h"
#include "filterbase/ServerAnswer.h"
#include "platform/graph/Formats.h"
#include "platform/text/FileName.h"
#include "sources/network/NetworkOptions.h"
#include "sources/readers/FormatSniffer.h"

#include <QtEndian>

namespace {

constexpr int64_t looksAt = 4096; // enough for a container's mark

// A station has no length to be sought in, and a list leads to pieces that only the machine's reader joins.
bool IsFilm(const TServerAnswer& server)
{
    const auto place = ParseURL(NativeName(server.Url));
    return server.Length > 0 && !server.IsText && place && IsPlainHTTP(*place);
}

// One table says where everything in an MP4 or QuickTime file lies. It may stand at the end, and without it nothing
// plays. Fragments have tables of their own all over the file, so they are better read on from the start, as other
// containers are.
bool HasOneTable(TUrlFileStream& file)
{
    constexpr const char* passed[] = { "ftyp", "free", "skip", "wide", "uuid" };
    std::array<char, 8> box {};
    int64_t at = 0, tableEnd = 0;
    while (file.ReadAt(at, std::as_writable_bytes(std::span(box))) == box.size()) {
        const uint32_t size = qFromBigEndian<uint32_t>(box.data());
        const QByteArrayView name(box.data() + 4, 4);
        if (name == "mdat" || (tableEnd && at >= tableEnd))
            return true;
        const bool isTable = name == "moov";
        if (isTable)
            tableEnd = at + size;
        else if (size < box.size() || (tableEnd ? name == "mvex" : std::ranges::count(passed, name) == 0))
            return false;
        at += isTable ? box.size() : size;
    }
    return false;
}

// Behind redirects that were followed once already. A login may be meant for the first server alone.
QString PlaceOf(const QString& address, const TServerAnswer* server)
{
    const auto url = ParseURL(NativeName(address));
    return server && url && url->User.isEmpty() ? server->Url : address;
}

TBlockServerLogin LoginFor(const TFilterContext& context)
{
    const auto* options = context.Settings ? &context.Options<TNetworkOptions>() : nullptr;
    return options ? TBlockServerLogin { QString(options->BlockServerUser).toUtf8(),
        QString(options->BlockServerPassword).toUtf8() }
                   : TBlockServerLogin {};
}

} // namespace

class TURLFileReader::TStream : public TAsyncStream {
public:
    TStream(std::shared_ptr<TUrlFileStream> file, int64_t base, bool isReadOn)
        : file(std::move(file))
        , base(base)
        , isReadOn(isReadOn)
    {
    }

    Result Read(int64_t position, std::span<std::byte> to, size_t& actual) override
    try {
        actual = file->ReadAt(base + position, to);
        return S_OK;
    } catch (const EServerLost&) {
        return VFW_E_TIMEOUT;
    } catch (const EReadFailed&) {
        return E_ABORT;
    }

    // All of it can be read: who asks for what is missing waits, and the download goes there if it can.
    int64_t Size(int64_t& available) override
    {
        const int64_t size = file->Size() - base;
        available = isReadOn ? file->BytesArrived() - base : size;
        return size;
    }
    bool CanSeek() const override { return !isReadOn; }
    void Interrupt(bool interrupted) override { file->Interrupt(interrupted); }

private:
    const std::shared_ptr<TUrlFileStream> file;
    const int64_t base;  // what stands before the container is left out
    const bool isReadOn; // from its start, since nothing else comes soon
};

TURLFileReader::TURLFileReader(TFilterContext context)
    : context(std::move(context))
    , file(std::make_shared<TUrlFileStream>())
{
}

Guid TURLFileReader::ClassId() const { return CLSID_URLFileReader; }

Result TURLFileReader::Load(const QString& name, const MediaType* given)
try {
    address = name;
    const TServerAnswer* server = context.Server.get();
    if ((server && !IsFilm(*server)) || !file->Open(PlaceOf(name, server), LoginFor(context), server != nullptr, name))
        return E_FAIL;
    const bool isReadOn = !file->HasParts() && !HasOneTable(*file);
    QByteArray start(qsizetype(std::min(file->Size(), looksAt)), Qt::Uninitialized);
    file->ReadAt(0, std::as_writable_bytes(std::span(start.data(), size_t(start.size()))));
    TMemorySource bytes(start);
    const TSniffedFormat found = given ? TSniffedFormat {} : SniffFormat(bytes);
    MediaType type = given ? *given : MediaType { MEDIATYPE_Stream, found.Subtype, GUID_NULL, true, 1, true, {} };
    SetStream(std::make_unique<TStream>(file, found.Base, isReadOn), type);
    isLoaded = true;
    return S_OK;
} catch (const EReadFailed&) {
    return E_ABORT;
}

double TURLFileReader::QueryProgress() const
{
    return isLoaded && file->Size() > 0 ? double(file->BytesArrived()) / double(file->Size()) : 1;
}

int64_t TURLFileReader::ArrivedInOrder() const
{
    const int64_t arrived = isLoaded && !file->HasParts() ? file->BytesArrived() : INT64_MAX;
    return arrived < file->Size() ? arrived : INT64_MAX;
}

// The bytes of a film are only about in proportion to its time, so who asks again gets more.
bool TURLFileReader::WaitShortlyFor(double share)
{
    const int64_t arrived = ArrivedInOrder(), size = file->Size();
    return arrived < size
        && file->WaitShortlyFor(std::min(std::max(int64_t(share * double(size)), arrived + size / 50), size));
}

double TURLFileReader::ReadyAhead() const
{
    return file->Size() > 0 ? double(file->ReadyAhead()) / double(file->Size()) : 1;
}
