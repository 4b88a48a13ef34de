#include "codecs/filters/ReceiverSoundFilter.h"

TAudioCodecChoice TReceiverSoundFilter::Choose(const MediaType& type) const
{
    const auto format = SoundFormatOf(type);
    if (!format || format->Depth == br8BitInteger || format->Channels > TSpeakers::mostChannels)
        return {};
    return { audioRaw8 + int(format->Depth), false, "PCM" };
}

TAudioOutputWishes TReceiverSoundFilter::Wishes() const
{
    TAudioOutputWishes wishes = TFFAudioCodec::Wishes();
    wishes.Mode = TAudioFamilyOptions::FivePointOne;
    wishes.IsDiscPcm = false;
    wishes.EncodedBitRateIndex = options.AudioAC3Encodebps;
    return wishes;
}

// A device that takes no bursts gets the sound without this filter.
std::vector<MediaType> TReceiverSoundFilter::OutputTypes() const
{
    return { BurstTypeOf(TReceiverEncoder::Rate, Ac3Data) };
}
