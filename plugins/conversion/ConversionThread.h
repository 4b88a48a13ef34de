// Writes one track of an audio CD into a file, and tells who asked for it. Made and ended on the interface's thread,
// which alone writes into the request.
#pragma once

#include "codecs/encoders/EncoderPlugIns.h"

#include <QObject>

#include <atomic>
#include <future>
#include <thread>

class TCDDAStream;

class TConversionThread {
public:
    // Begins at once. Without an encoder the file becomes a WAVE file. The request stays where it is until this ends.
    TConversionThread(convertFileStruct& request, const QString& track, std::optional<TEncoderData> encoder);
    ~TConversionThread(); // waits until it has ended; what plug-ins ask meanwhile is answered

    // False: the track can't be opened, and nothing more will be heard of it. A drive takes its time: what isn't known
    // by then is told as an error at the end.
    bool IsAccepted(std::chrono::milliseconds atMost);

    void SetPriority(int priority); // 0 is usual, above it is more urgent

private:
    struct TProgress {
        const char* Error = nullptr;
        int64_t Done = 0, Total = 0, Out = 0;
    };
    void Execute(const QString& track, std::stop_token stop);
    void Convert(TCDDAStream& source, std::stop_token stop);
    void Show(const TProgress& progress);
    void Tell(int message);

    convertFileStruct& request;
    const std::optional<TEncoderData> encoder;
    const std::shared_ptr<void> library; // whose function is called
    QObject teller;                      // what wasn't told yet goes with it

    std::promise<TProgress> opened;
    std::atomic<pid_t> id = 0;
    std::stop_source over;

    TProgress progress;  // for the thread only
    std::jthread thread; // the last, so that it finds the rest
};
