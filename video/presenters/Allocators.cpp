/*
 * These allocators narrow or extend TBaseAllocator: by the layouts they take, by a chain of pixel
 * shaders with a choice of scaling, and by OpenGL. Each Attached calls its base first and then
 * sets what is its own.
 */
#include "video/presenters/Allocators.h"

bool TAllocator7::Takes(const MediaType& type) const
{
    return (!ForceRGB || LayoutOf(type) == FrameBufferFormat::RGB32) && TBaseAllocator::Takes(type);
}

std::span<const FrameBufferFormat> TAllocator8::Layouts() const
{
    static constexpr FrameBufferFormat layouts[] = { FrameBufferFormat::RGB32 };
    return layouts;
}

void TAllocator9::Attached(Screen& shown)
{
    TAllocator7::Attached(shown);
    chainLength = 0;
}

Result TAllocator9::CompilePixelShader(int index, const QString& source, QString& message, const QString& profile)
{
    const auto shown = CurrentScreen();
    if (!shown)
        return E_FAIL;
    const bool isEmpty = source.isEmpty() || profile.isEmpty();
    if (index == 0 && isEmpty) {
        shown->ClearShaders();
        chainLength = 0;
    }
    // A chain has no gaps: with two stages set, index 2 is taken and 3 is refused.
    if (isEmpty || index < 0 || index > chainLength) {
        message = QStringLiteral("Src or Trager invalid!");
        return E_INVALIDARG;
    }
    message = shown->SetShader(index, source, profile);
    // Setting stage 0 of three again brings the count to 1, so stage 2 is refused until stage 1 is
    // set.
    chainLength = index + 1;
    return message.isEmpty() ? S_OK : E_FAIL;
}

void TAllocator9::SetResizerMode(int mode)
{
    // A number outside the enum falls back to bilinear.
    const bool isKnown = mode >= 0 && mode <= int(Screen::Scaling::Bicubic100);
    if (const auto shown = CurrentScreen())
        shown->SetScaling(isKnown ? Screen::Scaling(mode) : Screen::Scaling::Bilinear);
}

void TOpenGlAllocator::Attached(Screen& shown)
{
    TAllocator9::Attached(shown);
    // This must follow the base call, since TBaseAllocator::Attached sets it to false.
    shown.SetOpenGl(true);
}
