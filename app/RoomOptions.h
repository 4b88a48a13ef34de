// app/RoomOptions.h
// Options that belong to no single part of the player. Each room declares its own; the main window keeps them loaded.
#pragma once

#include "audio/AudioOptions.h"
#include "audio/VisualOptions.h"
#include "capture/CaptureOptions.h"
#include "codecs/DecoderOptions.h"
#include "commands/CommandOptions.h"
#include "commands/MessageOptions.h"
#include "playlist/PlayListOptions.h"
#include "skin/GeometryOptions.h"
#include "video/VideoOptions.h"

struct TRoomOptions {
    void Load(TTntRegistry& settings);

    TAudioOptions Audio;
    TVisualOptions Visuals;
    TDecoderOptions Decoders;
    TVideoOptions Video;
    TGeometryOptions Geometry;
    TCommandOptions Commands;
    TMessageOptions Messages;
    TPlayListOptions PlayList;
    TCaptureOptions Capture;
};
