/*
 * Ties five filter classes to their class identifiers in one call; a further filter of this group
 * needs its header included above and a line in RegisterAviSources.
 */
#include "filterbase/BuiltInFilters.h"
#include "sources/OwnSources.h"
#include "sources/avi/AVIMediaSource.h"
#include "sources/flic/FLCSource.h"
#include "sources/frames/AVI2DTSTransform.h"
#include "sources/frames/WavAC3DTSSource.h"

void RegisterAviSources()
{
    RegisterBuiltInFilter<TAVIMediaSource>(CLSID_AVIMediaSource);
    RegisterBuiltInFilter<TFLCSource>(CLSID_FLCSource);
    RegisterBuiltInFilter<TAC3DTSSource>(CLSID_AC3DTSSource);
    RegisterBuiltInFilter<TWavAC3DTSSource>(CLSID_WavAC3DTSSource);
    RegisterBuiltInFilter<TAVI2DTSTransform>(CLSID_AVI2DTSTransform);
}
