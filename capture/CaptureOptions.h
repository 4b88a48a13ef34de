// Where snapshots and recordings go, and what their windows remember. It holds for every set of options, and is stored
// beside them.
#pragma once

#include "core/UserData.h"
#include "core/settings/Unlisted.h"

enum TPictureFormat { BmpFormat, JpegFormat, PngFormat };
enum TSoundCodec { WavSound, Mp3Sound, VorbisSound, AacSound, Ac3Sound, NoSound };
enum TClipContainer { MatroskaClip, AviClip };
constexpr int NotEncoded = 16; // in the place of a picture codec

// In AVI all packets of a sound last equally long. Those of Vorbis don't, and would run away from the pictures.
constexpr bool CanHold(int container, int soundCodec) { return container != AviClip || soundCodec != VorbisSound; }

struct TCaptureOptions : TOptionGroup {
    static constexpr auto Home = &TSettingsStore::OpenIdentity;

    TOption<QString> CaptureFolder { *this, "CaptureFolder", GetUserDataFolder() + "Capture" }; // may be relative
    TOption<int> DirectCaptureFormat { *this, "DirectCaptureFormat", JpegFormat };

    // The three recorders. An empty folder is the capture folder; bit rates are in kbit/s.
    TRemembered<QString> SoundFolder { *this, "AudioCaptureFolder", {} };
    TRemembered<int> SoundCodec { *this, "AudioCaptureCodec", WavSound, WavSound, Ac3Sound };
    TRemembered<int> SoundEncoder { *this, "AudioCaptureEncoder", 0 }; // a plug-in's type, in place of the codec
    TRemembered<int> SoundBitRate { *this, "AudioCaptureBitRate", 192, 32, 320 };
    TRemembered<bool> SoundAfterProcessing { *this, "AudioCaptureAfter", false };
    TRemembered<bool> SoundStartsWithItem { *this, "AudioCaptureAutoStart", false };

    TRemembered<QString> ClipFolder { *this, "ClipCaptureFolder", {} };
    TRemembered<int> ClipContainer { *this, "ClipCaptureContainer", MatroskaClip, MatroskaClip, AviClip };
    // In TLibavcodecEncoder::EncoderNames. Behind them: the film's own pictures, as they are.
    TRemembered<int> ClipEncoder { *this, "ClipCaptureEncoder", 1, 0, NotEncoded };
    TRemembered<int> ClipQuality { *this, "ClipCaptureQuality", 90, 0, 100 };
    TRemembered<int> ClipSoundCodec { *this, "ClipCaptureAudioCodec", AacSound, WavSound, NoSound };
    TRemembered<int> ClipBitRate { *this, "ClipCaptureBitRate", 192, 32, 320 };
    TRemembered<bool> ClipAfterProcessing { *this, "ClipCaptureAfter", false };
    TRemembered<bool> ClipWithSubtitles { *this, "ClipCaptureCaption", false };

    TRemembered<QString> SeriesFolder { *this, "PicGrabFolder", {} };
    TRemembered<int> SeriesFormat { *this, "PicGrabFormat", JpegFormat, BmpFormat, PngFormat };
    TRemembered<bool> SeriesHasInterval { *this, "PicGrabUseInterval", false };
    TRemembered<int> SeriesInterval { *this, "PicGrabInterval", 1000, 1, 3'600'000 }; // ms
    TRemembered<bool> SeriesHasSize { *this, "PicGrabUseSize", false };
    TRemembered<int> SeriesWidth { *this, "PicGrabWidth", 640, 16, 8192 };
    TRemembered<int> SeriesHeight { *this, "PicGrabHeight", 360, 16, 8192 };
    TRemembered<bool> SeriesWithSubtitles { *this, "PicGrabCaption", false };

    // The wallpaper before ours: what the desktop's settings said, and the root window's picture that ours is.
    TRemembered<QString> OldWallpaper { *this, "vtl_Wallpaper", {} };
    TRemembered<QString> OldDarkWallpaper { *this, "vtl_WallpaperDark", {} };
    TRemembered<QString> OldWallpaperStyle { *this, "vtl_WallpaperStyle", {} };
    TRemembered<int> OwnRootPicture { *this, "vtl_RootPixmap", 0 };
};
