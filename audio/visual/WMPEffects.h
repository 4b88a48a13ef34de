// audio/visual/WMPEffects.h
// The role of whatever draws music. An outside effect is a filter without pins that plays it: its module registers it
// in `FilterTable`, and the settings name it (see VisualizerManager.h). The host never makes two calls at once.
#pragma once

#include "platform/graph/Result.h"
#include "platform/graph/Time.h"

#include <QRect>
#include <QString>

#include <array>

class QWidget;
class TFastDIB;

// What sounds at one moment, left and right.
struct TimedLevel {
    static constexpr int points = 1024, playing = 2;
    using TLevels = std::array<std::array<uint8_t, points>, 2>;

    TLevels Frequency {}; // from 0 to half the sample rate
    TLevels Waveform {};  // silence is 127
    int32_t State = 0;
    Time TimeStamp = 0;
};

class IWMPEffects {
public:
    virtual ~IWMPEffects() = default;

    virtual Result Render(const TimedLevel& levels, TFastDIB& target, const QRect& place) = 0;
    virtual Result MediaInfo(int channels, int sampleRate, const QString& title) = 0;
    virtual Result GetCapabilities(uint32_t& capabilities) = 0;
    virtual Result GetTitle(QString& title) = 0;
    virtual Result GetPresetTitle(int preset, QString& title) = 0;
    virtual Result GetPresetCount(int& count) = 0;
    virtual Result SetCurrentPreset(int preset) = 0;
    virtual Result GetCurrentPreset(int& preset) = 0;
    virtual Result DisplayPropertyPage(QWidget* /*owner*/) { return E_NOTIMPL; }
    virtual Result GoFullscreen(bool /*on*/) { return E_NOTIMPL; }
    virtual Result RenderFullScreen(const TimedLevel& /*levels*/) { return E_NOTIMPL; }
};
