#include "plugins/pictures/DScalerChain.h"

#include "filterbase/frames/FrameConvert.h"

static bool Runs(const std::unique_ptr<TDScalerFilter>& filter) { return filter->Enabled && filter->CanRun(); }

// YUY2 would get colours that are mixed between the rows, and each picture would come back a little blurred. The layout
// with its colours exchanged keeps them as they are.
static void PackExactly(TPlanarImage& picture, uint8_t* to, const TPackedSize& size)
{
    std::swap(picture.PlaneU, picture.PlaneV);
    ConvertYV12ImageToFrame(picture, size.Width, size.Height, to, size.Width, formatYVYU);
    std::swap(picture.PlaneU, picture.PlaneV);
}

bool TDScalerChain::HasWork() const { return std::ranges::any_of(Filters, Runs); }

void TDScalerChain::RunDScalerPlugins(TPlanarImage& picture, bool isFirst)
{
    const std::lock_guard hold(Lock);
    if (!HasWork())
        return;
    constexpr int rowsBelow = 20; // that a filter may touch
    const int visible = picture.VisibleWidth ? picture.VisibleWidth : picture.Width;
    const TPackedSize size { visible, picture.Width, picture.Height };
    for (auto& buffer : buffers)
        buffer.resize(size.Bytes() + rowsBelow * size.RowBytes());

    uint8_t *source = buffers[0].data(), *destination = buffers[1].data();
    PackExactly(picture, source, size);
    for (const auto& filter : Filters) {
        if (!Runs(filter))
            continue;
        filter->Run(source, destination, size, isFirst);
        std::swap(source, destination);
    }
    ConvertFrameToYV12Image(picture, size.Width, size.Height, source, size.Width, formatYUY2);
}
