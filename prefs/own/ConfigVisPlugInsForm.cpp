#include "prefs/own/ConfigVisPlugInsForm.h"

#include "plugins/PlugIns.h"
#include "plugins/visual/DCWAVisualWrapper.h"

QStringList TConfigVisPlugInsForm::Files() const { return player.PlugIns->Visuals->Files(); }

void TConfigVisPlugInsForm::LoadAgain() { player.PlugIns->Visuals->LookAgain(); }

std::vector<TConfigPlugInForm::TModule> TConfigVisPlugInsForm::Modules()
{
    TDCWAVisualWrapper& visuals = *player.PlugIns->Visuals;
    std::vector<TModule> modules;
    for (const auto& item : visuals.Plugins()) {
        for (int module = 0; module < item->Modules().size(); module++) {
            modules.push_back({
                .FileName = item->FileName(),
                .Title = item->GetPluginName() + ": " + item->Modules()[module],
                .IsOn = item->GetCurrentIndex() == module,
                .Switch = [&visuals, item, module](
                              bool isOn) { isOn ? visuals.StartModule(*item, module) : visuals.StopModule(*item); },
                .Configure = [item, module] { item->ConfigModule(module); },
            });
        }
    }
    return modules;
}
