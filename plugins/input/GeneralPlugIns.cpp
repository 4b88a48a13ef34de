#include "plugins/input/GeneralPlugIns.h"

#include "commands/CommandOptions.h"
#include "core/AppPaths.h"
#include "core/settings/IniFile.h"
#include "engine/Player.h"
#include "filterbase/modules/FilterModule.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"
#include "platform/threads/Background.h"
#include "plugins/PlugIns.h"
#include "plugins/input/InputPlugIns.h"
#include "plugins/input/ItemNotices.h"
#include "plugins/input/ServedFiles.h"
#include "plugins/messages/PlugInMessages.h"
#include "plugins/windows/EmbedWindows.h"

#include <QWidget>

namespace {

// The plug-in for media libraries asks its stations anew at each start.
void RestoreLibrarySettings()
{
    const QString name = ExpandAppRelativePath("Plugins/gen_ml.ini");
    if (!FileExists(name))
        return;
    TIniFile settings(name);
    settings.WriteInteger(u"gen_ml_config", u"radio_channel", 0);
    settings.WriteInteger(u"gen_ml_config", u"radio_upd_freq", 3);
    (void)settings.UpdateFile();
}

QString FolderOf(TSettingsStore& settings)
{
    return ExpandAppRelativePath(settings.Options().Get<TCommandOptions>().WinampGPPlugInPath);
}

// False: it is none, or has failed.
bool Start(TGeneralPlugIn& plugIn)
{
    const TPlugInTrial trial(plugIn.Path);
    decltype(&winampGetGeneralPurposePlugin) get = nullptr;
    const bool isDone = CallPlugIn(plugIn.Path, [&] {
        if (plugIn.Library.Bind(get, "winampGetGeneralPurposePlugin"))
            plugIn.Module = get();
        if (!plugIn.Module)
            return;
        plugIn.Module->hwndParent = WinampMainWindow;
        plugIn.Module->hDllInstance = plugIn.Library.Handle();
        if (plugIn.Module->init)
            (void)plugIn.Module->init();
    });
    if (isDone && !plugIn.Module)
        NoteMissingExport(plugIn.Path, "winampGetGeneralPurposePlugin");
    return isDone && plugIn.Module;
}

bool ServesFiles(const TGeneralPlugIn& plugIn) { return plugIn.GetIStream || plugIn.GetIBaseFilter; }

std::vector<TGeneralPlugIn> Read(const QString& folder)
{
    std::vector<TGeneralPlugIn> found;
    for (const QString& path : FindPlugIns(folder, u"gen_")) {
        const bool isPrivate = WithExtension(NameInFolder(path), u"").compare(u"gen_ff", Qt::CaseInsensitive) == 0;
        if (isPrivate) // it is a part of another player
            continue;
        TGeneralPlugIn plugIn { .Path = path, .Library = LoadPlugIn(path) };
        if (!plugIn.Library)
            continue;
        (void)plugIn.Library.Bind(plugIn.GetIStream, "GetIStream");
        (void)plugIn.Library.Bind(plugIn.GetMerit, "GetMerit");
        if (plugIn.Library.Bind(plugIn.GetIBaseFilter, "GetIBaseFilter") && !HasFilterInterface(plugIn.Library, path))
            plugIn.GetIBaseFilter = nullptr;
        found.push_back(std::move(plugIn));
    }
    return found;
}

} // namespace

TGeneralPlugIns::TGeneralPlugIns(TPlayer& player)
    : TPlayerListener(player.Listeners)
    , player(player)
    , serving(std::make_shared<TServing>())
{
    ServeFile = std::make_shared<const TServeFile>(
        [serving = serving](const QString& fileName, FilterGraph& graph, const TFilterContext& context) {
            return ServeFileFrom(serving->Get(context, FolderOf, u"gen_"), fileName, graph);
        });
}

TGeneralPlugIns::~TGeneralPlugIns()
{
    ServeFile.store(nullptr);
    if (serving->IsBegun())
        RestoreLibrarySettings();
    UnloadGeneralPlugIns();
}

// The first comes when the window stands.
void TGeneralPlugIns::Heartbeat(bool)
{
    if (serving->IsBegun())
        return;
    if (!WinampMainWindow && player.Window)
        WinampMainWindow = player.Window->winId();
    Reload();
}

void TGeneralPlugIns::Reload() { LoadGeneralPlugIns(FolderOf(*player.Settings)); }

void TGeneralPlugIns::LoadGeneralPlugIns(const QString& folder)
{
    UnloadGeneralPlugIns();
    serving->Begin();
    if (!WinampMainWindow) {
        (void)serving->Take({}, true);
        return;
    }
    wanted = std::make_shared<int>();
    const auto found = std::make_shared<std::vector<TGeneralPlugIn>>();
    const auto read = [found, folder, serving = serving] {
        *found = Read(folder);
        if (std::ranges::none_of(*found, ServesFiles)) // no film waits while they begin
            (void)serving->Take({}, true);
    };
    RunInBackground(read, [this, found, wanted = std::weak_ptr(wanted)] {
        if (!wanted.expired())
            Begin(std::move(*found));
    });
}

void TGeneralPlugIns::Begin(std::vector<TGeneralPlugIn> found)
{
    for (TGeneralPlugIn& plugIn : found) {
        const bool hasBegun = Start(plugIn);
        if (plugIn.Module)
            KeepLoaded(plugIn.Library); // its threads, windows and filters may outlive its end
        if (hasBegun)
            plugIns.push_back(std::move(plugIn));
        else
            TakeBack(plugIn);
    }
    TServing::TPlugIns serve;
    std::ranges::copy_if(plugIns, std::back_inserter(serve), ServesFiles);
    (void)serving->Take(std::move(serve), true);
    player.Listeners.Tell(&TPlayerListener::StatesChanged); // a page may list them
}

void TGeneralPlugIns::UnloadGeneralPlugIns()
{
    wanted.reset();
    (void)serving->Take({}, true);
    while (!plugIns.empty()) {
        const TGeneralPlugIn last = std::move(plugIns.back());
        plugIns.pop_back();
        TakeBack(last); // while it can still close its pages
        if (last.Module->quit)
            CallPlugIn(last.Module->quit);
        last.Module->hwndParent = 0;
        TakeBack(last);
        if (player.PlugIns)
            player.PlugIns->Windows->RemoveWindowsOf(last.Library.Handle());
    }
}

// All by which the player might call it again.
void TGeneralPlugIns::TakeBack(const TGeneralPlugIn& plugIn)
{
    TPlugInMessages::Forget(plugIn.Library.Handle());
    if (player.PlugIns)
        player.PlugIns->Windows->RemovePagesOf(plugIn.Library.Handle());
}

void TGeneralPlugIns::Configure(const QString& path)
{
    const auto plugIn = std::ranges::find(plugIns, path, &TGeneralPlugIn::Path);
    if (plugIn != plugIns.end() && plugIn->Module->config)
        CallPlugIn(plugIn->Module->config);
}

void TGeneralPlugIns::ItemOpened()
{
    if (const TPlugInMessages* messages = TPlugInMessages::Current(); messages && messages->IsWatched())
        SendItemNotices(player);
}
