/*
 * Registers the video decoder under its class identifier; each request gets a new object.
 */
#include "codecs/OwnDecoders.h"
#include "codecs/filters/FFVideoCodec.h"

void RegisterVideoDecoder()
{
    RegisterBuiltInFilter(
        CLSID_FFVideoCodec, [](const TBuiltInRequest& request) { return std::make_shared<TFFVideoCodec>(request); });
}
