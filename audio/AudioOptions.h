// What a person has chosen to be done to the sound. Volume, rate and the equaliser's bands are the playback's.
#pragma once

#include "core/settings/Option.h"

struct TAudioOptions : TOptionGroup {
    TOption<bool> IgnoreAudioFilter { *this, "IgnoreAudioFilter", false }; // none of what follows
    TOption<bool> UseSysVolume { *this, "UseSysVolume", false };           // the volume is the machine's

    TOption<bool> UseEqulizer { *this, "UseEqulizer", false };
    TOption<int> EqulizerMode { *this, "EqulizerMode", 2 };
    TOption<QString> LastEqulizerName { *this, "LastEqulizerName", {} }; // the preset

    // Amplification. 1000 leaves the sound as it is.
    TOption<int> AudioAmp { *this, "AudioAmp", 1000 };
    TOption<bool> AudioUsingSepaAmp { *this, "AudioUsingSepaAmp", false };
    TOptionList<int> AudioAmpSepa { *this, "AudioAmpSepa", 0, 5, 1000 }; // for each speaker
    TOption<bool> AudioUseAC3DTSAmp { *this, "AudioUseAC3DTSAmp", false };
    TOption<int> AudioAC3DTSAmp { *this, "AudioAC3DTSAmp", 200 };

    // Automatic gain.
    TOption<bool> AudioUseAutoGain_2 { *this, "AudioUseAutoGain_2", true };
    TOption<int> AudioAutoGainType { *this, "AudioAutoGainType", 0 };
    TOption<int> AudioAutoGain { *this, "AudioAutoGain", 75 }; // the level that is aimed at
    TOption<int> AudioAGSmooth { *this, "AudioAGSmooth", 8 };
    TOption<bool> AudioAGUseHQMix { *this, "AudioAGUseHQMix", true };
    TOption<bool> AudioAGUseBoost { *this, "AudioAGUseBoost", true };

    // The compressor.
    TOption<bool> AudioUseDynCompress { *this, "AudioUseDynCompress", false };
    TOption<int> AudioDynAttack2 { *this, "AudioDynAttack2", 50 };
    TOption<int> AudioDynDecay2 { *this, "AudioDynDecay2", 500 };
    TOption<int> AudioDynThreshold2 { *this, "AudioDynThreshold2", -1200 };
    TOption<int> AudioDynRatio2 { *this, "AudioDynRatio2", 20 };
    TOption<int> AudioDynGain2 { *this, "AudioDynGain2", 0 };

    // What another rate does to the pitch.
    TOption<bool> AudioUseDSPTempo { *this, "AudioUseDSPTempo", true }; // it is kept
    TOption<bool> AudioUseOldTempo { *this, "AudioUseOldTempo", false };
    TOption<bool> FAudioUsePitch { *this, "FAudioUsePitch", false };

    // Channels of stereo sound.
    TOption<bool> AudioSwapRL { *this, "AudioSwapRL", false };
    TOption<bool> AudioRemoveVoice { *this, "AudioRemoveVoice", false };
    TOption<bool> AudioAmpVoice { *this, "AudioAmpVoice", false };
    TOption<bool> AduioPhaseInvert { *this, "AduioPhaseInvert", false };

    // Filters and enhancers.
    TOption<bool> AudioUseBandPass { *this, "AudioUseBandPass", false };
    TOption<int> AudioLowPassCutoff { *this, "AudioLowPassCutoff", 10000 };
    TOption<int> AudioHighPassCutoff { *this, "AudioHighPassCutoff", 1 };
    TOption<bool> AudioUseDeNoise { *this, "AudioUseDeNoise", false };
    TOption<int> AudioDeNoiseVal { *this, "AudioDeNoiseVal", 10 };
    TOption<bool> AudioUseTrueBass { *this, "AudioUseTrueBass", false };
    TOption<int> AudioTrueBass { *this, "AudioTrueBass", 0 };
    TOption<bool> AudioUseTrebleEnhance { *this, "AudioUseTrebleEnhance", false };
    TOption<int> AudioTrebleEnhance { *this, "AudioTrebleEnhance", 0 };
    TOption<bool> Audio3DEffect { *this, "Audio3DEffect", false };
    TOption<int> Audio3DVolume { *this, "Audio3DVolume", 5000 };

    // The crystaliser.
    TOption<bool> AudioXtalUse { *this, "AudioXtalUse", false };
    TOption<int> AudioXtalbext_level { *this, "AudioXtalbext_level", 28 };
    TOption<int> AudioXtalfilter_level { *this, "AudioXtalfilter_level", 3 };
    TOption<int> AudioXtalharmonics_level { *this, "AudioXtalharmonics_level", 43 };
    TOption<int> AudioXtalecho_level { *this, "AudioXtalecho_level", 4 };
    TOption<int> AudioXtalfeedback_level { *this, "AudioXtalfeedback_level", 10 };
    TOption<int> AudioXtalstereo_level { *this, "AudioXtalstereo_level", 11 };

    // Reverberation.
    TOption<bool> AudioFreeverbUse { *this, "AudioFreeverbUse", false };
    TOption<int> AudioFreeverbRoomSize { *this, "AudioFreeverbRoomSize", 500 };
    TOption<int> AudioFreeverbDamping { *this, "AudioFreeverbDamping", 250 };
    TOption<int> AudioFreeverbWetLevel { *this, "AudioFreeverbWetLevel", 333 };
    TOption<int> AudioFreeverbDryLevel { *this, "AudioFreeverbDryLevel", 750 };
    TOption<int> AudioFreeverbWidth { *this, "AudioFreeverbWidth", 1000 };
    TOption<int> AudioFreeverbMode { *this, "AudioFreeverbMode", 0 };

    // Speakers, and a bass channel made from the others.
    TOption<int> AudioDolbyDecVal { *this, "AudioDolbyDecVal", 20 }; // the delay of the rear speakers, in ms
    TOption<int> AudioHeadphoneDim { *this, "AudioHeadphoneDim", 10 };
    TOption<bool> AudioLFEUse { *this, "AudioLFEUse", false };
    TOption<int> AudioLFEfreq { *this, "AudioLFEfreq", 180 };
    TOption<int> AudioLFEgain { *this, "AudioLFEgain", -200 };
    TOption<bool> AudioLFEcutLR { *this, "AudioLFEcutLR", false };

    // The format that leaves the player.
    TOption<int> AFResampleRate { *this, "AFResampleRate", 0 };
    TOption<int> AFResampleMode { *this, "AFResampleMode", 2 };
    TOption<bool> AFResampleIf { *this, "AFResampleIf", false }; // only where the rate is below the next one, in Hz
    TOption<int> AFResampleIfVal { *this, "AFResampleIfVal", 44100 };
    TOption<int> AFOutputBits { *this, "AFOutputBits", 0 };
    TOption<int> AFOutputMode { *this, "AFOutputMode", 0 };

    // Plug-ins. The folder goes through ExpandAppRelativePath.
    TOption<bool> UseAudioPlugIn { *this, "UseAudioPlugIn", true };
    TOption<bool> UseOnly16BPS { *this, "UseOnly16BPS", true };
    TOption<bool> UseOnlt2CH { *this, "UseOnlt2CH", true };
    TOption<QString> AudioPluginFolder { *this, "AudioPluginFolder", "Plugins" };
};
