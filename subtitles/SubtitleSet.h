// The subtitle tracks of one item, and what each of the three slots shows.
#pragma once

#include "subtitles/SubtitleTrack.h"

#include <array>

class TSettingsStore;

// Guards every document and every set that is shown; it outlives them all.
std::recursive_mutex& SubtitleLock();

using TSubtitleDocuments = std::vector<std::shared_ptr<TSubtitleTrack>>;

// Empty, with the preferred languages and the code page of a slot.
std::shared_ptr<TSubtitleTrack> NewSubtitleDocument(TSettingsStore& settings, int slot = 0);

struct TSubtitleSet {
    static constexpr int noTrack = -1;
    static constexpr int firstClass = 1000; // and above: that class of the current track; for slot 1 only

    struct TSlot {
        int Source = noTrack;   // the number of a track
        bool AllClasses = true; // slot 0 goes by the option instead
    };

    TSubtitleDocuments Tracks; // never empty; the first is the primary one, which holds a file or nothing
    std::array<TSlot, 3> Slots { { { 0 } } }; // slot 0 always shows a track: the current one
    int SyncOffset = 0;                       // ms by which all come later
    bool WasShown = false;                    // its slots are as a person has left them

    int CurrentNumber() const { return Slots[0].Source; }
    TSubtitleTrack& Current() const { return *Tracks[size_t(CurrentNumber())]; }
    TSubtitleTrack* Track(int number) const; // null: there is none
    int FileNumber() const;                  // where a file goes: the current track, unless a stream feeds that

    int Add(std::shared_ptr<TSubtitleTrack> track); // its number
    void Close(int number);                         // the primary one is only emptied
    void SelectSecondSubtitle();                    // another track, or another class

    // What the current track or its class says of its language: "eng(Commentary)", "KRCC"; empty: nothing.
    QString ShownLanguage() const;
    bool HasNamelessFile() const; // the primary track, and it says nothing of its language
    // Shows the track or class of the same name, at best that of the same number, else one of the same language.
    void ShowLanguage(const QString& name, int number);

    // Streams take the places of those that the set has from an earlier graph of the item. Without a file, one
    // of them is shown: see ChooseTrack.
    void TakeStreams(const TSubtitleDocuments& streams);
};
