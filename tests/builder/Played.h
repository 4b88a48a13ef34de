// An item as the builder puts it together, played into renderers that note what reaches them.
#pragma once

#include "platform/filters/SplitterBase.h"
#include "tests/builder/Tools.h"

#include <numeric>
#include <random>

struct Played {
    // In its own time with `waits`, as people see it; else as fast as it can, also while it is paused.
    Played(Choices& choices, TGraphItem item, bool waits = false)
        : pictures(std::make_shared<Recorder>(MEDIATYPE_Video, waits))
        , sound(std::make_shared<Recorder>(MEDIATYPE_Audio, waits))
    {
        (void)graph.Add(pictures, "Pictures");
        (void)graph.Add(sound, "Sound");
        built = BuildGraph(graph, std::move(item), { &choices.registry });
        for (const auto& filter : graph.Filters()) {
            if (const auto found = Query<SplitterBase>(filter))
                splitter = found;
        }
    }

    QString Taker() const { return splitter ? splitter->Name() : QString(); }

    bool ToEnd() { return PlayToEnd(graph); }

    // Paused there, with what came first in each recorder.
    bool Seek(Time to)
    {
        (void)graph.Stop();
        if (!graph.Settle())
            return false;
        pictures->Forget();
        sound->Forget();
        while (graph.NextEvent()) { } // it may have come to an end while it was paused
        (void)graph.Seek(to);
        (void)graph.Pause();
        return graph.Settle();
    }

    // A seek must give the picture of that time first, of all that came while it played to its end, and with its sound.
    // There is one seek for each of so many equal parts, back and forth.
    void ExpectExactSeeks(int count)
    {
        const auto all = pictures->Notes();
        const Time first = *all.front().start + second / 10, length = (*all.back().start - first) / count;
        std::vector<int> parts(static_cast<size_t>(count));
        std::iota(parts.begin(), parts.end(), 0);
        std::mt19937 random(1);
        std::ranges::shuffle(parts, random);
        std::uniform_int_distribution within(Time(0), length);
        for (const int part : parts) {
            const Time target = first + part * length + within(random);
            ASSERT_TRUE(Seek(target) && pictures->Count() && sound->Count()) << target;
            const auto due =
                std::ranges::upper_bound(all, target, {}, [](const auto& note) { return *note.start; }) - 1;
            ASSERT_EQ(pictures->Notes()[0].brightness, due->brightness) << target;
            ASSERT_LE(std::abs(*sound->Notes()[0].start), 20 * millisecond) << target;
        }
    }

    FilterGraph graph;
    const std::shared_ptr<Recorder> pictures;
    const std::shared_ptr<Recorder> sound;
    std::shared_ptr<SplitterBase> splitter;
    TBuiltGraph built;
};
