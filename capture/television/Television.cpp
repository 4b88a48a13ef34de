#include "capture/television/Television.h"

#include "capture/television/TelevisionJob.h"
#include "commands/ScreenMessages.h"
#include "core/texts/MessageTable.h"
#include "engine/EngineHost.h"
#include "engine/OpenJob.h"
#include "engine/Opening.h"
#include "skin/window/WindowFrame.h"

namespace {

constexpr int typedHoldsAfter = 2000; // ms
constexpr QLatin1StringView clientName("//VTL-Client");

constexpr TMessage quality { "WDMSignalQuality", "Quality: %.0n%%" };
constexpr TMessage noSignal { "WDMNoSignal", "No signal" };

} // namespace

TTelevision::TTelevision(TPlayer& player)
    : TPlayerListener(player.Listeners)
    , player(player)
    , choice(player.Options<TDeviceChoice>())
{
    player.Television = this;
    player.Opening->AddOpener(MakeTelevisionJob);
    player.Opening->AddOpener([this](const QString& name) { return name == clientName ? clientJob : nullptr; });
}

TTelevision::~TTelevision() { player.Television = nullptr; }

bool TTelevision::IsDigital() const
{
    const auto tuner = Find<IAMTuner>();
    return tuner && tuner->Mode() == IAMTuner::Digital;
}

// ---- the life of an item --------------------------------------------------------------------------

void TTelevision::ItemOpened()
{
    if (!player.Now.IsTelevision)
        return;
    recentChannel = 0;
    ShowTunedChannel();
    if (choice.FullScreen && player.Frame)
        player.Frame->EnterFullScreen();
}

void TTelevision::ItemCloses()
{
    typed.clear();
    channelText.clear();
    awaitsSignal = false;
}

void TTelevision::Heartbeat(bool isSlow)
{
    if (HasTypedChannel() && sinceDigit.hasExpired(typedHoldsAfter))
        ApplyTypedChannel();
    const auto tuner = isSlow && awaitsSignal ? Find<IAMTuner>() : nullptr;
    if (!tuner || !tuner->Signal().IsMeasured)
        return;
    awaitsSignal = false;
    const QString shown = player.Messages ? player.Messages->Text() : QString();
    if (shown.isEmpty() || shown == channelText) // nothing else was said meanwhile
        SayChannel();
}

// ---- channels -------------------------------------------------------------------------------------

void TTelevision::TuneChannel(int channel)
{
    const auto tuner = Find<IAMTuner>();
    if (!tuner)
        return;
    const int before = tuner->Channel();
    tuner->PutChannel(channel);
    if (const auto selector = Find<ITransportSelector>())
        selector->LookAgain();
    if (channel != before)
        recentChannel = before;
    (IsDigital() ? choice.DigitalChannel : choice.AnalogChannel).Set(channel);
    ShowTunedChannel();
}

void TTelevision::StepChannel(int by)
{
    const auto tuner = Find<IAMTuner>();
    if (!tuner)
        return;
    const auto [lowest, highest] = tuner->ChannelMinMax();
    const int next = tuner->Channel() + by;
    TuneChannel(next < lowest ? highest : next > highest ? lowest : next);
}

void TTelevision::StepInList(int by)
{
    const std::vector<TChannel> channels = Channels();
    const auto tuner = Find<IAMTuner>();
    if (!tuner || channels.empty())
        return StepChannel(by);
    const int count = int(channels.size());
    const int place = int(std::ranges::find(channels, tuner->Channel(), &TChannel::Number) - channels.begin());
    const int next = place < count ? (place + by + count) % count : by > 0 ? 0 : count - 1;
    const auto [lowest, highest] = tuner->ChannelMinMax();
    const int channel = channels[size_t(next)].Number;
    TuneChannel(channel >= lowest && channel <= highest ? channel : by > 0 ? lowest : highest);
}

void TTelevision::TuneRecentChannel()
{
    if (recentChannel > 0)
        TuneChannel(recentChannel);
    else
        ShowTunedChannel();
}

void TTelevision::ChooseInput(IAMTVTuner::TInputType input)
{
    const auto tuner = Find<IAMTVTuner>();
    if (!tuner)
        return;
    const bool isCable = input == IAMTVTuner::Cable;
    tuner->PutInputType(input);
    choice.IsCableInput.Set(isCable);
    player.Host->ShowMessage(isCable ? Texts::WDMCableMsg : Texts::WDMAntennaMsg);
}

void TTelevision::TypeChannelDigit(int digit)
{
    constexpr int mostDigits = 4;
    if (!Find<IAMTuner>() || typed.size() >= mostDigits)
        return;
    typed += QString::number(digit);
    sinceDigit.start();
    player.Host->ShowMessage(Texts::WDMChannelAddMsg.With(typed));
}

void TTelevision::ApplyTypedChannel()
{
    if (const QString number = std::exchange(typed, {}); !number.isEmpty())
        TuneChannel(number.toInt());
}

// ---- what is said ---------------------------------------------------------------------------------

void TTelevision::ShowTunedChannel()
{
    const auto tuner = Find<IAMTuner>();
    if (!tuner)
        return;
    const int number = tuner->Channel();
    const std::vector<TChannel> channels = Channels();
    const auto listed = std::ranges::find(channels, number, &TChannel::Number);
    TChannel channel = listed != channels.end() ? *listed : TChannel { number };
    if (channel.Name.isEmpty())
        channel.Name = tuner->ChannelName(number);

    player.Host->ShowTitle(channel.Name);
    channelText = Texts::WDMChannelDoneMsg.With(number);
    if (!channel.Name.isEmpty())
        channelText += " - " + channel.Name;
    const auto& standards = AnalogStandardNames();
    const auto decoder = IsDigital() ? nullptr : Find<IAMAnalogVideoDecoder>();
    if (decoder && channel.Standard > 0 && channel.Standard <= int(standards.size())) {
        decoder->PutTVFormat(1 << (channel.Standard - 1));
        channelText += " [" + standards[size_t(channel.Standard) - 1] + ']';
    }
    awaitsSignal = !tuner->Signal().IsMeasured;
    SayChannel();
}

void TTelevision::SayChannel()
{
    const QString signal = GetSignalQualityText();
    player.Host->ShowMessage(signal.isEmpty() ? channelText : channelText + '\n' + signal);
}

QString TTelevision::GetSignalQualityText() const
{
    const auto tuner = Find<IAMTuner>();
    if (!tuner || tuner->Mode() != IAMTuner::Digital)
        return {};
    const IAMTuner::TSignal signal = tuner->Signal();
    if (!signal.IsMeasured)
        return {};
    return signal.IsPresent ? quality.With(double(signal.Quality)) : noSignal.Text();
}

// ---- lists ----------------------------------------------------------------------------------------

TChannelSource TTelevision::Source() const
{
    return IsDigital() ? TChannelSource::Hdtv : choice.IsCableInput ? TChannelSource::Cable : TChannelSource::Antenna;
}

std::vector<TChannel> TTelevision::Channels() const
{
    return ReadChannelList(player.Settings->OpenIdentity(), Source());
}

void TTelevision::SetChannels(const std::vector<TChannel>& channels)
{
    WriteChannelList(player.Settings->OpenIdentity(), Source(), channels);
}

void TTelevision::TakeScanned(const std::vector<int>& found, int before)
{
    std::vector<TChannel> channels;
    for (const int number : found)
        channels.push_back({ number });
    SetChannels(channels);
    TuneChannel(found.empty() || std::ranges::find(found, before) != found.end() ? before : found.front());
}

// ---- other people's graphs ------------------------------------------------------------------------

Result TTelevision::RenderClientPins(std::shared_ptr<FilterGraph> graph, const std::vector<OutputPin*>& pins)
{
    clientJob = MakeClientJob(std::move(graph), pins);
    if (!clientJob)
        return E_FAIL;
    player.Opening->PlayEntry(clientName);
    clientJob.reset(); // it is under way
    return S_OK;
}
