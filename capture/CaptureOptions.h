// capture/CaptureOptions.h
// Where snapshots and recordings go, and what their windows remember. It holds for every set of options, and is stored
// beside them.
#pragma once

#include "core/UserData.h"
#include "core/settings/Option.h"

enum TPictureFormat { BmpFormat, JpegFormat, PngFormat };
enum TSoundCodec { WavSound, Mp3Sound, VorbisSound, AacSound, Ac3Sound, NoSound };
enum TClipContainer { MatroskaClip, AviClip };

// In AVI all packets of a sound last equally long. Those of Vorbis don't, and would run away from the pictures.
constexpr bool CanHold(int container, int soundCodec) { return container != AviClip || soundCodec != VorbisSound; }

struct TCaptureOptions : TOptionGroup {
    static constexpr auto Home = &TTntRegistry::OpenIdentity;

    TOption<QString> CaptureFolder { *this, "CaptureFolder", GetUserDataFolder() + "Capture" }; // may be relative
    TOption<int> DirectCaptureFormat { *this, "DirectCaptureFormat", JpegFormat };

    // The three recorders. An empty folder is the capture folder; bit rates are in kbit/s.
    TOption<QString> SoundFolder { *this, "AudioCaptureFolder", {} };
    TOption<int> SoundCodec { *this, "AudioCaptureCodec", WavSound, WavSound, Ac3Sound };
    TOption<int> SoundBitRate { *this, "AudioCaptureBitRate", 192, 32, 320 };
    TOption<bool> SoundAfterProcessing { *this, "AudioCaptureAfter", false };
    TOption<bool> SoundStartsWithItem { *this, "AudioCaptureAutoStart", false };

    TOption<QString> ClipFolder { *this, "ClipCaptureFolder", {} };
    TOption<int> ClipContainer { *this, "ClipCaptureContainer", MatroskaClip, MatroskaClip, AviClip };
    TOption<int> ClipEncoder { *this, "ClipCaptureEncoder", 1, 0, 15 }; // in TLibavcodecEncoder::EncoderNames
    TOption<int> ClipQuality { *this, "ClipCaptureQuality", 90, 0, 100 };
    TOption<int> ClipSoundCodec { *this, "ClipCaptureAudioCodec", AacSound, WavSound, NoSound };
    TOption<int> ClipBitRate { *this, "ClipCaptureBitRate", 192, 32, 320 };
    TOption<bool> ClipAfterProcessing { *this, "ClipCaptureAfter", false };
    TOption<bool> ClipWithSubtitles { *this, "ClipCaptureCaption", false };

    TOption<QString> SeriesFolder { *this, "PicGrabFolder", {} };
    TOption<int> SeriesFormat { *this, "PicGrabFormat", JpegFormat, BmpFormat, PngFormat };
    TOption<bool> SeriesHasInterval { *this, "PicGrabUseInterval", false };
    TOption<int> SeriesInterval { *this, "PicGrabInterval", 1000, 1, 3'600'000 }; // ms
    TOption<bool> SeriesHasSize { *this, "PicGrabUseSize", false };
    TOption<int> SeriesWidth { *this, "PicGrabWidth", 640, 16, 8192 };
    TOption<int> SeriesHeight { *this, "PicGrabHeight", 360, 16, 8192 };
    TOption<bool> SeriesWithSubtitles { *this, "PicGrabCaption", false };

    // The wallpaper before ours: what the desktop's settings said, and the root window's picture that ours is.
    TOption<QString> OldWallpaper { *this, "vtl_Wallpaper", {} };
    TOption<QString> OldDarkWallpaper { *this, "vtl_WallpaperDark", {} };
    TOption<QString> OldWallpaperStyle { *this, "vtl_WallpaperStyle", {} };
    TOption<int> OwnRootPicture { *this, "vtl_RootPixmap", 0 };
};
