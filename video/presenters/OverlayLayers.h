// A renderer that shows the film by itself and lets a client draw over it, and the player's client of it.
#pragma once

#include "platform/filters/PictureRenderer.h"
#include "video/presenters/Presenter.h"

inline constexpr Guid CLSID_OverlayRenderer = "{760A8F35-97E7-479D-AAF5-DA9EFF95D751}"_guid;

class IOverlayRenderCallback {
public:
    virtual ~IOverlayRenderCallback() = default;
    virtual void SetDevice(std::shared_ptr<Screen> device) = 0; // what it may draw on; null: nothing any more
    virtual void SetType(const MediaType& type) = 0;
    virtual void Render(Time position, Time due) = 0; // before each picture, on the streaming thread
};

class IOverlayRender {
public:
    virtual ~IOverlayRender() = default;
    virtual void SetCallback(std::shared_ptr<IOverlayRenderCallback> callback) = 0; // before it is connected
    virtual std::shared_ptr<IOverlayRenderCallback> Callback() const = 0;
};

// Lays its presenter's layers over the renderer's picture, index 0 lowest.
class TOverlayLayers : public IOverlayRenderCallback {
public:
    TOverlayLayers();

    const std::shared_ptr<TPresenter> Presenter;

    void SetDevice(std::shared_ptr<Screen> device) override { Presenter->SetScreen(std::move(device)); }
    void SetType(const MediaType& type) override { Presenter->SetType(type); }
    void Render(Time position, Time due) override { Presenter->PictureComes(position, due); }
};

void AttachOverlayLayers(Filter& renderer); // nothing, unless it takes a callback
std::shared_ptr<Filter> CreateOverlayRenderer();
