// The source of sound that goes with a camera or a TV card.
#pragma once

#include "platform/devices/LiveSource.h"
#include "platform/devices/SoundInput.h"

inline constexpr Guid CLSID_SoundDevice = "{7C4E4F5B-52A0-4D3B-8A34-0C2B1F6D9E21}"_guid;

class SoundSource : public LiveSource {
public:
    static std::shared_ptr<SoundSource> Open(const QString& device); // null: it can't be had
    ~SoundSource() override;
    Guid ClassId() const override { return CLSID_SoundDevice; }

    // From when it sounds there until it is heard here. The player's own output needs most of it.
    static constexpr Time delay = 350 * millisecond;

private:
    explicit SoundSource(std::unique_ptr<SoundInput> input);
    void Capture(std::stop_token stop) override;

    const std::unique_ptr<SoundInput> input;
    LivePin& pin;
};
