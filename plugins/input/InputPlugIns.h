// Other people's decoders, "in_*.so": formats that the player doesn't know. Here they are loaded and asked about files;
// PlugInSoundSource.h plays through them. A worker loads them soon after the start, or when an item needs one.
// Everything here runs on the interface thread and returns at once, as far as the plug-ins do.
#pragma once

#include "engine/Listeners.h"
#include "plugins/input/InputPlugIn.h"
#include "plugins/input/PlugInTable.h"

#include <memory>

class Filter;
struct TFilterContext;
struct TPlayer;

// The window that plug-ins take for the player's. 0: it isn't shown yet, and nothing is loaded.
extern VTLWindow WinampMainWindow;

class TInputPlugIns : TPlayerListener {
public:
    explicit TInputPlugIns(TPlayer& player);
    ~TInputPlugIns() override;
    static TInputPlugIns* Current(); // null: the player ends

    // In the place of those that were loaded. An item that one of them plays is closed first.
    void LoadInputPlugIns(const QString& folder);
    void UnloadInputPlugIns();
    void Reload();                                                          // from the folder that the options name
    std::vector<std::shared_ptr<const TInputPlugIn>> WinampPlugins() const; // in the order of their names

    // "*.abc;*.abd", and for a dialog "Abc sound|*.abc;*.abd|...".
    QString WinampInputMasks() const;
    QString WinampInputFilter() const;

    // Asks about a file, whose plug-in is found by the extension; without a name, about the item that a plug-in plays.
    TInputPlugIn::TInfo WinampGetFileInfo(const QString& fileName) const;
    bool HasInfoBox(const QString& fileName) const;
    void ShowWinampFileInfoBox(const QString& fileName, VTLWindow parent) const;

    // Tags. Null: of the file that was asked for last. The answer is the plug-in's; 0: there is none.
    enum TInfoMode { GetInfo, SetInfo, WriteInfo };
    int WinampExtendedFileInfo(const extendedFileInfoStruct* request, TInfoMode mode);
    int WinampExtendedFileInfoW(const extendedFileInfoStructW* request, TInfoMode mode);

    // The one that plays the open item.
    std::shared_ptr<const TInputPlugIn> Playing() const; // null: none does
    void StartPlugInVideo();                             // its pictures join the open item
    void SetTitle(const QString& text);                  // as it says it now
    void ShowStatus(const QString& text);                // over the picture

private:
    class TTable;
    static std::shared_ptr<Filter> CreatePlugInSoundSource(TTable& table, const TFilterContext& context);

    void Heartbeat(bool isSlow) override;
    void ItemOpened() override { StartPlugInVideo(); }
    std::shared_ptr<const TInputPlugIn> FindFor(const QString& fileName, std::optional<bool> isUnicode = {}) const;
    template <class Request, class Entry>
    int AskForInfo(const Request* request, TInfoMode mode, Entry TInputPlugIn::*get, Entry TInputPlugIn::*set);

    TPlayer& player;
    const std::shared_ptr<TTable> table;
    QString WinampLastExtension; // of the last question about tags
};
