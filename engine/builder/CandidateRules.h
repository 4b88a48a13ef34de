// Filters that don't get along with each other, and streams that need a device of their own.
#pragma once

#include "engine/builder/GraphFilter.h"

// Whether a candidate may be tried on an output that offers these types. `upstream`: the class of the output's filter.
bool MayFollow(const TBaseGraphFilter& candidate, const Guid& upstream, const std::vector<TypePair>& offered);

// What the output really delivers, where its types say something else.
std::vector<TypePair> TrueTypes(const Guid& upstream, std::vector<TypePair> offered);

// The device for compressed sound to a receiver, which goes in the place of the default one; null: that one does.
const RegisteredFilter* DeviceFor(const TBaseGraphFilter& candidate, const MediaType& sound);
