#include "plugins/conversion/WinampConvertThread.h"

#include "filterbase/PlugInModule.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"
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

TWinampConvertThread::TWinampConvertThread(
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

TWinampConvertThread::~TWinampConvertThread()
{
    thread.request_stop();
    ServeUntil(over.get_token());
}

bool TWinampConvertThread::IsAccepted(std::chrono::milliseconds atMost)
{
    decided.get_future().wait_for(atMost);
    TState before = Opening;
    return state.compare_exchange_strong(before, Accepted) || before == Accepted;
}

void TWinampConvertThread::SetPriority(int priority)
{
    constexpr int mostPatient = 19, step = 5;
    if (id != 0)
        setpriority(PRIO_PROCESS, id_t(id.load()), std::clamp(-priority * step, -mostPatient, mostPatient));
}

void TWinampConvertThread::Tell(int message, int percent)
{
    if (request.callback)
        request.callback(&request, percent, message);
}

void TWinampConvertThread::Execute(const QString& track, std::stop_token stop)
{
    TCDDAStream source;
    const std::stop_callback interrupt(stop, [&source] { source.Interrupt(true); });
    const bool isOpen = source.OpenTrack(track);
    if (isOpen) {
        int64_t available = 0;
        request.bytes_total = source.Size(available) - (encoder ? headerBytes : 0);
    } else {
        request.error = cantOpen;
    }
    TState before = Opening;
    const bool isRefused = state.compare_exchange_strong(before, isOpen ? Accepted : Refused) && !isOpen;
    decided.set_value();
    if (isRefused)
        return;
    if (isOpen)
        Convert(source, stop);
    Tell(VTL_CONVERT_DONE, 100);
}

void TWinampConvertThread::Convert(TCDDAStream& source, std::stop_token stop)
{
    const QString fileName = NameFromNative(request.destfile);
    QFile file;
    if (!OpenFile(file, fileName, QIODevice::WriteOnly)) {
        request.error = cantWrite;
        return;
    }
    const auto write = [&](std::span<const std::byte> bytes) {
        if (file.write(reinterpret_cast<const char*>(bytes.data()), qint64(bytes.size())) != qint64(bytes.size())) {
            request.error = cantWrite;
            return false;
        }
        request.bytes_out += int64_t(bytes.size());
        return true;
    };

    std::optional<TPlugInEncoding> encoding;
    if (encoder && !encoding.emplace(*encoder, trackChannels, trackRate)) {
        request.error = cantEncode;
        return;
    }
    std::vector<std::byte> block(blockBytes);
    while (
        !request.error && request.bytes_done < request.bytes_total && !request.killswitch && !stop.stop_requested()) {
        size_t count = 0;
        const int64_t position = request.bytes_done + (encoder ? headerBytes : 0);
        if (Failed(source.Read(position, block, count)) || count == 0) {
            request.error = cantRead;
            break;
        }
        const auto samples = std::span(block).first(count);
        if (!(encoding ? encoding->Encode(samples, write) : write(samples)) && !request.error)
            request.error = cantEncode;
        request.bytes_done += int64_t(count);
        Tell(VTL_CONVERT_PROGRESS, int(request.bytes_done * 100 / request.bytes_total));
    }
    const bool isWhole = !request.error && request.bytes_done >= request.bytes_total;
    if (encoding && isWhole && !encoding->EncodeRest(write) && !request.error)
        request.error = cantEncode;
    if (!file.flush() && !request.error)
        request.error = cantWrite;
    file.close();
    if (encoding)
        encoding->Finish(fileName);
}
