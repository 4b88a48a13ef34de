// What every source does that a device feeds: a thread of its own captures while the graph isn't stopped.
#pragma once

#include "platform/devices/LivePin.h"

// A source whose stream must be looked at before it can be taken apart. For the builder, while nothing flows.
class IStreamPreview {
public:
    virtual ~IStreamPreview() = default;
    virtual PacketPtr ReadNow(bool& isGone) = 0;    // waits a moment; null: nothing came
    virtual bool IsSilent() const { return false; } // it is clear that nothing will
};

class LiveSource : public Filter {
public:
    ~LiveSource() override;
    std::vector<Pin*> Pins() override;
    Result Pause() override;
    Result Stop() override;

protected:
    LivePin& AddPin(const QString& name, std::vector<MediaType> types);
    void Halt(); // the destructor of who derives calls it

    virtual void Capture(std::stop_token stop) = 0;
    void ReportLoss(Result what = E_FAIL); // the device is gone, and nothing more will come

private:
    std::vector<std::unique_ptr<LivePin>> pins;
    std::jthread capturing;
};
