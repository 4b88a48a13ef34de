// The source of a camera or a TV card. What is asked of its tuner and its sockets, the capturing thread does; before
// anything flows, `Apply` does.
#pragma once

#include "platform/devices/ChannelPlan.h"
#include "platform/devices/LiveSource.h"
#include "platform/devices/VideoCard.h"

inline constexpr Guid CLSID_VideoDevice = "{7C4E4F5B-52A0-4D3B-8A34-0C2B1F6D9E20}"_guid;

class VideoSource : public LiveSource,
                    public IStreamPreview,
                    public IAMTuner,
                    public IAMTVTuner,
                    public IAMCrossbar,
                    public IAMAnalogVideoDecoder {
public:
    static std::shared_ptr<VideoSource> Open(const QString& path); // null: as VideoCard's
    ~VideoSource() override;
    Guid ClassId() const override { return CLSID_VideoDevice; }
    std::shared_ptr<Object> AnsweringFor(const std::type_info& role) override;

    QString DeviceName() const { return card->Name(); }
    bool IsStream() const { return card->IsStream(); } // of MPEG, already

    // Before anything is connected. The pin has the type that the card sends then. False: somebody else uses it.
    bool Apply();
    PacketPtr ReadNow(bool& isGone) override { return card->Read(isGone); }

    // For the time until pictures are shown: sound that goes with them takes longer.
    void SetDelay(Time newDelay) { delay = newDelay; }

    TRange ChannelMinMax() const override;
    int Channel() const override;
    void PutChannel(int channel) override;
    QString ChannelName(int channel) const override;
    int AvailableModes() const override { return TV; }
    int Mode() const override { return TV; }
    void PutMode(int) override { }
    TSignal Signal() const override;
    bool TuneTo(int channel, std::stop_token stop) override;

    TInputType InputType() const override;
    void PutInputType(TInputType type) override;
    int CountryCode() const override;
    void PutCountryCode(int country) override;
    int NumInputConnections() const override { return 1; }
    int ConnectInput() const override { return 0; }
    void PutConnectInput(int) override { }

    // First the pictures' outlet, then that of sound, where the card passes it on.
    std::vector<int> Outputs() const override;
    std::vector<int> Inputs() const override;
    bool CanRoute(int output, int input) const override;
    int IsRoutedTo(int output) const override;
    void Route(int output, int input) override;

    int AvailableTVFormats() const override { return standards; }
    int TVFormat() const override;
    void PutTVFormat(int format) override;

private:
    struct Choice {
        int input = 0, sound = -1; // -1: as the card has it
        int standard = 0;          // 0: the same
        int channel = 0, country = 1;
        bool isCable = true;
        ChannelPlan Plan() const { return { country, isCable }; }
        bool operator==(const Choice&) const = default;
    };
    explicit VideoSource(std::unique_ptr<VideoCard> opened);
    void Capture(std::stop_token stop) override;
    bool SetUp(const Choice& wanted);
    void Measure();
    Choice Wanted() const;
    void ChangePlan(const std::function<void(Choice&)>& change);

    // The capturing thread's, or with the stream stopped.
    const std::unique_ptr<VideoCard> card;
    Choice applied;
    bool isOpen = false; // it sends
    Time lookAt = 0;     // when the signal is to be measured next

    // Fixed.
    const int standards;
    const bool hasTuner;
    LivePin* pin = nullptr;

    std::atomic<Time> delay { 0 };

    mutable std::mutex choiceLock;
    std::condition_variable measured;
    Choice choice; // guarded by choiceLock, as the next
    TSignal signal;
};
