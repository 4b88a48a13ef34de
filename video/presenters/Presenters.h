// The kinds of presenters. The base does the work; each holds what is different about it.
#pragma once

#include "video/presenters/Presenter.h"

// No shaders and no resizers.
class TPlainPresenter : public TPresenter {
public:
    bool ForceRGB = false; // set before it is connected: it refuses every layout but 32-bit RGB

    bool Takes(const MediaType& type) const override;
};

// Takes finished pictures in 32-bit RGB, whatever is allowed.
class TRgbPresenter : public TPresenter {
protected:
    std::span<const FrameBufferFormat> Layouts() const override;
};

// Runs a person's pixel shaders, and scales by the chosen method.
class TShaderPresenter : public TPlainPresenter {
public:
    bool HasShaders() const override { return true; }
    Result CompilePixelShader(int index, const QString& source, QString& message, const QString& profile) override;
    void SetResizerMode(int mode) override;

protected:
    void Attached(Screen& screen) override;

private:
    std::atomic<int> chainLength = 0;
};

// Draws through OpenGL even where the processor would be faster without.
class TOpenGlPresenter : public TShaderPresenter {
protected:
    void Attached(Screen& screen) override;
};

// A surface of the first allowed layout, which is copied to the window. There is no overlay, and so no colour key.
class TSurfacePresenter : public TPresenter { };

// Reports a wide picture in its shape, and any other as it is stored.
class TShapedPresenter : public TPresenter {
public:
    QSize GetVideoSize() const override { return { get_VideoWidth(), get_VideoHeight() }; }
    int get_VideoHeight() const override { return TPresenter::GetVideoSize().height(); }
};
