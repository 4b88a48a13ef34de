#include "capture/television/Television.h"

#include "capture/television/TelevisionJob.h"
#include "commands/ScreenMessages.h"
#include "core/texts/MessageTable.h"
#include "engine/EngineHost.h"
#include "engine/OpenJob.h"
#include "engine/Opening.h"
#include "engine/renderers/RendererSetup.h"
#include "platform/devices/StreamDemultiplexer.h"
#include "platform/gpu/Screen.h"
#include "skin/window/WindowFrame.h"

namespace {

constexpr int typedHoldsAfter = 2000; // ms
constexpr QLatin1StringView clientName("//VTL-Client");

constexpr TMessage wdmAntennaMsg { "WDMAntennaMsg", "안테나 입력으로 바꿉니다." };
constexpr TMessage wdmCableMsg { "WDMCableMsg", "케이블 입력으로 바꿉니다." };
constexpr TMessage wdmChannelDoneMsg { "WDMChannelDoneMsg", "채널: %d" };
constexpr TMessage wdmChannelAddMsg { "WDMChannelAddMsg", "채널: %s" };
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
    shownChannel = recentChannel = usualFormat = 0;
    if (Find<IAMTuner>())
        ShowTunedChannel();
    else
        player.Opening->SetTitle(ItemName());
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
    if (isSlow)
        ClearOnRadio();
    const auto tuner = isSlow && awaitsSignal ? Find<IAMTuner>() : nullptr;
    if (!tuner || !tuner->Signal().IsMeasured || tuner->Channel() != shownChannel) // a scan is at another
        return;
    awaitsSignal = false;
    ClearWithoutSignal(*tuner);
    const QString shown = player.Messages ? player.Messages->Text() : QString();
    if (shown.isEmpty() || shown == channelText) // nothing else was said meanwhile
        SayChannel();
}

// ---- channels -------------------------------------------------------------------------------------

void TTelevision::TuneChannel(int channel)
{
    if (const auto tuner = Find<IAMTuner>()) {
        tuner->PutChannel(channel);
        NoteTuned(*tuner);
    }
}

// A tuner stays where it is when there is no such channel.
void TTelevision::NoteTuned(const IAMTuner& tuner)
{
    const int channel = tuner.Channel();
    if (channel != shownChannel)
        recentChannel = shownChannel;
    (IsDigital() ? choice.DigitalChannel : choice.AnalogChannel).Set(channel);
    if (const auto selector = Find<ITransportSelector>())
        selector->LookAgain();
    ShowTunedChannel();
    player.Listeners.Tell(&TPlayerListener::StatesChanged);
}

void TTelevision::StepChannel(int by)
{
    const auto tuner = Find<IAMTuner>();
    if (!tuner)
        return;
    const auto [lowest, highest] = tuner->ChannelMinMax();
    int next = tuner->Channel();
    for (int left = highest - lowest; left > 0; left--) { // the numbers may have gaps
        next = next + by < lowest ? highest : next + by > highest ? lowest : next + by;
        tuner->PutChannel(next);
        if (tuner->Channel() == next)
            break;
    }
    NoteTuned(*tuner);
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
    const int channel = channels[size_t(next)].Number;
    tuner->PutChannel(channel);
    if (tuner->Channel() != channel) // it has no such channel
        tuner->PutChannel(by > 0 ? tuner->ChannelMinMax().Lowest : tuner->ChannelMinMax().Highest);
    NoteTuned(*tuner);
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
    if (const auto channels = Find<IAMTuner>())
        NoteTuned(*channels); // the other plan and list may have another one
    player.Host->ShowMessage(isCable ? wdmCableMsg : wdmAntennaMsg);
}

void TTelevision::TypeChannelDigit(int digit)
{
    constexpr int mostDigits = 4;
    if (!Find<IAMTuner>() || typed.size() >= mostDigits)
        return;
    typed += QString::number(digit);
    sinceDigit.start();
    player.Host->ShowMessage(wdmChannelAddMsg.With(typed));
}

void TTelevision::ApplyTypedChannel()
{
    if (const QString number = std::exchange(typed, {}); !number.isEmpty())
        TuneChannel(number.toInt());
}

// ---- what is said ---------------------------------------------------------------------------------

TChannel TTelevision::ChannelOf(const IAMTuner& tuner) const
{
    const int number = tuner.Channel();
    const std::vector<TChannel> channels = Channels();
    const auto listed = std::ranges::find(channels, number, &TChannel::Number);
    TChannel channel = listed != channels.end() ? *listed : TChannel { number };
    if (channel.Name.isEmpty())
        channel.Name = tuner.ChannelName(number);
    return channel;
}

QString TTelevision::ItemName() const
{
    if (const auto tuner = Find<IAMTuner>()) {
        const TChannel channel = ChannelOf(*tuner);
        return channel.Name.isEmpty() ? wdmChannelDoneMsg.With(channel.Number) : channel.Name;
    }
    const auto graph = player.Playback->Graph();
    const auto device = graph ? graph->Filters() : std::vector<std::shared_ptr<Filter>>();
    return device.empty() ? QString() : device.front()->Name();
}

void TTelevision::ShowTunedChannel()
{
    const auto tuner = Find<IAMTuner>();
    if (!tuner)
        return;
    const TChannel channel = ChannelOf(*tuner);
    shownChannel = channel.Number;
    player.Opening->SetTitle(ItemName());
    player.Host->ShowTitle(channel.Name); // without one the window keeps its own
    channelText = wdmChannelDoneMsg.With(channel.Number);
    if (!channel.Name.isEmpty())
        channelText += " - " + channel.Name;
    if (PutStandard(channel.Standard))
        channelText += " [" + AnalogStandardNames()[size_t(channel.Standard) - 1] + ']';
    awaitsSignal = !tuner->Signal().IsMeasured;
    ClearWithoutSignal(*tuner);
    SayChannel();
}

// The picture that stands there is another channel's, or that of the film before.
void TTelevision::ClearWithoutSignal(const IAMTuner& tuner)
{
    const IAMTuner::TSignal signal = tuner.Signal();
    if (IsDigital() && signal.IsMeasured && !signal.IsPresent && player.Renderers->PictureScreen)
        player.Renderers->PictureScreen->Clear();
}

// Nothing comes there that would take the place of the picture before.
void TTelevision::ClearOnRadio()
{
    const auto broadcast = Find<StreamDemultiplexer>();
    Screen* const screen = player.Renderers->PictureScreen.get();
    if (broadcast && !broadcast->HasPicture() && screen && screen->Shown().plane[0])
        screen->Clear();
}

// That of one channel doesn't stay for the next. False: it has none, or the device doesn't know it.
bool TTelevision::PutStandard(int standard)
{
    const auto decoder = Find<IAMAnalogVideoDecoder>();
    if (!decoder)
        return false;
    if (standard <= 0 || standard > int(AnalogStandardNames().size())) {
        if (usualFormat)
            decoder->PutTVFormat(std::exchange(usualFormat, 0));
        return false;
    }
    if (!usualFormat)
        usualFormat = decoder->TVFormat();
    const int format = 1 << (standard - 1);
    decoder->PutTVFormat(format);
    return decoder->TVFormat() == format;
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
    ShowTunedChannel(); // it may have another name
}

void TTelevision::TakeScanned(const std::vector<int>& found)
{
    std::vector<TChannel> channels;
    for (const int number : found)
        channels.push_back({ number });
    WriteChannelList(player.Settings->OpenIdentity(), Source(), channels);
    if (found.empty() || std::ranges::find(found, shownChannel) != found.end())
        TuneBack();
    else
        TuneChannel(found.front());
}

void TTelevision::TuneBack() { TuneChannel(shownChannel); }

// ---- other people's graphs ------------------------------------------------------------------------

Result TTelevision::RenderClientPins(
    std::shared_ptr<FilterGraph> graph, const std::vector<OutputPin*>& pins, std::function<void(bool)> then)
{
    clientJob = MakeClientJob(std::move(graph), pins);
    if (!clientJob)
        return E_FAIL;
    TOpenRequest request;
    request.FileName = clientName;
    request.Then = std::move(then);
    player.Opening->Open(std::move(request));
    clientJob.reset(); // it is under way
    return S_OK;
}
