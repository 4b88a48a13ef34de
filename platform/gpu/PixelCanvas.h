// Draws with the processor, into memory that is shown by a blit. Fastest where there is no graphics card.
#pragma once

#include "platform/gpu/Canvas.h"
#include "platform/gpu/FrameScaler.h"

#include <memory>

// Two pictures in memory that take turns: one is on the screen while the next is drawn.
class PixelTarget {
public:
    virtual ~PixelTarget() = default;
    virtual QImage& Back(QSize size) = 0; // free to be drawn into; its content is undefined after a swap
    virtual void Swap() = 0;              // the back comes to the screen
    virtual const QImage& Front() const = 0;
};

std::unique_ptr<PixelTarget> MemoryTarget();
std::unique_ptr<PixelTarget> WindowTarget(uint32_t window); // null: it can't be drawn into

class PixelCanvas : public Canvas {
public:
    explicit PixelCanvas(std::unique_ptr<PixelTarget> target)
        : target(std::move(target))
    {
    }
    void Draw(const Frame* frame, const Scene& scene) override;
    void Present(const Layers& layers) override;
    QImage Grab() override { return target->Front().copy(); }

private:
    std::unique_ptr<PixelTarget> target;
    FrameScaler scaler;
    QSize size; // of what was drawn last
};
