#include "menus/TelevisionControls.h"

#include "capture/television/Connectors.h"
#include "capture/television/DeviceChoice.h"
#include "capture/television/Television.h"
#include "capture/television/TelevisionJob.h"
#include "commands/Dispatcher.h"
#include "commands/Shortcuts.h"
#include "core/texts/SharedTexts.h"
#include "engine/EngineHost.h"
#include "engine/Opening.h"
#include "forms/television/TelevisionDeviceForm.h"
#include "platform/threads/Background.h"
#include "skin/StatusDisplay.h"

TTelevisionControls::TTelevisionControls(TPlayer& player)
    : player(player)
{
    player.Shortcuts->AddTaker([this](TShortCut keys) { return TakeKey(keys); });
    player.Opening->AskFirst = [this](const TOpenRequest& request) { return AskForDevice(request); };
    AddLabels();
}

bool TTelevisionControls::TakeKey(TShortCut keys)
{
    static const TShortCut firstDigit = TextToShortCut(u"Num 0");
    const auto tuner = player.Television->Find<IAMTuner>();
    if (!tuner || !(tuner->Mode() & (IAMTuner::TV | IAMTuner::Digital)))
        return false;
    if (keys >= firstDigit && keys < firstDigit + 10) {
        player.Television->TypeChannelDigit(keys - firstDigit);
        return true;
    }
    if (keys != EnterKey || !player.Television->HasTypedChannel())
        return false;
    player.Television->ApplyTypedChannel();
    return true;
}

// What plays goes on until the answer, and where there is no device.
bool TTelevisionControls::AskForDevice(const TOpenRequest& request)
{
    if (!Devices::IsDevice(request.FileName) || request.IsReopened || std::exchange(isAnswered, false))
        return false;
    const auto open = [this, request] {
        isAnswered = true;
        player.Opening->Open(request);
    };
    if (request.FileName != Devices::Chosen) {
        const bool hasSound = !QString(player.Options<TDeviceChoice>().AudioDevice).isEmpty();
        RunInBackground(
            player.Window, [hasSound] { return hasSound || !VideoDevices().empty() || !DigitalTuners().empty(); },
            [this, open](bool isThere) { isThere ? open() : player.Host->ShowProblem(noWatchedDevice); });
    } else if (!OpenForm<TTelevisionDeviceForm>(*player.Window)) {
        (new TTelevisionDeviceForm(player, open))->Show();
    }
    return true;
}

void TTelevisionControls::AddLabels()
{
    player.Commands->AddLabel(LabelWDMChannel, [this](bool) {
        const auto tuner = player.Television->Find<IAMTuner>();
        return tuner ? QString::number(tuner->Channel()) : QString();
    });
    player.Commands->AddLabel(LabelWDMSiginal,
        [this](bool asNumber) { return asNumber ? QString() : player.Television->GetSignalQualityText(); });

    // The sockets that feed the picture and the sound.
    for (const bool isSound : { false, true }) {
        const auto text = [this, isSound](bool asNumber) {
            const auto crossbar = player.Television->Find<IAMCrossbar>();
            if (!crossbar)
                return QString();
            QString label;
            const std::vector<int> inputs = crossbar->Inputs();
            for (size_t output = 0; output < crossbar->Outputs().size(); output++) {
                const size_t input = size_t(crossbar->IsRoutedTo(int(output)));
                if (input < inputs.size() && IsSoundConnector(inputs[input]) == isSound)
                    label = ConnectorLabel(inputs[input], asNumber);
            }
            return !label.isEmpty() ? label : asNumber ? QStringLiteral("0") : QStringLiteral("Unknown");
        };
        player.Commands->AddLabel(isSound ? LabelWDMAudioType : LabelWDMVideoType, text);
    }
}
