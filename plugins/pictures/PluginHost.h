// The player's hands for plug-ins that draw into pictures. Any thread; nothing is shared but the pictures themselves.
#pragma once

#include "filterbase/frames/PlanarImage.h"

#include <vantorel/plugins.h>

IVTLPluginHost& PluginHost();

// A picture as plug-ins see it. They hold nothing else.
struct THostImage : VTLPlanarImage {
    explicit THostImage(TPlanarImage& picture); // which stays the caller's
    explicit THostImage(std::unique_ptr<TPlanarImage> picture);

    static TPlanarImage& Of(VTLPlanarImage& image) { return *static_cast<THostImage&>(image).picture; }
    static const TPlanarImage& Of(const VTLPlanarImage& image)
    {
        return *static_cast<const THostImage&>(image).picture;
    }
    void ShowMasks(); // after they were made anew
    bool IsOwner() const { return own != nullptr; }

private:
    TPlanarImage* picture;
    std::unique_ptr<TPlanarImage> own;
};
