// How the player's own decoder of sound works. A running decoder follows every change at once.
#pragma once

#include "core/settings/Option.h"

struct TAudioCodecOptions : TOptionGroup {
    enum TOutputMode { Pcm, Ac3ForReceiver, DiscPcm };
    TOption<int> AudioOutputMode { *this, "AudioOutputMode", Pcm };
    enum TOutputBits { Integer16, Integer24, Integer32, Float32 };
    TOption<int> AudioOutputBits { *this, "AudioOutputBits", Integer16 }; // of PCM
    TOption<int> AudioAC3Encodebps { *this, "AudioAC3Encodebps", 18 };    // of the bit rates of AC-3, lowest first
    TOption<bool> AudioAC3DTSPCMNot { *this, "AudioAC3DTSPCMNot", true };

    // What is decoded here. The others go to the machine's decoder.
    TOption<bool> CodecOLDWMA { *this, "CodecOLDWMA", false };
    TOption<bool> CodecWMA789 { *this, "CodecWMA789", false };
    TOption<bool> CodecMPG2 { *this, "CodecMPG2", true };
    TOption<bool> CodecMPG3 { *this, "CodecMPG3_1", true };
    TOption<bool> CodecA52 { *this, "CodecA52", false };
    TOption<bool> CodecDTS { *this, "CodecDTS", false };
    TOption<bool> CodecAAC { *this, "CodecAAC", true };
    TOption<bool> CodecFLAC { *this, "CodecFLAC", true };
    TOption<bool> CodecTTA { *this, "CodecTTA", false };
    TOption<bool> CodecWavePack { *this, "CodecWavePack", true };
    TOption<bool> CodecAMR { *this, "CodecAMR", true };
    TOption<bool> CodecRealAudio { *this, "CodecRealAudio", true };
    TOption<bool> CodecOggVorbis { *this, "CodecOggVorbis", true };
    TOption<bool> CodecMPEG2LPCM { *this, "CodecMPEG2LPCM", true };
    TOption<bool> Codec8PCM { *this, "Codec8PCM", false };
    TOption<bool> Codec16PCM { *this, "Codec16PCM", false };
    TOption<bool> Codec24PCM { *this, "Codec24PCM", false };
    TOption<bool> Codec32PCM { *this, "Codec32PCM", false };
    TOption<bool> CodecFloatPCM { *this, "CodecFloatPCM", false };

    // On: the codec's own library decodes, where there is one.
    TOption<bool> CodecOLDWMADLL { *this, "CodecOLDWMADLL", true };
    TOption<bool> CodecWMA789DLL { *this, "CodecWMA789DLL", true };
    TOption<bool> CodecMPG2MAD { *this, "CodecMPG2MAD", true };
    TOption<bool> CodecMPG3MAD { *this, "CodecMPG3MAD", true };
    TOption<bool> CodecA52DLL { *this, "CodecA52DLL", true };
    TOption<bool> CodecDTSDLL { *this, "CodecDTSDLL", true };
    TOption<bool> CodecAACReal { *this, "CodecAACReal", false };
    TOption<bool> CodecOggLibavcodec { *this, "CodecOggLibavcodec", true };

    TOption<int> ACResampleRate { *this, "ACResampleRate", 0 }; // 0: as it comes
    TOption<int> ACResampleMode { *this, "ACResampleMode", 2 };
    TOption<bool> ACResampleUseLimit { *this, "ACResampleUseLimit", false }; // only below the next one, in Hz
    TOption<int> ACResampleLimit { *this, "ACResampleLimit", 44100 };
};

// Where the decoded channels go, for each family of codecs: Get<TAudioFamilyOptions>("AC3"), "DTS" or "MPEG", which is
// all the others.
struct TAudioFamilyOptions : TOptionGroup {
    explicit TAudioFamilyOptions(const QString& family)
        : prefix("Codec" + family)
    {
    }

private:
    const QString prefix;

public:
    enum { AsDecoded = 0, Stereo = 2, FivePointOne = 14, PassThrough = 17, LastMode = 21 };
    TOption<int> OutMode { *this, prefix + "OutMode", Stereo, AsDecoded, LastMode };
    TOption<bool> AutoGainCtl { *this, prefix + "AutoGainCtl", true };
    TOption<bool> MatrixNorm { *this, prefix + "MatrixNorm", false };
    TOption<bool> Boost { *this, prefix + "Boost", false };
    TOption<bool> ExpStereo { *this, prefix + "ExpStereo", true };
    TOption<bool> VoiceCtrl { *this, prefix + "VoiceCtrl", true };

    // Levels, in percent.
    TOption<int> CentreLevel { *this, prefix + "clev", 100 };
    TOption<int> SurroundLevel { *this, prefix + "slev", 100 };
    TOption<int> LfeLevel { *this, prefix + "lfelev", 100 };
};
