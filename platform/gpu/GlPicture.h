// A decoded picture in textures: its planes as they came, and how a shader makes colours of them.
#pragma once

#include "platform/gpu/FrameScaler.h"

struct HdrChange;

class GlPicture {
public:
    GlPicture();
    ~GlPicture();
    GlPicture(const GlPicture&) = delete;

    bool Upload(const Frame& frame); // false: no way to read this format
    bool IsHdr() const { return hdr; }
    void Bind(
        uint32_t program, bool smooth, const Screen::Colors& colors) const; // sets the uniforms of `colorsOfPicture`

private:
    enum class Planes { Three, Two, Colors }; // luma and two chromas; both chromas in one; none

    struct Texture {
        uint32_t name = 0;
        int format = 0;
        QSize size;
    };

    void UploadPlane(int index, int format, QSize size, int pixelBytes, const uint8_t* data, int pitch);
    void SetColors(const Frame& frame);
    void SetLight(const HdrChange* change);

    Texture textures[3];
    Planes planes = Planes::Colors;
    AVColorSpace matrix = AVCOL_SPC_UNSPECIFIED;
    const HdrChange* hdr = nullptr;
    uint32_t light;      // a texture of its curve
    float toRgb[9] = {}; // column by column
    float zero[3] = {};  // of luma and the chromas
    float chromaShift[2] = {};
    FrameScaler scaler; // for formats that the shader can't read
    QImage converted;
};

// GLSL: vec4 ColorsOfPicture(vec2 at), with the uniforms that it needs. For HDR pictures "HDR" is defined before it.
extern const char* const colorsOfPicture;
