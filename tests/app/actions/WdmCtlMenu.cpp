#include "capture/television/CaptionSwitch.h"
#include "capture/television/Television.h"
#include "capture/television/TelevisionJob.h"
#include "tests/app/actions/Steps.h"
#include "tests/capture/StandInDevices.h"
#include "widgets/MessageForm.h"

#include <QComboBox>
#include <QLineEdit>

namespace {

template <class Role> std::shared_ptr<Role> Find(TTrial& t) { return t.Player.Television->Find<Role>(); }

void Devices(TTrial&) { StandInDevices(); }

void NoDevices(TTrial&) { qputenv("STANDIN_DEVICES", "/nowhere"); }

TDemand StaysBehindAMessage()
{
    return Becomes([](TTrial& t) { return t.Shown({}) && t.Player.Now.IsFilm; });
}

int Channel(TTrial& t)
{
    const auto tuner = Find<IAMTuner>(t);
    return tuner && t.Player.Now.IsRunning ? tuner->Channel() : -1;
}
TDemand IsOn(int channel)
{
    return Becomes([channel](TTrial& t) { return Channel(t) == channel; });
}

void Plays(TTrial& t, QLatin1StringView device, int channel)
{
    t.Player.Opening->PlayEntry(device);
    EXPECT_TRUE(Until([&] { return Channel(t) >= 0; }));
    t.Player.Television->TuneChannel(channel);
}
void Card(TTrial& t)
{
    Devices(t);
    Plays(t, ::Devices::Analog, 7);
}
void PalCard(TTrial& t)
{
    constexpr int palB = 1 << 4;
    Card(t);
    Find<IAMAnalogVideoDecoder>(t)->PutTVFormat(palB);
}
void ListedCard(TTrial& t)
{
    Card(t);
    t.Player.Television->SetChannels({ { 7, "News" }, { 9 }, { 11, "Films", 1 } });
}

void CaptionedCard(TTrial& t)
{
    Devices(t);
    WriteFile(qEnvironmentVariable("STANDIN_DEVICES") + "/video0/captions.608", QByteArray(1000, '\x80'));
    Card(t);
}

void ChooseTuner(TTrial& t)
{
    Devices(t);
    ChooseTuner(t.Player.Options<TDeviceChoice>());
}
void Tuner(TTrial& t)
{
    ChooseTuner(t);
    Plays(t, ::Devices::Digital, 2);
}

TDemand Watches(bool isDigital)
{
    return Becomes([isDigital](TTrial& t) {
        const auto tuner = Find<IAMTuner>(t);
        return t.Player.Now.IsRunning && tuner && (tuner->Mode() == IAMTuner::Digital) == isDigital;
    });
}

template <class Role, class Value> TDemand Gets(Value (Role::*ask)() const)
{
    return Changes([ask](TTrial& t) {
        const auto device = Find<Role>(t);
        return device ? (device.get()->*ask)() : Value(-1);
    });
}

void ChoosesFirstDevice(TTrial& t)
{
    Until([&] { return ControlOf<QComboBox>(t, "Device").count() > 0; });
    Press(t, "OkButton");
}

void AddsChannel(TTrial& t)
{
    Press(t, "AddButton");
    auto& name = ControlOf<QLineEdit>(t, "Name");
    name.setText("News");
    Q_EMIT name.textEdited("News");
    Press(t, "OkButton");
}

void Types11(TTrial& t)
{
    ControlOf<QLineEdit>(t, "TntEdit1").setText("11");
    Press(t, "Button1");
}

TDemand HasChannels(std::vector<TChannel> channels)
{
    return Becomes([channels](TTrial& t) { return t.Player.Television->Channels() == channels; });
}

const TActions actions("WDMCtlMenu", [] {
    const auto isRoutedToSecond = Becomes([](TTrial& t) {
        const auto crossbar = Find<IAMCrossbar>(t);
        return crossbar && crossbar->IsRoutedTo(0) == 1;
    });
    return TActions::TTable {
        { "WDMBaseOpenMenu WDMAnalogOpenMenu WDMOpenToggleDeviceCmd", Idle, Watches(false), Devices },
        { "WDMHDTVOpenMenu", Idle, Watches(true), ChooseTuner },
        { "WDMBaseOpenMenu", Film, StaysBehindAMessage(), NoDevices },
        { "WDMOpenMenu", Idle, Then(ChoosesFirstDevice, Watches(false)), Devices },

        { "WDMTunerSetMenu", Idle, OpensWindow("WDMSetForm"), Card },
        { "WDMTunerMagMenu", Idle, Then(AddsChannel, HasChannels({ { 7, "News" } })), Card },
        { "RegChannelMenu/Films", Idle, IsOn(11), ListedCard },
        { "N25", Idle, IsOn(1), Card },
        { "N26", Idle, IsOn(6), Card },
        { "N27", Idle, IsOn(8), Card },
        { "N28", Idle, Rises(Channel), Card },
        { "N219", Idle, IsOn(11), ListedCard },
        { "N220", Idle, IsOn(9), ListedCard },
        { "WDMRecentChannelMenu", Idle, IsOn(7), [](TTrial& t) { Card(t), t.Player.Television->TuneChannel(9); } },
        { "WDMChannelDirectMenu", Idle, Then(Types11, IsOn(11)), Card },
        { "N153", Idle, Then(Agree, OpensWindow("AutoTuneForm")), Card },
        { "PPS1", Idle, OpensWindow("TPWriteForm"), Tuner },
        { "WDMClosedCaptionMenu", Idle, Gets(&ICaptionSwitch::AreShown), CaptionedCard },
        { "WDMAntenaMenu", Idle, Gets(&IAMTVTuner::InputType), Card },
        { "WDMCableMenu", Idle, Gets(&IAMTVTuner::InputType), [](TTrial& t) { Card(t), t.Fire("WDMAntenaMenu"); } },
        { "TVFormatMenu/NTSC_M", Idle, Gets(&IAMAnalogVideoDecoder::TVFormat), PalCard },
        { "WDMCtlMenu/Composite", Idle, isRoutedToSecond, Card },

        { "WDMChannel0Cmd WDMChannel1Cmd WDMChannel2Cmd WDMChannel3Cmd WDMChannel4Cmd WDMChannel5Cmd WDMChannel6Cmd "
          "WDMChannel7Cmd WDMChannel8Cmd WDMChannel9Cmd",
            Idle, Says(), Card },
        { "WDMChannelSetCmd", Idle, IsOn(11), [](TTrial& t) { Card(t), t.Fire("WDMChannel1Cmd WDMChannel1Cmd"); } },
    };
});

} // namespace
