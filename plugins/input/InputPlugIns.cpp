#include "plugins/input/InputPlugIns.h"

#include "commands/CommandOptions.h"
#include "core/AppPaths.h"
#include "core/texts/SharedTexts.h"
#include "engine/EngineHost.h"
#include "engine/Opening.h"
#include "engine/Playback.h"
#include "engine/builder/PlugInSources.h"
#include "engine/renderers/RendererSetup.h"
#include "engine/visual/Visualization.h"
#include "filterbase/BuiltInFilters.h"
#include "filterbase/graph/GraphTools.h"
#include "platform/filters/PictureRenderer.h"
#include "platform/text/FileName.h"
#include "platform/threads/Background.h"
#include "plugins/input/InputRequests.h"
#include "plugins/input/PlugInSoundSource.h"
#include "plugins/input/PlugInVideoSource.h"
#include "plugins/messages/PlugInMessages.h"

#include <QWidget>

VTLWindow WinampMainWindow = 0;

static TInputPlugIns* current = nullptr;

TInputPlugIns* TInputPlugIns::Current() { return current; }

// ---- the table ------------------------------------------------------------------------------------

// A worker loads it.
class TInputPlugIns::TTable : public TPlugInTable<std::shared_ptr<const TInputPlugIn>> {
public:
    void Load(const QString& folder, VTLWindow mainWindow)
    {
        std::lock_guard oneAfterAnother(loading);
        Quit(Take({}, false));
        TPlugIns loaded;
        if (mainWindow && TInputPlugIn::WaitUntilGone()) {
            for (const QString& path : FindPlugIns(folder, u"in_")) {
                if (auto plugIn = TInputPlugIn::Load(path, mainWindow))
                    loaded.push_back(std::move(plugIn));
            }
        }
        Quit(Take(std::move(loaded), true));
    }

    // A plug-in that still plays quits when its item has let go of it.
    static void Quit(TPlugIns plugIns)
    {
        while (!plugIns.empty()) // the last first
            plugIns.pop_back();
    }

private:
    std::mutex loading; // held by the worker
};

static QString FolderOf(TSettingsStore& settings)
{
    return ExpandAppRelativePath(settings.Options().Get<TCommandOptions>().WinampInPlugInPath);
}

TInputPlugIns::TInputPlugIns(TPlayer& player)
    : TPlayerListener(player.Listeners)
    , player(player)
    , table(std::make_shared<TTable>())
{
    current = this;
    if (TPlugInMessages* messages = TPlugInMessages::Current())
        AddInputRequests(*messages, player, *this);
    player.Opening->NeedsBusyPlugIn = [](const QString& fileName) {
        return current && current->Playing() && current->FindFor(fileName);
    };
    RegisterBuiltInFilter(CLSID_PlugInSoundSource,
        [table = table](const TBuiltInRequest& request) { return CreatePlugInSoundSource(*table, request.Context); });
}

// For a job, which then loads it with the file's name: that starts the plug-in.
std::shared_ptr<Filter> TInputPlugIns::CreatePlugInSoundSource(TTable& table, const TFilterContext& context)
{
    auto plugIns = table.Get(context, FolderOf, u"in_");
    return plugIns.empty() ? nullptr : std::make_shared<TPlugInSoundSource>(std::move(plugIns));
}

TInputPlugIns::~TInputPlugIns()
{
    RegisterBuiltInFilter(CLSID_PlugInSoundSource, {});
    TTable::Quit(table->Take({}, true));
    WinampMainWindow = 0;
    current = nullptr;
}

// The first comes when the window stands.
void TInputPlugIns::Heartbeat(bool)
{
    if (table->IsBegun())
        return;
    if (!WinampMainWindow && player.Window)
        WinampMainWindow = player.Window->winId();
    Reload();
}

void TInputPlugIns::Reload() { LoadInputPlugIns(FolderOf(*player.Settings)); }

void TInputPlugIns::UnloadInputPlugIns()
{
    if (CurrentPlugInSource() && !player.Now.FileName.isEmpty())
        player.Opening->EnterIdleState();
    TTable::Quit(table->Take({}, true));
}

void TInputPlugIns::LoadInputPlugIns(const QString& folder)
{
    UnloadInputPlugIns();
    table->Begin();
    RunInBackground([table = table, folder, window = WinampMainWindow] { table->Load(folder, window); },
        [] {
            if (current)
                current->player.Listeners.Tell(&TPlayerListener::StatesChanged); // a page may list them
        });
}

std::vector<std::shared_ptr<const TInputPlugIn>> TInputPlugIns::WinampPlugins() const { return table->Get(); }

// ---- what they say of files -----------------------------------------------------------------------

QString TInputPlugIns::WinampInputMasks() const
{
    QStringList masks;
    for (const auto& plugIn : WinampPlugins()) {
        for (const auto& group : plugIn->Extensions)
            masks += group.Masks;
    }
    return masks.join(u';');
}

QString TInputPlugIns::WinampInputFilter() const
{
    QStringList pairs;
    for (const auto& plugIn : WinampPlugins()) {
        for (const auto& group : plugIn->Extensions)
            pairs += (group.Description.isEmpty() ? " " : group.Description) + u'|' + group.Masks.join(u';');
    }
    return pairs.join(u'|');
}

std::shared_ptr<const TInputPlugIn> TInputPlugIns::FindFor(const QString& fileName, std::optional<bool> isUnicode) const
{
    const bool isDisc = ExtensionOfFile(fileName).compare(u".vob", Qt::CaseInsensitive) == 0;
    for (const auto& plugIn : WinampPlugins()) {
        const bool knowsDisc = !isUnicode && isDisc && plugIn->Name() == u"IN_DSHOW";
        if ((plugIn->Lists(fileName) || knowsDisc) && isUnicode.value_or(plugIn->IsUnicode()) == plugIn->IsUnicode())
            return plugIn;
    }
    return nullptr;
}

TInputPlugIn::TInfo TInputPlugIns::WinampGetFileInfo(const QString& fileName) const
{
    const auto plugIn = fileName.isEmpty() ? Playing() : FindFor(fileName);
    return plugIn ? plugIn->GetFileInfo(fileName) : TInputPlugIn::TInfo();
}

bool TInputPlugIns::HasInfoBox(const QString& fileName) const
{
    const auto plugIn = FindFor(fileName);
    return plugIn && plugIn->Module->InfoBox;
}

void TInputPlugIns::ShowWinampFileInfoBox(const QString& fileName, VTLWindow parent) const
{
    if (const auto plugIn = FindFor(fileName))
        plugIn->ShowInfoBox(fileName, parent);
}

template <class Request, class Entry>
int TInputPlugIns::AskForInfo(
    const Request* request, TInfoMode mode, Entry TInputPlugIn::*get, Entry TInputPlugIn::*set)
{
    constexpr bool isUnicode = std::is_same_v<Request, extendedFileInfoStructW>;
    if (request && request->filename) {
        if constexpr (isUnicode)
            WinampLastExtension = QString::fromUtf16(request->filename);
        else
            WinampLastExtension = NameFromNative(QByteArray(request->filename));
    }
    const auto plugIn = FindFor(WinampLastExtension, isUnicode);
    if (!plugIn)
        return 0;
    const Entry entry = (*plugIn).*(mode == GetInfo ? get : set);
    int answer = 0;
    CallPlugIn([&] {
        if (mode == WriteInfo && plugIn->WriteExtendedFileInfo)
            answer = plugIn->WriteExtendedFileInfo();
        else if (mode != WriteInfo && entry && request)
            answer = entry(request->filename, request->metadata, request->ret, request->retlen);
    });
    return answer;
}

int TInputPlugIns::WinampExtendedFileInfo(const extendedFileInfoStruct* request, TInfoMode mode)
{
    return AskForInfo(request, mode, &TInputPlugIn::GetExtendedFileInfo, &TInputPlugIn::SetExtendedFileInfo);
}

int TInputPlugIns::WinampExtendedFileInfoW(const extendedFileInfoStructW* request, TInfoMode mode)
{
    return AskForInfo(request, mode, &TInputPlugIn::GetExtendedFileInfoW, &TInputPlugIn::SetExtendedFileInfoW);
}

// ---- the item -------------------------------------------------------------------------------------

std::shared_ptr<const TInputPlugIn> TInputPlugIns::Playing() const
{
    const auto source = CurrentPlugInSource();
    return source ? source->PlugIn : nullptr;
}

void TInputPlugIns::SetTitle(const QString& text)
{
    if (Playing() && !player.Now.IsOpening)
        player.Opening->SetTitle(text.trimmed());
}

void TInputPlugIns::ShowStatus(const QString& text) { player.Host->ShowMessage(text); }

// For pictures that a plug-in begins later; those that came with the item are in its graph already.
void TInputPlugIns::StartPlugInVideo()
{
    const auto source = CurrentPlugInSource();
    const auto& graph = player.Playback->Graph();
    if (!source || !source->Pictures.Type() || !graph || player.Now.IsOpening
        || FindFilterByInterface<TPlugInVideoSource>(*graph))
        return;
    if (player.Visuals)
        player.Visuals->StopPictureSource();
    graph->Later([source](FilterGraph& graph) {
        const auto pictures = std::make_shared<TPlugInVideoSource>(source);
        const auto plain = std::make_shared<PictureRenderer>(); // the chosen kind takes its place
        (void)graph.Add(pictures, "Winamp Video Source");
        (void)graph.Add(plain, "Video Renderer");
        if (ConnectFiltersDirect(graph, *pictures, *plain))
            return;
        (void)graph.Remove(pictures);
        (void)graph.Remove(plain);
        Post(QCoreApplication::instance(), [] {
            if (current)
                current->ShowStatus(Texts::DontConnectVideo);
        });
    });
    player.Renderers->SetUpAgain();
}
