// The sound tracks of an item in one list: those of its splitter, of files beside it, and of pins of their own.
#pragma once

#include "platform/graph/FilterGraph.h"

struct TSoundTrack {
    QString Name;     // may be empty
    QString Language; // "eng", "pt-BR", or empty
    TrackFlags Flags;
    bool IsChosen = false;
    bool IsFirstOfFile = false;
    bool BeginsLater = false; // as that of a recording's film, behind the end of what ran before

    // Where it is chosen.
    std::shared_ptr<Filter> Splitter; // null: the branch carries no other
    int Stream = 0;                   // of the splitter
    std::shared_ptr<Filter> Switcher; // null: the branch has renderers of its own
    int Input = 0;                    // of the switcher
    size_t Branch = 0;                // see SoundBranches
};

// The renderers, by the streams that they play. One branch is heard, the others are silent.
std::vector<std::vector<std::shared_ptr<Filter>>> SoundBranches(const FilterGraph& graph);

std::vector<TSoundTrack> SoundTracks(const FilterGraph& graph, size_t heardBranch = 0);

int PlaceInLanguage(const std::vector<TSoundTrack>& tracks, int number); // 0: the first track of its language

// Returns at once. A branch that doesn't take the track's format is wired anew. Hearing its branch is the caller's
// part.
void ChooseSoundTrack(FilterGraph& graph, const TSoundTrack& track);
