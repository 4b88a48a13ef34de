// engine/CurrentSubtitles.h
// The subtitle documents of the open item: the main one, and further tracks beside it.
#pragma once

#include "engine/SubtitleFileOptions.h"
#include "subtitles/SmiAnalysis.h"

#include <atomic>
#include <memory>

class IEngineHost;
class TTntRegistry;
struct TPlayer;

using TSubtitleDocuments = std::vector<std::unique_ptr<TSmiAnalysis>>; // the main one first

class TCurrentSubtitles {
public:
    TCurrentSubtitles(TPlayer& player, TTntRegistry& settings, IEngineHost& host);

    // Guards every document, wherever it is; it outlives them all.
    static std::recursive_mutex& Lock();

    // The documents; hold the lock. Track 0 is the main one, which is always there. Another number may give null.
    TSmiAnalysis* GetSubtitleTrack(int number = 0);
    int TrackCount() const { return int(documents.size()); }
    bool HasSubtitles() const; // the main document was loaded from a file

    // A file that a person has chosen. It is read in the background, and replaces the main document or joins it as a
    // further track.
    enum TLoadMode { ReplaceMain = 0, AddTrack = 84 };
    void LoadSubtitleFile(const QString& name, TLoadMode mode = ReplaceMain);

    // For opening. Discover looks at files, on any thread.
    static TSubtitleDocuments DiscoverSubtitles(
        const QString& mediaName, const QString& chosen, const QStringList& extensions, const QString& languages);
    void Take(TSubtitleDocuments found);
    TSubtitleDocuments Release();         // to take them again
    void TakeLyrics(const QString& text); // unless there are subtitles
    void Clear();

    std::atomic<bool> SubtitlesActive = false; // an item plays: who shows them may look
    std::function<void()> Changed;

    TSubtitleFileOptions& Options;

private:
    void Join(std::unique_ptr<TSmiAnalysis> loaded, const QString& name, TLoadMode mode);

    TPlayer& player;
    IEngineHost& host;
    TSubtitleDocuments documents; // never empty; guarded by Lock
    std::shared_ptr<int> item;    // a new one for each item: what was loaded for an earlier one is dropped
};
