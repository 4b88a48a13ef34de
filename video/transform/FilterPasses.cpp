#include "video/transform/FilterPasses.h"

#include "video/filters/EnhancementChain.h"
#include "video/filters/PostProcessPass.h"
#include "video/transform/VideoFilterSettings.h"

TFilterChoice::TFilterChoice(
    const TVideoFilterSettings& settings, bool postProcessesAfterResize, const TPicturePlugIns::TChoice& plugIns)
    : PostProcessesAfterResize(postProcessesAfterResize)
    , DrawsHistogram(settings.HistogramFilter)
    , PlugIns(plugIns)
{
    if (settings.IgnoreVideoFilter)
        PlugIns[TPicturePlugIns::InChain] = nullptr;
    if (settings.IgnoreVideoFilter || !(TPostProcessPass::HasWork(settings) || TEnhancementChain::HasWork(settings)))
        return;
    const auto copy = std::make_shared<TVideoFilterSettings>();
    for (size_t i = 0; i < settings.Rows().size(); i++)
        copy->Rows()[i]->Take(settings.Rows()[i]->Value());
    Settings = copy;
    Deinterlaces = TPostProcessPass::Deinterlaces(*copy);
}

bool TFilterChoice::HasWork() const
{
    return Settings || DrawsHistogram || std::ranges::any_of(PlugIns, [](const auto& run) { return run != nullptr; });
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
    RunPlugIns(TPicturePlugIns::BeforeResize, frame, choice);
}

void TFilterPasses::RunFiltersAfterResize(TPlanarImage& frame, const TFilterChoice& choice)
{
    Run(frame, choice, true, !std::exchange(isPostProcessingDone, false), !std::exchange(isChainDone, false));
    RunPlugIns(TPicturePlugIns::AfterResize, frame, choice);
    if (choice.DrawsHistogram)
        DrawLumaHistogram(frame);
    isFirst = false;
}

void TFilterPasses::Run(
    TPlanarImage& frame, const TFilterChoice& choice, bool isResized, bool postProcesses, bool enhances)
{
    TPlanarImage* work = choice.Settings && (postProcesses || enhances) ? &WorkImage(frame, isResized) : nullptr;
    if (work && postProcesses)
        filters->PostProcessing.PostProcessPicture(*work, frame, *choice.Settings, Quantisers);
    if (enhances)
        RunPlugIns(TPicturePlugIns::InChain, frame, choice);
    if (work && enhances)
        filters->Chain.RunEnhancementChain(*work, frame, *choice.Settings);
}

TPlanarImage& TFilterPasses::WorkImage(const TPlanarImage& frame, bool isResized)
{
    if (!filters)
        filters = std::make_unique<TFilters>();
    auto& work = filters->WorkImages[isResized];
    if (!work || work->Width != frame.Width || work->Height != frame.Height)
        work.emplace(frame.Width, frame.Height);
    work->VisibleWidth = frame.VisibleWidth;
    return *work;
}

void TFilterPasses::RunPlugIns(TPicturePlugIns::TPlace place, TPlanarImage& frame, const TFilterChoice& choice) const
{
    if (const auto& run = choice.PlugIns[place])
        (*run)(frame, isFirst);
}

void TFilterPasses::Forget()
{
    isFirst = true;
    if (filters) {
        filters->PostProcessing.Forget();
        filters->Chain.Forget();
    }
}

void TFilterPasses::Release() { filters.reset(); }
