/*
 * Enters two filters in the list of built-in ones by class id; a request without settings in its
 * context gets none.
 */
#include "codecs/OwnDecoders.h"
#include "codecs/filters/ReceiverSoundFilter.h"

namespace {

template <class Decoder> std::shared_ptr<Filter> Make(const TBuiltInRequest& request)
{
    return request.Context.Settings ? std::make_shared<Decoder>(request) : nullptr;
}

} // namespace

void RegisterAudioDecoder()
{
    RegisterBuiltInFilter(CLSID_FFAudioCodec, Make<TFFAudioCodec>);
    RegisterBuiltInFilter(CLSID_AC3Compressor, Make<TReceiverSoundFilter>);
}
