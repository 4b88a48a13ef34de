// Opens items and closes them. Whoever opens returns at once: files are looked at and the graph is built by a job of
// its own, and a newer request takes the place of one that is under way. Everything here runs on the interface thread.
#pragma once

#include "engine/CurrentSubtitles.h"
#include "engine/Failures.h"
#include "engine/FileTypes.h"
#include "engine/Player.h"
#include "engine/StreamChoice.h"
#include "engine/UrlHistory.h"

#include <QTimer>

#include <memory>

class IEngineHost;
class FilterGraph;
class TErrand;
class TNextSong;
class TSettingsStore;
struct TJob;
struct TListJob;
struct TLookJob;
struct TOpenJob;
struct TOpeningOptions;
struct TPlayListEntry;
struct TPlayListSettings;
struct TPresetOptions;

// "<30,95.5>film.mkv" plays from second 30 to 95.5; an end of 0 is the film's.
void SplitRange(TOpenRequest& request);

class TOpening {
public:
    // The other parts stand in the player already: playlist, playback, renderers, subtitles. The playlist's questions
    // are answered here from now on.
    TOpening(TPlayer& player, TSettingsStore& settings, IEngineHost& host);
    ~TOpening(); // closes what is open and waits for nobody

    // Files, folders, lists, addresses: they replace the playlist and play. A skin among them is put on instead.
    // Subtitles alone join what plays, or find their film.
    void OpenFileList(const QStringList& names) { OpenList({ names }); }
    void OpenList(TListRequest request);
    std::shared_ptr<TListJob> JobForNames(const QStringList& names) const; // finds what they stand for
    void OpenAddress(const QString& address);

    // One entry of the playlist: a file, an address, a list, or "<30,95>" (from and to, in seconds) and one of them.
    void PlayEntry(const QString& name, Time start = 0);

    void SetTitle(const QString& title);                         // of the open item, and of its entry
    void GoOnTo(const QString& photo);                           // the next of a show: the open item is that one now
    void FileWasRenamed(const QString& from, const QString& to); // which may be open or listed
    void Open(TOpenRequest request);

    // For what is no file. It answers with a job for the names that are its own, else with null, and waits for nothing.
    using TOpener = std::function<std::shared_ptr<TOpenJob>(const QString& name)>;
    void AddOpener(TOpener opener) { openers.push_back(std::move(opener)); }

    // True: a window asks something first, and opens the item afterwards. What plays goes on meanwhile.
    std::function<bool(const TOpenRequest&)> AskFirst;

    // True: a file for a plug-in, while one plays. It can't be tried beside that, as plug-ins play one item at a time.
    std::function<bool(const QString& fileName)> NeedsBusyPlugIn;

    // The same item from where it is: built afresh or, with `keepGraph` and a video transform, only from there down.
    void ReopenMedia(bool keepGraph = false);

    void CloseMedia();                                 // stores positions; `TNowPlaying` still names the item
    void EnterIdleState(bool keepsFullScreen = false); // closes it, and the window shows that nothing plays
    void BreakOff(const QString& problem);             // what plays can't go on
    void StopRetrying(); // after an item that didn't play the next one does, two seconds later

    const QString& EntryName() const { return entryName; } // of the open item, as the playlist has it
    bool IsUnderWay() const { return job != nullptr; }
    bool IsRetrying() const { return retryTimer.isActive(); }
    bool HasOnlyFailed() const { return failures.AreAll(); } // since the program began
    bool WasReopened() const { return wasReopened; }         // the open item, so it goes on where it was
    TNextSong& NextSong() { return *nextSong; }

    static constexpr Time StoredUnit = 10 * millisecond; // of positions in the settings
    static constexpr Time EndMargin = 30 * StoredUnit;   // closer to the end than this an item counts as seen
    Time PlaceLeftIn(const QString& fileName) const;     // where it is to go on; 0: it begins at its start

    // The place in an open item outlives a crash. Tests change it.
    static inline std::chrono::milliseconds NotesPlaceEvery { 60'000 };

    TOpeningOptions& Options;
    TPresetOptions& Presets;
    TFileTypeOptions& FileTypes; // what the dialog offers and folders are searched for
    TUrlHistory Addresses;
    void ReloadSettings(); // those of every part, after they were changed in the store

    // See OptionPresets.h. With `reopen` the open item is built afresh where the new options need it. False: the
    // preset stands for a template that isn't there.
    bool SelectOptionPreset(const QString& name, bool reopen);

    QStringList ExternalAudioFiles; // they play along with the next item that opens, and are heard first

    // Before the program ends: false when a job or a graph still hangs in a system call. End it without them then.
    static bool AllGone(Time atMost);

private:
    std::shared_ptr<TOpenJob> JobOfOpeners(const QString& name) const;
    void FillIn(TOpenJob& made, TOpenRequest request, const QString& name, std::stop_token stop) const;
    void ConnectPlayList(bool connect);
    TPlayListSettings ListSettings() const;
    template <class Job>
    void Start(std::shared_ptr<Job> started, void (TOpening::*finish)(const std::shared_ptr<Job>&));
    void Abandon();

    // Opening, in this order.
    bool TakeWithoutListing(const QStringList& names);
    void Open(TOpenRequest request, int listDepth);
    void FinishLook(const std::shared_ptr<TLookJob>& looked);
    void Replace(TOpenRequest request, const QString& name, int listDepth);
    void RetryAfter(const QString& entry);
    bool MoveWithinItem(const TOpenRequest& request, const QString& newEntry);
    void BeginItem(const TOpenRequest& request, const QString& newEntry);
    void FinishList(const std::shared_ptr<TListJob>& listed);
    bool IsDoubtful(const TListJob& listed) const;
    void FinishTrial(const std::shared_ptr<TOpenJob>& tried);
    void PlayList(const std::shared_ptr<TListJob>& listed);
    void FinishItem(const std::shared_ptr<TOpenJob>& done);
    void PlayListed(TOpenJob& done);
    void Fail(const TOpenJob& done);
    void LeaveFailed(bool triesNext);
    bool IsAmongMusic() const;
    void PlayNextEntry();
    void ChooseRenderers(const std::shared_ptr<TOpenJob>& built);
    void Adopt(const std::shared_ptr<TOpenJob>& wired);
    void TakeSubtitles(TOpenJob& done);
    void ShowTitles(const TOpenJob& done);
    void TellWhatIsMissing(const TOpenJob& done);
    void NameEntry(const QString& title);
    void ShowTitle(const QString& title);
    QString NumberInList() const;
    void RefreshNumber();
    void ShowListToPhotos();
    void TakeName(const QString& file);
    TStreamWishes StreamWishes() const;
    bool IsResumed() const; // the next time, where it was left
    Time StartOf(const TOpenRequest& request) const;
    void NoteInList();
    void CollectKeyFrames(const QString& fileName);

    void NotePlace();
    enum TWhy { Ended, Broken };
    void BecomeIdle(TWhy why);
    void StorePosition();
    void ForgetItem();

    // Sets of options that are chosen by the item.
    void ChoosePresetAfterOpen();
    void SelectPresetOfItem(const QString& name);
    void RestoreOptions();

    TPlayer& player;
    TSettingsStore& settings;
    IEngineHost& host;

    std::vector<TOpener> openers;
    std::shared_ptr<TJob> job;        // the one under way; nobody else keeps one that has ended
    std::function<void(bool)> answer; // to whoever asked for it
    std::shared_ptr<TErrand> errand;  // to which it belongs
    std::stop_source itemEnds;        // what was begun for an item stops with it
    std::unique_ptr<TNextSong> nextSong;
    std::shared_ptr<int> alive = std::make_shared<int>();

    QString entryName;
    QString givenTitle;            // that its entry got from here
    std::optional<QString> number; // "[2/12] ", before its title; none: it has no title yet
    QStringList joinedParts;
    QStringList soundFiles;                    // that a person has added to it
    std::shared_ptr<TListJob> doubted;         // while its file is tried
    std::optional<TSubtitleSet> keptSubtitles; // of an item that is built afresh
    QVariantList discoveryOptions;             // by which the open item's subtitles were found
    bool isMusic = false;                      // the item before this one was
    bool wasReopened = false;
    QString profileBefore; // to which the options return; empty: they are as a person chose them
    QTimer placeTimer;
    Time notedPlace = -1;
    QTimer retryTimer;
    TFailures failures;
    std::function<void()> sayWhyNot; // of a photo that was passed over, for the case that none follows
};
