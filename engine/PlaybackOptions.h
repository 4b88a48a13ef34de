#pragma once

#include "core/settings/Unlisted.h"

#include <array>

struct TPlaybackOptions : TOptionGroup {
    // In percent.
    TRemembered<int> VolumeLevel { *this, "VolumeLevel", 100, 0, 100 };
    TRemembered<int> OldVolumeLevel { *this, "OldVolumeLevel", 100, 0, 100 }; // before muting
    TOption<int> AudioBalance { *this, "AudioBalance", 50, 0, 100 };          // 50: the middle

    // Channels of stereo sound.
    TOption<bool> AudioRmLeft { *this, "AudioRmLeft", false }; // silent, like the next one
    TOption<bool> AudioRmRight { *this, "AudioRmRight", false };
    TOption<bool> AudioMergeRL { *this, "AudioMergeRL", false };

    TRemembered<int> AudioPitch { *this, "AudioPitch", 1000, 10, 3000 }; // the rate, in thousandths
    TOption<bool> AudioPitchReset { *this, "AudioPitchReset", true };    // every start begins with 1000

    // The bands of the equaliser, -100 to 100.
    std::array<TOption<int>, 10> Equalizer { {
        { *this, "EqFreq80", 0 },
        { *this, "EqFreq170", 0 },
        { *this, "EqFreq310", 0 },
        { *this, "EqFreq600", 0 },
        { *this, "EqFreq1000", 0 },
        { *this, "EqFreq3000", 0 },
        { *this, "EqFreq6000", 0 },
        { *this, "EqFreq12000", 0 },
        { *this, "EqFreq14000", 0 },
        { *this, "EqFreq16000", 0 },
    } };

    // What follows an item, and the last one. Numbers as in TPlayback.
    TOption<int> VideoPlayNextMode { *this, "VideoPlayNextMode", 0, 0, 5 };
    TOption<int> VideoCompOperation { *this, "VideoCompOperation", 2, 0, 5 };
    TOption<int> AudioPlayNextMode { *this, "AudioPlayNextMode", 0, 0, 5 };
    TOption<int> AudioCompOperation { *this, "AudioCompOperation", 2, 0, 5 };

    // Seeking.
    TOption<bool> UseAVIKeyFrame { *this, "UseAVIKeyFrame", true };
    TOption<bool> UseDirKeyFrame { *this, "UseDirKeyFrame", true }; // the same for keys and menus
    TOption<bool> UseIncSeeking { *this, "UseIncSeeking", false };  // steps grow while a key is held
    TOption<int> Play1stSec { *this, "Play1stSec", 5 };             // the four steps, in seconds
    TOption<int> Play2ndSec { *this, "Play2ndSec", 30 };
    TOption<int> Play3rdSec { *this, "Play3rdSec", 60 };
    TOption<int> Play4thSec { *this, "Play4thSec", 600 };

    // Starts and ends of items, in seconds.
    enum TSkipStart { PlayAll, SkipStart, PlayStartOnly };
    TOption<TSkipStart> SkipStarModet { *this, "SkipStarModet", PlayAll };
    TOption<int> SkipStartPos { *this, "SkipStartPos", 0 };
    TOption<int> SkipPlayLength { *this, "SkipPlayLength", 0 };
    TOption<bool> UseSkipEnd { *this, "UseSkipEnd", false };
    TOption<int> SkipEndPos { *this, "SkipEndPos", 0 };
    TOption<bool> UseSkipOnlyVideo { *this, "UseSkipOnlyVideo", true };
    TOption<bool> UseOnSeamless { *this, "UseOnSeamless", true }; // also at the ends of joined parts

    // How often a part is repeated: one between two points, the last seconds, a subtitle's line.
    TOption<int> NorRepeatCnt { *this, "NorRepeatCnt", 1000 };
    TOption<int> FastRepeatCnt { *this, "FastRepeatCnt", 3 };
    TOption<int> CapRepeatCnt { *this, "CapRepeatCnt", 3 };
    TOption<int> FastRepeatTime { *this, "FastRepeatTime", 10 }; // seconds
    TOption<bool> AutoRepeatStart { *this, "AutoRepeatStart", true };

    TOption<bool> SaveFilePosition { *this, "SaveFilePosition", false };
    TOption<bool> SaveFilePositionWithAudio { *this, "SaveFilePositionWithAudio", false };
    TOption<bool> BookMarkAutoDel { *this, "BookMarkAutoDel", false };
    TWithoutEffect<bool> AdvancedPause { *this, "AdvancedPause", false };
};
