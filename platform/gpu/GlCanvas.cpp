/*
 * Draws a scene with OpenGL into textures and copies the finished one to the window. Draw uploads
 * the frame, clears the screen target that is not shown and paints the picture, either in one go
 * or, for shaders, cubic scaling and strong shrinking, first in its own size and then scaled.
 * Present blends the layers over it, exchanges the roles of the two targets and copies the new
 * front one to the window, if there is one. Grab reads that front one back. Present must therefore
 * follow Draw, as it goes on in the target that Draw left bound.
 */
#include "platform/gpu/GlCanvas.h"

#include "platform/gpu/GlContext.h"
#include "platform/gpu/GlPicture.h"
#include "platform/gpu/ShaderTranslator.h"

#include <QElapsedTimer>

#include <map>

#define GL_GLEXT_PROTOTYPES
#include <GL/glcorearb.h>

namespace {

// Row 0 of every texture and target is the picture's first row, so nothing is turned over until it is on the screen.
constexpr char corners[] = R"(#version 330 core
uniform vec4 place; // left, top, right, bottom of the target, from -1 to 1
out vec2 coordinate0;
void main()
{
    coordinate0 = vec2(gl_VertexID & 1, gl_VertexID >> 1);
    gl_Position = vec4(mix(place.xy, place.zw, coordinate0), 0, 1);
}
)";

// #version must be the first thing in a shader, so the HDR define goes between this and the rest.
constexpr char head[] = R"(#version 330 core
in vec2 coordinate0;
out vec4 color;
)";

constexpr char pictureMain[] = "void main() { color = ColorsOfPicture(coordinate0); }";

// Alpha scales all four channels, as colours need that are already multiplied by their alpha;
// DrawLayers blends them with a source factor of GL_ONE.
constexpr char layerMain[] = R"(
uniform sampler2D picture;
uniform float alpha;
uniform vec4 part; // left, top, right, bottom of the picture, from 0 to 1
void main() { color = texture(picture, mix(part.xy, part.zw, coordinate0)) * alpha; }
)";

// Four by four neighbours, weighed by the cubic curve with the parameter A.
constexpr char bicubicMain[] = R"(
uniform sampler2D picture;
uniform float A;
vec4 Weights(float t)
{
    float t2 = t * t, t3 = t2 * t;
    return vec4(A * t - 2 * A * t2 + A * t3, 1 - (A + 3) * t2 + (A + 2) * t3,
                -A * t + (2 * A + 3) * t2 - (A + 2) * t3, A * t2 - A * t3);
}
void main()
{
    ivec2 size = textureSize(picture, 0);
    vec2 at = coordinate0 * size - 0.5;
    vec4 across = Weights(fract(at.x)), down = Weights(fract(at.y));
    color = vec4(0);
    for (int y = 0; y < 4; ++y)
        for (int x = 0; x < 4; ++x)
            color += across[x] * down[y]
                * texelFetch(picture, clamp(ivec2(floor(at)) + ivec2(x, y) - 1, ivec2(0), size - 1), 0);
}
)";

class Program {
public:
    explicit Program(const std::string& fragment)
        : name(glCreateProgram())
    {
        const auto add = [&](GLenum kind, const char* source) {
            const GLuint shader = glCreateShader(kind);
            glShaderSource(shader, 1, &source, nullptr);
            glCompileShader(shader);
            glAttachShader(name, shader);
            glDeleteShader(shader); // lives as long as the program
        };
        add(GL_VERTEX_SHADER, corners);
        add(GL_FRAGMENT_SHADER, fragment.c_str());
        glLinkProgram(name);
        // A shader that did not compile makes the link fail too, so this one status covers both.
        GLint linked = 0;
        glGetProgramiv(name, GL_LINK_STATUS, &linked);
        usable = linked;
    }
    ~Program() { glDeleteProgram(name); }
    Program(const Program&) = delete;

    // Gives -1 for a uniform that the program does not have, and OpenGL ignores values set there.
    // DrawScaled relies on it to set the same uniforms for two different programs.
    GLint At(const char* uniform) const { return glGetUniformLocation(name, uniform); }

    const GLuint name;
    bool usable = false;
};

// A texture that can be drawn into.
class Target {
public:
    Target()
    {
        glGenTextures(1, &texture);
        glGenFramebuffers(1, &buffer);
    }
    ~Target()
    {
        glDeleteFramebuffers(1, &buffer);
        glDeleteTextures(1, &texture);
    }
    Target(const Target&) = delete;

    // Makes this the target of all drawing that follows, with the viewport to match. Storage is
    // made anew only when the size changes, and its contents are undefined then. The first call
    // always makes it, because an unset QSize is -1 by -1.
    void Use(QSize wanted)
    {
        if (size != wanted) {
            size = wanted;
            // This leaves the target's own texture bound to unit 0, so the texture to be read must
            // be bound after Use and not before.
            glActiveTexture(GL_TEXTURE0);
            glBindTexture(GL_TEXTURE_2D, texture);
            glTexImage2D(
                GL_TEXTURE_2D, 0, GL_RGBA8, size.width(), size.height(), 0, GL_RGBA, GL_UNSIGNED_BYTE, nullptr);
            glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
            glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
            glBindFramebuffer(GL_FRAMEBUFFER, buffer);
            glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, texture, 0);
        }
        glBindFramebuffer(GL_FRAMEBUFFER, buffer);
        glViewport(0, 0, size.width(), size.height());
    }

    GLuint texture = 0, buffer = 0;
    QSize size;
};

// The used part of a layer's picture.
class PieceTexture {
public:
    explicit PieceTexture(const LayerPiece& piece)
        : held(piece.Around())
    {
        glGenTextures(1, &name);
        glBindTexture(GL_TEXTURE_2D, name);
        // The row length, in pixels, lets a rectangle be taken out of wider rows. It is global
        // state and goes back to 0 below, or later uploads would step through memory wrongly.
        glPixelStorei(GL_UNPACK_ROW_LENGTH, GLint(piece.picture.bytesPerLine() / 4));
        glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, held.width(), held.height(), 0, GL_BGRA, GL_UNSIGNED_BYTE,
            piece.picture.constScanLine(held.y()) + held.x() * 4);
        glPixelStorei(GL_UNPACK_ROW_LENGTH, 0);
        // No filter is set here, and the default one would need mipmaps; DrawPiece calls SetFilter
        // before it draws.
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
    }
    ~PieceTexture() { glDeleteTextures(1, &name); }
    PieceTexture(const PieceTexture&) = delete;

    // In pixels of the layer's picture. Places within the texture count from its top left corner.
    const QRect held;
    GLuint name = 0;
    // Set by DrawPiece and cleared at the end of DrawLayers, which drops the textures that were
    // not drawn.
    bool isInUse = false;
};

class GlCanvas : public Canvas {
public:
    explicit GlCanvas(std::unique_ptr<GlContext> context)
        : context(std::move(context))
    {
        // The core profile draws nothing without a vertex array, even though the corners come from
        // gl_VertexID alone.
        glGenVertexArrays(1, &noVertices);
        glBindVertexArray(noVertices);
        parts = std::make_unique<Parts>();
    }

    ~GlCanvas() override
    {
        // Textures and programs can only be deleted while the context lives; as a member it goes
        // after this body.
        parts.reset();
        glDeleteVertexArrays(1, &noVertices);
    }

    void Draw(const Frame* frame, const Scene& scene) override;
    void Present(const Layers& layers) override;
    QImage Grab() override;
    // Compiles and links the shader in full, and throws the program away again.
    bool Runs(const std::string& shader) override { return Program(shader).usable; }

private:
    // All that must go before the context does.
    struct Parts {
        Program fromFrame { std::string(head) + colorsOfPicture + pictureMain };
        Program layer { std::string(head) + layerMain };
        Program bicubic { std::string(head) + bicubicMain };
        std::unique_ptr<Program> fromHdrFrame; // apart: a software renderer works out all ways of a program
        GlPicture picture;
        Target screens[2];                     // one is shown, the other is drawn into
        Target working[2];                     // the picture in its own size, between the shaders
        std::map<qint64, PieceTexture> pieces; // by their pictures' keys
        ShaderChain chainSource;
        std::vector<std::unique_ptr<Program>> chain;
    };

    void Quad(const Program& program, QRectF place, QSize target);
    void DrawFrame(const Scene& scene, QRect place, QSize target);
    const Target* RunChain(const Frame& frame, const Scene& scene);
    void DrawScaled(const Target& picture, const Scene& scene);
    void DrawPiece(const LayerPiece& piece, bool smooth, QSize target);
    void DrawLayers(const Layers& layers, QSize target);

    std::unique_ptr<GlContext> context;
    GLuint noVertices = 0;
    std::unique_ptr<Parts> parts;
    // Index of the target shown last; 1 - shown is the one being drawn into.
    int shown = 0;
    // Counts only frames that go through the person's shaders.
    int64_t frameCount = 0;
    QElapsedTimer chainClock;
};

void GlCanvas::Quad(const Program& program, QRectF place, QSize target)
{
    // From pixels to -1 to 1: 480 of 1920 gives -0.5. Top becomes the lower value, which is row 0
    // of the target. The program must be in use already, as uniforms go to the current one.
    const auto part = [](double at, int size) { return float(at / size * 2 - 1); };
    glUniform4f(program.At("place"), part(place.left(), target.width()), part(place.top(), target.height()),
        part(place.right(), target.width()), part(place.bottom(), target.height()));
    glDrawArrays(GL_TRIANGLE_STRIP, 0, 4);
}

void SetFilter(GLint whenSmaller, GLint whenLarger)
{
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, whenSmaller);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, whenLarger);
}

void GlCanvas::DrawFrame(const Scene& scene, QRect place, QSize target)
{
    const bool isHdr = parts->picture.IsHdr();
    // Built at the first HDR frame and kept from then on.
    if (isHdr && !parts->fromHdrFrame)
        parts->fromHdrFrame =
            std::make_unique<Program>(std::string(head) + "#define HDR\n" + colorsOfPicture + pictureMain);
    const Program& program = isHdr ? *parts->fromHdrFrame : parts->fromFrame;
    glUseProgram(program.name);
    parts->picture.Bind(program.name, scene.scaling != Screen::Scaling::Nearest, scene.colors);
    Quad(program, place, target);
}

// The picture as colours in its own size, through the person's shaders.
const Target* GlCanvas::RunChain(const Frame& frame, const Scene& scene)
{
    const bool smooth = scene.scaling != Screen::Scaling::Nearest;
    const QRect whole({}, frame.size);
    // The picture starts in working[0]. Each shader then reads the one target and draws into the
    // other, because a texture must not be read while it is drawn into.
    parts->working[0].Use(frame.size);
    DrawFrame(scene, whole, frame.size);
    int last = 0;

    // Programs are compiled again only when another list comes. An empty source gives a null
    // entry, so positions in the chain stay the same.
    if (scene.shaders != parts->chainSource) {
        parts->chainSource = scene.shaders;
        parts->chain.clear();
        for (const std::string& source : *scene.shaders)
            parts->chain.push_back(source.empty() ? nullptr : std::make_unique<Program>(source));
    }
    // If the first entry is empty the whole chain is left out; an empty one further on, or one
    // that does not link, is only passed over itself.
    if (parts->chain.empty() || !parts->chain.front())
        return &parts->working[last];

    constexpr qint64 restartMs = 600'000; // the clock stays exact in a float
    if (!chainClock.isValid())
        chainClock.start();
    // Taken before the restart, so this frame still gets the full time and the next one begins
    // near 0.
    const qint64 elapsed = chainClock.elapsed();
    if (elapsed >= restartMs)
        chainClock.restart();
    const float width = float(frame.size.width()), height = float(frame.size.height());
    // Goes to the shader as two vectors of four: width, height, frame number and seconds, then 1 /
    // width, 1 / height and two zeros.
    const float constants[8] = { width, height, float(frameCount++), float(elapsed) / 1000, 1 / width, 1 / height, 0,
        0 };

    for (const auto& program : parts->chain) {
        if (!program || !program->usable)
            continue;
        parts->working[1 - last].Use(frame.size);
        glUseProgram(program->name);
        glActiveTexture(GL_TEXTURE0);
        glBindTexture(GL_TEXTURE_2D, parts->working[last].texture);
        SetFilter(smooth ? GL_LINEAR : GL_NEAREST, smooth ? GL_LINEAR : GL_NEAREST);
        glUniform4fv(program->At(shaderConstants), 2, constants);
        Quad(*program, whole, frame.size);
        last = 1 - last;
    }
    return &parts->working[last];
}

void GlCanvas::DrawScaled(const Target& picture, const Scene& scene)
{
    // Relies on the order of the enum, where the cubic modes start at Bicubic60. In its own size
    // the picture needs no curve and is copied by the layer program.
    const bool cubic = scene.scaling >= Screen::Scaling::Bicubic60 && picture.size != scene.place.size();
    const Program& program = cubic ? parts->bicubic : parts->layer;
    glUseProgram(program.name);
    glActiveTexture(GL_TEXTURE0);
    glBindTexture(GL_TEXTURE_2D, picture.texture);
    if (scene.scaling == Screen::Scaling::Nearest) {
        SetFilter(GL_NEAREST, GL_NEAREST);
    } else {
        // Mipmaps hold averages of the picture, so strong shrinking does not skip pixels as the
        // four nearest alone would.
        glGenerateMipmap(GL_TEXTURE_2D);
        SetFilter(GL_LINEAR_MIPMAP_LINEAR, GL_LINEAR);
    }
    glUniform1i(program.At("picture"), 0);
    glUniform1f(program.At("alpha"), 1);
    glUniform4f(program.At("part"), 0, 0, 1, 1);
    glUniform1f(program.At("A"), -float(CubicSharpness(scene.scaling)));
    Quad(program, scene.place, scene.size);
}

void GlCanvas::DrawPiece(const LayerPiece& piece, bool smooth, QSize target)
{
    // The texture is made only when the key is new, so a picture that stays the same is uploaded
    // once. References into a map stay valid when others are added.
    PieceTexture& texture = parts->pieces.try_emplace(piece.picture.cacheKey(), piece).first->second;
    texture.isInUse = true;
    glBindTexture(GL_TEXTURE_2D, texture.name);
    SetFilter(smooth ? GL_LINEAR : GL_NEAREST, smooth ? GL_LINEAR : GL_NEAREST);
    glUniform1f(parts->layer.At("alpha"), float(piece.alpha) / 255);
    // The right and bottom of a QRect are the last pixels inside, hence the + 1. With 200 pixels
    // held from 100 on, a used part from 150 to 199 becomes 50 to 99, or 0.25 to 0.5 of the
    // texture.
    const auto draw = [&](QRect used) {
        const QRect part = used.translated(-texture.held.topLeft());
        const float width = float(texture.held.width()), height = float(texture.held.height());
        glUniform4f(parts->layer.At("part"), float(part.left()) / width, float(part.top()) / height,
            float(part.right() + 1) / width, float(part.bottom() + 1) / height);
        Quad(parts->layer, piece.PlaceOf(used), target);
    };
    if (piece.picture.size() == piece.place.size())
        std::ranges::for_each(piece.used, draw);
    else
        draw(texture.held); // a scaled pixel reaches beyond its part
}

void GlCanvas::DrawLayers(const Layers& layers, QSize target)
{
    glUseProgram(parts->layer.name);
    glUniform1i(parts->layer.At("picture"), 0);
    glEnable(GL_BLEND);
    glActiveTexture(GL_TEXTURE0);
    for (const Layer& layer : layers.all) {
        // Normal layers let 1 - alpha of what is below shine through; additive ones leave it whole
        // and add to it.
        glBlendFunc(GL_ONE, layer.additive ? GL_ONE : GL_ONE_MINUS_SRC_ALPHA);
        for (const LayerPiece& piece : layer.pieces)
            DrawPiece(piece, layers.smooth, target);
    }
    // DrawFrame and DrawScaled expect blending to be off.
    glDisable(GL_BLEND);
    // Textures not drawn this time are deleted, and the marks of the others are cleared for the
    // next round.
    std::erase_if(parts->pieces, [](auto& entry) { return !entry.second.isInUse; });
    for (auto& entry : parts->pieces)
        entry.second.isInUse = false;
}

void GlCanvas::Draw(const Frame* frame, const Scene& scene)
{
    // With no frame, an empty one or one that cannot be uploaded, only the border colour is drawn.
    const bool readable = frame && !frame->size.isEmpty() && parts->picture.Upload(*frame);
    // Much smaller pictures need more than the four nearest pixels.
    const bool muchSmaller =
        readable && scene.scaling != Screen::Scaling::Nearest && frame->size.width() > 2 * scene.place.width();
    const bool through =
        readable && (!scene.shaders->empty() || scene.scaling >= Screen::Scaling::Bicubic60 || muchSmaller);
    const Target* const picture = through ? RunChain(*frame, scene) : nullptr;

    // Comes after RunChain, which binds its own targets and changes the viewport.
    parts->screens[1 - shown].Use(scene.size);
    glClearColor(
        float(qRed(scene.border)) / 255, float(qGreen(scene.border)) / 255, float(qBlue(scene.border)) / 255, 1);
    glClear(GL_COLOR_BUFFER_BIT);
    if (picture) {
        DrawScaled(*picture, scene);
    } else if (readable) {
        DrawFrame(scene, scene.place, scene.size);
    }
    // Hands the commands over to be worked on without waiting for them to finish.
    glFlush();
}

void GlCanvas::Present(const Layers& layers)
{
    // No target is bound here: the one that Draw bound is still current, and its size is the
    // scene's.
    DrawLayers(layers, parts->screens[1 - shown].size);
    // Happens without a window too, so Grab finds the finished picture.
    shown = 1 - shown;
    if (!context->HasWindow())
        return;
    const Target& front = parts->screens[shown];
    const int width = front.size.width(), height = front.size.height();
    glBindFramebuffer(GL_READ_FRAMEBUFFER, front.buffer);
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, 0);
    // The destination's top and bottom are exchanged, since row 0 of the target is the picture's
    // first row while a window counts from the bottom.
    glBlitFramebuffer(0, 0, width, height, 0, height, width, 0, GL_COLOR_BUFFER_BIT, GL_NEAREST);
    context->Swap();
}

QImage GlCanvas::Grab()
{
    const Target& front = parts->screens[shown];
    QImage picture(front.size, QImage::Format_RGB32);
    glBindFramebuffer(GL_READ_FRAMEBUFFER, front.buffer);
    glPixelStorei(GL_PACK_ALIGNMENT, 4);
    // BGRA bytes are what Format_RGB32 holds in memory on little-endian processors. Rows of
    // four-byte pixels fit the alignment of 4, and nothing is turned over because row 0 is the
    // first row on both sides.
    glReadPixels(0, 0, front.size.width(), front.size.height(), GL_BGRA, GL_UNSIGNED_BYTE, picture.bits());
    return picture;
}

} // namespace

// Window 0 means drawing in memory only. Null comes back if there is no context, or if it is a
// software one and evenSoftware is false. The canvas takes over the context.
std::unique_ptr<Canvas> MakeGlCanvas(uint32_t window, bool evenSoftware)
{
    auto context = window ? GlContext::ForWindow(window) : GlContext::ForMemory();
    if (!context || (!evenSoftware && context->IsSoftware()))
        return nullptr;
    return std::make_unique<GlCanvas>(std::move(context));
}
