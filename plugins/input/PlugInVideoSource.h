// The pictures of an input plug-in, as a source beside the one of its sound. They have no times and are shown as they
// come.
#pragma once

#include "filterbase/graph/ThreadedSource.h"
#include "plugins/input/OutModule.h"

class TPlugInVideoSource : public TThreadedSource {
public:
    explicit TPlugInVideoSource(std::shared_ptr<TPlugInPlaying> playing);
};
