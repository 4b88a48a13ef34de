#include "prefs/own/ConfigVisPlugInsForm.h"

#include "core/AppPaths.h"
#include "plugins/PlugIns.h"
#include "plugins/visual/VisualPlugIns.h"

QString TConfigVisPlugInsForm::Folder() const
{
    return ExpandAppRelativePath(ValueOf("WinampVisPlugInPath").toString());
}

QStringList TConfigVisPlugInsForm::Files() const { return player.PlugIns->Visuals->Files(); }

void TConfigVisPlugInsForm::LoadAgain() { player.PlugIns->Visuals->LookAgain(); }

std::vector<TConfigPlugInForm::TModule> TConfigVisPlugInsForm::Modules()
{
    TVisualPlugIns& visuals = *player.PlugIns->Visuals;
    std::vector<TModule> modules;
    for (const auto& item : visuals.Plugins()) {
        for (int number = 0; number < int(item->Modules().size()); number++) {
            const TVisualModule& module = item->Modules()[size_t(number)];
            TModule row { item->FileName(), item->GetPluginName() + ": " + module.Name,
                item->GetCurrentIndex() == number };
            row.Switch = [&visuals, item, number](
                             bool isOn) { isOn ? visuals.StartModule(*item, number) : visuals.StopModule(*item); };
            if (module.HasSettings)
                row.Configure = [item, number] { item->ConfigModule(number); };
            modules.push_back(std::move(row));
        }
    }
    return modules;
}
