// The part of a graph that a digital broadcast goes through: to a recording as it comes, and one programme of it to
// the renderers.
#pragma once

#include "platform/graph/Filter.h"

struct TOpenJob;
class TCustomGraphBuilder;

// `source` plays IStreamPreview, for what is broadcast decides how the graph is built. The outcome is the job's.
void BuildBroadcastBranch(TOpenJob& job, TCustomGraphBuilder& builder, Filter& source);
