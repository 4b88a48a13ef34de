/*
 * Gives pictures to a callback instead of drawing them itself. The renderer tells its callback the
 * screen, then the type, and then the times of each picture; the callback that is attached here
 * brings a presenter of its own, whose layers are stacked the other way round.
 */
#include "video/presenters/QuorelVideoRenderer.h"

#include "video/presenters/Allocators.h"

namespace {

class TOverlayRenderer : public PictureRenderer, public IOverlayRender {
public:
    Guid ClassId() const override { return CLSID_QuorelVideoRenderer; }
    // A new callback isn't told the current screen or type, so set it before those come.
    void SetCallback(std::shared_ptr<IOverlayRenderCallback> client) override { callback = std::move(client); }
    std::shared_ptr<IOverlayRenderCallback> Callback() const override { return callback; }

    void SetScreen(std::shared_ptr<Screen> device) override
    {
        if (callback)
            callback->SetDevice(device);
        PictureRenderer::SetScreen(std::move(device));
    }

protected:
    Result SetInputType(const MediaType& type) override
    {
        if (callback)
            callback->SetType(type);
        return PictureRenderer::SetInputType(type);
    }

    void PictureComes(Time position, Time due) override
    {
        // The base isn't called, so without a callback nothing is done here with the picture.
        if (callback)
            callback->Render(position, due);
    }

private:
    std::shared_ptr<IOverlayRenderCallback> callback;
};

class TCallbackAllocator : public TAllocator9 {
protected:
    // 0 lies lowest, so layer 2 is on top here, where TPresenter has it at the bottom.
    int Depth(int index) const override { return index; }
};

} // namespace

TQuorelVideoRenderer::TQuorelVideoRenderer()
    : Allocator(std::make_shared<TCallbackAllocator>())
{
}

void AttachQuorelSubRenderCallback(Filter& renderer)
{
    // A filter without this interface is left as it is.
    if (const auto overlay = Query<IOverlayRender>(&renderer))
        overlay->SetCallback(std::make_shared<TQuorelVideoRenderer>());
}

std::shared_ptr<Filter> CreateQuorelRendererWithCallback()
{
    const auto renderer = std::make_shared<TOverlayRenderer>();
    AttachQuorelSubRenderCallback(*renderer);
    return renderer;
}
