// Where other people's modules get at the pictures of whatever plays. All video transforms share them. A picture that
// none of them wants isn't copied for them.
#pragma once

#include <array>
#include <atomic>
#include <functional>
#include <memory>
#include <mutex>

struct TPlanarImage;

class TPicturePlugIns {
public:
    enum TPlace {
        InChain,      // at the head of the picture filters
        BeforeResize, // at the end of each pass; the first is left out for a picture that keeps its size
        AfterResize,
        PlaceCount
    };
    // Works in place, on the streaming thread and under the transform's lock. `isFirst`: the picture doesn't follow the
    // last one. It may still be called for a moment after another has taken its place.
    using TRun = std::function<void(TPlanarImage& picture, bool isFirst)>;
    using TChoice = std::array<std::shared_ptr<const TRun>, PlaceCount>; // null: nobody

    void Set(TPlace place, TRun run); // an empty one: nobody

    // For the transforms.
    unsigned Revision() const { return revision; } // goes up with every change
    TChoice Current() const;

private:
    std::atomic<unsigned> revision = 0;
    mutable std::mutex lock;
    TChoice current; // guarded by lock
};
