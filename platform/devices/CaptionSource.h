// The closed captions that an analogue card finds in the lines above its picture: two bytes for each field.
// https://www.kernel.org/doc/html/latest/userspace-api/media/v4l/dev-sliced-vbi.html
#pragma once

#include "platform/devices/LiveSource.h"

inline constexpr Guid CLSID_CaptionDevice = "{7C4E4F5B-52A0-4D3B-8A34-0C2B1F6D9E23}"_guid;

class CaptionSource : public LiveSource {
public:
    // Opens the card that has this picture device. Null: it gives none.
    static std::shared_ptr<CaptionSource> OpenFor(const QString& videoDevice, Time delay);
    ~CaptionSource() override;
    Guid ClassId() const override { return CLSID_CaptionDevice; }

private:
    CaptionSource(int file, Time delay);
    void Capture(std::stop_token stop) override;

    const int file;
    const Time delay; // that of the picture
    LivePin& pin;
};
