/*
 * Turns a file name or an address into a byte source and lets the splitter take its reader apart,
 * after which CheckContents of the derived class has the last word. Load and the Open of a
 * connected reader both end in Checked, so a refusal undoes either in the same way. Interrupt
 * shares only the byte source and a flag with the loading, both under sourceLock.
 */
#include "sources/engines/EngineSource.h"

#include "platform/filters/AddressReader.h"
#include "platform/filters/FileReader.h"
#include "platform/graph/Formats.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"

TEngineSource::TEngineSource(const Guid& classId, TPinNames names)
    : classId(classId)
    , pinNames(names)
{
}

TEngineSource::~TEngineSource() { Halt(); }

// Behind a reader, it is that which has the file.
std::shared_ptr<Object> TEngineSource::AnsweringFor(const std::type_info& role)
{
    return role == typeid(IFileSourceFilter) && Input().IsConnected() ? nullptr : Shared();
}

void TEngineSource::Interrupt()
{
    std::lock_guard hold(sourceLock);
    isInterrupted = true;
    if (source)
        source->Interrupt();
}

Result TEngineSource::Load(const QString& name, const MediaType*)
{
    // Set here and not in LoadFrom, so a place that holds a login never shows up as FileName.
    fileName = name;
    return LoadFrom(name);
}

Result TEngineSource::LoadFrom(const QString& place)
{
    std::shared_ptr<Filter> opened;
    if (IsWebAddress(place)) {
        opened = std::make_shared<AddressReader>();
    } else {
        const auto entry = LookAt(place);
        if (!entry || entry->IsFolder || entry->Size <= 0) // what is read of a pipe would be lost to the others
            return E_FAIL;
        opened = std::make_shared<FileReader>();
    }
    {
        // Flag and source change under one lock: an interruption before this point is seen here, a
        // later one finds the source that it must stop. The flag isn't reset, so each later load
        // that gets this far gives E_ABORT.
        std::lock_guard hold(sourceLock);
        if (isInterrupted)
            return E_ABORT;
        source = Query<IInterruptible>(opened);
    }
    RemovePins();
    Close();
    if (const Result result = Query<IFileSourceFilter>(opened)->Load(place); result != S_OK)
        return result;
    return Checked(Splitter::Open(Query<IAsyncReader>(OutputsOf(*opened).front()), place));
}

Result TEngineSource::Open(std::shared_ptr<IAsyncReader> reader) { return Checked(Splitter::Open(std::move(reader))); }

Result TEngineSource::Checked(Result opened)
{
    const Result result = Succeeded(opened) ? CheckContents() : opened;
    if (Failed(result)) {
        RemovePins();
        Close();
    }
    return result;
}

// A source that has opened an item by itself has no use for its input.
bool TEngineSource::AcceptsInput(const MediaType& type) const
{
    return fileName.isEmpty() && type.major == MEDIATYPE_Stream;
}

QString TEngineSource::PinName(int group) const
{
    return group == pictureGroup ? pinNames.Picture : group == soundGroup ? pinNames.Sound : pinNames.Subtitles;
}
