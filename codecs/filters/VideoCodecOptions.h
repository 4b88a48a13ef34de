// Which pictures the player's own decoder takes, and which of them an outside library decodes instead of libavcodec.
// What it doesn't take goes to the machine's decoder. They are read when a film is opened.
#pragma once

#include "core/settings/Option.h"

// Holds the switches that decide whether the player decodes a stream itself and whether a codec's
// own library is tried first. The rows in VideoCodecTable.cpp point at these members, so one
// switch can govern several four-character names. A switch ending in DLL counts only while the
// codec's plain switch is on, and libavcodec still follows if that library fails to open. A
// decoder that serves as the reserve or a live stream takes codecs even when they are switched off
// here.
struct TVideoCodecOptions : TOptionGroup {
    TOption<bool> CodecXVID { *this, "CodecXVID", true };
    // Covers DIV3, DVX3 and COL1; MP43 and its kin hang on CodecMSMPEG4_3. Both share one decoder,
    // so a stream whose name is unknown is taken if either is on.
    TOption<bool> CodecDivX3 { *this, "CodecDivX3", true };
    TOption<bool> CodecDivX4 { *this, "CodecDivX4", true };
    TOption<bool> CodecDivX5 { *this, "CodecDivX5", true };
    TOption<bool> CodecWMV1 { *this, "CodecWMV1", false };
    TOption<bool> CodecWMV2 { *this, "CodecWMV2", false };
    TOption<bool> CodecWMV3 { *this, "CodecWMV3", false };
    TOption<bool> CodecWVC1 { *this, "sCodecWVC1", false };
    TOption<bool> CodecMSMPEG4_1 { *this, "CodecMSMPEG4_1", true };
    TOption<bool> CodecMSMPEG4_2 { *this, "CodecMSMPEG4_2", true };
    TOption<bool> CodecMSMPEG4_3 { *this, "CodecMSMPEG4_3", true };
    TOption<bool> CodecMPEG1 { *this, "CodecMPEG1", false };
    TOption<bool> CodecMPEG2 { *this, "CodecMPEG2", false };
    TOption<bool> CodecH263 { *this, "CodecH263", true };
    TOption<bool> CodecH264 { *this, "CodecH264", true };
    TOption<bool> CodecAVC1 { *this, "CodecAVC1", true };
    TOption<bool> CodecTheora { *this, "CodecTheora", true };
    TOption<bool> CodecMJPEG { *this, "CodecMJPEG", true };
    TOption<bool> CodecDV { *this, "CodecDV", true };
    TOption<bool> CodecHuffYUV { *this, "CodecHuffYUV", true };
    TOption<bool> CodecCyuv { *this, "CodecCyuv", false };
    TOption<bool> CodecASV1 { *this, "CodecASV1", false };
    TOption<bool> CodecASV2 { *this, "CodecASV2", false };
    TOption<bool> CodecSVQ1 { *this, "CodecSVQ1", true };
    TOption<bool> CodecSVQ3 { *this, "CodecSVQ3", true };
    TOption<bool> CodecMSVIDC { *this, "CodecMSVIDC", true };
    TOption<bool> CodecMSRLE { *this, "CodecMSRLE", false };
    TOption<bool> CodecIndeo3 { *this, "CodecIndeo3", false };
    TOption<bool> CodecCINEPAK { *this, "CodecCINEPAK", false };
    TOption<bool> CodecVCR1 { *this, "CodecVCR1", false };
    // The table uses this one switch both to take the stream and to choose the codec's own
    // wrapper.
    TOption<bool> CodecRealVideo { *this, "CodecRealVideo", true }; // 2 to 4
    TOption<bool> CodecRV20 { *this, "CodecRV20", false };          // 2, when the one above is off
    TOption<bool> CodecFFV1 { *this, "CodecFFV1", false };
    TOption<bool> CodecFLV1 { *this, "CodecFLV1", true };
    TOption<bool> CodecVP3 { *this, "CodecVP3", true };
    TOption<bool> CodecVP5 { *this, "CodecVP5", false };
    // Governs VP60, VP61 and VP62, but CodecVP6DLL has an effect on VP62 only.
    TOption<bool> CodecVP6 { *this, "CodecVP6", false };
    TOption<bool> CodecVP6F { *this, "CodecVP6F", false };

    // Through the library that was made for the codec.
    TOption<bool> CodecXVIDDLL { *this, "CodecXVIDDLL", false };
    TOption<bool> CodecDivX4DLL { *this, "CodecDivX4DLL", false };
    TOption<bool> CodecDivX5DLL { *this, "CodecDivX5DLL", false };
    // Has no effect until CodecWMV1, off by default, is turned on.
    TOption<bool> CodecWMV1DLL { *this, "CodecWMV1DLL", true };
    TOption<bool> CodecWMV2DLL { *this, "CodecWMV2DLL", true };
    TOption<bool> CodecWMV3DLL { *this, "CodecWMV3DLL", true };
    TOption<bool> CodecTheoraDLL { *this, "CodecTheoraDLL", true };
    TOption<bool> CodecMPEG1DLL { *this, "CodecMPEG1DLL", true };
    TOption<bool> CodecMPEG2DLL { *this, "CodecMPEG2DLL", true };
    TOption<bool> CodecVP6DLL { *this, "CodecVP6DLL", false };
    TOption<bool> CodecVP6FDLL { *this, "CodecVP6FDLL", false };
};
