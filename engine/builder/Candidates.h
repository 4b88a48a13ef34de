// The splitters, decoders and renderers that a person's choices allow, each with its place in the order.
#pragma once

#include "engine/builder/CustomGraphBuilder.h"
#include "engine/builder/GraphItem.h"
#include "engine/builder/GraphOptions.h"
#include "engine/builder/UserFilters.h"

// `codecs`: the person's own list of them, from which some choices pick.
void OfferCandidates(TCustomGraphBuilder& builder, const TGraphItem& item, const TGraphOptions& options,
    const std::vector<TUserFilter>& codecs);

// A part of it: what takes a stream apart, and what decodes it.
void OfferCodecs(TCustomGraphBuilder& builder, const TGraphItem& item, const TGraphOptions& options,
    const std::vector<TUserFilter>& codecs);
