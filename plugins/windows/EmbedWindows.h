// What plug-ins show of their own: windows in the skin's frame, and pages of preferences. On the interface's thread.
#pragma once

#include "plugins/windows/PlugInFrame.h"

#include <memory>
#include <vector>

class TEmbedWindow;
class TPlugInPagesForm;
struct TPlayer;
struct VTLEmbedWindow;

class TEmbedWindows {
public:
    explicit TEmbedWindows(TPlayer& player);
    ~TEmbedWindows();

    // Answers its X11 window, which stands in `state` too. That is the plug-in's, and outlives the window. `caller`: an
    // address in the code that asks for it, or null.
    unsigned long CreateEmbedWindow(VTLEmbedWindow& state, const void* caller);
    std::vector<VTLEmbedWindow*> States() const; // of those that are there, the oldest first
    bool HasWindowOf(const void* library) const;

    // For a plug-in that ends; `library` as LibraryOf names it. Its windows may only go once it has let go of them.
    void RemovePagesOf(const void* library);
    void RemoveWindowsOf(const void* library);

    TPlugInPagesForm& Preferences();
    bool HasPages() const; // there; asking makes no window

    // The skin's colours for what plug-ins draw: a square for each VTLSkinColor, from left to right.
    const QImage& PlugInColors();

private:
    void LoadGenBitmaps();
    void RefreshEmbedWindowSkins();
    void Forget(TEmbedWindow* window);

    TPlayer& player;
    TPlugInFrame frame; // empty, like the next, until it is first needed
    QImage colors;
    std::vector<std::unique_ptr<TEmbedWindow>> windows;
    std::unique_ptr<TPlugInPagesForm> preferences;
};
