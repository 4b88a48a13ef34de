#include "video/transform/FilterPasses.h"

#include "video/filters/EnhancementChain.h"
#include "video/filters/PostProcessPass.h"
#include "video/transform/VideoFilterSettings.h"

TFilterChoice::TFilterChoice(const TVideoFilterSettings& settings, bool postProcessesAfterResize)
    : PostProcessesAfterResize(postProcessesAfterResize)
    , DrawsHistogram(settings.HistogramFilter)
{
    if (settings.IgnoreVideoFilter || !(TPostProcessPass::HasWork(settings) || TEnhancementChain::HasWork(settings)))
        return;
    const auto copy = std::make_shared<TVideoFilterSettings>();
    for (size_t i = 0; i < settings.Rows().size(); i++)
        copy->Rows()[i]->Take(settings.Rows()[i]->Value());
    Settings = copy;
    Deinterlaces = TPostProcessPass::Deinterlaces(*copy);
}

struct TFilterPasses::TFilters {
    TPostProcessPass PostProcessing;
    TEnhancementChain Chain;
    std::optional<TPlanarImage> WorkImages[2]; // before and after resizing
};

TFilterPasses::TFilterPasses() = default;
TFilterPasses::~TFilterPasses() = default;

void TFilterPasses::RunFiltersBeforeResize(TPlanarImage& frame, const TFilterChoice& choice)
{
    isChainDone = true;
    isPostProcessingDone = !choice.PostProcessesAfterResize;
    Run(frame, choice, false, isPostProcessingDone, true);
    if (BeforeResizeHook)
        BeforeResizeHook(frame);
}

void TFilterPasses::RunFiltersAfterResize(TPlanarImage& frame, const TFilterChoice& choice)
{
    Run(frame, choice, true, !std::exchange(isPostProcessingDone, false), !std::exchange(isChainDone, false));
    if (AfterResizeHook)
        AfterResizeHook(frame);
    if (choice.DrawsHistogram)
        DrawLumaHistogram(frame);
}

void TFilterPasses::Run(
    TPlanarImage& frame, const TFilterChoice& choice, bool isResized, bool postProcesses, bool enhances)
{
    if (!choice.Settings || !(postProcesses || enhances))
        return;
    if (!filters)
        filters = std::make_unique<TFilters>();
    auto& work = filters->WorkImages[isResized];
    if (!work || work->Width != frame.Width || work->Height != frame.Height)
        work.emplace(frame.Width, frame.Height);
    work->VisibleWidth = frame.VisibleWidth;

    if (postProcesses)
        filters->PostProcessing.PostProcessPicture(*work, frame, *choice.Settings, Quantisers);
    if (enhances && DScalerFilters)
        DScalerFilters(frame);
    if (enhances)
        filters->Chain.RunEnhancementChain(*work, frame, *choice.Settings);
}

void TFilterPasses::Forget()
{
    if (filters) {
        filters->PostProcessing.Forget();
        filters->Chain.Forget();
    }
}

void TFilterPasses::Release() { filters.reset(); }
