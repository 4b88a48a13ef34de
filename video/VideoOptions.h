// What a person has chosen to be done to the picture.
#pragma once

#include "core/settings/Unlisted.h"
#include "core/texts/MessageTable.h"

struct TVideoOptions : TOptionGroup {
    TOption<int> VMR9ResizerMode { *this, "VMR9ResizerMode", 1 };
    TRemembered<QString> CurrentPixelShader { *this, "CurrentPixelShader", {} };
    TRemembered<QString> CombinePixelShader { *this, "CombinePixelShader", {} };

    TOption<bool> KeepKeyColors { *this, "KeepKeyColors", true }; // else what keys change ends with the film

    // Plug-ins. The folders go through ExpandAppRelativePath.
    TOption<bool> UseVideoPlugIn { *this, "UseVideoPlugIn", true };
    TOption<QString> VideoPluginFolder { *this, "VideoPluginFolder", "Plugins" };
    TOption<bool> UseDScalerFilter { *this, "UseDScalerFilter", false };
    TOption<QString> DScalerFilterPath { *this, "DScalerFilterPath", "DScaler" };

    TOption<int> FrameRate { *this, "FrameRate", 30, 1, 120 }; // of music's picture and of slide shows

    // The slide show that goes with sound.
    TOption<int> SVPersistTime { *this, "SVPersistTime", 5 }; // seconds for each picture
    TOption<bool> SVRandomSelect { *this, "SVRandomSelect", true };
    TOption<int> SVSelectEffect { *this, "SVSelectEffect", 11 };
    TOption<int> SVLevel { *this, "SVLevel", 10, 0, 512 };
    TOption<int> SVBackSize { *this, "SVBackSize", 0 };
    TOption<bool> SVChangeVisRes { *this, "SVChangeVisRes", true }; // it has a size of its own, the next two
    TOption<int> SVWidthVis { *this, "SVWidthVis", 1024, 16, 8192 };
    TOption<int> SVHeightVis { *this, "SVHeightVis", 768, 16, 8192 };
    TOption<QString> SVFontName { *this, "SVFontName", "Tahoma" };
    TOption<int> SVFontSize { *this, "SVFontSize", 30, 1, 500 };
    TOption<QString> SVAlbumInfo { *this, "SVAlbumInfo",
        TMessage("DefaultAlbumText", "[앨범: %album%]\n[트랙: %track%]\n[가수: %artist%]\n[제목: %title%]") };
};
