/*
 * Joins a renderer to a client that draws over its picture. The renderer forwards the screen, the
 * media type and the time of each picture to its callback; TOverlayLayers hands them to a
 * presenter, which keeps the layers. The callback has to be set before those calls, since a new
 * one is not told what came earlier.
 */
#include "video/presenters/OverlayLayers.h"

#include "video/presenters/Presenters.h"

namespace {

class TOverlayRenderer : public PictureRenderer, public IOverlayRender {
public:
    Guid ClassId() const override { return CLSID_OverlayRenderer; }
    void SetCallback(std::shared_ptr<IOverlayRenderCallback> client) override { callback = std::move(client); }
    std::shared_ptr<IOverlayRenderCallback> Callback() const override { return callback; }

    void SetScreen(std::shared_ptr<Screen> device) override
    {
        // The client gets a copy of the pointer first; after the move below, device would be
        // empty.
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
        // The base is not called, so without a callback a picture's coming has no effect here.
        if (callback)
            callback->Render(position, due);
    }

private:
    std::shared_ptr<IOverlayRenderCallback> callback;
};

class TCallbackPresenter : public TShaderPresenter {
protected:
    // A higher index lies higher, as SetLayer doubles this value to get the place on the screen.
    int Depth(int index) const override { return index; }
};

} // namespace

TOverlayLayers::TOverlayLayers()
    : Presenter(std::make_shared<TCallbackPresenter>())
{
}

void AttachOverlayLayers(Filter& renderer)
{
    // A renderer without this interface is left unchanged.
    if (const auto overlay = Query<IOverlayRender>(&renderer))
        overlay->SetCallback(std::make_shared<TOverlayLayers>());
}

std::shared_ptr<Filter> CreateOverlayRenderer()
{
    const auto renderer = std::make_shared<TOverlayRenderer>();
    AttachOverlayLayers(*renderer);
    return renderer;
}
