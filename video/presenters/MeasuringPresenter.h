// A presenter with shaders that also tells how well it keeps time.
#pragma once

#include "video/presenters/Presenters.h"

struct TQualityFigures {
    int FramesDropped = 0;
    int FramesDrawn = 0;
    int AvgFrameRate = 0; // in hundredths
    int Jitter = 100;     // ms, like the next two; 100: nothing was shown yet
    int AvgSyncOffset = 0;
    int DevSyncOffset = 0;
};

class IQualProp {
public:
    virtual ~IQualProp() = default;
    virtual TQualityFigures Quality() const = 0;
};

class TMeasuringPresenter : public TShaderPresenter, public IQualProp {
public:
    TQualityFigures Quality() const override;
    Time FrameDuration() const; // as the pictures' times show it; 0: not known yet

    void PictureComes(Time position, Time due) override;

protected:
    void Attached(Screen& screen) override;

private:
    void DetectFrameDuration(Time spacing);

    // Guarded by figuresLock.
    mutable std::mutex figuresLock;
    Screen::Stats before; // of the items that the screen showed earlier
    Time lastPosition = 0, meanDuration = 0, frameDuration = 0;
    int stableCount = 0;
    Time lastDue = Screen::atOnce;
    Time spacingSum = 0;
    int64_t spacingCount = 0;
};
