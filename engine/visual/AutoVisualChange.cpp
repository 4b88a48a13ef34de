#include "engine/visual/AutoVisualChange.h"

#include "audio/VisualOptions.h"
#include "audio/visual/VisualizerManager.h"

#include <QRandomGenerator>

void TAutoVisualChange::Check(TVisualizerManager& effects, TSettingsStore& settings)
{
    const auto& options = settings.Options().Get<TVisualOptions>();
    const Time now = MachineTime();
    const int seconds = options.VisTimeMode == 0 ? randomSeconds : int(options.VisTimeVal);
    if (options.VisUseMode == TVisualOptions::Never || (changed && now < *changed + seconds * second))
        return;
    randomSeconds = QRandomGenerator::global()->bounded(30, 90);
    if (!std::exchange(changed, now)) // the stored choice has its turn first
        return;
    if (options.VisUseMode == TVisualOptions::AmongListed)
        ChangeAmongListed(effects, settings);
    else if (options.VisSelMode == TVisualOptions::Random)
        effects.SelectRandomVisual();
    else
        effects.StepPreset(options.VisSelMode == TVisualOptions::Backward);
}

void TAutoVisualChange::ChangeAmongListed(TVisualizerManager& effects, TSettingsStore& settings)
{
    const std::vector<TVisualChoice> list = ReadAutoVisList(settings.OpenIdentity());
    const int count = int(list.size());
    if (count == 0)
        return;
    const TVisualOptions::TOrder order = settings.Options().Get<TVisualOptions>().VisSelMode;
    const int next = order == TVisualOptions::Random ? QRandomGenerator::global()->bounded(count)
                                                     : AutoVisIndex + (order == TVisualOptions::Backward ? -1 : 1);
    AutoVisIndex = next >= count ? 0 : next < 0 ? count - 1 : next;
    effects.Select(list[size_t(AutoVisIndex)]);
}
