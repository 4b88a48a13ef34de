#include "video/presenters/PresentingRenderer.h"

#include "video/presenters/Allocators.h"

static constexpr Guid CLSID_MyVideoRenderer = "{3D0C6B52-8A41-4E07-9B6F-52C1E7A90D34}"_guid;

TPresentingRenderer::TPresentingRenderer(const Guid& classId, std::shared_ptr<TBaseAllocator> presenter)
    : Presenter(std::move(presenter))
    , classId(classId)
{
}

void TPresentingRenderer::SetScreen(std::shared_ptr<Screen> screen)
{
    Presenter->SetScreen(screen);
    PictureRenderer::SetScreen(std::move(screen));
}

bool TPresentingRenderer::AcceptsInput(const MediaType& type) const
{
    return PictureRenderer::AcceptsInput(type) && Presenter->Takes(type);
}

Result TPresentingRenderer::SetInputType(const MediaType& type)
{
    Presenter->SetType(type);
    return PictureRenderer::SetInputType(type);
}

TMyVideoRenderer::TMyVideoRenderer(std::shared_ptr<TBaseAllocator> output)
    : TPresentingRenderer(CLSID_MyVideoRenderer, std::move(output))
{
}

void TMyVideoRenderer::ChooseLayout(const OutputPin& transform, bool useYuvSurfaces)
{
    TAllowedLayouts allowed;
    for (const MediaType& type : useYuvSurfaces ? transform.Types() : std::vector<MediaType>()) {
        if (const auto layout = LayoutOf(type))
            allowed.push_back(*layout);
    }
    Presenter->InitFrameBuffer(allowed);
}

std::shared_ptr<TPresentingRenderer> CreateVMRFilter(bool preferVMR7)
{
    if (preferVMR7)
        return std::make_shared<TPresentingRenderer>(CLSID_VideoMixingRenderer, std::make_shared<TAllocator7>());
    return std::make_shared<TPresentingRenderer>(CLSID_VideoMixingRenderer9, std::make_shared<TAllocator9>());
}

std::shared_ptr<TPresentingRenderer> CreateEVRWindowControl()
{
    return std::make_shared<TPresentingRenderer>(CLSID_EnhancedVideoRenderer, std::make_shared<TEVRControl>());
}

std::shared_ptr<TMyVideoRenderer> CreateDirectDrawOutput()
{
    return std::make_shared<TMyVideoRenderer>(std::make_shared<TDirectDraw>());
}

std::shared_ptr<TMyVideoRenderer> LoadExternalRendererDll()
{
    return Screen::HasOpenGl() ? std::make_shared<TMyVideoRenderer>(std::make_shared<TOpenGlAllocator>()) : nullptr;
}

std::shared_ptr<TMyVideoRenderer> CreatePresenter(int kind)
{
    if (kind == 0)
        return std::make_shared<TMyVideoRenderer>(std::make_shared<TAllocator7>());
    if (kind == 1)
        return std::make_shared<TMyVideoRenderer>(std::make_shared<TAllocator9>());
    return std::make_shared<TMyVideoRenderer>(std::make_shared<TAllocator8>());
}
