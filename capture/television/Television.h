// Watching a camera, a TV card or a digital tuner: its channels, their lists, and how good the signal is. What it asks
// of a device, the device does later; nothing here waits.
#pragma once

#include "capture/ChannelLists.h"
#include "capture/television/DeviceChoice.h"
#include "engine/Playback.h"
#include "filterbase/graph/GraphTools.h"
#include "platform/devices/DeviceRoles.h"

#include <QElapsedTimer>
#include <QWidget>

struct TOpenJob;

class TTelevision : TPlayerListener {
public:
    explicit TTelevision(TPlayer& player);
    ~TTelevision() override;

    // A role of the device that plays. Null: it doesn't have it, or no device plays.
    template <class Role> std::shared_ptr<Role> Find() const
    {
        return player.Now.IsTelevision && player.Playback->Graph()
            ? FindFilterByInterface<Role>(*player.Playback->Graph())
            : nullptr;
    }
    bool IsDigital() const;

    // All of these also say on the screen what is seen now. Without a tuner they do nothing.
    void TuneChannel(int channel);
    void StepChannel(int by); // -1 or 1; behind the last comes the first
    void StepInList(int by);  // the same in the person's list, if there is one
    void TuneRecentChannel(); // the one before the last change
    void ChooseInput(IAMTVTuner::TInputType input);

    // A channel that is typed holds two seconds after its last digit, or at once.
    void TypeChannelDigit(int digit);
    bool HasTypedChannel() const { return !typed.isEmpty(); }
    void ApplyTypedChannel();

    // The list of the input that is watched.
    std::vector<TChannel> Channels() const;
    void SetChannels(const std::vector<TChannel>& channels);
    void TakeScanned(const std::vector<int>& found); // they replace the list
    void TuneBack();                                 // to what was watched before a scan

    QString ItemName() const; // "News", "Channel 7", or a camera's own

    QString GetSignalQualityText() const; // of a digital tuner; else empty

    // For callers inside the process, whose graph is already filled down to some outputs: it becomes the open item, and
    // is wired by the open job. `then` hears whether it plays. E_FAIL: no free output is among them, and it hears
    // nothing.
    Result RenderClientPins(std::shared_ptr<FilterGraph> graph, const std::vector<OutputPin*>& pins,
        std::function<void(bool isOpen)> then = {});

    std::unique_ptr<QWidget> RecordingWindow; // kept from when it is first needed

private:
    void ItemOpened() override;
    void ItemCloses() override;
    void Heartbeat(bool isSlow) override;

    TChannelSource Source() const;
    TChannel ChannelOf(const IAMTuner& tuner) const;
    void NoteTuned(const IAMTuner& tuner);
    void ShowTunedChannel();
    bool PutStandard(int standard);
    void ClearWithoutSignal(const IAMTuner& tuner);
    void ClearOnRadio();
    void SayChannel();

    TPlayer& player;
    TDeviceChoice& choice;

    // What belongs to the open item.
    int shownChannel = 0, recentChannel = 0; // 0: none
    int usualFormat = 0;                     // to which a channel without a standard returns; 0: it has that one
    QString channelText;                     // as it was said last, without the signal
    bool awaitsSignal = false;

    QString typed;
    QElapsedTimer sinceDigit;

    std::shared_ptr<TOpenJob> clientJob; // while it is handed over
};
