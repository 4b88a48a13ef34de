/*
 * Keeps a decoded frame in textures and gives a shader program what it needs to make RGB of them.
 * Upload hands over the planes as they are if the shader can read them, otherwise one packed
 * picture of 32 bits per pixel, converted first where necessary. It leaves layout, matrices and
 * light curve in the members, and Bind passes these on as uniforms, so Bind describes the last
 * Upload. Texture units 0 to 2 are for the planes and 3 is for the curve; all of it needs the
 * context to be current.
 */
#include "platform/gpu/GlPicture.h"

#include "platform/gpu/ColorChange.h"
#include "platform/gpu/HdrChange.h"

#define GL_GLEXT_PROTOTYPES
#include <GL/glcorearb.h>

extern "C" {
#include <libavutil/common.h>
#include <libavutil/pixdesc.h>
}

// The numbers of `planes` are those of the enum Planes: 0 for three planes, 1 for two, 2 for
// finished colours. LightOf aims at the middle of texels, so that the ends of the curve are met
// exactly: with 1021 steps, 0 is read at 0.5/1021 and 1 at 1020.5/1021.
const char* const colorsOfPicture = R"(
uniform sampler2D plane0, plane1, plane2;
uniform int planes;
uniform mat3 toRgb;
uniform vec3 zero;
uniform vec2 chromaShift;
uniform bool changesColors;
uniform mat3 colorMatrix;
uniform float colorOffset, colorPower;
vec3 OwnColors(vec2 at)
{
    vec4 first = texture(plane0, at);
    if (planes == 2)
        return first.rgb;
    vec2 chroma = planes == 1 ? texture(plane1, at + chromaShift).rg
                              : vec2(texture(plane1, at + chromaShift).r, texture(plane2, at + chromaShift).r);
    return clamp(toRgb * (vec3(first.r, chroma) - zero), 0, 1);
}
#ifdef HDR
uniform sampler2D light;
uniform mat3 lightMatrix;
uniform float lightPower;
float LightOf(float value)
{
    float steps = textureSize(light, 0).x;
    return texture(light, vec2((value * (steps - 1) + 0.5) / steps, 0.5)).r;
}
vec3 Shown(vec3 colors)
{
    vec3 lights = vec3(LightOf(colors.r), LightOf(colors.g), LightOf(colors.b));
    return pow(clamp(lightMatrix * lights, 0, 1), vec3(lightPower));
}
#else
vec3 Shown(vec3 colors) { return colors; }
#endif
vec4 ColorsOfPicture(vec2 at)
{
    vec3 colors = Shown(OwnColors(at));
    if (changesColors)
        colors = pow(clamp(colorMatrix * colors + colorOffset, 0, 1), vec3(colorPower));
    return vec4(colors, 1);
}
)";

GlPicture::GlPicture()
{
    // These are only names yet. Format 0 and the invalid size in Texture make the first
    // UploadPlane allocate.
    for (Texture& texture : textures)
        glGenTextures(1, &texture.name);
    glGenTextures(1, &light);
}

GlPicture::~GlPicture()
{
    for (const Texture& texture : textures)
        glDeleteTextures(1, &texture.name);
    glDeleteTextures(1, &light);
}

void GlPicture::UploadPlane(int index, int format, QSize size, int pixelBytes, const uint8_t* data, int pitch)
{
    Texture& texture = textures[index];
    // GL_BGRA in bytes is how a QRgb lies in memory on a little-endian machine.
    const GLenum order = format == GL_RGBA8 ? GL_BGRA : format == GL_RG8 || format == GL_RG16 ? GL_RG : GL_RED;
    const GLenum type = format == GL_R16 || format == GL_RG16 ? GL_UNSIGNED_SHORT : GL_UNSIGNED_BYTE;
    glActiveTexture(GL_TEXTURE0 + GLenum(index));
    glBindTexture(GL_TEXTURE_2D, texture.name);
    // Storage is allocated anew only when format or size changes; other frames overwrite what is
    // there.
    if (texture.format != format || texture.size != size) {
        glTexImage2D(GL_TEXTURE_2D, 0, format, size.width(), size.height(), 0, order, type, nullptr);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
        texture.format = format;
        texture.size = size;
    }
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    // OpenGL counts the row length in pixels: a pitch of 3840 bytes with 4 bytes per pixel gives
    // 960. It is state of the context, so it goes back to 0 for later uploads.
    glPixelStorei(GL_UNPACK_ROW_LENGTH, pitch / pixelBytes);
    glTexSubImage2D(GL_TEXTURE_2D, 0, 0, 0, size.width(), size.height(), order, type, data);
    glPixelStorei(GL_UNPACK_ROW_LENGTH, 0);
}

bool GlPicture::Upload(const Frame& frame)
{
    const AVPixelFormat format = ColorsOf(frame).format;
    matrix = ColorsOf(frame).matrix;
    SetLight(HdrChange::For(frame));
    const AVPixFmtDescriptor* about = av_pix_fmt_desc_get(format);
    if (!about)
        return false;
    const int bytes = about->comp[0].depth > 8 ? 2 : 1;
    // The shader path takes little-endian planes of luma and chroma in whole numbers. Pitches must
    // be positive and a whole number of pixels, as a row length can express nothing else.
    const bool readable = !(about->flags & (AV_PIX_FMT_FLAG_BE | AV_PIX_FMT_FLAG_RGB | AV_PIX_FMT_FLAG_FLOAT))
        && (about->flags & AV_PIX_FMT_FLAG_PLANAR) && about->nb_components >= 3 && frame.pitch[0] > 0
        && frame.pitch[1] > 0 && frame.pitch[0] % bytes == 0 && frame.pitch[1] % (2 * bytes) == 0;
    // Rounded up, as an odd last column has chroma too: 1919 pixels at half width have 960
    // samples.
    const QSize chroma(AV_CEIL_RSHIFT(frame.size.width(), about->log2_chroma_w),
        AV_CEIL_RSHIFT(frame.size.height(), about->log2_chroma_h));
    const bool together = about->comp[1].plane == about->comp[2].plane;
    // In a shared plane the shader takes the first chroma from red and the second from green, so
    // pairs in the opposite order, as in NV21, go the way of conversion.
    if (readable && (!together || about->comp[1].offset < about->comp[2].offset)) {
        UploadPlane(0, bytes == 2 ? GL_R16 : GL_R8, frame.size, bytes, frame.plane[0], frame.pitch[0]);
        if (together) {
            UploadPlane(1, bytes == 2 ? GL_RG16 : GL_RG8, chroma, 2 * bytes, frame.plane[1], frame.pitch[1]);
        } else {
            for (int plane = 1; plane < 3; ++plane)
                UploadPlane(plane, bytes == 2 ? GL_R16 : GL_R8, chroma, bytes, frame.plane[plane], frame.pitch[plane]);
        }
        planes = together ? Planes::Two : Planes::Three;
        // Has to come after the uploads, because it reads the size of the chroma texture.
        SetColors(frame);
        return true;
    }

    planes = Planes::Colors;
    const bool asItIs =
        (format == AV_PIX_FMT_BGR0 || format == AV_PIX_FMT_BGRA) && frame.pitch[0] > 0 && frame.pitch[0] % 4 == 0;
    if (asItIs) {
        UploadPlane(0, GL_RGBA8, frame.size, 4, frame.plane[0], frame.pitch[0]);
        return true;
    }
    // Kept from frame to frame. It has the frame's own size, so the scaler changes the format but
    // not the size.
    if (converted.size() != frame.size)
        converted = PictureForScaler(frame.size);
    if (!scaler.Draw(frame, converted.rect(), Screen::Scaling::Bilinear, converted))
        return false;
    UploadPlane(0, GL_RGBA8, frame.size, 4, converted.constBits(), int(converted.bytesPerLine()));
    return true;
}

void GlPicture::SetColors(const Frame& frame)
{
    const FrameColors colors = ColorsOf(frame);
    const AVPixFmtDescriptor* about = av_pix_fmt_desc_get(colors.format);
    const AVComponentDescriptor& luma = about->comp[0];

    // What a texture gives as 1, in steps of the picture's own values; those are the values of 8 bits, made finer.
    const double whole = luma.depth > 8 ? 65535.0 / (1 << luma.shift) : 255;
    // For 10 bits fine is 4 and most is 1023; limited luma then starts at 64 and spans 876 steps,
    // and the chromas are centred on 512.
    const double fine = 1 << (luma.depth - 8), most = (1 << luma.depth) - 1;
    const double lumaRange = colors.fullRange ? most : 219 * fine, chromaRange = colors.fullRange ? most : 224 * fine;
    zero[0] = float((colors.fullRange ? 0 : 16 * fine) / whole);
    zero[1] = zero[2] = float(128 * fine / whole);

    const auto [red, blue] = WeightsOf(colors.matrix);
    const double green = 1 - red - blue;
    // Stretches the range in use to 1: for 8 bits of limited range, y is 255/219 and c is 255/224.
    const double y = whole / lumaRange, c = whole / chromaRange;
    const double toBlue = 2 * (1 - blue), toRed = 2 * (1 - red);
    // Columns for luma, blue chroma and red chroma. Green's share follows from the three weights
    // adding up to 1. With weights of 0.2126 and 0.0722, toRed is 1.5748 and toBlue 1.8556.
    const double columns[9] = { y, y, y, 0, -c * toBlue * blue / green, c * toBlue, c * toRed, -c * toRed * red / green,
        0 };
    std::copy_n(columns, 9, toRgb);

    const QPoint at = ChromaPosition(frame.chroma, colors.format); // in 256ths of a pixel; the middle is 128
    // A halved chroma sample spans two pixels, or 512 units. If it sits at 0 instead of 128, the
    // shift is 128/512, a quarter of a chroma texel, divided by the width because the shader
    // counts from 0 to 1.
    chromaShift[0] = about->log2_chroma_w == 1 ? float(128 - at.x()) / 512 / float(textures[1].size.width()) : 0;
    chromaShift[1] = about->log2_chroma_h == 1 ? float(128 - at.y()) / 512 / float(textures[1].size.height()) : 0;
}

void GlPicture::SetLight(const HdrChange* change)
{
    // HdrChange::For returns pointers to static objects, so comparing pointers tells whether the
    // curve is already in the texture.
    if (change && change != hdr) {
        glActiveTexture(GL_TEXTURE3);
        glBindTexture(GL_TEXTURE_2D, light);
        glTexImage2D(GL_TEXTURE_2D, 0, GL_R32F, GLsizei(change->steps), 1, 0, GL_RED, GL_FLOAT, change->light.data());
        // The default filter wants mipmaps, and without them the texture would be incomplete.
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    }
    hdr = change;
}

// The program must be in use already, as glUniform writes to the current one. Names that it
// doesn't have give location -1, which is ignored.
void GlPicture::Bind(uint32_t program, bool smooth, const Screen::Colors& colors) const
{
    const auto place = [&](const char* name) { return glGetUniformLocation(program, name); };
    for (int i = 0; i < 3; ++i) {
        constexpr const char* names[] = { "plane0", "plane1", "plane2" };
        glActiveTexture(GL_TEXTURE0 + GLenum(i));
        glBindTexture(GL_TEXTURE_2D, textures[i].name);
        // Filters belong to the texture, and `smooth` may differ from one call to the next.
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, smooth ? GL_LINEAR : GL_NEAREST);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, smooth ? GL_LINEAR : GL_NEAREST);
        glUniform1i(place(names[i]), i);
    }
    glUniform1i(place("planes"), int(planes));
    // Already column by column, unlike the two matrices below, which are stored by rows and
    // therefore transposed.
    glUniformMatrix3fv(place("toRgb"), 1, false, toRgb);
    glUniform3fv(place("zero"), 1, zero);
    glUniform2fv(place("chromaShift"), 1, chromaShift);
    if (hdr) {
        glActiveTexture(GL_TEXTURE3);
        glBindTexture(GL_TEXTURE_2D, light);
        glUniform1i(place("light"), 3);
        glUniformMatrix3fv(place("lightMatrix"), 1, true, &HdrChange::matrix[0][0]);
        glUniform1f(place("lightPower"), HdrChange::power);
    }
    const ColorChange change(colors, matrix);
    glUniform1i(place("changesColors"), colors != Screen::Colors {});
    glUniformMatrix3fv(place("colorMatrix"), 1, true, &change.matrix[0][0]);
    glUniform1f(place("colorOffset"), change.offset);
    glUniform1f(place("colorPower"), change.power);
}
