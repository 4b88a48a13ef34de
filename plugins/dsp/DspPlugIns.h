// Joins the modules that change sound and pictures to whatever plays.
#pragma once

#include "engine/Listeners.h"
#include "plugins/dsp/AudioDsp.h"

struct TPlanarImage;
struct TPlayer;
struct TVideoOptions;

using TVideoDsp = TDspPlugInList<vtlDSPModule>;

class TDspPlugIns : QObject, TPlayerListener {
public:
    explicit TDspPlugIns(TPlayer& player);
    ~TDspPlugIns() override;

    TAudioDsp& Audio() { return *audio; }
    TVideoDsp& Video() { return *video; }

private:
    void LoadStored();
    void SettingsReplaced() override { LoadStored(); }
    void JoinPictures();

    TPlayer& player;
    const TVideoOptions& options;

    // A streaming thread may still hold them for a moment when this has gone.
    const std::shared_ptr<TAudioDsp> audio;
    const std::shared_ptr<TVideoDsp> video;
};
