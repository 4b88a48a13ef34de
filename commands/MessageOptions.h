// What the player writes over the picture, and what it says aloud. Colours have blue in their highest byte.
#pragma once

#include "core/settings/Option.h"
#include "core/texts/SharedTexts.h"

// Holds the settings for messages, the time display, facts about playback and speech, each with
// the name it is stored under and its default. There is no logic here: whoever draws or speaks
// reads the values. The quoted names link to what people have already stored, so renaming one
// makes its option fall back to the default.
struct TMessageOptions : TOptionGroup {
    // Messages.
    TOption<bool> VisibleMessage { *this, "VisibleMessage", true };
    TOption<bool> OverlayMessage { *this, "OverlayMessage", true };
    TOption<bool> ShowStartMsg { *this, "ShowStartMsg", true }; // the title, when an item starts
    // Shares its default with PlaybackInfoFont; a change of that constant reaches both, while the
    // time has its own font.
    TOption<QString> MessageFontName { *this, "MessageFontName", Texts::DefaultMessageFontName };
    TOption<int> MessageFontSize { *this, "MessageFontSize", 14 };
    TOption<bool> MessageAutoSize { *this, "MessageAutoSize", true };
    TOption<int> MessageAutoSizeVal { *this, "MessageAutoSizeVal", 50 };
    TOption<int> MessageLeftPos { *this, "MessageLeftPos", 10 };
    TOption<int> MessageTopPos { *this, "MessageTopPos", 10 };
    // With blue in the highest byte this is full blue and green without red, so cyan, not yellow.
    TOption<int> TitleMsgColor { *this, "TitleMsgColor", 0xFFFF00 };
    TOption<int> ControlMsgColor { *this, "ControlMsgColor", 0x00FF00 };
    // Yellow by the same order: no blue, full green and red.
    TOption<int> StateMsgColor { *this, "StateMsgColor", 0x00FFFF };

    // The time.
    enum TCondition { Never, WithScrollLock, Always };
    // The conditions count 0, 1, 2 as declared. A Choice row takes and compares such plain
    // numbers, so a new one belongs at the end.
    TOption<TCondition> TimeDisplayCond { *this, "TimeDisplayCond", Never };
    TOption<QString> DisplayTimeFormat { *this, "DisplayTimeFormat", {} };
    TOption<bool> DisplayNowTime { *this, "DisplayNowTime", false };
    TOption<QString> TimeDisplayFont { *this, "TimeDisplayFont", "Tahoma" };
    // White, which reads the same in either byte order.
    TOption<int> TimeDisplayColor { *this, "TimeDisplayColor", 0xFFFFFF };
    TOption<int> TimeDisplayAutoSizeVal { *this, "TimeDisplayAutoSizeVal", 50 };
    TOption<int> TimeDisplayVMargin { *this, "TimeDisplayVMargin", 10 };
    TOption<int> TimeDisplayHMargin { *this, "TimeDisplayHMargin", 20 };

    // Facts about what plays.
    TOption<bool> OverlayInfoMessage { *this, "OverlayInfoMessage", false };
    TOption<QString> PlaybackInfoFont { *this, "PlaybackInfoFont", Texts::DefaultMessageFontName };
    TOption<int> PlaybackInfoAlpha { *this, "PlaybackInfoAlpha", 200 };
    TOption<int> PlaybackInfoAutoSzVal { *this, "PlaybackInfoAutoSzVal", 90 };

    TOption<bool> ShowMsnNowPlaying { *this, "ShowMsnNowPlaying", false };

    // Speech.
    TOption<bool> TTSUsingSubtitle { *this, "TTSUsingSubtitle", false };
    TOption<bool> TTSUsingMessage { *this, "TTSUsingMessage", false };
    TOption<bool> TTSUsingTitle { *this, "TTSUsingTitle", false };
    TOption<int> TTSVoiceIndex { *this, "TTSVoiceIndex", 0 };
    TOption<int> TTSVoiceRate { *this, "TTSVoiceRate", 0 };
    TOption<int> TTSVoiceVolume { *this, "TTSVoiceVolume", 100 };
};
