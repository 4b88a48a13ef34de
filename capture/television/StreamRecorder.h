#pragma once

#include "capture/recording/Recorders.h"

class IStreamTap;

// Keeps a broadcast as it comes: every packet of the frequency, also while the picture is paused.
class TStreamRecorder : public TRecorder {
public:
    explicit TStreamRecorder(TPlayer& player)
        : TRecorder(player)
    {
    }
    bool Start(const QString& fileName) override;

private:
    void Heartbeat(bool isSlow) override;
    QString EndText(const TRecordingProgress& result) const override;

    std::weak_ptr<IStreamTap> tapped;
};
