#include "engine/builder/OwnFilters.h"

#include "audio/output/CrossfadingDirectSoundRenderer.h"
#include "audio/switchers/StreamSwitcherFilter.h"
#include "audio/switchers/SwitcherInPlaceFilter.h"
#include "engine/builder/NullTextRenderer.h"
#include "filterbase/BuiltInFilters.h"
#include "sources/NullRenderers.h"
#include "subtitles/streams/CaptionRenderFilter.h"

void RegisterOwnFilters()
{
    RegisterBuiltInFilter<TCaptionRenderFilter>(CLSID_CaptionRenderFilter);
    RegisterBuiltInFilter<TStreamSwitcherFilter>(CLSID_StreamSwitcherFilter);
    RegisterBuiltInFilter<TSwitcherInPlaceFilter>(CLSID_SwitcherInPlaceFilter);
    RegisterBuiltInFilter<TCrossfadingDirectSoundRenderer>(CLSID_CrossfadingRenderer);
    RegisterBuiltInFilter<TNullTextRenderer>(CLSID_NullTextRenderer);
    RegisterBuiltInFilter<TNullVideoRenderer>(CLSID_NullVideoRenderer);
    RegisterBuiltInFilter<TNullUVideoRenderer>(CLSID_NullUVideoRenderer);
    RegisterBuiltInFilter<TNullAudioRenderer>(CLSID_NullAudioRenderer);
    RegisterBuiltInFilter<TNullUAudioRenderer>(CLSID_NullUAudioRenderer);
}
