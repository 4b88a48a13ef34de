// The way from the player to the open item's video transform.
#pragma once

#include "engine/renderers/Wiring.h"
#include "video/transform/PicturePlugIns.h"
#include "video/transform/VideoTransform.h"

struct TPlayer;

// On the interface thread. Null: there is none. It is another one after every change of renderer, so ask each time.
TVideoTransform* GetVideoTransform(const TPlayer& player);

// Makes the transforms, and has a paused picture drawn again when their settings change.
class TTransformSetup : QObject {
public:
    TTransformSetup(TPlayer& player, TSettingsStore& settings);
    static TMakeTransform TransformMaker(
        std::shared_ptr<const TPicturePlugIns> plugIns, TTransformFlags flags = {}); // null: it has none

    // Deinterlacing that was switched on for the open item outlives its transform.
    TMakeTransform ForOpenItem(TMakeTransform make) const;

private:
    TPlayer& player;
    QString deinterlacedItem; // while it played
};
