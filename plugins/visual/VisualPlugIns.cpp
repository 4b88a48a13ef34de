#include "plugins/visual/VisualPlugIns.h"

#include "audio/VisualOptions.h"
#include "core/AppPaths.h"
#include "engine/renderers/RendererSetup.h"
#include "filterbase/PlugInModule.h"
#include "platform/text/FileName.h"
#include "platform/threads/Background.h"
#include "plugins/PlugIns.h"
#include "plugins/messages/PlugInMessages.h"
#include "plugins/windows/EmbedWindows.h"

#include <QWidget>

// "vis_bars.so,2" is the third module.
static void AddStartRequest(TPlugInMessages& messages, TVisualPlugIns& visuals)
{
    constexpr int startRequest = 202, noWideForm = 0;
    messages.AddText(startRequest, noWideForm, [&visuals](const QString& text) {
        visuals.StartModule(text.section(u',', 0, 0), text.section(u',', 1).trimmed().toInt());
        return 0;
    });
}

TVisualPlugIns::TVisualPlugIns(TPlayer& player)
    : TPlayerListener(player.Listeners)
    , player(player)
    , options(player.Options<TVisualOptions>())
{
    player.Options<TVisualOptions>().OnChange(this, [this](const TOptionRow&) { OptionsChanged(); });
    AddStartRequest(*player.PlugIns->Messages, *this);
    OptionsChanged();
}

TVisualPlugIns::~TVisualPlugIns() = default;

TSettingsKey TVisualPlugIns::Remembered() const { return player.Settings->OpenIdentity().Open("WinampVis"); }

void TVisualPlugIns::OptionsChanged()
{
    feed->FPS = options.VisFPS;
    if (const int wanted = options.ThreadPrioty; feed->Priority.exchange(wanted) < wanted) {
        for (const auto& item : plugins) // since no thread may raise its own
            item->StartModule(item->GetCurrentIndex());
    }
    if (directory)
        LookIntoDirectory();
}

// With music the menu of visualisations is perhaps opened soon, and lists the plug-ins.
void TVisualPlugIns::ItemOpened()
{
    if (!player.Now.IsFilm)
        LookIntoDirectory();
}

void TVisualPlugIns::Heartbeat(bool isSlow)
{
    for (const auto& item : plugins) {
        if (item->WasClosed(*player.PlugIns->Windows)) // by a person, who wants to see no more of it
            StopModule(*item);
    }
    const bool runs = std::ranges::any_of(plugins, [](const auto& each) { return each->GetCurrentIndex() >= 0; });
    sound.Outlets = &player.Renderers->Effects.Outlets();
    sound.Listen(runs);
    if (runs && !player.Now.IsRunning)
        feed->Sound.FallSilent();

    // What ran when the program ended comes back with it, once the window is there.
    if (isSlow && !std::exchange(hasStarted, true)) {
        const TSettingsKey key = Remembered();
        if (std::ranges::any_of(key.GetValueNames(), [&](const QString& name) { return key.ReadInteger(name) >= 0; }))
            LookIntoDirectory();
    }
}

// ---- the folder -------------------------------------------------------------------------------------

const TVisualPlugIns::TVisualPlugInList& TVisualPlugIns::Plugins()
{
    LookIntoDirectory();
    return plugins;
}

void TVisualPlugIns::LookIntoDirectory()
{
    const QString wanted = options.WinampVisPlugInPath;
    if (std::exchange(directory, wanted) == wanted)
        return;
    isLooking = true;
    const auto look = [wanted] {
        TFound found { FindPlugIns(ExpandAppRelativePath(wanted), u"vis_"), {} };
        for (const QString& file : found.Files) {
            if (auto plugIn = TVisualPlugIn::LookInto(file))
                found.PlugIns.push_back(std::move(*plugIn));
        }
        return found;
    };
    RunInBackground(this, look, [this, wanted](const TFound& found) {
        if (directory == wanted) // else another folder was chosen meanwhile
            TakeFound(found);
    });
}

void TVisualPlugIns::LookAgain()
{
    directory.reset();
    LookIntoDirectory();
}

void TVisualPlugIns::TakeFound(const TFound& found)
{
    isLooking = false;
    files = found.Files;
    const TVisualPlugInList before = std::exchange(plugins, {});
    const TSettingsKey key = Remembered();
    for (const auto& each : found.PlugIns) {
        const auto known = std::ranges::find_if(before, [&](const auto& item) { return item->Is(each); });
        if (known != before.end()) { // what runs goes on
            plugins.push_back(*known);
            continue;
        }
        TVisualPlugIn& item = *plugins.emplace_back(
            std::make_shared<TVisualPlugIn>(each, player.Window ? player.Window->winId() : 0, feed));
        item.StartModule(key.ReadOptionInteger(item.GetPluginName(), -1));
    }
    for (const auto& then : std::exchange(whenFound, {}))
        then();
    player.Listeners.Tell(&TPlayerListener::StatesChanged);
}

// ---- modules ----------------------------------------------------------------------------------------

void TVisualPlugIns::RememberModules() const
{
    for (const auto& item : plugins)
        Remembered().WriteInteger(item->GetPluginName(), item->GetCurrentIndex());
}

void TVisualPlugIns::StartModule(TVisualPlugIn& item, int index)
{
    item.StartModule(index);
    RememberModules();
}

void TVisualPlugIns::StopModule(TVisualPlugIn& item)
{
    item.StopModule();
    RememberModules();
}

void TVisualPlugIns::StartModule(const QString& fileName, int index)
{
    LookIntoDirectory();
    if (isLooking) {
        whenFound.push_back([this, fileName, index] { StartModule(fileName, index); });
        return;
    }
    const QString name = NameInFolder(QString(fileName).replace(u'\\', u'/'));
    const auto found = std::ranges::find_if(plugins,
        [&](const auto& item) { return NameInFolder(item->FileName()).compare(name, Qt::CaseInsensitive) == 0; });
    if (found != plugins.end())
        StartModule(**found, index);
}
