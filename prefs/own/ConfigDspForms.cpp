/*
 * Builds the rows of the sound and picture plug-in pages with one template, as both lists are used
 * alike. The files of the page's folder are loaded into the list first, then the list's modules
 * become rows. The actions of a row go back to the list by file name and module number.
 */
#include "prefs/own/ConfigDspForms.h"

#include "core/AppPaths.h"
#include "engine/Player.h"
#include "platform/text/FileName.h"
#include "plugins/PlugIns.h"
#include "plugins/dsp/DspPlugIns.h"

// A module that is on may lie in another folder than the chosen one.
template <class Module, class TRow>
static std::vector<TRow> ModulesOf(TDspPlugInList<Module>& list, const QStringList& files)
{
    for (const QString& file : files)
        list.LoadDspPlugin(file);
    std::vector<TRow> rows;
    for (const TDspPlugInBuf<Module>& file : list.Files()) {
        for (size_t i = 0; i < file.Modules.size(); i++) {
            // A module that is off is left out if its file isn't in the present folder; one that
            // is on stays, so that it can still be switched off here.
            if (!file.Enabled[i] && !files.contains(file.FileName))
                continue;
            const Module& module = *file.Modules[i];
            // fromUtf8() turns a null description into an empty string, so the test below covers
            // both cases.
            TRow row { file.FileName, QString::fromUtf8(module.description), file.Enabled[i] };
            if (row.Title.isEmpty())
                row.Title = NameInFolder(file.FileName);
            // The file name is copied because the row outlives this loop; the list is held by
            // reference and must outlive the row.
            row.Switch = [&list, name = file.FileName, i](bool isOn) {
                list.EnableDspModule(name, i, isOn);
                list.SaveDspPluginList();
            };
            if (module.Config)
                row.Configure = [&list, name = file.FileName, i] { list.ConfigDspModule(name, i); };
            rows.push_back(std::move(row));
        }
    }
    return rows;
}

QString TConfigAudioPlugInForm::Folder() const
{
    return ExpandAppRelativePath(ValueOf("AudioPluginFolder").toString());
}

QString TConfigVideoPlugInForm::Folder() const
{
    return ExpandAppRelativePath(ValueOf("VideoPluginFolder").toString());
}

std::vector<TConfigPlugInForm::TModule> TConfigAudioPlugInForm::Modules()
{
    return ModulesOf<winampDSPModule, TModule>(player.PlugIns->Dsp->Audio(), Files());
}

std::vector<TConfigPlugInForm::TModule> TConfigVideoPlugInForm::Modules()
{
    return ModulesOf<vtlDSPModule, TModule>(player.PlugIns->Dsp->Video(), Files());
}
