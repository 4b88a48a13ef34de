/*
 * Loads a tracker module into memory, either the file itself or entry 0 of a zip or rar archive,
 * and puts a decoder for it behind a single pin. The extension alone decides how the file is
 * opened. Whatever can't be read comes back as empty bytes, and the decoder's own test then
 * settles whether Load succeeds.
 */
#include "sources/engines/MODSource.h"

#include "core/archives/RARReader.h"
#include "core/streams/ZipArchive.h"
#include "filterbase/BuiltInFilters.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"
#include "sources/engines/MODDecoder.h"
#include "sources/engines/ScoreStream.h"

namespace {

constexpr int64_t largestModule = 10 << 20;

// Empty: none, or one that is too large.
QByteArray ModuleIn(const QString& name)
{
    const QString extension = ExtensionOfFile(name).toLower();
    if (extension == ".zip") {
        TZipArchive archive;
        return archive.Open(name) ? archive.Extract(0, largestModule) : QByteArray();
    }
    if (extension == ".rar") {
        TRARReader archive;
        return archive.OpenArchive(name) ? archive.ExtractFileByIndex(0, largestModule) : QByteArray();
    }
    return ReadFile(name, largestModule).value_or(QByteArray());
}

} // namespace

TMODSource::TMODSource()
    : TThreadedSource(CLSID_MODSource)
{
}

Result TMODSource::Load(const QString& name, const MediaType*)
{
    if (!fileName.isEmpty())
        return VFW_E_ALREADY_CONNECTED;
    if (IsWebAddress(name))
        return E_FAIL;
    auto decoder = std::make_unique<TMODDecoder>(ModuleIn(name));
    if (!*decoder)
        return E_FAIL;
    AddPin(std::make_unique<TScoreStream<TMODDecoder>>(*this, std::move(decoder)));
    // Set last: a failed load leaves the name empty, so another may be tried, while a successful
    // one bars the next.
    fileName = name;
    return S_OK;
}
