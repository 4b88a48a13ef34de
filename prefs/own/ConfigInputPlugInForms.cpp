/*
 * Lists the loaded input modules and general modules as rows of two pages, with a settings action
 * for those that have a config function. Input modules are held weakly and general ones are named
 * by path, so a click doesn't rely on an object that a reload has replaced. The general page also
 * has the encoders loaded, though they get no rows.
 */
#include "prefs/own/ConfigInputPlugInForms.h"

#include "codecs/encoders/EncoderPlugIns.h"
#include "core/AppPaths.h"
#include "engine/Player.h"
#include "platform/text/FileName.h"
#include "plugins/PlugIns.h"
#include "plugins/input/GeneralPlugIns.h"
#include "plugins/input/InputPlugIns.h"

QString TConfigInputPlugInForm::Folder() const
{
    return ExpandAppRelativePath(ValueOf("WinampInPlugInPath").toString());
}

QStringList TConfigInputPlugInForm::Files() const { return FindPlugIns(Folder(), u"in_"); }

void TConfigInputPlugInForm::LoadAgain() { player.PlugIns->Input->Reload(); }

std::vector<TConfigPlugInForm::TModule> TConfigInputPlugInForm::Modules()
{
    std::vector<TModule> modules;
    for (const auto& plugIn : player.PlugIns->Input->WinampPlugins()) {
        TModule module { plugIn->Path, plugIn->Description() };
        if (plugIn->Module->Config)
            module.Configure = [known = std::weak_ptr(plugIn), window = winId()] { // others may load it anew meanwhile
                // lock() gives null once the plug-in has gone, and the click then does nothing.
                // Otherwise this pointer keeps it alive for the length of the call.
                if (const auto plugIn = known.lock())
                    plugIn->ShowWindow(&In_Module::Config, window);
            };
        modules.push_back(std::move(module));
    }
    return modules;
}

QString TConfigGeneralPlugInForm::Folder() const
{
    return ExpandAppRelativePath(ValueOf("WinampGPPlugInPath").toString());
}

// Encoders stand where sound is recorded; why one doesn't, is said here.
QStringList TConfigGeneralPlugInForm::Files() const
{
    return FindPlugIns(Folder(), u"gen_") + FindPlugIns(AudioEncoderFolder(), u"enc_");
}

void TConfigGeneralPlugInForm::LoadAgain()
{
    player.PlugIns->General->Reload();
    // Lets the next Modules() load the encoders again as well.
    hasTriedEncoders = false;
}

std::vector<TConfigPlugInForm::TModule> TConfigGeneralPlugInForm::Modules()
{
    // exchange() sets the flag and returns its old value, so the first call loads the encoders and
    // later ones skip it until LoadAgain() clears the flag.
    if (!std::exchange(hasTriedEncoders, true))
        LoadAudioEncoderPlugins(AudioEncoderFolder());
    std::vector<TModule> modules;
    for (const TGeneralPlugIn& plugIn : player.PlugIns->General->WinampGenPlugins()) {
        const char* description = plugIn.Module->description;
        // A module may have no description, and then the file's name stands in.
        TModule module { plugIn.Path, description ? QString::fromUtf8(description) : NameInFolder(plugIn.Path) };
        if (plugIn.Module->config)
            module.Configure = [this, path = plugIn.Path] { player.PlugIns->General->Configure(path); };
        modules.push_back(std::move(module));
    }
    return modules;
}
