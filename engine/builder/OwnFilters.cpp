#include "engine/builder/OwnFilters.h"

#include "engine/builder/NullTextRenderer.h"
#include "filterbase/BuiltInFilters.h"
#include "sources/NullRenderers.h"

void RegisterOwnFilters()
{
    RegisterBuiltInFilter<TNullTextRenderer>(CLSID_NullTextRenderer);
    RegisterBuiltInFilter<TNullVideoRenderer>(CLSID_NullVideoRenderer);
    RegisterBuiltInFilter<TNullUVideoRenderer>(CLSID_NullUVideoRenderer);
    RegisterBuiltInFilter<TNullAudioRenderer>(CLSID_NullAudioRenderer);
    RegisterBuiltInFilter<TNullUAudioRenderer>(CLSID_NullUAudioRenderer);
}
