// What the source of a camera, a TV card or a digital tuner can be asked: Query<IAMTuner>(filter). A device plays the
// roles that it has. Every call returns at once, on any thread; what it asks for is carried out by the device's own.
#pragma once

#include "platform/graph/Result.h"

#include <QString>

#include <stop_token>
#include <vector>

class IAMTuner {
public:
    virtual ~IAMTuner() = default;

    struct TRange {
        int Lowest = 0, Highest = 0;
    };
    virtual TRange ChannelMinMax() const = 0;
    virtual int Channel() const = 0; // the one that was asked for last
    virtual void PutChannel(int channel) = 0;
    virtual QString ChannelName(int channel) const = 0; // of a digital one's table; empty: it has only a number

    enum TMode { TV = 1, FMRadio = 2, AMRadio = 4, Satellite = 8, Digital = 16 };
    virtual int AvailableModes() const = 0; // added up
    virtual int Mode() const = 0;
    virtual void PutMode(int mode) = 0;

    struct TSignal {
        bool IsMeasured = false; // since the channel was asked for
        bool IsPresent = false;
        int Strength = 0, Quality = 0; // percent; 0: not known
    };
    virtual TSignal Signal() const = 0; // as it was measured last

    // For a scan, on a worker: waits until it is clear whether that channel is there.
    virtual bool TuneTo(int channel, std::stop_token stop) = 0;
};

// An analogue tuner.
class IAMTVTuner {
public:
    virtual ~IAMTVTuner() = default;
    enum TInputType { Cable, Antenna };
    virtual TInputType InputType() const = 0;
    virtual void PutInputType(TInputType type) = 0; // another plan of channels
    virtual int CountryCode() const = 0;            // as telephones have it: 82 is Korea
    virtual void PutCountryCode(int country) = 0;
    virtual int NumInputConnections() const = 0;
    virtual int ConnectInput() const = 0;
    virtual void PutConnectInput(int input) = 0;
};

// Which socket feeds the picture, and which the sound.
class IAMCrossbar {
public:
    virtual ~IAMCrossbar() = default;
    // Kinds of sockets.
    enum TKind { VideoTuner = 1, Composite, SVideo, VideoDecoder = 12, AudioTuner = 0x1000, AudioLine, AudioMic };
    virtual std::vector<int> Outputs() const = 0;
    virtual std::vector<int> Inputs() const = 0;
    virtual bool CanRoute(int output, int input) const = 0;
    virtual int IsRoutedTo(int output) const = 0; // the input; -1: none
    virtual void Route(int output, int input) = 0;
};

// The standards of analogue pictures, a bit each in the order of AnalogStandardNames().
class IAMAnalogVideoDecoder {
public:
    virtual ~IAMAnalogVideoDecoder() = default;
    virtual int AvailableTVFormats() const = 0;
    virtual int TVFormat() const = 0;
    virtual void PutTVFormat(int format) = 0;
};

// The programmes of one frequency. The others are offered as streams (IAMStreamSelect).
class ITransportSelector {
public:
    virtual ~ITransportSelector() = default;
    virtual void LookAgain() = 0; // another channel comes
};

const std::vector<QString>& AnalogStandardNames(); // "NTSC_M", ...

// With EC_ERRORABORT: what is gone is the source of sound.
constexpr Result VFW_E_NO_AUDIO_HARDWARE = Code(0x80040256);
