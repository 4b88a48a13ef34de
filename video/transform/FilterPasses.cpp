#include "video/transform/FilterPasses.h"

#include "video/filters/EnhancementChain.h"
#include "video/filters/PostProcessPass.h"
#include "video/transform/VideoFilterSettings.h"

TFilterChoice::TFilterChoice(const TVideoFilterSettings& settings, bool postProcessesAfterResize,
    const TPicturePlugIns::TChoice& plugIns, bool leavesRowsAlone)
    : PostProcessesAfterResize(postProcessesAfterResize)
    , DrawsHistogram(settings.HistogramFilter)
    , PlugIns(plugIns)
{
    if (settings.IgnoreVideoFilter) {
        PlugIns[TPicturePlugIns::InChain] = nullptr;
        return;
    }
    const auto copy = std::make_shared<TVideoFilterSettings>();
    for (size_t i = 0; i < settings.Rows().size(); i++)
        copy->Rows()[i]->Take(settings.Rows()[i]->Value());
    if (leavesRowsAlone)
        copy->DeInterlace.Use(0);
    if (!TPostProcessPass::HasWork(*copy) && !TEnhancementChain::HasWork(*copy))
        return;
    Settings = copy;
    PostProcesses = TPostProcessPass::HasWork(*copy);
    Deinterlaces = TPostProcessPass::Deinterlaces(*copy);
}

bool TFilterChoice::HasWork() const
{
    return Settings || DrawsHistogram || std::ranges::any_of(PlugIns, [](const auto& run) { return run != nullptr; });
}

struct TFilterPasses::TFilters {
    TPostProcessPass PostProcessing;
    TEnhancementChain Chain;
    std::optional<TPlanarImage> WorkImages[StageCount];
};

TFilterPasses::TFilterPasses() = default;
TFilterPasses::~TFilterPasses() = default;

void TFilterPasses::PostProcessBeforeTurn(TPlanarImage& frame, const TFilterChoice& choice)
{
    Run(frame, choice, BeforeTurn, true, false);
    isPostProcessingDone = true;
}

void TFilterPasses::RunFiltersBeforeResize(TPlanarImage& frame, const TFilterChoice& choice)
{
    isChainDone = true;
    const bool postProcesses = !isPostProcessingDone && !choice.PostProcessesAfterResize;
    isPostProcessingDone |= postProcesses;
    Run(frame, choice, BeforeResize, postProcesses, true);
    RunPlugIns(TPicturePlugIns::BeforeResize, frame, choice);
}

void TFilterPasses::RunFiltersAfterResize(TPlanarImage& frame, const TFilterChoice& choice)
{
    Run(frame, choice, AfterResize, !std::exchange(isPostProcessingDone, false), !std::exchange(isChainDone, false));
    RunPlugIns(TPicturePlugIns::AfterResize, frame, choice);
    if (choice.DrawsHistogram)
        DrawLumaHistogram(frame);
    isFirst = false;
}

void TFilterPasses::Run(
    TPlanarImage& frame, const TFilterChoice& choice, TStage stage, bool postProcesses, bool enhances)
{
    TPlanarImage* work = choice.Settings && (postProcesses || enhances) ? &WorkImage(frame, stage) : nullptr;
    if (work && postProcesses)
        filters->PostProcessing.PostProcessPicture(*work, frame, *choice.Settings, Quantisers);
    if (enhances)
        RunPlugIns(TPicturePlugIns::InChain, frame, choice);
    if (work && enhances)
        filters->Chain.RunEnhancementChain(*work, frame, *choice.Settings);
}

TPlanarImage& TFilterPasses::WorkImage(const TPlanarImage& frame, TStage stage)
{
    if (!filters)
        filters = std::make_unique<TFilters>();
    auto& work = filters->WorkImages[stage];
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
