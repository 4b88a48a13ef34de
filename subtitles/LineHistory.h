// What moved or removed lines of a track. Each step can be taken back while nothing else has changed them. Hold the
// subtitles' lock.
#pragma once

#include "subtitles/LineEditing.h"

class TLineHistory {
public:
    void Do(const std::shared_ptr<TSubtitleTrack>& track, TLinePlaces places, const std::function<void()>& change)
    {
        TLines before = LinesOf(*track);
        change();
        if (TLines after = LinesOf(*track); after != before)
            steps.push_back({ track, std::move(places), std::move(before), std::move(after) });
        if (steps.size() > mostSteps)
            steps.erase(steps.begin());
    }

    // Answers where the lines stand again; none: there was nothing to take back.
    TLinePlaces Undo(const std::shared_ptr<TSubtitleTrack>& track)
    {
        const auto isOfIt = [&](const TStep& step) { return step.Track.lock() == track; };
        const auto last = std::find_if(steps.rbegin(), steps.rend(), isOfIt);
        if (last == steps.rend() || LinesOf(*track) != last->After)
            return {};
        const TStep step = std::move(*last);
        steps.erase(std::next(last).base());
        for (size_t i = 0; i < step.Before.size(); i++)
            track->Classes[i].Lines = step.Before[i];
        track->HasChanged();
        return step.Places;
    }

private:
    static constexpr size_t mostSteps = 50; // each has all lines

    using TLines = std::vector<std::vector<TCaptionLine>>; // of each class
    struct TStep {
        std::weak_ptr<TSubtitleTrack> Track;
        TLinePlaces Places; // before it
        TLines Before, After;
    };

    static TLines LinesOf(const TSubtitleTrack& track)
    {
        TLines lines;
        for (const TCaptionClassList& list : track.Classes)
            lines.push_back(list.Lines);
        return lines;
    }

    std::vector<TStep> steps;
};
