#include "codecs/OwnDecoders.h"
#include "codecs/captions/CCRendererFilter.h"
#include "filterbase/BuiltInFilters.h"

void RegisterCaptionRenderer()
{
    RegisterBuiltInFilter<TCCRendererFilter>(CLSID_CCRendererFilter);
    RegisterBuiltInFilter<TLine21Decoder>(CLSID_Line21Decoder);
}
