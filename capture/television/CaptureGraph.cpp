#include "capture/television/CaptureGraph.h"

#include "capture/television/BroadcastBranch.h"
#include "capture/television/DeviceChoice.h"
#include "capture/television/filters/BDATVTuner.h"
#include "capture/television/filters/CaptionDecoderFilter.h"
#include "core/texts/SharedTexts.h"
#include "engine/OpenJob.h"
#include "engine/builder/CustomGraphBuilder.h"
#include "filterbase/graph/GraphTools.h"
#include "platform/devices/CaptionSource.h"
#include "platform/devices/SoundSource.h"
#include "platform/devices/VideoSource.h"

#include <algorithm>
#include <cerrno>

namespace {

constexpr int codesOfTuner = 1000; // the rest is its network
constexpr TMessage noGraphMsg { "DontMakeGraphBuilder", "재생을 준비할 수 없습니다(필터 그래프를 만들지 못함)." };
constexpr TMessage noTuningTable { "NoTuningTableMsg", "방송 주파수 표가 없습니다: %s" };

using TBuilder = std::shared_ptr<TCustomGraphBuilder>;

TBuilder MakeBuilder(TOpenJob& job)
{
    TGraphItem item { job.Request.FileName };
    item.IsTelevision = true;
    return MakeGraphBuilder(*job.Graph, item, job.Context);
}

void Fail(TOpenJob& job, const QString& message, const QString& reason = {})
{
    job.Built.Outcome = E_FAIL;
    job.Fault = reason.isEmpty() ? message : message + '\n' + reason;
}

// Why a device didn't open: "/dev/video0: Permission denied".
QString ReasonOf(const QString& path, int error) { return path + ": " + qt_error_string(error); }

// A device that has just been watched may still be in use, for nobody waits for a graph to end.
template <class Try> auto WhenFree(const TOpenJob& job, Try attempt)
{
    const Time end = MachineTime() + 3 * second;
    auto made = attempt();
    while (!made && errno == EBUSY && MachineTime() < end && !job.Stop.stop_requested()) {
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
        made = attempt();
    }
    return made;
}

// The index of the first socket of that kind, -1: none.
int FindCrossbarPin(const IAMCrossbar& crossbar, int kind)
{
    const auto inputs = crossbar.Inputs();
    const auto found = std::ranges::find(inputs, kind);
    return found == inputs.end() ? -1 : int(found - inputs.begin());
}

// The sound follows the picture's socket: a tuner brings its own, others come with a line.
void RouteCrossbar(IAMCrossbar& crossbar, int input)
{
    const auto outputs = crossbar.Outputs(), inputs = crossbar.Inputs();
    for (int output = 0; output < int(outputs.size()); output++) {
        if (outputs[size_t(output)] == IAMCrossbar::VideoDecoder) {
            crossbar.Route(output, input);
            continue;
        }
        const bool isTuner = size_t(input) < inputs.size() && inputs[size_t(input)] == IAMCrossbar::VideoTuner;
        const int tuner = FindCrossbarPin(crossbar, IAMCrossbar::AudioTuner);
        const int line = FindCrossbarPin(crossbar, IAMCrossbar::AudioLine);
        crossbar.Route(output, isTuner && tuner >= 0 ? tuner : line);
    }
}

// What a person has chosen holds before anything is connected: it decides what the device sends.
void PutChoice(VideoSource& source, const TDeviceChoice& choice)
{
    RouteCrossbar(source, choice.VideoInput);
    if (choice.TVFormat >= 0)
        source.PutTVFormat(1 << choice.TVFormat);
    source.PutCountryCode(choice.Country);
    source.PutInputType(choice.IsCableInput ? IAMTVTuner::Cable : IAMTVTuner::Antenna);
    source.PutChannel(choice.AnalogChannel);
}

// Where the card gives none, nothing is missing.
void BuildCaptions(TOpenJob& job, const QString& videoDevice, Time delay)
{
    const auto source = CaptionSource::OpenFor(videoDevice, delay);
    if (!source)
        return;
    const auto decoder = std::make_shared<TCaptionDecoderFilter>(job.Context);
    (void)job.Graph->Add(source, "Tee/Sink-to-Sink converter");
    (void)job.Graph->Add(decoder, "CC Decoder");
    (void)ConnectFiltersDirect(*job.Graph, *source, *decoder);
}

bool BuildPictures(TOpenJob& job, TCustomGraphBuilder& builder, const TDeviceChoice& choice)
{
    const QString path = choice.VideoDevice;
    const auto source = WhenFree(job, [&] { return VideoSource::Open(path); });
    if (!source) {
        Fail(job, Texts::DontFindWDMVideo, ReasonOf(path, errno));
        return false;
    }
    PutChoice(*source, choice);
    if (!WhenFree(job, [&] { return source->Apply(); })) {
        Fail(job, Texts::DontFindWDMVideo, ReasonOf(path, errno));
        return false;
    }
    const Time delay = QString(choice.AudioDevice).isEmpty() ? 0 : SoundSource::delay;
    source->SetDelay(delay);
    (void)job.Graph->Add(source, source->DeviceName());
    if (source->IsStream())
        BuildBroadcastBranch(job, builder, *source);
    else
        job.Built.Outcome = builder.RenderOutputs(*job.Graph, *source);
    if (Failed(job.Built.Outcome)) {
        Fail(job, Texts::DontFindWDMVideo);
        return false;
    }
    BuildCaptions(job, path, delay);
    return true;
}

bool BuildSound(TOpenJob& job, TCustomGraphBuilder& builder, const QString& device)
{
    const auto source = SoundSource::Open(device);
    if (!source) {
        Fail(job, Texts::DontFindWDMAudio, device);
        return false;
    }
    (void)job.Graph->Add(source, "WDM Audio Source");
    job.Built.Outcome = builder.RenderOutputs(*job.Graph, *source);
    if (Failed(job.Built.Outcome))
        Fail(job, Texts::DontFindWDMAudio);
    return Succeeded(job.Built.Outcome);
}

// The chosen one, or the first that the machine has. Empty: it has none.
QString TuningSpaceOf(const TDeviceChoice& choice, TDigitalTuner::TNetwork network)
{
    const QString chosen = choice.TuningSpace;
    const auto known = chosen.isEmpty() ? TuningSpaces(network) : std::vector { chosen };
    return known.empty() ? QString() : known.front();
}

void NoteBuilt(TOpenJob& job, const TCustomGraphBuilder& builder)
{
    job.Built.Tried = builder.Tried();
    job.Built.Unrendered = builder.UnrenderedPins();
}

} // namespace

void BuildCaptureGraph(TOpenJob& job, const TDeviceChoice& choice)
{
    const TBuilder builder = MakeBuilder(job);
    if (!builder) {
        Fail(job, noGraphMsg);
        return;
    }
    const QString pictures = choice.VideoDevice, sound = choice.AudioDevice;
    if (pictures.isEmpty() && sound.isEmpty())
        Fail(job, Texts::DontFindWDMVideo);
    else if (pictures.isEmpty() || BuildPictures(job, *builder, choice))
        (void)(sound.isEmpty() || BuildSound(job, *builder, sound));
    NoteBuilt(job, *builder);
}

void BuildBdaGraph(TOpenJob& job, const TDeviceChoice& choice)
{
    const int index = choice.DeviceCode / codesOfTuner, network = choice.DeviceCode % codesOfTuner;
    const auto tuners = DigitalTuners();
    if (index < 0 || index >= int(tuners.size())) {
        Fail(job, Texts::DontFindWDMVideo);
        return;
    }
    const bool isKnown = network >= TDigitalTuner::Atsc && network <= TDigitalTuner::Terrestrial;
    const QString tableFile = TuningSpaceOf(choice, isKnown ? TDigitalTuner::TNetwork(network) : TDigitalTuner::Atsc);
    const auto table = ReadTuningTable(tableFile);
    if (table.empty()) {
        const QString package = "dtv-scan-tables"; // which brings them
        Fail(job, Texts::DontFindWDMVideo, noTuningTable.With(tableFile.isEmpty() ? package : tableFile));
        return;
    }
    const QString path = tuners[size_t(index)].Path;
    auto card = WhenFree(job, [&] { return TunerCard::Open(path, table.front().System()); });
    const TBuilder builder = card ? MakeBuilder(job) : nullptr;
    if (!builder) {
        Fail(job, Texts::DontFindWDMVideo, card ? QString() : ReasonOf(path, errno));
        return;
    }
    const auto tuner = std::make_shared<TBDATVTuner>(std::move(card), table);
    tuner->PutChannel(std::clamp<int>(choice.DigitalChannel, 1, tuner->ChannelMinMax().Highest));
    (void)job.Graph->Add(tuner, tuners[size_t(index)].Name);
    BuildBroadcastBranch(job, *builder, *tuner);
    if (Failed(job.Built.Outcome))
        Fail(job, Texts::DontFindWDMVideo);
    NoteBuilt(job, *builder);
}
