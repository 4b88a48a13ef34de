// What a person has chosen to watch: the answers of the set-up form, as they are stored.
#pragma once

#include "core/settings/Unlisted.h"
#include "platform/devices/Devices.h"

struct TDeviceChoice : TOptionGroup {
    using TOptionGroup::TOptionGroup;

    TRemembered<bool> IsDigital { *this, "WDMIsDigital", false };

    // A camera or an analogue card.
    TRemembered<QString> VideoDevice { *this, "WDMVideoDevice", {} }; // paths; empty: none
    TRemembered<QString> AudioDevice { *this, "WDMAudioDevice", {} };
    TRemembered<int> VideoInput { *this, "WDMVideoInput", 0 }; // in its order
    TRemembered<int> TVFormat { *this, "WDMTVFormat", -1 };    // the same; -1: as the device has it
    TRemembered<int> Country { *this, "WDMCountry", 1 };

    // A digital tuner: its index * 1000 and the network's kind, 0 ATSC, 1 cable, 2 satellite, 3 antenna.
    TRemembered<int> DeviceCode { *this, "WDMDeviceCode", 0 };
    TRemembered<QString> TuningSpace { *this, "WDMTuningSpace", {} }; // a table of frequencies

    // Who decodes a broadcast: which of the person's own codecs for it, from 1. 0: as for films.
    TRemembered<int> VideoDecoder { *this, "WDMVideoDecoder", 0 };
    TRemembered<int> AudioDecoder { *this, "WDMAudioDecoder", 0 };

    TRemembered<bool> FullScreen { *this, "WDMFullScreen", false };

    TRemembered<QString> RecordFolder { *this, "WDMRecordFolder", {} }; // empty: the capture folder

    // Where it was left.
    TRemembered<int> AnalogChannel { *this, "WDMChannel_Anal", 0 };
    TRemembered<int> DigitalChannel { *this, "WDMChannel_HDTV", 0 };
    TRemembered<bool> IsCableInput { *this, "WDMIsCableInput", true };
};
