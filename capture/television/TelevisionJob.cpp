#include "capture/television/TelevisionJob.h"

#include "capture/television/CaptureGraph.h"
#include "capture/television/DeviceChoice.h"
#include "core/texts/SharedTexts.h"
#include "engine/OpenJob.h"
#include "engine/builder/CustomGraphBuilder.h"

namespace {

struct TTelevisionJob : TOpenJob {
    void Build() override
    {
        IsTelevision = true;
        (void)FilterGraph::AllGone(3 * second); // the item before may be the same device, and has it until then
        auto& choice = Context.Options<TDeviceChoice>();
        const QString& name = Request.FileName;
        if (name == Devices::Digital || (name != Devices::Analog && choice.IsDigital)) {
            BuildBdaGraph(*this, choice);
        } else {
            ChooseAtFirst(choice);
            BuildCaptureGraph(*this, choice);
        }
        if (Failed(Built.Outcome) && Fault.isEmpty())
            Fault = Texts::DontFindWDMVideo;
    }

private:
    // Nobody has chosen yet, and most machines have one camera at most.
    static void ChooseAtFirst(TDeviceChoice& choice)
    {
        if (!QString(choice.VideoDevice).isEmpty() || !QString(choice.AudioDevice).isEmpty())
            return;
        if (const auto devices = VideoDevices(); !devices.empty())
            choice.VideoDevice.Set(devices.front().Path);
    }
};

struct TClientJob : TOpenJob {
    void Build() override
    {
        IsTelevision = true;
        TGraphItem item { Request.FileName };
        const auto builder = MakeGraphBuilder(*Graph, item, Context);
        Built.Outcome = E_FAIL;
        for (const auto& pin : Pins) {
            const Result result = builder->Connect(*Graph, static_cast<OutputPin&>(*pin), nullptr);
            if (Failed(Built.Outcome))
                Built.Outcome = result;
        }
        Built.Tried = builder->Tried();
        Built.Unrendered = builder->UnrenderedPins();
    }

    std::vector<std::shared_ptr<Pin>> Pins;
};

} // namespace

std::shared_ptr<TOpenJob> MakeTelevisionJob(const QString& name)
{
    return Devices::IsDevice(name) ? std::make_shared<TTelevisionJob>() : nullptr;
}

std::shared_ptr<TOpenJob> MakeClientJob(std::shared_ptr<FilterGraph> graph, const std::vector<OutputPin*>& pins)
{
    const auto job = std::make_shared<TClientJob>();
    job->Graph = std::move(graph);
    for (OutputPin* pin : pins) {
        if (pin && !pin->IsConnected())
            job->Pins.push_back(pin->SharedPin());
    }
    return job->Pins.empty() ? nullptr : job;
}
