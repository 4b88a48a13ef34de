#include "plugins/input/PlugInVideoSource.h"

#include "filterbase/graph/SeekingPin.h"

#include <optional>

namespace {

constexpr std::chrono::milliseconds firstPatience(200);

class TPlugInVideoPin : public TSeekingPin {
public:
    TPlugInVideoPin(Filter& filter, std::shared_ptr<TPlugInPlaying> playing)
        : TSeekingPin(filter, "WinampVideoPin")
        , playing(std::move(playing))
        , pictures(this->playing->Pictures)
    {
        Duration = 0; // the sound has one
    }

    std::vector<MediaType> Types() const override { return { *pictures.Type() }; }

    // The sound's pin tells the plug-in where to go. What is on its way here belongs to the old place.
    Result SetPositions(Time* current, uint32_t currentFlags, Time* stop, uint32_t stopFlags) override
    {
        (void)TSeekingPin::SetPositions(current, currentFlags, stop, stopFlags);
        return S_FALSE;
    }

    Result Activate() override
    {
        pictures.SetTaken(true);
        return TSeekingPin::Activate();
    }
    void Deactivate() override
    {
        pictures.SetTaken(false);
        TSeekingPin::Deactivate();
    }

private:
    void OnThreadStartPlay() override
    {
        isFirst = true;
        TSeekingPin::OnThreadStartPlay();
    }

    // The graph doesn't run before it has something to show, so the last picture stands in for a late one.
    Result FillBuffer(Sample& sample, std::stop_token stop) override
    {
        std::optional<TPlugInPictures::TFrame> frame;
        while (!frame || !Peer()->Accepts(*frame->Type)) { // what can't be shown is left out
            frame = pictures.Take(stop, isFirst ? std::optional(firstPatience) : std::nullopt);
            if (!frame && (!isFirst || pictures.HasEnded()))
                return S_FALSE;
            if (!frame)
                frame = pictures.Latest();
            isFirst = false;
        }
        sample.SetPlanes(std::move(frame->Planes));
        sample.type = std::move(frame->Type);
        sample.syncPoint = true;
        return S_OK;
    }

    const std::shared_ptr<TPlugInPlaying> playing;
    TPlugInPictures& pictures;

    bool isFirst = true; // streaming thread only
};

} // namespace

TPlugInVideoSource::TPlugInVideoSource(std::shared_ptr<TPlugInPlaying> playing)
    : TThreadedSource(NewGuid())
{
    AddPin(std::make_unique<TPlugInVideoPin>(*this, std::move(playing)));
}
