// The sound of an input plug-in, as a source. The plug-in decodes on threads of its own; what it writes waits in
// PlugInSound.h until the pin takes it. One thread at a time commands the plug-in: the job that opens the item, then
// the graph's own, and at last whoever lets go of the graph.
#pragma once

#include "engine/builder/PlugInSources.h"
#include "filterbase/graph/SeekingPin.h"
#include "plugins/input/OutModule.h"
#include "widgets/PropertyPage.h"

class TPlugInSoundSource : public TThreadedSource,
                           public IFileSourceFilter,
                           public IInterruptible,
                           public IBuffering,
                           public IAMStreamSelect,
                           public IVTLFilterConfig,
                           public IPlugInPlayer {
public:
    using TPlugIns = std::vector<std::shared_ptr<const TInputPlugIn>>;
    explicit TPlugInSoundSource(TPlugIns plugIns);
    ~TPlugInSoundSource() override;

    // Starts the first that plays it.
    Result Load(const QString& fileName, const MediaType* type = nullptr) override;
    QString FileName() const override { return fileName; }
    void Interrupt() override { ends.request_stop(); }

    QString PlugInName() const override { return playing->PlugIn->Description(); }
    QString Title() const override { return title; }
    std::shared_ptr<Filter> PictureSource() override;

    bool IsStarved() const override { return isLoaded && playing->Sound.IsStarved(); }
    int Filled() const override { return isLoaded ? playing->Sound.Filled() : 0; }

    // One track, which says what the plug-in reads.
    int Count() override { return isLoaded ? 1 : 0; }
    Result Info(int index, Stream& stream) override;
    Result Enable(int) override { return S_FALSE; }

    void ShowConfig() override;

    void JoinedGraph() override;
    Result Pause() override;
    Result Run(Time start) override;
    Result Stop() override;

private:
    class TPlugInSeekStream;

    bool Play(const std::shared_ptr<const TInputPlugIn>& plugIn);
    void WaitForSound();
    bool MakesOwnSound() const;
    void MoveTo(Time position);
    bool IsPlugInPaused() const;
    void SetPlugInPaused(bool pause);
    void PausePlugIn();
    void StopPlugin();

    const TPlugIns plugIns;
    std::stop_source ends;

    // Fixed once it is loaded. Nobody but the job looks at them before.
    std::atomic<bool> isLoaded { false };
    QString fileName, title;
    std::shared_ptr<TPlugInPlaying> playing;
    std::optional<std::stop_callback<std::function<void()>>> closes; // whoever waits there, when this is interrupted

    // For the thread that commands the plug-in.
    bool hasBegun = false; // it plays, and is to be stopped
    bool isPaused = false; // by what it was told last

    // After a seek the plug-in pauses only once it has written enough to go on with; null: it isn't waited for.
    std::shared_ptr<int> pausesSoon;
};
