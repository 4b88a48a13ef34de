/*
 * Makes both closed-caption filters known as built-in filters, each under its class id.
 */
#include "codecs/OwnDecoders.h"
#include "codecs/captions/ClosedCaptionSink.h"
#include "filterbase/BuiltInFilters.h"

void RegisterCaptionRenderer()
{
    RegisterBuiltInFilter<TClosedCaptionSink>(CLSID_CCRendererFilter);
    RegisterBuiltInFilter<TLine21Decoder>(CLSID_Line21Decoder);
}
