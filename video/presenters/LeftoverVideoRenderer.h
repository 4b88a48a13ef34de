// What the engine ends a branch with that nothing else takes.
#pragma once

#include "sources/NullRenderers.h"

// For the common uncompressed pictures.
class TLeftoverVideoRenderer : public TNullRenderer {
public:
    Guid ClassId() const override { return "{C1F400A4-3F08-11D3-9F0B-006008039E37}"_guid; }

protected:
    bool AcceptsInput(const MediaType& type) const override;
};
