#include "plugins/visual/DCWAVisualPluginItem.h"

#include "filterbase/PlugInModule.h"
#include "platform/text/FileName.h"
#include "plugins/windows/EmbedWindows.h"

#include <thread>

std::optional<TDCWAVisualPluginItem::TFound> TDCWAVisualPluginItem::LookInto(const QString& fileName)
{
    const TCodecModule library = LoadPlugIn(fileName);
    const TPlugInTrial trial(fileName);
    const winampVisHeader* header = VisualHeaderOf(library, fileName);
    if (!header)
        return {};
    const QString name = QString::fromUtf8(header->description);
    TFound found { fileName, name.isEmpty() ? NameInFolder(fileName) : name, ModulesOf(*header) };
    return found.Modules.empty() ? std::nullopt : std::optional(std::move(found));
}

TDCWAVisualPluginItem::TDCWAVisualPluginItem(
    const TFound& found, VTLWindow ownerWindow, std::shared_ptr<const TVisualFeed> feed)
    : found(found)
    , ownerWindow(ownerWindow)
    , feed(std::move(feed))
{
}

TDCWAVisualPluginItem::~TDCWAVisualPluginItem() { StopModule(); }

int TDCWAVisualPluginItem::GetCurrentIndex() const { return thread ? thread->CurrentIndex() : -1; }

void TDCWAVisualPluginItem::StartModule(int index)
{
    if (!Has(index))
        return;
    StopModule();
    thread = TDCWAVisualPluginItemThread::Start(JobOf(index));
    hasFrame = false;
}

void TDCWAVisualPluginItem::StopModule()
{
    if (thread)
        thread->Stop();
}

bool TDCWAVisualPluginItem::WasClosed(const TEmbedWindows& windows)
{
    const bool hadFrame = std::exchange(hasFrame, GetCurrentIndex() >= 0 && windows.HasWindowOf(thread->Library()));
    return hadFrame && !hasFrame && GetCurrentIndex() >= 0;
}

// Its window may stay open when the call returns, so the library stays too. Or the call lasts as long as the window:
// that isn't waited for when the player ends.
void TDCWAVisualPluginItem::ConfigModule(int index)
{
    if (!Has(index))
        return;
    std::thread([job = JobOf(index)] {
        static auto& kept = *new std::vector<TCodecModule>;
        static std::mutex lock;

        const TCodecModule library = LoadPlugIn(job.FileName);
        winampVisModule* module = TDCWAVisualPluginItemThread::FindModule(library, job);
        if (!module || !module->Config)
            return;
        {
            const std::lock_guard hold(lock);
            if (std::ranges::find(kept, library.Handle(), &TCodecModule::Handle) == kept.end())
                kept.push_back(library);
        }
        module->Config(module);
    }).detach();
}
