#include "capture/television/StreamRecorder.h"

#include "capture/CaptureFiles.h"
#include "capture/television/StreamTap.h"
#include "capture/television/Television.h"
#include "core/texts/SharedTexts.h"
#include "engine/EngineHost.h"

namespace {

constexpr TMessage noBroadcast { "CaptureNoBroadcastMsg", "저장할 수 있는 디지털 방송이 없습니다." };

class TStreamWriter : public IRecordingWriter {
public:
    explicit TStreamWriter(const QString& wanted)
        : wanted(wanted)
    {
    }

    void Begin() override { progress.FileName = CreateNewFile(file, wanted); }

    void WriteCoded(TCodedPicture packets) override
    {
        const AVPacket& packet = *packets.Packet;
        if (!WriteAll(file, { packet.data, packet.size }))
            throw ECaptureFailure::OfFile(progress.FileName, file.errorString());
        progress.Bytes += packet.size;
        if (!clock.isValid())
            clock.start();
        progress.Length = clock.elapsed() * millisecond;
    }

    void End(bool) override
    {
        file.close();
        if (progress.Bytes > 0)
            return;
        file.remove();
        progress.FileName.clear();
    }

    TRecordingProgress Progress() const override { return progress; }

private:
    const QString wanted;
    QFile file;
    QElapsedTimer clock;
    TRecordingProgress progress;
};

} // namespace

bool TStreamRecorder::Start(const QString& fileName)
{
    const auto tap = player.Television->Find<IStreamTap>();
    if (!tap) {
        player.Host->ShowProblem(noBroadcast);
        return false;
    }
    const auto recording = Begin(std::make_unique<TStreamWriter>(fileName));
    tap->SetSampleHook([recording](const Sample& sample) { recording->TakeCoded({ sample, 0, 1 }); });
    tapped = tap;
    player.Host->ShowMessage(Texts::CaptureStartingMsg);
    return true;
}

void TStreamRecorder::Heartbeat(bool)
{
    if (IsRecording())
        return;
    if (const auto tap = std::exchange(tapped, {}).lock())
        tap->SetSampleHook({});
}

QString TStreamRecorder::EndText(const TRecordingProgress& result) const { return FileSavedText(result.FileName); }
