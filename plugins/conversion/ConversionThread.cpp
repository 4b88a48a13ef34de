#include "plugins/conversion/ConversionThread.h"

#include "filterbase/PlugInModule.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"
#include "platform/threads/Post.h"
#include "plugins/messages/InterfaceCalls.h"
#include "sources/discs/CDDAStream.h"

#include <sys/resource.h>
#include <unistd.h>

namespace {

constexpr size_t blockBytes = 0xA0000;
constexpr int64_t headerBytes = 44; // of the track as a WAVE file
constexpr int trackRate = 44100, trackChannels = 2;

// What a request is told. The texts outlive it.
constexpr const char *cantOpen = "Cannot open source", *cantRead = "Cannot read source",
                     *cantWrite = "Cannot write destination", *cantEncode = "The encoder has failed";

} // namespace

TConversionThread::TConversionThread(
    convertFileStruct& request, const QString& track, std::optional<TEncoderData> chosen)
    : request(request)
    , encoder(std::move(chosen))
    , library(LibraryOf(reinterpret_cast<void*>(request.callback)))
    , thread([this, track](std::stop_token stop) {
        id = gettid();
        Execute(track, stop);
        over.request_stop();
    })
{
}

TConversionThread::~TConversionThread()
{
    thread.request_stop();
    ServeUntil(over.get_token());
}

bool TConversionThread::IsAccepted(std::chrono::milliseconds atMost)
{
    auto answer = opened.get_future();
    if (answer.wait_for(atMost) == std::future_status::ready)
        Show(answer.get());
    return !request.error;
}

void TConversionThread::SetPriority(int priority)
{
    constexpr int mostPatient = 19, step = 5;
    if (id != 0)
        setpriority(PRIO_PROCESS, id_t(id.load()), std::clamp(-priority * step, -mostPatient, mostPatient));
}

void TConversionThread::Show(const TProgress& now)
{
    request.error = now.Error;
    request.bytes_done = now.Done;
    request.bytes_total = now.Total;
    request.bytes_out = now.Out;
}

// Never waited for: who is told may end this at once.
void TConversionThread::Tell(int message)
{
    Post(&teller, [this, message, now = progress] {
        Show(now);
        const int32_t percent = message == VTL_CONVERT_DONE ? 100 : int32_t(now.Done * 100 / now.Total);
        if (request.callback)
            CallPlugIn([&] { request.callback(&request, percent, message); });
    });
}

void TConversionThread::Execute(const QString& track, std::stop_token stop)
{
    TCDDAStream source;
    const std::stop_callback interrupt(stop, [&source] { source.Interrupt(true); });
    const bool isOpen = source.OpenTrack(track);
    if (isOpen) {
        int64_t available = 0;
        progress.Total = source.Size(available) - (encoder ? headerBytes : 0);
    } else {
        progress.Error = cantOpen;
    }
    opened.set_value(progress);
    if (isOpen)
        Convert(source, stop);
    Tell(VTL_CONVERT_DONE);
}

void TConversionThread::Convert(TCDDAStream& source, std::stop_token stop)
{
    const QString fileName = NameFromNative(request.destfile);
    QFile file;
    if (!OpenFile(file, fileName, QIODevice::WriteOnly)) {
        progress.Error = cantWrite;
        return;
    }
    const auto write = [&](std::span<const std::byte> bytes) {
        if (file.write(reinterpret_cast<const char*>(bytes.data()), qint64(bytes.size())) != qint64(bytes.size())) {
            progress.Error = cantWrite;
            return false;
        }
        progress.Out += int64_t(bytes.size());
        return true;
    };

    std::optional<TPlugInEncoding> encoding;
    if (encoder && !encoding.emplace(*encoder, trackChannels, trackRate)) {
        progress.Error = cantEncode;
        return;
    }
    std::vector<std::byte> block(blockBytes);
    const std::atomic_ref killed(request.killswitch);
    while (!progress.Error && progress.Done < progress.Total && !killed && !stop.stop_requested()) {
        size_t count = 0;
        const int64_t position = progress.Done + (encoder ? headerBytes : 0);
        if (Failed(source.Read(position, block, count)) || count == 0) {
            progress.Error = cantRead;
            break;
        }
        const auto samples = std::span(block).first(count);
        if (!(encoding ? encoding->Encode(samples, write) : write(samples)) && !progress.Error)
            progress.Error = cantEncode;
        progress.Done += int64_t(count);
        Tell(VTL_CONVERT_PROGRESS);
    }
    const bool isWhole = !progress.Error && progress.Done >= progress.Total;
    if (encoding && isWhole && !encoding->EncodeRest(write) && !progress.Error)
        progress.Error = cantEncode;
    if (!file.flush() && !progress.Error)
        progress.Error = cantWrite;
    file.close();
    if (encoding)
        encoding->Finish(fileName);
}
