// The pictures of an input plug-in, as a source beside the one of its sound. They have no times and are shown as they
// come.
#pragma once

#include "filterbase/graph/SourceStream.h"
#include "plugins/input/OutModule.h"

class TWinampVideoSource : public TBCSource {
public:
    explicit TWinampVideoSource(std::shared_ptr<TWinampPlaying> playing);
};
