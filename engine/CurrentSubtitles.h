// The subtitles of the open item: its tracks, which of them show, and the way by which they reach the picture.
// On the interface thread.
#pragma once

#include "engine/Listeners.h"
#include "subtitles/SubtitleSet.h"

#include <QDeadlineTimer>

#include <future>

class Filter;
class ICaptionSource;
class IEngineHost;
class SplitterBase;
class TCaptionPutThread;
class TCaptionSlots;
class TEmbeddedTracks;
struct AttachedFont;
struct TPlayer;
struct TSubtitleFileOptions;

// What the job that opens an item finds.
struct TFoundSubtitles {
    std::optional<TSubtitleSet> Files;
    std::future<TSubtitleSet> Late; // files that keep the worker waiting
    bool IsFileChosen = false;      // by a person, so it shows
    std::shared_ptr<TEmbeddedTracks> Streams;
    std::shared_ptr<const std::vector<AttachedFont>> Fonts;
};

class TCurrentSubtitles : QObject, TPlayerListener {
public:
    TCurrentSubtitles(TPlayer& player, TSettingsStore& settings, IEngineHost& host);
    ~TCurrentSubtitles() override;

    // The tracks. Streams add lines meanwhile, so who reads lines or classes holds SubtitleLock.
    const TSubtitleSet& Set() const;
    TSubtitleTrack* GetSubtitleTrack(int number = -1) const; // -1: the current one; null: there is no such track
    bool HasSubtitles() const;                               // the current track has a class
    QStringList UnreadableStreams() const;                   // the names of those that nothing here decodes
    bool AreAwaited() const;                                 // some may still come from the item's own folder

    // Every change of the set or of a document. It runs under the lock, and shows at once.
    void Change(const std::function<void(TSubtitleSet&)>& change);
    void RememberLanguage(); // a person has chosen what the first slot shows: later films follow
    void RequestCaptionRedraw();
    void SetCoveredBottom(int height); // of the stage, by panels

    // What a slot shows, as of the last heartbeat. Lyrics without times are only seen in the picture.
    const TShownCaptions& Shown(int slot) const { return shown[size_t(slot)]; }
    // From when to when a line of the current track is heard, as positions of TPlayback: words may last a little longer
    // than they are seen, but not into the next line. They are counted from the one that began last. Once that has
    // vanished, it is the previous one, too, but for who has just jumped there.
    std::optional<std::pair<Time, Time>> LineTimes(int step) const;
    // Of a stream few lines are known. `then` follows when LineTimes knows that one, or when there seems to be none.
    void FindLine(int step, std::function<void()> then);

    std::shared_ptr<ICaptionSource> CaptionSource() const; // for who draws them into pictures that are saved

    // Files are read in the background. One that can't be read changes nothing, and that is said. Of an archive one
    // file is loaded.
    enum TLoadMode {
        ReplaceMain = 0, // the current track; the first of several files, and the others are added
        Reload = 80,
        Append = 81,          // behind its last line
        OverlayClasses = 82,  // its classes join those of the same name
        OverlayOneClass = 83, // it gets a class of its own
        AddTrack = 84,
        SecondSlot = 85,
        ThirdSlot = 86,
    };
    void LoadSubtitleFile(const QString& name, TLoadMode mode = ReplaceMain) { LoadSubtitleFiles({ name }, mode); }
    void LoadSubtitleFiles(QStringList names, TLoadMode mode = ReplaceMain);
    void Adopt(std::shared_ptr<TSubtitleTrack> loaded); // in place of the current track; it has no file to come back to

    // For opening and closing.
    void Take(TFoundSubtitles found);
    TSubtitleSet Release();               // to take it again
    void TakeLyrics(const QString& text); // unless there are subtitles
    void Clear() { Take({}); }
    std::function<bool()> SearchOnline; // asked for an item that is opened anew; true: a search has begun
    std::function<void(const QStringList& names, std::function<void(const QString& chosen)> then)> ChooseInArchive;

    TSubtitleFileOptions& Options;

private:
    void ItemOpened() override;
    void Seeks(Time to) override;
    void ItemCloses() override;
    void Heartbeat(bool isSlow) override;

    template <class Work, class Then> void InBackground(Work work, Then then); // which is dropped with the item
    void LoadFromArchive(const QString& name, const QStringList& later, TLoadMode mode);
    void LoadFromServer();
    void TakeLateFiles();
    int TargetOf(TLoadMode mode) const; // noTrack: a new one
    int StartOfPart() const;            // ms
    void Join(std::shared_ptr<TSubtitleTrack> loaded, const QString& name, TLoadMode mode);
    void ShowRememberedLanguage(TSubtitleSet& set) const;
    void ChooseFirstOnes(TSubtitleSet& set) const; // that a film shows
    void GiveFonts(TSubtitleTrack& track) const;
    void ChoosePath();
    bool NoteShown(); // true: something else shows
    Time Position() const;
    Time ShownLater(const TSubtitleTrack& track) const;
    void ReadLines();
    bool GoesOnSearching(SplitterBase* source, Time& ahead);

    TPlayer& player;
    TSettingsStore& settings;
    IEngineHost& host;

    // What belongs to the open item. The first is a new one for each: what was loaded for an earlier one is dropped.
    std::shared_ptr<TCaptionSlots> captions;
    std::shared_ptr<TEmbeddedTracks> streams;
    std::future<TSubtitleSet> lateFiles;
    QDeadlineTimer folderAnswers; // the item's own, at the latest
    bool isFileChosen = false;    // by a person
    std::shared_ptr<const std::vector<AttachedFont>> fonts;
    std::array<TShownCaptions, 3> shown;
    bool isActive = false;
    Time readsAhead = 0; // the film, for what shows earlier

    struct TLineSearch {
        int Step;
        std::function<void()> Then;
        QDeadlineTimer Most;
        bool IsTwice = false; // it was asked for again
        Time LooksBack = 0;
    };
    std::optional<TLineSearch> search;
    Time lastSought = -1; // in the file

    // The path: one of these, or none.
    std::unique_ptr<TCaptionPutThread> putThread;
    std::weak_ptr<Filter> drawingTransform;
    int coveredBottom = 0;
};
