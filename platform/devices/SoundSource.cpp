/*
 * Makes a live source out of a recording device. The capturing thread reads samples, has SoundPace
 * time them, adds the fixed delay and puts them into the one pin, until it is stopped or the
 * device fails.
 */
#include "platform/devices/SoundSource.h"

#include "platform/devices/DeviceRoles.h"
#include "platform/devices/SoundPace.h"
#include "platform/graph/Formats.h"

std::shared_ptr<SoundSource> SoundSource::Open(const QString& device)
{
    auto input = SoundInput::Open(device);
    return input ? std::shared_ptr<SoundSource>(new SoundSource(std::move(input))) : nullptr;
}

SoundSource::SoundSource(std::unique_ptr<SoundInput> input)
    : input(std::move(input))
    , pin(AddPin("Capture", { SoundType(SoundInput::channels, SoundInput::rate, 32, true) }))
{
}

// The thread uses input and the overridden Capture, so it must end before they are gone.
SoundSource::~SoundSource() { Halt(); }

void SoundSource::Capture(std::stop_token stop)
{
    SoundPace pace(SoundInput::rate, SoundInput::channels);
    std::vector<float> samples;
    Time end = 0;
    while (!stop.stop_requested()) {
        if (!input->Read(samples, end)) {
            ReportLoss(VFW_E_NO_AUDIO_HARDWARE);
            return;
        }
        if (PacketPtr packet = samples.empty() ? nullptr : pace.Take(samples, end)) {
            packet->pts += delay;
            pin.Put(std::move(packet));
        }
    }
}
