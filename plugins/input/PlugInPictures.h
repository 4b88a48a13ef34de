// The pictures that an input plug-in draws, until the graph takes them. They are shown as they come, so few wait here;
// while nobody takes them, only the latest does.
#pragma once

#include "platform/graph/Sample.h"

#include <chrono>
#include <deque>
#include <optional>
#include <stop_token>

struct TPlugInPixels; // a row of the table of formats

class TPlugInPictures {
public:
    // For the plug-in: IVideoOutputTable says what each means.
    bool Open(int width, int height, bool isUpsideDown, double aspect, uint32_t format);
    void DeliverFrame(const void* frame);

    // For the source.
    struct TFrame {
        SamplePlanes Planes; // the lowest row never comes first
        std::shared_ptr<const MediaType> Type;
    };
    std::shared_ptr<const MediaType> Type() const; // null: it was never opened
    void SetTaken(bool are);                       // a pin streams them. The plug-in waits for nobody else
    bool WaitUntilOpen(std::stop_token stop, std::chrono::milliseconds atMost);
    std::optional<TFrame> Take(std::stop_token stop, std::optional<std::chrono::milliseconds> atMost);
    TFrame Latest() const; // that was drawn, taken or not; a black one before the first

    void Clear();           // those of another place in the item
    void SetEnded(bool is); // there is no sound any more, so no pictures follow
    bool HasEnded() const;
    void Close(); // for good

private:
    mutable std::mutex lock;
    std::condition_variable_any changed;
    // Guarded by lock.
    const TPlugInPixels* pixels = nullptr;
    QSize size;
    bool isLowestFirst = false;
    std::shared_ptr<const MediaType> type;
    std::deque<TFrame> frames;
    std::optional<TFrame> latest;
    bool areTaken = false, hasEnded = false, isClosed = false;
};
