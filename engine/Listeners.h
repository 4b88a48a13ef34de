// How the engine tells later rooms what happens. All calls come on the interface thread, and `TNowPlaying` is right in
// each. Listeners hear it in the order in which they were made, which the main window fixes.
#pragma once

#include "platform/graph/Time.h"

#include <QRect>
#include <QString>

#include <vector>

class TListeners;

class TPlayerListener {
public:
    explicit TPlayerListener(TListeners& listeners); // it listens for as long as it lives
    virtual ~TPlayerListener();
    TPlayerListener(const TPlayerListener&) = delete;
    TPlayerListener& operator=(const TPlayerListener&) = delete;

    // The life of an item.
    virtual void ItemOpened() { }                            // its graph is complete, and runs next
    virtual void Seeks(Time /*position*/) { }                // before the graph hears of it; in the file, not the range
    virtual void StepsOn(Time position) { Seeks(position); } // to the next picture, while paused
    virtual void ItemEnded() { }                             // it was played to its end; it is still open
    virtual void ItemCloses() { }                            // it still plays
    virtual void BecameIdle(bool /*restoreWindow*/) { }      // nothing is open; `restoreWindow`: leave full screen too

    // Changes.
    virtual void PictureChanged() { }                               // its size or shape is another one
    virtual void PictureMoved(QRect /*place*/, QSize /*stage*/) { } // on the stage, beyond which it may reach
    virtual void StatesChanged() { }                                // running, paused, volume, modes
    virtual void SubtitlesLoaded(const QString& /*fileName*/) { }   // onto the item, as a person wished
    virtual void SubtitlesChanged() { }                             // tracks, their lines, or which of them show
    virtual void CaptionChanged(int /*slot*/) { }                   // another line shows
    virtual void SettingsReplaced() { }                             // all options were read again
    virtual void LanguageChanged() { }

    virtual void Heartbeat(bool /*isSlow*/) { } // every 100 ms; every fifth is for duties that may wait

private:
    TListeners& listeners;
};

class TListeners {
public:
    // listeners.Tell(&TPlayerListener::Seeks, position). Listeners may come and go meanwhile.
    template <class... Parameters, class... Arguments>
    void Tell(void (TPlayerListener::*news)(Parameters...), const Arguments&... arguments)
    {
        telling++;
        for (size_t i = 0; i < all.size(); i++) {
            if (all[i])
                (all[i]->*news)(arguments...);
        }
        if (--telling == 0)
            std::erase(all, nullptr);
    }

private:
    friend class TPlayerListener;

    std::vector<TPlayerListener*> all; // null: it has gone
    int telling = 0;
};
