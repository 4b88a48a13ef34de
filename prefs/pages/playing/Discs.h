#pragma once

#include "core/texts/MessageTable.h"
#include "prefs/Effects.h"

namespace Rows {

// As other systems number them.
constexpr auto discLanguages = "0=디스크대로|1042=한국어|1033=영어|1041=일본어|2052=중국어|1031=독일어|1036=프랑스어|"
                               "1034=스페인어|2070=포르투갈어|1043=네덜란드어|1053=스웨덴어";

// The first choice means something else here.
inline TChoiceJob DiscSoundOutputs(TPlayer& player)
{
    static constexpr TMessage asOthers { "CfgAsOthersMsg", "다른 항목과 같이" };
    return [list = SoundOutputs(player), first = asOthers.Text()] {
        TChoices choices = list();
        if (!choices.empty())
            choices.front().Text = first;
        return choices;
    };
}

inline constexpr TPageRow discs[] = {
    Folder("DVDPathName", "드라이브 대신 폴더").SwitchedBy("DVDUsingPath"),
    Choice("DVDContinuePlay", "다시 연 DVD", "처음부터|멈춘 곳부터|물어봄"),
    Heading("DiscLanguages", "언어"),
    Choice("DVDMenuLang", "메뉴", discLanguages).WhenReopened(),
    Choice("DVDAudioLang", "소리", discLanguages).WhenReopened(),
    Choice("DVDSubtitleLang", "자막", discLanguages).WhenReopened(),
    Check("DVDShowCaption", "자막을 처음부터 표시").WhenReopened(),
    Heading("DiscOutputs", "DVD의 출력"),
    Choice("DVDVideoDevice", "영상 출력", "다른 항목과 같이|3,5,6,8=보통 (권장)|1,2,4,7=셰이더와 크기 조절 방법 없이")
        .Then(Rewire),
    Choice("DVDAudioDevice", "소리 장치", DiscSoundOutputs).Then(ChangeSoundDevice),
    Check("DVDNotuseVidTrans", "영상 처리를 하지 않음").Then(Rewire),
    Check("DVDNotuseAudTrans", "소리 처리를 하지 않음").Then(Rewire),
    Heading("DiscDecoders", "DVD의 디코더"),
    Note("DiscDecodersNote", "메뉴의 단추와 자막은 내장 영상 디코더만 그립니다."),
    Check("UseVideoCodecDVD", "영상은 항상 내장 디코더로").WhenReopened(),
    Choice("DVDVideoDecoder", "영상", Filters<Mpeg2Video, 0, 1>).Unless("UseVideoCodecDVD").WhenReopened(),
    Check("UseAudioCodecDVD", "소리는 항상 내장 디코더로").WhenReopened(),
    Choice("DVDAudioAC3Decoder", "AC-3", Filters<Ac3Audio, 0, 2>).Unless("UseAudioCodecDVD").WhenReopened(),
    Choice("DVDAudioDTSDecoder", "DTS", Filters<DtsAudio, 0, 2>).Unless("UseAudioCodecDVD").WhenReopened(),
    Choice("DVDAudioMP2Decoder", "MPEG", Filters<Mpeg2Audio, 0, 2>).Unless("UseAudioCodecDVD").WhenReopened(),
    Choice("DVDAudioLPCMDecoder", "LPCM", Filters<LpcmAudio, 0, 2>).Unless("UseAudioCodecDVD").WhenReopened(),
    Heading("DiscReaders", "내장 리더"),
    Check("UseCDReader", "음악 CD").WhenReopened(),
    Check("UseCDXAReader", "비디오 CD").WhenReopened(),
    Check("UseVTSReader", "DVD의 타이틀 세트 (VTS_01_0.IFO)").WhenReopened(),
};

} // namespace Rows
