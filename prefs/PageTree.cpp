#include "prefs/PageTree.h"

#include "prefs/BaseConfigForm.h"
#include "prefs/own/AudioCodecPropForm.h"
#include "prefs/own/ConfigAssociateForm.h"
#include "prefs/own/ConfigDScalerForm.h"
#include "prefs/own/ConfigDspForms.h"
#include "prefs/own/ConfigEqualizerForm.h"
#include "prefs/own/ConfigFolderListForm.h"
#include "prefs/own/ConfigInputPlugInForms.h"
#include "prefs/own/ConfigKeyForm.h"
#include "prefs/own/ConfigOutCSPForm.h"
#include "prefs/own/ConfigPlacesForm.h"
#include "prefs/own/ConfigProfileForm.h"
#include "prefs/own/ConfigRatioForm.h"
#include "prefs/own/ConfigRemoteForm.h"
#include "prefs/own/ConfigSkinForm.h"
#include "prefs/own/ConfigSlotForm.h"
#include "prefs/own/ConfigSpeechForm.h"
#include "prefs/own/ConfigUserFilterForm.h"
#include "prefs/own/ConfigVisPlugInsForm.h"
#include "prefs/own/ConfigVisualForm.h"
#include "prefs/own/ExtCodecForm.h"
#include "prefs/pages/capture/Capture.h"
#include "prefs/pages/filters/AudioCodecProp.h"
#include "prefs/pages/filters/AudioCodecs.h"
#include "prefs/pages/filters/Filters.h"
#include "prefs/pages/filters/InputPlugIns.h"
#include "prefs/pages/filters/OwnAudioCodecs.h"
#include "prefs/pages/filters/OwnVideoCodecs.h"
#include "prefs/pages/filters/Sources.h"
#include "prefs/pages/filters/Splitters.h"
#include "prefs/pages/filters/UserFilters.h"
#include "prefs/pages/filters/VideoCodecs.h"
#include "prefs/pages/filters/VideoDecoding.h"
#include "prefs/pages/general/FileTypes.h"
#include "prefs/pages/general/General.h"
#include "prefs/pages/general/GeneralPlugIns.h"
#include "prefs/pages/general/Messages.h"
#include "prefs/pages/general/Profiles.h"
#include "prefs/pages/general/Speech.h"
#include "prefs/pages/general/TimeDisplay.h"
#include "prefs/pages/input/HotKey.h"
#include "prefs/pages/input/Input.h"
#include "prefs/pages/input/Remote.h"
#include "prefs/pages/input/Wheel.h"
#include "prefs/pages/picture/Colors.h"
#include "prefs/pages/picture/Deblockers.h"
#include "prefs/pages/picture/Deinterlace.h"
#include "prefs/pages/picture/FineDeblockers.h"
#include "prefs/pages/picture/InCSP.h"
#include "prefs/pages/picture/Levels.h"
#include "prefs/pages/picture/Margins.h"
#include "prefs/pages/picture/Noise.h"
#include "prefs/pages/picture/OutCSP.h"
#include "prefs/pages/picture/Picture.h"
#include "prefs/pages/picture/PictureEffects.h"
#include "prefs/pages/picture/PlugIns.h"
#include "prefs/pages/picture/PostProcess.h"
#include "prefs/pages/picture/Processing.h"
#include "prefs/pages/picture/Resize.h"
#include "prefs/pages/picture/ResizeMethod.h"
#include "prefs/pages/picture/ScreenColors.h"
#include "prefs/pages/picture/Sharpen.h"
#include "prefs/pages/picture/Warp.h"
#include "prefs/pages/playing/Discs.h"
#include "prefs/pages/playing/Opening.h"
#include "prefs/pages/playing/Playing.h"
#include "prefs/pages/playing/Repeating.h"
#include "prefs/pages/playing/Seamless.h"
#include "prefs/pages/playing/Seeking.h"
#include "prefs/pages/playing/Television.h"
#include "prefs/pages/playlist/PlayList.h"
#include "prefs/pages/sound/Equalizer.h"
#include "prefs/pages/sound/Loudness.h"
#include "prefs/pages/sound/PlugIns.h"
#include "prefs/pages/sound/Room.h"
#include "prefs/pages/sound/SlideShow.h"
#include "prefs/pages/sound/Sound.h"
#include "prefs/pages/sound/SoundFormat.h"
#include "prefs/pages/sound/Speakers.h"
#include "prefs/pages/sound/Tone.h"
#include "prefs/pages/sound/Tracks.h"
#include "prefs/pages/sound/VisPlugIns.h"
#include "prefs/pages/sound/Visual.h"
#include "prefs/pages/subtitles/Finding.h"
#include "prefs/pages/subtitles/Lines.h"
#include "prefs/pages/subtitles/Paint.h"
#include "prefs/pages/subtitles/Place.h"
#include "prefs/pages/subtitles/Scripts.h"
#include "prefs/pages/subtitles/Subtitles.h"
#include "prefs/pages/subtitles/Type.h"
#include "prefs/pages/window/Background.h"
#include "prefs/pages/window/FullScreen.h"
#include "prefs/pages/window/PanScan.h"
#include "prefs/pages/window/Places.h"
#include "prefs/pages/window/Shape.h"
#include "prefs/pages/window/Skin.h"
#include "prefs/pages/window/Window.h"

namespace {

template <class Form> TBaseConfigForm* Make(TPlayer& player, TPageRows rows) { return new Form(player, rows); }

constexpr bool branch = true, leaf = false;

constexpr TPage pages[] = {
    { branch, "ConfigGeneralForm", "일반", Rows::general, Make<TBaseConfigForm> },
    { leaf, "ConfigProfilesForm", "설정 목록", Rows::profiles, Make<TConfigProfileForm> },
    { leaf, "ConfigFileTypesForm", "파일 형식", Rows::fileTypes, Make<TBaseConfigForm> },
    { leaf, "ConfigAssociateForm", "파일 연결", {}, Make<TConfigAssociateForm> },
    { leaf, "ConfigMessagesForm", "메시지", Rows::messages, Make<TBaseConfigForm> },
    { leaf, "ConfigSpeechForm", "소리 내어 읽기", Rows::speech, Make<TConfigSpeechForm> },
    { leaf, "ConfigTimeDisplayForm", "시간과 재생 정보", Rows::timeDisplay, Make<TBaseConfigForm> },
    { leaf, "ConfigGeneralPlugInForm", "일반 플러그인", Rows::generalPlugIns, Make<TConfigGeneralPlugInForm> },

    { branch, "ConfigPlayingForm", "재생", Rows::playing, Make<TBaseConfigForm> },
    { leaf, "ConfigOpeningForm", "열기", Rows::opening, Make<TBaseConfigForm> },
    { leaf, "ConfigSeekingForm", "이동", Rows::seeking, Make<TBaseConfigForm> },
    { leaf, "ConfigRepeatingForm", "반복과 건너뛰기", Rows::repeating, Make<TBaseConfigForm> },
    { leaf, "ConfigSeamlessForm", "나뉜 파일 이어 재생", Rows::seamless, Make<TBaseConfigForm> },

    { branch, "ConfigWindowForm", "창과 스킨", Rows::window, Make<TBaseConfigForm> },
    { leaf, "ConfigFullScreenForm", "전체 화면", Rows::fullScreen, Make<TBaseConfigForm> },
    { leaf, "ConfigShapeForm", "화면 비율", Rows::shape, Make<TBaseConfigForm> },
    { leaf, "ConfigPanScanForm", "팬 & 스캔", Rows::panScan, Make<TBaseConfigForm> },
    { leaf, "ConfigPlacesForm", "사용자 위치", Rows::places, Make<TConfigPlacesForm> },
    { leaf, "ConfigSkinForm", "스킨", Rows::skin, Make<TConfigSkinForm> },
    { leaf, "ConfigBackgroundForm", "배경과 대화 상자", Rows::background, Make<TBaseConfigForm> },

    { branch, "ConfigInputForm", "키와 마우스", Rows::input, Make<TBaseConfigForm> },
    { leaf, "ConfigWheelForm", "휠", Rows::wheel, Make<TBaseConfigForm> },
    { leaf, "ConfigKeyForm", "단축키", {}, Make<TConfigKeyForm> },
    { leaf, "ConfigHotKeyForm", "전역 단축키", Rows::hotKey, Make<TConfigHotKeyForm> },
    { leaf, "ConfigRemoteForm", "리모컨", Rows::remote, Make<TConfigRemoteForm> },

    { branch, "ConfigPictureForm", "영상", Rows::picture, Make<TBaseConfigForm> },
    { leaf, "ConfigProcessingForm", "영상 처리", Rows::processing, Make<TBaseConfigForm> },
    { leaf, "ConfigColorsForm", "색", Rows::colors, Make<TBaseConfigForm> },
    { leaf, "ConfigScreenColorsForm", "하드웨어 색", Rows::screenColors, Make<TBaseConfigForm> },
    { leaf, "ConfigLevelsForm", "레벨", Rows::levels, Make<TBaseConfigForm> },
    { leaf, "ConfigDeinterlaceForm", "디인터레이스", Rows::deinterlace, Make<TBaseConfigForm> },
    { leaf, "ConfigPostProcessForm", "후처리", Rows::postProcess, Make<TBaseConfigForm> },
    { leaf, "ConfigDeblockersForm", "블록 제거 방법", Rows::deblockers, Make<TBaseConfigForm> },
    { leaf, "ConfigFineDeblockersForm", "정밀한 블록 제거", Rows::fineDeblockers, Make<TBaseConfigForm> },
    { leaf, "ConfigSharpenForm", "선명하게", Rows::sharpen, Make<TBaseConfigForm> },
    { leaf, "ConfigWarpForm", "워프 샤픈", Rows::warp, Make<TBaseConfigForm> },
    { leaf, "ConfigNoiseForm", "흐림과 잡음", Rows::noise, Make<TBaseConfigForm> },
    { leaf, "ConfigPictureEffectsForm", "효과", Rows::pictureEffects, Make<TBaseConfigForm> },
    { leaf, "ConfigVideoPlugInForm", "비디오 플러그인", Rows::picturePlugIns, Make<TConfigVideoPlugInForm> },
    { leaf, "ConfigDScalerForm", "외부 영상 필터", Rows::outsideFilters, Make<TConfigDScalerForm> },
    { leaf, "ConfigResizeForm", "크기 조절", Rows::resize, Make<TBaseConfigForm> },
    { leaf, "ConfigResizeMethodForm", "크기 조절 방법", Rows::resizeMethod, Make<TBaseConfigForm> },
    { leaf, "ConfigMarginsForm", "여백과 비율", Rows::margins, Make<TConfigRatioForm> },
    { leaf, "ConfigInCSPForm", "입력 색 형식", Rows::inCSP, Make<TBaseConfigForm> },
    { leaf, "ConfigOutCSPForm", "출력 색 형식", Rows::outCSP, Make<TConfigOutCSPForm> },

    { branch, "ConfigSoundForm", "소리", Rows::sound, Make<TBaseConfigForm> },
    { leaf, "ConfigTracksForm", "트랙과 속도", Rows::tracks, Make<TBaseConfigForm> },
    { leaf, "ConfigLoudnessForm", "음량", Rows::loudness, Make<TBaseConfigForm> },
    { leaf, "ConfigEqualizerForm", "이퀄라이저", Rows::equalizer, Make<TConfigEqualizerForm> },
    { leaf, "ConfigToneForm", "음색", Rows::tone, Make<TBaseConfigForm> },
    { leaf, "ConfigRoomForm", "잔향과 크리스탈", Rows::room, Make<TBaseConfigForm> },
    { leaf, "ConfigSpeakersForm", "스피커", Rows::speakers, Make<TBaseConfigForm> },
    { leaf, "ConfigSoundFormatForm", "출력 형식", Rows::soundFormat, Make<TBaseConfigForm> },
    { leaf, "ConfigAudioPlugInForm", "오디오 플러그인", Rows::soundPlugIns, Make<TConfigAudioPlugInForm> },
    { leaf, "ConfigVisualForm", "시각화", Rows::visual, Make<TConfigVisualForm> },
    { leaf, "ConfigVisPlugInsForm", "시각화 플러그인", Rows::visPlugIns, Make<TConfigVisPlugInsForm> },
    { leaf, "ConfigSlideShowForm", "슬라이드 쇼", Rows::slideShow, Make<TConfigSlideShowForm> },

    { branch, "ConfigSubtitlesForm", "자막", Rows::subtitles, Make<TBaseConfigForm> },
    { leaf, "ConfigFindingForm", "찾기", Rows::finding, Make<TConfigFindingForm> },
    { leaf, "ConfigOnlineCaptionForm", "온라인 검색", Rows::online, Make<TBaseConfigForm> },
    { leaf, "ConfigTypeForm", "글꼴과 크기", Rows::type, Make<TConfigSlotForm> },
    { leaf, "ConfigPaintForm", "색과 외곽선", Rows::paint, Make<TConfigSlotForm> },
    { leaf, "ConfigLinesForm", "줄", Rows::lines, Make<TConfigSlotForm> },
    { leaf, "ConfigPlaceForm", "위치", Rows::place, Make<TConfigSlotForm> },
    { leaf, "ConfigScriptsForm", "스타일 자막", Rows::scripts, Make<TBaseConfigForm> },

    { branch, "ConfigPlayListForm", "재생 목록", Rows::playList, Make<TBaseConfigForm> },

    { branch, "ConfigCaptureForm", "캡처", Rows::capture, Make<TBaseConfigForm> },

    { branch, "ConfigFiltersForm", "필터", Rows::filters, Make<TBaseConfigForm> },
    { leaf, "ConfigSplittersForm", "스플리터", Rows::splitters, Make<TBaseConfigForm> },
    { leaf, "ConfigVideoCodecsForm", "영상 디코더", Rows::videoCodecs, Make<TBaseConfigForm> },
    { leaf, "ConfigOwnVideoCodecsForm", "내장 영상 디코더", Rows::ownVideoCodecs, Make<TBaseConfigForm> },
    { leaf, "ConfigVideoDecodingForm", "영상 디코딩", Rows::videoDecoding, Make<TBaseConfigForm> },
    { leaf, "ConfigAudioCodecsForm", "소리 디코더", Rows::audioCodecs, Make<TBaseConfigForm> },
    { leaf, "ConfigOwnAudioCodecsForm", "내장 소리 디코더", Rows::ownAudioCodecs, Make<TBaseConfigForm> },
    { leaf, "AudioCodecPropForm", "소리 디코딩", Rows::decodedSound, Make<TAudioCodecPropForm> },
    { leaf, "ConfigSourcesForm", "소스", Rows::sources, Make<TBaseConfigForm> },
    { leaf, "ConfigInputPlugInForm", "입력 플러그인", Rows::inputPlugIns, Make<TConfigInputPlugInForm> },
    { leaf, "ConfigUserFilterForm", "사용자 필터", Rows::userFilters, Make<TConfigUserFilterForm> },
    { leaf, "ExtCodecForm", "외부 코덱", Rows::extCodecs, Make<TExtCodecForm> },

    { branch, "ConfigDiscsForm", "DVD", Rows::discs, Make<TBaseConfigForm> },
    { branch, "ConfigTelevisionForm", "TV", Rows::television, Make<TBaseConfigForm> },
};

} // namespace

std::span<const TPage> PageTree() { return pages; }
