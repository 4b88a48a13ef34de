/*
 * Draws captions on a background thread and hands them to the presenter, slot by slot. Announced
 * pictures queue up under a lock; the worker takes one, or reads the graph's clock when none is
 * due, composes each slot's caption with the lock released, and passes on what has changed. The
 * closure that runs the worker shares its ownership, so the worker may outlive the object that
 * started it. End takes the graph and the presenter away from it, which is how the loop learns
 * that it is over.
 */
#include "engine/subtitles/CaptionPutThread.h"

#include "engine/Transport.h"
#include "platform/threads/Background.h"
#include "video/presenters/Presenter.h"

using namespace std::chrono_literals;

namespace {

constexpr auto runningPass = 15ms;
constexpr Time pictureGap = 45 * millisecond; // pictures that are further apart don't carry the captions alone
// A step back, or one forward by more than this, starts a new run of pictures: from 1000 ms, 1250
// ms still goes on, 1251 ms doesn't.
constexpr Time jump = 250 * millisecond;

struct TMoment {
    Time Position = 0;
    Time Due = Screen::atOnce;
    bool IsFresh = false; // what was handed over before may never have been shown
};

TPresenter::TPieces LayerOf(const TCaptionPicture& picture)
{
    TPresenter::TPieces pieces;
    for (const TCaptionPiece& piece : picture)
        pieces.push_back({ piece.Image, piece.Rect(), piece.Opacity });
    return pieces;
}

} // namespace

class TCaptionPutThread::TWorker {
public:
    TWorker(std::shared_ptr<TCaptionSlots> source, const FilterGraph& graph, TPresenter& presenter)
        : source(std::move(source))
        , graph(&graph)
        , presenter(&presenter)
    {
    }

    template <class Change> void Tell(Change change)
    {
        // The flag stays set until the worker's next round, so news that comes while it draws
        // isn't lost.
        std::lock_guard hold(lock);
        change();
        isWoken = true;
        changed.notify_one();
    }

    void Announce(Time position, Time due)
    {
        Tell([&] {
            const bool isJump = recent.empty() || position < recent.back() || position > recent.back() + jump;
            if (isJump || due == Screen::atOnce)
                recent.clear();
            // Fresh when the list has just been cleared or was empty, thus for the first picture
            // of a run. The position is added afterwards, or no picture would ever be fresh.
            coming.push_back({ position, due, recent.empty() });
            recent.push_back(position);
            if (constexpr size_t kept = 8; recent.size() > kept)
                recent.pop_front();
            if (due != Screen::atOnce)
                lastDue = due;
        });
    }

    void SetLift(int pixels)
    {
        if (lift.exchange(pixels) != pixels)
            Tell([] {});
    }

    void End()
    {
        Tell([&] {
            // Done under the lock, so the worker can't put a layer back: it looks at the presenter
            // again after each drawing.
            for (int slot = 0; slot < captionSlots; slot++)
                presenter->SetCaptionLayer(slot, TPresenter::TPieces());
            presenter = nullptr;
            graph = nullptr;
        });
    }

    void Execute()
    {
        std::unique_lock hold(lock);
        while (presenter) {
            // Cleared before the work, not after it: what is told during Put then ends the wait
            // below at once.
            isWoken = false;
            if (const auto moment = NextMoment())
                Put(*moment, hold);
            const auto hasNews = [&] { return isWoken || !coming.empty(); };
            // Put releases the lock, so End may have set the graph to null by now. While the film
            // runs the wait is short, since the clock moves on without any news.
            if (graph && graph->GetState() == State::Running)
                changed.wait_for(hold, runningPass, hasNews);
            else
                changed.wait(hold, hasNews);
        }
    }

private:
    std::optional<TMoment> NextMoment()
    {
        const Time now = MachineTime();
        const bool runs = graph->GetState() == State::Running;
        if (!coming.empty()) {
            // Who can't keep up leaves out the pictures that have been shown by now.
            for (; coming.size() > 1 && coming[0].Due <= now; coming.pop_front())
                coming[1].IsFresh |= coming[0].IsFresh;
            TMoment moment = coming.front();
            coming.pop_front();
            if (const Time clock = graph->Position(); runs && clock > moment.Position + pictureGap)
                moment.Position = clock; // a late picture doesn't bring back a line that is over
            goesByClock = false;
            return moment;
        }
        // Pictures still come, so the clock stays out of it until the last due time is 45 ms past.
        if (runs && lastDue + pictureGap > now)
            return {};
        // After its end a film stands at its start, but its last picture stays.
        const bool restsAfterEnd = RestsAfterEnd(*graph) && !recent.empty();
        const Time position = restsAfterEnd ? recent.back() : PictureAt(graph->Position());
        // Only the first reading after a picture is fresh. Later ones hand over nothing unless the
        // caption itself changes.
        return TMoment { position, Screen::atOnce, !std::exchange(goesByClock, true) };
    }

    // A sign that moves with the film stands where the picture on the screen has it.
    Time PictureAt(Time position) const
    {
        // From the newest back: with pictures at 960 and 1000 ms, position 1020 gives 1000, while
        // 1045 is too far from both and stays as it is.
        const auto shown = std::find_if(recent.rbegin(), recent.rend(),
            [&](Time picture) { return picture <= position && position - picture < pictureGap; });
        return shown == recent.rend() ? position : *shown;
    }

    void Put(const TMoment& moment, std::unique_lock<std::mutex>& hold)
    {
        const auto [panel, picture] = presenter->Geometry();
        const int liftInPixels = qRound(lift * presenter->PixelRatio());
        for (int slot = 0; slot < captionSlots && presenter; slot++) {
            // Drawing may be slow, and neither End nor an announcement should wait for it.
            hold.unlock();
            TCaptionPicture drawn = Draw(slot, moment.Position, { panel, picture }, liftInPixels);
            hold.lock();
            TCaptionPicture& last = handedOver[size_t(slot)];
            // Tells whether the slot had a caption before this one. A slot that never had any
            // needs no empty layer after a jump; one that had gets it again, even if nothing
            // differs.
            const bool wasUsed = std::exchange(isUsed[size_t(slot)], isUsed[size_t(slot)] || !drawn.empty());
            if (presenter && (drawn != last || (moment.IsFresh && wasUsed))) {
                presenter->SetCaptionLayer(slot, LayerOf(drawn), moment.Due);
                last = std::move(drawn);
            }
        }
    }

    TCaptionPicture Draw(int slot, Time position, const TCaptionArea& area, int liftInPixels) const
    {
        try {
            return source->ComposeSubtitle(slot, position, area, liftInPixels);
        } catch (const std::bad_alloc&) { // a caption that is too large is none, and the film goes on
            return {};
        }
    }

    const std::shared_ptr<TCaptionSlots> source;
    std::atomic<int> lift = 0;

    // Guarded by lock.
    std::mutex lock;
    std::condition_variable changed;
    const FilterGraph* graph; // null, like the next: it has ended
    TPresenter* presenter;
    bool isWoken = false;
    std::deque<TMoment> coming;
    std::deque<Time> recent; // positions of the last pictures
    Time lastDue = Screen::atOnce;

    // The thread's own.
    std::array<TCaptionPicture, captionSlots> handedOver;
    std::array<bool, captionSlots> isUsed {};
    bool goesByClock = false;
};

TCaptionPutThread::TCaptionPutThread(
    std::shared_ptr<TCaptionSlots> source, const FilterGraph& graph, std::shared_ptr<TPresenter> shownBy)
    : presenter(std::move(shownBy))
    , worker(std::make_shared<TWorker>(std::move(source), graph, *presenter))
{
    presenter->SetPictureCallback([this](Time position, Time due) { worker->Announce(position, due); });
    RunInBackground([worker = worker] { worker->Execute(); });
}

TCaptionPutThread::~TCaptionPutThread()
{
    // The callback holds `this`, so it goes before the worker is ended and the members are
    // destroyed.
    presenter->SetPictureCallback({});
    worker->End();
}

void TCaptionPutThread::SetLift(int pixels) { worker->SetLift(pixels); }

void TCaptionPutThread::Wake()
{
    worker->Tell([] {});
}
