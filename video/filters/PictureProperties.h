// Brightness, contrast, gamma, hue and saturation of a planar picture, changed in place.
#pragma once

struct TPlanarImage;

struct TPictureProperties {
    int LumGain = 128; // in 128ths
    int LumOffset = 0;
    int Gamma = 100; // in hundredths, from 1 on, like the last three
    int Hue = 0;     // degrees
    int Saturation = 64;
    int RedGamma = 100, GreenGamma = 100, BlueGamma = 100;

    bool operator==(const TPictureProperties&) const = default;
};

void ApplyPictureProperties(TPlanarImage& picture, const TPictureProperties& properties); // the next four, in order

void LumaGainOffset(TPlanarImage& picture, int offset, int gain);
void LumaGammaTable(TPlanarImage& picture, int gamma);
void HueSaturationUV(TPlanarImage& picture, int hue, int saturation);
void RGBGammaYUV(TPlanarImage& picture, int redGamma, int greenGamma, int blueGamma);
