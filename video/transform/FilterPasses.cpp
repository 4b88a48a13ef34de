#include "video/transform/FilterPasses.h"

#include "video/transform/TransformSettings.h"

#include <utility>

bool TFilterPasses::HaveWork(const TTransformSettings& settings)
{
    return !settings.IgnoreVideoFilter && settings.Properties != TPictureProperties {};
}

void TFilterPasses::RunFiltersBeforeResize(TPlanarImage& frame, const TTransformSettings& settings)
{
    isChainDone = true;
    if (!settings.IgnoreVideoFilter)
        RunEnhancementChain(frame, settings);
}

void TFilterPasses::RunFiltersAfterResize(TPlanarImage& frame, const TTransformSettings& settings)
{
    if (!std::exchange(isChainDone, false) && !settings.IgnoreVideoFilter)
        RunEnhancementChain(frame, settings);
}

void TFilterPasses::RunEnhancementChain(TPlanarImage& frame, const TTransformSettings& settings)
{
    ApplyPictureProperties(frame, settings.Properties);
}
