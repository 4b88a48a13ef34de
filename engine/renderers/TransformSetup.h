// engine/renderers/TransformSetup.h
// The way from the player to the open item's video transform.
#pragma once

#include "video/transform/VideoTransform.h"

struct TPlayer;

// On the interface thread. Null: there is none. It is another one after every change of renderer, so ask each time.
TVideoTransform* GetVideoTransform(const TPlayer& player);

// Makes the transforms, and has a paused picture drawn again when their settings change.
class TTransformSetup : QObject {
public:
    TTransformSetup(TPlayer& player, TTntRegistry& settings);
    static std::shared_ptr<Filter> MakeVideoTransform(const TFilterContext& context);
};
