// What a person has chosen about subtitles. Slots 0 to 2 are the subtitles that show at once, slot 3 is messages.
#pragma once

#include "core/settings/Unlisted.h"
#include "core/texts/MessageTable.h"
#include "subtitles/draw/CaptionLook.h"

inline constexpr TMessage defaultCaptionFontName { "DefaultCaptionFontName", "굴림" };

constexpr int captionSlots = 3;
constexpr int messageSlot = 3;

// One set for each slot; TCaptionLook says what they mean.
struct TCaptionSlotOptions : TOptionGroup {
    using TOptionGroup::TOptionGroup;
    static constexpr int SystemLanguage = 2; // of Charset: no code page was chosen

    TOption<int> Align { *this, "CaptionAlign", 1, 0, 2 };
    TOption<int> Pos { *this, "CaptionPos", 2, 0, 2 };
    TOption<bool> Bold { *this, "CaptionBold", true };
    TOption<bool> Italian { *this, "CaptionItalian", false };
    TOption<bool> Underline { *this, "CaptionUnderline", false };
    TOption<bool> Shadow { *this, "CaptionShadow", true };
    TOption<bool> Bkgnd { *this, "CaptionBkgnd", false };
    TOption<bool> Outline { *this, "CaptionOutline", true };
    TOption<int> LineNum { *this, "CaptionLineNum", 45, 0, 1000 };
    TOption<int> ChWidth { *this, "CaptionChWidth", 0, -200, 200 };
    TOption<int> ChHeight { *this, "CaptionChHeight", 5, -200, 200 };
    TOption<QString> FontNameMain { *this, "CaptionFontNameMain", defaultCaptionFontName };
    TOption<QString> FontNameSub { *this, "CaptionFontNameSub", defaultCaptionFontName };
    TOption<int> PrimColor { *this, "CaptionPrimColor", 0xFFFFFF };
    TOption<int> ShadowColor { *this, "CaptionShadowColor", 0 };
    TOption<int> OutlineColor { *this, "CaptionOutlineColor", 0 };
    TOption<int> ScaleX { *this, "CaptionScaleX", 100, 1, 1000 };
    TOption<int> ScaleY { *this, "CaptionScaleY", 100, 1, 1000 };
    TOption<int> BakColor { *this, "CaptionBakColor", 0 };
    TOption<int> PrimTrans { *this, "CaptionPrimTrans", 0, 0, 255 };
    TOption<int> BakTrans { *this, "CaptionBakTrans", 128, 0, 255 };
    TOption<int> OutlineTrans { *this, "CaptionOutlineTrans", 0, 0, 255 };
    TOption<int> ShadowTrans { *this, "CaptionShadowTrans", 100, 0, 255 };
    TOption<int> OutlineDepth { *this, "CaptionOutlineDepth", 10, 0, 100 };
    TOption<int> ShadowDepth { *this, "CaptionShadowDepth", 5, -100, 100 };
    TOption<int> Charset { *this, "CaptionCharset", SystemLanguage };
    TOption<bool> BoldOutline { *this, "CaptionBoldOutline", false };
    TOption<bool> Vert { *this, "CaptionVert", false };
    TOption<bool> HTML { *this, "CaptionHTML", true };
    TOption<int> Percent { *this, "CaptionPercent", 2, -20, 60 };
    TOption<int> LRPercent { *this, "CaptionLRPercent", 2, -20, 60 };
    TOption<int> TBPixel { *this, "CaptionTBPixel", 0, -10000, 10000 };
    TOption<int> LRPixel { *this, "CaptionLRPixel", 0, -10000, 10000 };
    TOption<bool> TagIgnore { *this, "CaptionTagIgnore", false };
    TOption<bool> BreakWord { *this, "CaptionBreakWord", true };
    TOption<bool> AdvOutline { *this, "CaptionAdvOutline", false };
    TOption<bool> AutoAddBR { *this, "CaptionAutoAddBR", true };
    TOption<int> ScreenPos { *this, "CaptionScreenPos", 0, 0, 2 };
    TOption<bool> ParaAlign { *this, "CaptionParaAlign", true };
    TOption<bool> AutoParaAlign { *this, "CaptionAutoParaAlign", true };
    TOption<bool> OneTwoLine { *this, "CaptionOneTwoLine", false };
    TOption<bool> LimitFrame { *this, "CaptionLimitFrame", false };
    TOption<int> Rotate { *this, "CaptionRotate", 0, 0, 3 };
    TOption<bool> IdxSubPos { *this, "CaptionIdxSubPos", false };

    QByteArray CodePage() const; // of old files; empty: none was chosen, and their letters tell
};

// For all slots.
struct TCaptionOptions : TOptionGroup {
    enum TDrawMode { OnOverlay, InPicture, ByRenderer };

    TOption<bool> Visible { *this, "CaptionVisible", true };
    TOption<bool> Trans { *this, "CaptionTrans", false };
    TOption<int> BlendVal { *this, "CaptionBlendVal", 200, 0, 255 }; // opacity, with Trans
    TOption<bool> Fade { *this, "CaptionFade", false };
    TOption<bool> Blur { *this, "CaptionBlur", true };
    TOption<bool> MoreBlur { *this, "CaptionMoreBlur", false };
    TOption<bool> UseAltColor { *this, "CaptionUseAltColor", false }; // the colour that the file names
    TOption<TDrawMode> DrawMode { *this, "CaptionDrawMode", InPicture };
    TOption<int> RenderMode { *this, "CaptionRenderMode", 1 }; // 1: the rasteriser
    TWithoutEffect<bool> Buffering { *this, "CaptionBuffering", true };
    TWithoutEffect<bool> VMRDSurface { *this, "CaptionVMRDSurface", true };

    // Which lines show.
    TOption<QString> DefLang2 { *this, "CaptionDefLang2",
        TMessage("CaptionDefClassStr", "KRCC KOR KO KR") }; // classes, best first
    TOption<bool> PutAllLang { *this, "CaptionPutAllLang", true };
    TOption<bool> ForcedOnly { *this, "CaptionForcedOnly", false }; // of pictures, which say it one by one
    TOption<bool> UseFixLine { *this, "CaptionUseFixLine", true };
    TOption<int> CntFixLine { *this, "CaptionCntFixLine", 2, 0, 100 };
    TOption<bool> UseAutoStop { *this, "CaptionUseAutoStop", true };
    TOption<int> AutoStopTime { *this, "CaptionAutoStopTime", 1000 };

    // What a person chose last, for later films: see TSubtitleSet::ShowLanguage.
    TRemembered<QString> ChosenLang { *this, "CaptionChosenLang", {} };
    TRemembered<int> ChosenTrack { *this, "CaptionChosenTrack", 0 };
    TRemembered<bool> ChosenOverFile { *this, "CaptionChosenOverFile", false }; // whose language nobody knew
    // What was preferred then. The choice ends with that; one of an earlier version goes on.
    static constexpr const char* NotNoted = "?";
    TRemembered<QString> ChosenOverLang { *this, "CaptionChosenOverLang", NotNoted };

    // Styled scripts.
    TOption<bool> UseExternalExt { *this, "CaptionUseExternalExt", false };
    TOption<QString> ExternalExtStr { *this, "CaptionExternalExtStr", ".ass .ass2 .ssa .ssf" };
    TOption<bool> ExternalForceStyle { *this, "CaptionExternalForceStyle", false };
    TOption<bool> ExternalRTRender { *this, "CaptionExternalRTRender", false }; // they move with every picture
    TOption<bool> ExternalOnVid { *this, "CaptionExternalOnVid", false };       // they keep out of the bars

    // Further tracks.
    TOption<bool> MultiMode { *this, "CaptionMultiMode", false };  // the files of all languages are one track
    TOption<bool> SecDefault { *this, "CaptionSecDefault", true }; // slot 1 looks like slot 0, at the top
    TOption<bool> ThrDefault { *this, "CaptionThrDefault", true }; // slot 2 looks like slot 0, in the middle
    TOption<bool> SecAutoSelect { *this, "CaptionSecAutoSelect", false };

    bool IsScriptName(const QString& fileName) const; // it goes to the library for styled scripts
};

// All on any thread.
TCaptionSlotOptions& SlotOptions(TSettingsStore& settings, int slot);
int StyleSetOfSlot(TSettingsStore& settings, int slot); // whose options it goes by
int GetSubtitleSlotPosition(TSettingsStore& settings, int slot);
TCaptionLook LookOfSlot(TSettingsStore& settings, int slot);
