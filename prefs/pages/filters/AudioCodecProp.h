// The rows of one family of codecs stand first, under the names of the last one.
#pragma once

#include "prefs/PageRow.h"

namespace Rows {

inline constexpr TPageRow audioFamily[] = {
    Choice("CodecMPEGOutMode", "스피커",
        "원래 채널대로|모노|스테레오|앞 3|앞 2, 뒤 1|앞 3, 뒤 1|앞 2, 뒤 2|앞 3, 뒤 2|모노와 우퍼|"
        "스테레오와 우퍼|앞 3과 우퍼|앞 2, 뒤 1과 우퍼|앞 3, 뒤 1과 우퍼|앞 2, 뒤 2와 우퍼|5.1|"
        "스테레오, 돌비 서라운드|스테레오, 프로로직 II|S/PDIF (리시버가 디코딩)|돌비 디코더, 가상 5채널|"
        "돌비 디코더, 가상 6채널|헤드폰 1|헤드폰 2"),
    Check("CodecMPEGAutoGainCtl", "음량을 자동으로 조절"),
    Check("CodecMPEGBoost", "섞은 소리를 크게"),
    Check("CodecMPEGMatrixNorm", "섞는 비율을 고르게"),
    Check("CodecMPEGExpStereo", "스테레오를 모든 스피커로"),
    Check("CodecMPEGVoiceCtrl", "목소리를 가운데로"),
    Slider("CodecMPEGclev", "가운데", 0, 200).In("%"),
    Slider("CodecMPEGslev", "뒤", 0, 200).In("%"),
    Slider("CodecMPEGlfelev", "우퍼", 0, 200).In("%"),
};

inline constexpr TPageRow ownDecoder[] = {
    Note("OwnDecoderNote", "내장 소리 디코더의 설정입니다. 음악 파일은 대개 소스가 직접 재생하므로 따르지 않습니다."),
};

inline constexpr TPageRow decodedSound[] = {
    Slider("AudioDolbyDecVal", "뒤 스피커의 지연", 0, 200).In("ms").If("CodecMPEGOutMode", 18, 19),
    Slider("AudioHeadphoneDim", "헤드폰의 공간", 1, 100).If("CodecMPEGOutMode", 20),
    Heading("AllFamiliesHeading", "모든 형식"),
    Choice("AudioOutputMode", "내보내기", "보통 소리 (PCM)|리시버를 위해 AC-3로 압축|디스크의 PCM").WhenReopened(),
    Choice("AudioOutputBits", "샘플", "16비트|24비트|32비트|32비트 실수").If("AudioOutputMode", 0),
    Choice("AudioAC3Encodebps", "AC-3 비트레이트",
        "32 kbps|40 kbps|48 kbps|56 kbps|64 kbps|80 kbps|96 kbps|112 kbps|128 kbps|160 kbps|192 kbps|224 kbps|"
        "256 kbps|320 kbps|384 kbps|448 kbps|512 kbps|576 kbps|640 kbps")
        .Else(18)
        .If("AudioOutputMode", 1, 2),
    Check("AudioAC3ReEncode", "디스크의 PCM을 AC-3로 압축").If("AudioOutputMode", 2).WhenReopened(),
    Check("AudioAC3DTSPCMNot", "압축된 소리를 디코딩한 PCM은 다시 압축하지 않음").WhenReopened(),
    Choice("ACResampleRate", "샘플링 주파수",
        "파일과 같이|44100 Hz|48000 Hz|96000 Hz|22050 Hz|24000 Hz|11025 Hz|12000 Hz|8000 Hz"),
    Choice("ACResampleMode", "변환 방법",
        "내장|FFmpeg, 빠르게|FFmpeg, 보통|FFmpeg, 고품질|Sinc, 고품질|Sinc, 보통|Sinc, 빠르게|샘플을 반복|직선 보간")
        .If("ACResampleRate"),
    Number("ACResampleLimit", "이보다 낮은 주파수만", 1000, 384000)
        .In("Hz")
        .SwitchedBy("ACResampleUseLimit")
        .If("ACResampleRate"),
    Heading("BassHeading", "우퍼"),
    Check("AudioLFEUse", "낮은 소리를 우퍼로 보냄"),
    Slider("AudioLFEfreq", "이보다 낮은 소리", 20, 500).In("Hz").If("AudioLFEUse"),
    Slider("AudioLFEgain", "우퍼의 세기", -2000, 2000).In("dB", 100, 1).If("AudioLFEUse"),
    Check("AudioLFEcutLR", "다른 스피커에서는 뺌").If("AudioLFEUse"),
};

} // namespace Rows
