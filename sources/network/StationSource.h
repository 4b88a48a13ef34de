// Plays a radio station that sends MP3, and shows its titles.
#pragma once

#include "filterbase/FilterContext.h"
#include "filterbase/graph/ThreadedSource.h"
#include "platform/filters/SplitterEvents.h"
#include "platform/graph/Roles.h"
#include "sources/network/ShoutcastThread.h"

class TStationSource : public TThreadedSource,
                       public IFileSourceFilter,
                       public IInterruptible,
                       public IBuffering,
                       public IStreamTitle {
public:
    explicit TStationSource(TFilterContext context = {});
    ~TStationSource() override;

    // E_FAIL without asking the server, unless it is known to be such a station.
    Result Load(const QString& address, const MediaType* type = nullptr) override;
    QString FileName() const override { return address; }
    void Interrupt() override { station.Leave(); }

    bool IsStarved() const override { return isStarved; }
    int Filled() const override { return filled; }
    QString StreamTitle() const override;
    void JoinedGraph() override;

private:
    class TPin;

    void LookAtSupply();

    const TFilterContext context;
    QString address;

    mutable std::mutex lock; // guards what follows
    QString title;
    TMP3Sound sound;
    Time begin = 0; // of what plays, as the station counts
    Time enough;    // that must be in hand before it begins, or goes on

    std::mutex speaking; // held by who uses the graph from the station's thread
    std::atomic<bool> isStarved { true };
    std::atomic<int> filled { 0 };

    TShoutcastThread station; // it tells of what arrives, so it goes first
};
