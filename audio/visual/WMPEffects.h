// The role of whatever draws music. An outside effect is a filter without pins that plays it, and that its module
// registers in the category below. It is compiled against this class and TPixels: filterInterfaceVersion goes up with
// them, too.
#pragma once

#include "platform/graph/Guid.h"
#include "platform/graph/Result.h"
#include "platform/graph/Time.h"

#include <QRect>
#include <QString>

#include <array>

inline constexpr Guid CLSID_VisualEffectCategory = "{D3984C13-C3CB-48E2-8BE5-5168340B4F35}"_guid;

class QWidget;
class TPixels;

// What sounds at one moment, left and right.
struct TimedLevel {
    static constexpr int points = 1024, playing = 2;
    using TLevels = std::array<std::array<uint8_t, points>, 2>;

    TLevels Frequency {}; // from 0 to half the sample rate
    TLevels Waveform {};  // silence is 127
    int32_t State = 0;
    Time TimeStamp = 0;
};

// One call at a time, on any thread; but a person may work its settings on the interface thread meanwhile.
class IWMPEffects {
public:
    virtual ~IWMPEffects() = default;

    enum TCapability : uint32_t { HasPropertyPage = 2 };

    virtual Result Render(const TimedLevel& levels, TPixels& target, const QRect& place) = 0;
    virtual Result MediaInfo(int channels, int sampleRate, const QString& title) = 0;
    virtual Result GetCapabilities(uint32_t& capabilities) = 0;
    virtual Result GetTitle(QString& title) = 0;
    virtual Result GetPresetTitle(int preset, QString& title) = 0;
    virtual Result GetPresetCount(int& count) = 0;
    virtual Result SetCurrentPreset(int preset) = 0;
    virtual Result GetCurrentPreset(int& preset) = 0;
    virtual Result DisplayPropertyPage(QWidget* /*owner*/) { return E_NOTIMPL; } // a window, which may stay open
    virtual Result GoFullscreen(bool /*on*/) { return E_NOTIMPL; }
    virtual Result RenderFullScreen(const TimedLevel& /*levels*/) { return E_NOTIMPL; }
};
