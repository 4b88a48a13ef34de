#include "plugins/visual/VisualPlugIn.h"

#include "filterbase/PlugInModule.h"
#include "platform/text/FileName.h"
#include "plugins/windows/EmbedWindows.h"

#include <thread>

std::optional<TVisualPlugIn::TFound> TVisualPlugIn::LookInto(const QString& fileName)
{
    const TCodecModule library = LoadPlugIn(fileName);
    const TPlugInTrial trial(fileName);
    TFound found { fileName, {}, {} };
    const bool isDone = CallPlugIn(fileName, [&] {
        if (const winampVisHeader* header = VisualHeaderOf(library, fileName)) {
            found.Name = QString::fromUtf8(header->description);
            found.Modules = ModulesOf(*header);
            if (found.Modules.empty())
                NoteNoModules(fileName);
        }
    });
    if (found.Name.isEmpty())
        found.Name = NameInFolder(fileName);
    return isDone && !found.Modules.empty() ? std::optional(std::move(found)) : std::nullopt;
}

TVisualPlugIn::TVisualPlugIn(const TFound& found, VTLWindow ownerWindow, std::shared_ptr<const TVisualFeed> feed)
    : found(found)
    , ownerWindow(ownerWindow)
    , feed(std::move(feed))
{
}

TVisualPlugIn::~TVisualPlugIn() { StopModule(); }

int TVisualPlugIn::GetCurrentIndex() const { return thread ? thread->CurrentIndex() : -1; }

void TVisualPlugIn::StartModule(int index)
{
    if (!Has(index))
        return;
    StopModule();
    thread = TVisualPlugInThread::Start(JobOf(index));
    hasFrame = false;
}

void TVisualPlugIn::StopModule()
{
    if (thread)
        thread->Stop();
}

bool TVisualPlugIn::WasClosed(const TEmbedWindows& windows)
{
    const bool hadFrame = std::exchange(hasFrame, GetCurrentIndex() >= 0 && windows.HasWindowOf(thread->Library()));
    return hadFrame && !hasFrame && GetCurrentIndex() >= 0;
}

// Its window may stay open when the call returns, so the library stays too. Or the call lasts as long as the window:
// that isn't waited for when the player ends.
void TVisualPlugIn::ConfigModule(int index)
{
    if (!Has(index))
        return;
    std::thread([job = JobOf(index)] {
        const TCodecModule library = LoadPlugIn(job.FileName);
        CallPlugIn([&] {
            winampVisModule* module = TVisualPlugInThread::FindModule(library, job);
            if (!module || !module->Config)
                return;
            KeepLoaded(library);
            module->Config(module);
        });
    }).detach();
}
