#include "sources/avi/AVIMediaSource.h"

#include "demux/avi/AviParser.h"
#include "filterbase/BuiltInFilters.h"
#include "sources/avi/AviSourceOptions.h"
#include "sources/avi/AviUtilities.h"

TAVIMediaSource::TAVIMediaSource(const TFilterContext& context)
    : TMultiSplitter(CLSID_AVIMediaSource, context)
    , joinedParts(context.JoinedParts)
{
    if (context.Settings)
        aviIsScannedAhead = context.Options<TAviSourceOptions>().UseMultiThreadVTLAVI;
}

Result TAVIMediaSource::Load(const QString& name, const MediaType* type)
{
    const Result result = TMultiSplitter::Load(name, type);
    if (result != S_OK || joinedParts.size() < 2 || joinedParts.front() != name)
        return result;
    QStringList parts = joinedParts;
    TrimAVIJoinList(parts);
    bool formatsDiffer = false;
    LoadFileList(parts, false, formatsDiffer);
    return S_OK;
}
