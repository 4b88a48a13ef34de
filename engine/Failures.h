// What didn't play, and whether the playlist goes on past it by itself.
#pragma once

#include <QString>

#include <algorithm>
#include <utility>

struct TOpeningOptions;
struct TPlayer;

// Of one entry, what says whether the next one is tried.
struct TFailure {
    bool IsAmongMusic = false;
    bool MayComeBack = false; // with its disk, or its server
    bool IsChannel = false;   // of television on the web
    bool IsPhoto = false;
    bool LacksInstruments = false; // which MIDI files need
    bool StopsList = false;        // nobody wants another one in its place
};

class TFailures {
public:
    TFailures(const TPlayer& player, const TOpeningOptions& options);

    bool TriesNext(const TFailure& failure) const;
    bool PassesAtOnce(); // asked for each photo that is passed: not once the list has come round

    void NoteUnopened(bool isPhotoAway); // with its disk
    void NoteOpened();
    void NoteBrokenOff(bool hasPlayed) { inARow = 1 + (hasPlayed ? 0 : beforeOpen); }
    void Forget() { inARow = awayInARow = passed = 0; } // what a person opens next is none of them

    void NoteProblem() { outcome = std::max(outcome, OnlyFailures); }
    bool AreAll() const { return outcome == OnlyFailures; } // since the program began

    bool IsLatest = false; // the entry that was started last
    struct {
        QString Entry, Server;
    } Unanswered; // what failed since nobody spoke for its server; empty: another has been opened

private:
    const TPlayer& player;
    const TOpeningOptions& options;
    int inARow = 0;
    int awayInARow = 0;
    int passed = 0;
    int beforeOpen = 0; // the open item, which may break off at once
    enum { Untried, OnlyFailures, HasPlayed } outcome = Untried;
};
