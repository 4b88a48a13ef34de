// Keeps a presenter's caption layers in step with the item. Each picture is announced a little before its time; its
// captions are drawn meanwhile, and appear together with it. Where no pictures come (paused, a still, a slide show)
// the graph's clock is read instead.
#pragma once

#include "subtitles/CaptionSlots.h"

class FilterGraph;
class TPresenter;

class TCaptionPutThread {
public:
    // The graph outlives this.
    TCaptionPutThread(
        std::shared_ptr<TCaptionSlots> source, const FilterGraph& graph, std::shared_ptr<TPresenter> presenter);
    ~TCaptionPutThread(); // takes its layers off, and never waits for a caption that is being drawn

    const std::shared_ptr<TPresenter>& Presenter() const { return presenter; }
    void SetLift(int pixels); // see PlaceCaption
    void Wake();              // something has changed that a paused picture is to show at once

private:
    class TWorker;
    const std::shared_ptr<TPresenter> presenter;
    const std::shared_ptr<TWorker> worker;
};
