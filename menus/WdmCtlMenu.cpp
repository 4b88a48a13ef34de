// What a TV card or a digital tuner can do, and what it has: channels, sockets, modes and standards.
#include "menus/WdmCtlMenu.h"

#include "capture/television/CaptionSwitch.h"
#include "capture/television/Connectors.h"
#include "capture/television/StreamTap.h"
#include "capture/television/Television.h"
#include "capture/television/TelevisionJob.h"
#include "commands/Dispatcher.h"
#include "commands/MenuTree.h"
#include "core/texts/SharedTexts.h"
#include "engine/EngineHost.h"
#include "engine/Opening.h"
#include "forms/television/AutoTuneForm.h"
#include "forms/television/BroadcastForm.h"
#include "forms/television/ChannelListForm.h"
#include "menus/SpecialRows.h"
#include "widgets/MessageForm.h"

namespace {

constexpr TMessage wdmScanChannel { "WDMScanChannel", "채널을 검색하면 저장된 채널이 지워집니다.\n계속할까요?" };
constexpr TMessageArray tunerModes { "WDMTVModeStr", "TV", "FM Radio", "AM Radio", "Satellite Service (DSS)",
    "HDTV(ATSC)" };
constexpr TMessage inputTitle { "WDMChannelInputTitle", "Channel Input" };
constexpr TMessage inputPrompt { "WDMChannelInputPrompt", "Channel:" };

template <class Role> std::shared_ptr<Role> Find(const TPlayer& player)
{
    return player.Television ? player.Television->Find<Role>() : nullptr;
}
template <class Role> TMenuNode::TQuestion Has(const TPlayer& player)
{
    return [&player] { return Find<Role>(player) != nullptr; };
}

// One of several that the device has. Its caption is said when it is chosen.
template <class Role, class Act> TMenuNode ChoiceRow(TPlayer& player, const QString& caption, bool isChosen, Act act)
{
    const auto choose = [&player, caption, act] {
        if (const auto device = Find<Role>(player)) {
            player.Host->ShowMessage(caption);
            act(*device);
        }
    };
    return DataItem({}, caption, choose).Chosen(isChosen);
}

// ---- what the device has --------------------------------------------------------------------------

TMenuNode::TRows ChannelRows(TPlayer& player)
{
    TMenuNode::TRows rows;
    const auto tuner = Find<IAMTuner>(player);
    if (!tuner)
        return rows;
    const int current = tuner->Channel();
    for (const TChannel& channel : player.Television->Channels()) {
        const int number = channel.Number, row = int(rows.size());
        const QString caption = QString::number(number) + (channel.Name.isEmpty() ? "" : " - " + channel.Name);
        rows.push_back(DataItem("_WDMChannelMenu" + QString::number(row), caption, [&player, number] {
            player.Television->TuneChannel(number);
        }).Chosen(number == current));
    }
    return rows;
}

TMenuNode::TRows SocketRows(TPlayer& player)
{
    TMenuNode::TRows rows;
    const auto crossbar = Find<IAMCrossbar>(player);
    const std::vector<int> outputs = crossbar ? crossbar->Outputs() : std::vector<int>();
    const std::vector<int> inputs = crossbar ? crossbar->Inputs() : std::vector<int>();
    for (int output = 0; output < int(outputs.size()); output++) {
        if (outputs[size_t(output)] != IAMCrossbar::VideoDecoder && !IsSoundConnector(outputs[size_t(output)]))
            continue;
        rows.push_back(Line());
        const int routed = crossbar->IsRoutedTo(output);
        for (int input = 0; input < int(inputs.size()); input++) {
            if (crossbar->CanRoute(output, input))
                rows.push_back(ChoiceRow<IAMCrossbar>(player, PhysicalConnectorName(inputs[size_t(input)]),
                    input == routed, [output, input](IAMCrossbar& device) { device.Route(output, input); }));
        }
    }
    return rows;
}

TMenuNode::TRows ModeRows(TPlayer& player)
{
    TMenuNode::TRows rows { Line() };
    const auto tuner = Find<IAMTuner>(player);
    for (int bit = 0; tuner && bit < tunerModes.GetCount(); bit++) {
        const int mode = 1 << bit;
        if (tuner->AvailableModes() & mode)
            rows.push_back(ChoiceRow<IAMTuner>(
                player, tunerModes[bit], tuner->Mode() == mode, [mode](IAMTuner& device) { device.PutMode(mode); }));
    }
    return rows;
}

TMenuNode::TRows InputRows(TPlayer& player)
{
    TMenuNode::TRows rows { Line() };
    const auto tuner = Find<IAMTVTuner>(player);
    const int count = tuner ? tuner->NumInputConnections() : 0;
    for (int input = 0; count > 1 && input < count; input++)
        rows.push_back(ChoiceRow<IAMTVTuner>(player, "Input #" + QString::number(input + 1),
            tuner->ConnectInput() == input, [input](IAMTVTuner& device) { device.PutConnectInput(input); }));
    return rows;
}

TMenuNode::TRows StandardRows(TPlayer& player)
{
    TMenuNode::TRows rows;
    const auto decoder = Find<IAMAnalogVideoDecoder>(player);
    for (int bit = 0; decoder && bit < int(AnalogStandardNames().size()); bit++) {
        const int format = 1 << bit;
        if (decoder->AvailableTVFormats() & format)
            rows.push_back(ChoiceRow<IAMAnalogVideoDecoder>(player, AnalogStandardNames()[size_t(bit)],
                decoder->TVFormat() == format,
                [format](IAMAnalogVideoDecoder& device) { device.PutTVFormat(format); }));
    }
    return rows;
}

// ---- windows --------------------------------------------------------------------------------------

void AskForDevice(TPlayer& player) { player.Opening->PlayEntry(Devices::Chosen); }

void ShowManager(TPlayer& player)
{
    if (Find<IAMTuner>(player))
        (new TChannelListForm(player))->Show();
}

void WDMChannelDirectMenuClick(TPlayer& player)
{
    const auto tuner = Find<IAMTuner>(player);
    if (!tuner)
        return;
    InputQueryWide(player.Window, inputTitle, inputPrompt, QString::number(tuner->Channel()),
        [&player](const QString& text) { player.Television->TuneChannel(text.trimmed().toInt()); });
}

void ScanAfterQuestion(TPlayer& player)
{
    WideMessageDlg(wdmScanChannel, ConfirmMessage, YesButton | NoButton, [&player](TMessageButton answer) {
        if (answer == YesButton && Find<IAMTuner>(player))
            (new TAutoTuneForm(player))->Show();
    });
}

void ShowRecording(TPlayer& player)
{
    auto& window = player.Television->RecordingWindow;
    if (!window)
        window = std::make_unique<TBroadcastForm>(player);
    static_cast<TBroadcastForm&>(*window).ShowBeside();
}

void SwitchCaptions(TPlayer& player)
{
    if (const auto captions = Find<ICaptionSwitch>(player)) {
        const bool isShown = !captions->AreShown();
        captions->Show(isShown);
        player.Host->ShowMessage(isShown ? Texts::DVDCaptionOnMsg : Texts::DVDCaptionOffMsg);
    }
}

// ---- commands -------------------------------------------------------------------------------------

// From no device to the last one, and then between the two kinds.
void ToggleDevice(TPlayer& player)
{
    player.Menus->Click(!player.Playback->Graph() ? "WDMBaseOpenMenu"
            : player.Television->IsDigital()      ? "WDMAnalogOpenMenu"
                                                  : "WDMHDTVOpenMenu");
}

void AddWdmCommands(TPlayer& player)
{
    TDispatcher& commands = *player.Commands;
    for (int digit = 0; digit < 10; digit++)
        commands.Add(QStringLiteral("WDMChannel%1Cmd").arg(digit),
            { [&player, digit] { player.Television->TypeChannelDigit(digit); }, {}, Has<IAMTuner>(player) });
    commands.Add(
        u"WDMChannelSetCmd", { [&player] { player.Television->ApplyTypedChannel(); }, {}, Has<IAMTuner>(player) });
    commands.Add(u"WDMOpenToggleDeviceCmd", { [&player] { ToggleDevice(player); } });
}

} // namespace

TMenuNode WDMCtlMenu(TPlayer& player)
{
    AddWdmCommands(player);
    const auto hasTuner = Has<IAMTuner>(player);
    const auto isThere = [&player] { return Find<IAMTuner>(player) || Find<IAMCrossbar>(player); };
    const auto onTuner = [&](const char* name, const char* caption, const char* keys, auto act) {
        return Item(name, caption, keys, [&player, act] { act(*player.Television); }).EnabledIf(hasTuner);
    };
    const auto opens = [&](const char* name, const char* caption, void (*show)(TPlayer&)) {
        return Item(name, caption, {}, [&player, show] { show(player); }).EnabledIf(hasTuner);
    };
    const auto input = [&](const char* name, const char* caption, IAMTVTuner::TInputType type) {
        return onTuner(name, caption, "", [type](TTelevision& television) { television.ChooseInput(type); })
            .EnabledIf(Has<IAMTVTuner>(player))
            .ChosenIf([&player, type] {
                const auto tuner = Find<IAMTVTuner>(player);
                return tuner && tuner->InputType() == type;
            });
    };
    return Menu("WDMCtlMenu", "TV",
        {
            opens("WDMTunerSetMenu", "장치 설정...", AskForDevice),
            opens("WDMTunerMagMenu", "채널 관리자...", ShowManager),
            Line("N24"),
            ListMenu("RegChannelMenu", "등록한 채널", [&player] { return ChannelRows(player); }),
            onTuner("N25", "첫 채널", "",
                [](TTelevision& t) { t.TuneChannel(t.Find<IAMTuner>()->ChannelMinMax().Lowest); }),
            onTuner("N26", "이전 채널", "", [](TTelevision& t) { t.StepChannel(-1); }),
            onTuner("N27", "다음 채널", "", [](TTelevision& t) { t.StepChannel(1); }),
            onTuner("N28", "마지막 채널", "",
                [](TTelevision& t) { t.TuneChannel(t.Find<IAMTuner>()->ChannelMinMax().Highest); }),
            onTuner("N219", "이전 등록 채널", "PgDn", [](TTelevision& t) { t.StepInList(-1); }),
            onTuner("N220", "다음 등록 채널", "PgUp", [](TTelevision& t) { t.StepInList(1); }),
            onTuner("WDMRecentChannelMenu", "최근 채널", "", [](TTelevision& t) { t.TuneRecentChannel(); }),
            opens("WDMChannelDirectMenu", "채널 직접 입력...", WDMChannelDirectMenuClick),
            opens("N153", "채널 자동 스캔...", ScanAfterQuestion),
            opens("PPS1", "TP/PS 스트림 저장...", ShowRecording)
                .EnabledIf(Has<IStreamTap>(player))
                .VisibleIf(Has<IStreamTap>(player)),
            opens("WDMClosedCaptionMenu", "자막(&Closed Caption)", SwitchCaptions)
                .CheckedIf([&player] {
                    const auto captions = Find<ICaptionSwitch>(player);
                    return captions && captions->AreShown();
                })
                .EnabledIf(Has<ICaptionSwitch>(player))
                .VisibleIf(Has<ICaptionSwitch>(player)),
            Line("N30"),
            input("WDMAntenaMenu", "안테나 입력", IAMTVTuner::Antenna),
            input("WDMCableMenu", "케이블 입력", IAMTVTuner::Cable),
            Line("N427"),
            ListMenu("TVFormatMenu", "방송 방식", [&player] { return StandardRows(player); }),
            Line("N475"),
            Listed([&player] { return SocketRows(player); }),
            Listed([&player] { return ModeRows(player); }),
            Listed([&player] { return InputRows(player); }),
        })
        .EnabledIf(isThere)
        .VisibleIf(isThere);
}

std::vector<TMenuNode> WdmOpenRows(TPlayer& player)
{
    const auto plays = [&](const char* name, const char* caption, QLatin1StringView device) {
        return Item(name, caption, {}, [&player, device] { player.Opening->PlayEntry(device); });
    };
    return {
        plays("WDMOpenMenu", "TV와 캡처 장치 열기...", Devices::Chosen),
        plays("WDMBaseOpenMenu", "최근에 쓴 장치 열기", Devices::Last),
        plays("WDMAnalogOpenMenu", "카메라나 아날로그 TV 열기", Devices::Analog),
        plays("WDMHDTVOpenMenu", "디지털 TV 열기", Devices::Digital),
    };
}
