/*
 * Holds what the presenter kinds change in their base: the layouts they take and, for the shader
 * kinds, a chain of pixel shaders on the screen. Attached sets the chain's length back to 0, so on
 * a new screen compiling has to begin with index 0 again.
 */
#include "video/presenters/Presenters.h"

bool TPlainPresenter::Takes(const MediaType& type) const
{
    return (!ForceRGB || LayoutOf(type) == FrameBufferFormat::RGB32) && TPresenter::Takes(type);
}

std::span<const FrameBufferFormat> TRgbPresenter::Layouts() const
{
    static constexpr FrameBufferFormat layouts[] = { FrameBufferFormat::RGB32 };
    return layouts;
}

void TShaderPresenter::Attached(Screen& shown)
{
    TPlainPresenter::Attached(shown);
    chainLength = 0;
}

Result TShaderPresenter::CompilePixelShader(int index, const QString& source, QString& message, const QString& profile)
{
    const auto shown = CurrentScreen();
    if (!shown)
        return E_FAIL;
    const bool isEmpty = source.isEmpty() || profile.isEmpty();
    if (index == 0 && isEmpty) {
        shown->ClearShaders();
        chainLength = 0;
    }
    // With two shaders set, 0 to 2 are taken and 3 is refused. Setting 0 again makes the length 1,
    // so 1 must follow before 2.
    if (isEmpty || index < 0 || index > chainLength) {
        message = QStringLiteral("Src or Trager invalid!");
        return E_INVALIDARG;
    }
    message = shown->SetShader(index, source, profile);
    chainLength = index + 1;
    return message.isEmpty() ? S_OK : E_FAIL;
}

void TShaderPresenter::SetResizerMode(int mode)
{
    // An unknown mode becomes bilinear.
    const bool isKnown = mode >= 0 && mode <= int(Screen::Scaling::Bicubic100);
    if (const auto shown = CurrentScreen())
        shown->SetScaling(isKnown ? Screen::Scaling(mode) : Screen::Scaling::Bilinear);
}

void TOpenGlPresenter::Attached(Screen& shown)
{
    TShaderPresenter::Attached(shown);
    shown.SetOpenGl(true);
}
