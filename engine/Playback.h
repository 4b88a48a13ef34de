// Plays the open item: run and pause, places, rate, repeat, volume, and what follows its end. Everything here runs on
// the interface thread and returns at once; without an item the operations do nothing.
#pragma once

#include "engine/Player.h"
#include "engine/Transport.h"

#include <QElapsedTimer>
#include <QObject>
#include <QTimer>

#include <memory>

class IEngineHost;
class TSettingsStore;
struct TOpenJob;
struct TPlaybackOptions;
struct TSoundTrack;

class TPlayback {
public:
    TPlayback(TPlayer& player, TSettingsStore& settings, IEngineHost& host);
    ~TPlayback();

    void ResumePlayback();
    void PausePlayback();
    enum TPlayControl { PlayPauseControl = 1, StopControl = 3, PreviousControl = 4, NextControl = 5 };
    void ExecutePlayControl(TPlayControl control); // play without an item: the list's next entry, else the open dialog

    // Where it is. While an item is being opened both are 0; with a range they are those of the range.
    Time GetMediaPosition() const;
    Time GetMediaDuration() const;     // 0: unknown
    QString PositionTitleText() const; // " - [00:02:30 / 25%]"

    // Seeking.
    struct TSeeking {
        bool SnapBack = true;               // to the key frame before, else to the one behind
        std::optional<bool> ToKeyFrames {}; // none: as "UseAVIKeyFrame" says
        bool IsDragged = false;             // by a bar, whose release brings another seek
    };
    Time SeekTo(Time position) { return SeekTo(position, {}); }
    Time SeekTo(Time position, TSeeking how); // where it leads
    void SeekBy(Time by, TSeeking how);
    enum TPlace { AtStart, InMiddle, NearEnd };
    void SeekMedia(TPlace place);
    void StepFrames(int frames);      // and pause; negative: back. Each waits until the one before it is seen
    int AcceleratedStep(int seconds); // grows while the same key is held

    // In thousandths, 10 to 3000; stored. A change of 0 goes back to 1000.
    void ChangePlaybackRate(int change);

    // A-B repeat. The points are in `TNowPlaying`.
    enum TRepeatCommand { SetRepeatStart = 201, SetRepeatEnd = 202, ToggleRepeat = 203 };
    void ABRepeatCommand(TRepeatCommand command, Time position = 0);
    int RepeatCount = 0;  // passes until it ends by itself
    int RepeatPasses = 0; // made so far

    // Sound, in percent. Balance: 50 is the middle.
    void SetVolume(int level);
    void SetAudioBalance(int balance);
    void RemoveChannels(bool left, bool right);
    void ToggleMute();
    std::vector<TSoundTrack> SoundTracks() const;
    void PlaySoundTrack(int index);
    int RememberedSoundTrack = -1; // the last that a person chose; later items begin with theirs of that number
    int RememberedPlace = 0;       // which of the tracks in its language that was

    // What comes after an item, and after the last one; sound and films have modes of their own.
    enum TDirPlayMode { PlayDown, PlayUp, PlayRandom, RepeatItem, ExitAfterItem, PowerOffAfterItem };
    enum TAlbumPlayMode { NextAlbum, RepeatAlbum, StopAtEnd, ExitAtEnd, PowerOffAtEnd, CloseAtEnd };
    TDirPlayMode GetDirPlayMode() const;
    TAlbumPlayMode GetAlbumPlayMode() const;
    void SetDirPlayMode(TDirPlayMode mode);
    void SetAlbumPlayMode(TAlbumPlayMode mode);

    // The heartbeat calls the first every 100 ms, the others every 500.
    void CheckPosition();  // and jump back at the end of a repeated part
    void CheckBuffering(); // says so while a server keeps the film waiting, or its opening
    void CheckDownload();  // how much of the item has arrived
    void CheckSkippedEnd();
    bool IgnoresEnds = false; // while somebody looks through the item, neither repeating nor skipping moves it

    // A person changes them by Options.SaveFilePosition.Set(true).
    TPlaybackOptions& Options;
    void TakeOptions(); // after they were read again

    // For the engine's other parts. A graph is taken when it is complete, and runs with ResumePlayback.
    void Expect(const std::shared_ptr<TOpenJob>& opening);
    void Take(
        std::shared_ptr<FilterGraph> graph, std::unique_ptr<ITransport> transport, Time rangeStart, Time rangeEnd);
    std::shared_ptr<FilterGraph> Detach(); // forgets everything about the item
    const std::shared_ptr<FilterGraph>& Graph() const { return graph; }
    void SetRange(Time start, Time end);
    Time RangeStart() const { return rangeStart; }
    bool HasRange() const { return rangeStart > 0 || rangeEnd > 0; }
    void PlayRange(Time start, Time end, Time position); // another part of the open file
    void PlaybackEnded();                                // goes on as the play modes say
    void ListEnded();                                    // the same behind its last entry
    bool EndsProgram(bool ofMusic) const;                // with the list: nobody may be there to read a message
    bool EndsUnseen();   // nothing plays. True: the player was told to end in this run, and does
    void OpeningEnded(); // for which the end of the item before may have waited
    bool HasEnded() const { return hasEnded; }
    bool WasSeen = false;       // it was opened at its end, and nothing has led elsewhere since
    Time PlayedStart() const;   // behind the part that is skipped
    bool PlaysToItsEnd() const; // nothing leads elsewhere before, and the list goes on then
    bool IsSound() const;       // music, also with a cover: its own modes hold
    bool IsStation() const;     // or a camera: it is sent now, and has no end
    bool IsStill() const;       // a film of one picture
    void SetKeyFrames(std::vector<Time> times);
    void ApplySound(); // volume and balance, on new renderers
    void ApplyRate();
    void StoreLevels();     // what isn't stored as it changes
    bool ComesBack() const; // by a seek, after its end
    bool RestartItem();

private:
    bool IsAmongMusic() const;
    std::vector<TOption<int>*> ModesToSet(TOption<int>& ofMusic, TOption<int>& ofFilms) const;
    enum TState { Paused, Running };
    void ShowState(TState state);
    void PlayPause();
    using TKeyFrame = std::vector<Time>::const_iterator;
    TKeyFrame KeyFrameFor(Time position, const TSeeking& how) const; // keyFrames.end(): the seek is exact
    void MoveToKeyFrame(TKeyFrame frame, bool isForward);
    void LeavePlace();                                                                  // forgets what belongs to it
    void MoveTo(Time position, FilterGraph::SeekTo how = FilterGraph::SeekTo::Exactly); // every seek goes through here
    void CheckPlace();
    void GiveUpExactness();
    bool ShowsEnd() const;
    void GraphNotify();
    void CheckOpening();
    void ShowWaiting(int percent);
    bool EndWaiting();
    void CheckStill();
    void ItemComplete();
    void RestAtStart();
    bool HasRepeatEnd() const;
    bool RepeatPart();
    void MuteBehindEnd();
    bool GoesOnBehindRange() const;
    void ReadKeyFramesOf(const QString& cache);
    Time PlayedEnd() const;
    bool IsAmongKeyFrames(Time position) const;
    void MakeSteps();
    void FollowSoundOptions();
    bool HasOneSpeed() const;

    static constexpr int normalRate = 1000;

    TPlayer& player;
    IEngineHost& host;

    // What belongs to the open item.
    std::shared_ptr<FilterGraph> graph;
    std::unique_ptr<ITransport> transport;
    Time rangeStart = 0, rangeEnd = 0;  // of the part that plays; both 0: all of it
    std::vector<Time> keyFrames;        // by time
    std::optional<Time> lastSeekTarget; // since the last heartbeat
    std::optional<Time> wantedPlace;    // until the graph has sought it
    Time tooLongGap = 0;                // behind a key frame, to be decoded for a place that a person has chosen
    QTimer exactTimer;                  // for the decoding of a shorter one
    bool wasTooLong = false;            // the last gap that was tried
    bool guessesLength = false;         // the item states none, and it grows while it is read

    bool hasEnded = false;
    bool endWaits = false;           // for an opening that is under way
    QTimer endTimer;                 // for an end that falls between two heartbeats
    std::optional<Time> standsSince; // a film of one picture, whose graph has ended
    size_t heardBranch = 0;
    double graphRate = 1; // that it was last told

    std::weak_ptr<TOpenJob> expected;
    int starvedBeats = 0; // since a server keeps it waiting
    int downloadBeats = 0;

    int acceleratedStep = 0;
    QElapsedTimer sinceStep;
    int framesLeft = 0; // of those to be stepped
    QTimer frameTimer;
    unsigned loadedEqualizer = 0; // its revision, as it was read
    QObject soundListener;
    std::shared_ptr<int> alive = std::make_shared<int>();
};
