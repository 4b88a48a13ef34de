#include "plugins/input/GeneralPlugIns.h"

#include "commands/CommandOptions.h"
#include "core/AppPaths.h"
#include "core/settings/MemWideIniFile.h"
#include "engine/Player.h"
#include "engine/builder/PlugInSources.h"
#include "filterbase/BuiltInFilters.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"
#include "platform/threads/Background.h"
#include "plugins/input/InputPlugIns.h"
#include "plugins/input/ItemNotices.h"
#include "plugins/input/PlugInReader.h"

#include <QWidget>

// The plug-in for media libraries asks its stations anew at each start.
static void RestoreLibrarySettings()
{
    const QString name = ExpandAppRelativePath("Plugins/gen_ml.ini");
    if (!FileExists(name))
        return;
    TMemWideIniFile settings(name);
    settings.WriteInteger(u"gen_ml_config", u"radio_channel", 0);
    settings.WriteInteger(u"gen_ml_config", u"radio_upd_freq", 3);
    (void)settings.UpdateFile();
}

TGeneralPlugIns::TGeneralPlugIns(TPlayer& player)
    : TPlayerListener(player.Listeners)
    , player(player)
{
}

TGeneralPlugIns::~TGeneralPlugIns()
{
    if (isBegun)
        RestoreLibrarySettings();
    UnloadWinampGeneralPlugins();
}

// The first comes when the window stands.
void TGeneralPlugIns::Heartbeat(bool)
{
    if (isBegun)
        return;
    if (!WinampMainWindow && player.Window)
        WinampMainWindow = player.Window->winId();
    Reload();
}

void TGeneralPlugIns::Reload()
{
    LoadWinampGeneralPlugins(ExpandAppRelativePath(player.Options<TCommandOptions>().WinampGPPlugInPath));
}

void TGeneralPlugIns::LoadWinampGeneralPlugins(const QString& folder)
{
    UnloadWinampGeneralPlugins();
    isBegun = true;
    if (!WinampMainWindow)
        return;
    wanted = std::make_shared<int>();
    const auto found = std::make_shared<std::vector<TWinampGenPlugin>>();
    const auto read = [found, folder] {
        for (const QString& path : FindPlugIns(folder, u"gen_")) {
            const bool isPrivate = WithExtension(NameInFolder(path), u"").compare(u"gen_ff", Qt::CaseInsensitive) == 0;
            if (isPrivate) // it is a part of another player
                continue;
            if (const TCodecModule library = LoadPlugIn(path))
                found->push_back({ path, library });
        }
    };
    RunInBackground(read, [this, found, wanted = std::weak_ptr(wanted)] {
        if (!wanted.expired())
            Begin(std::move(*found));
    });
}

void TGeneralPlugIns::Begin(std::vector<TWinampGenPlugin> found)
{
    for (TWinampGenPlugin& plugIn : found) {
        const TPlugInTrial trial(plugIn.Path);
        decltype(&winampGetGeneralPurposePlugin) get = nullptr;
        if (plugIn.Library.Bind(get, "winampGetGeneralPurposePlugin"))
            plugIn.Module = get();
        if (!plugIn.Module) {
            NoteMissingExport(plugIn.Path, "winampGetGeneralPurposePlugin");
            continue;
        }
        plugIn.Module->hwndParent = WinampMainWindow;
        plugIn.Module->hDllInstance = plugIn.Library.Handle();
        if (plugIn.Module->init)
            (void)plugIn.Module->init();
        (void)plugIn.Library.Bind(plugIn.GetIStream, "GetIStream");
        (void)plugIn.Library.Bind(plugIn.GetMerit, "GetMerit");
        plugIns.push_back(std::move(plugIn));
    }
    OfferFiles();
    player.Listeners.Tell(&TPlayerListener::StatesChanged); // a page may list them
}

void TGeneralPlugIns::UnloadWinampGeneralPlugins()
{
    wanted.reset();
    while (!plugIns.empty()) {
        const TWinampGenPlugin last = std::move(plugIns.back());
        plugIns.pop_back();
        if (last.Module->quit)
            last.Module->quit();
        last.Module->hwndParent = 0;
    }
    OfferFiles();
}

// Jobs have a list of their own, which keeps the libraries.
void TGeneralPlugIns::OfferFiles()
{
    std::vector<TWinampGenPlugin> serving;
    std::ranges::copy_if(plugIns, std::back_inserter(serving), &TWinampGenPlugin::GetIStream);
    RegisterBuiltInFilter(
        CLSID_PlugInReader, serving.empty() ? TMakeBuiltIn() : [serving](const TBuiltInRequest&) {
            return std::make_shared<TPlugInReader>(serving);
        });
}

void TGeneralPlugIns::ItemOpened()
{
    if (!plugIns.empty())
        SendItemNotices(player);
}
