#include "plugins/windows/EmbedWindows.h"

#include "engine/Player.h"
#include "filterbase/PlugInModule.h"
#include "filterbase/pictures/Pixels.h"
#include "platform/threads/Post.h"
#include "plugins/PlugIns.h"
#include "plugins/windows/EmbedWindow.h"
#include "plugins/windows/PlugInPagesForm.h"
#include "plugins/windows/WindowRequests.h"
#include "skin/SkinHost.h"
#include "skin/package/SkinPackage.h"

#include <vantorel/plugins.h>

TEmbedWindows::TEmbedWindows(TPlayer& player)
    : player(player)
{
    player.Skin->PicturesChanged = [this] { RefreshEmbedWindowSkins(); };
    AddWindowRequests(*player.PlugIns->Messages, *this, player);
}

TEmbedWindows::~TEmbedWindows() { player.Skin->PicturesChanged = {}; }

unsigned long TEmbedWindows::CreateEmbedWindow(VTLEmbedWindow& state, const void* caller)
{
    if (frame.Picture.isNull())
        LoadGenBitmaps();
    std::shared_ptr<void> library = LibraryOf(caller);
    if (!library) // a call that ends a function of the plug-in seems to come from the player
        library = LibraryOf(&state);
    TEmbedWindow& window =
        *windows.emplace_back(std::make_unique<TEmbedWindow>(player, state, std::move(library), frame));
    window.Emptied = [this, &window] { Forget(&window); };
    return state.window = window.winId();
}

// The window itself is calling, so it is deleted a little later.
void TEmbedWindows::Forget(TEmbedWindow* window)
{
    const auto found = std::ranges::find(windows, window, &std::unique_ptr<TEmbedWindow>::get);
    if (found == windows.end())
        return;
    found->release()->deleteLater();
    windows.erase(found);
    window->hide();
}

std::vector<VTLEmbedWindow*> TEmbedWindows::States() const
{
    std::vector<VTLEmbedWindow*> states;
    for (const auto& window : windows)
        states.push_back(window->State());
    return states;
}

bool TEmbedWindows::HasWindowOf(const void* library) const
{
    return library && std::ranges::any_of(windows, [&](const auto& each) { return each->Library() == library; });
}

void TEmbedWindows::RemovePagesOf(const void* library)
{
    if (preferences)
        preferences->RemovePagesOf(library);
}

void TEmbedWindows::RemoveWindowsOf(const void* library)
{
    std::vector<TEmbedWindow*> theirs;
    for (const auto& window : windows) {
        if (library && window->Library() == library)
            theirs.push_back(window.get());
    }
    std::ranges::for_each(theirs, [this](TEmbedWindow* window) { Forget(window); });
}

bool TEmbedWindows::HasPages() const { return preferences && preferences->HasPages(); }

TPlugInPagesForm& TEmbedWindows::Preferences()
{
    if (!preferences)
        preferences = std::make_unique<TPlugInPagesForm>(player.Window);
    return *preferences;
}

const QImage& TEmbedWindows::PlugInColors()
{
    if (colors.isNull())
        LoadGenBitmaps();
    return colors;
}

void TEmbedWindows::LoadGenBitmaps()
{
    const auto load = [this](const char* name) {
        TPixels picture;
        player.Skin->Package().LoadDIB(name, picture, TSkinPackage::Optional);
        return picture.Image().copy();
    };
    colors = load("GENEX.BMP");
    frame.TakePicture(load("GEN.BMP"));
}

void TEmbedWindows::RefreshEmbedWindowSkins()
{
    if (frame.Picture.isNull())
        return;
    LoadGenBitmaps();
    for (const auto& window : windows)
        window->SkinChanged();
}
