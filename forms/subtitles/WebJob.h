// forms/subtitles/WebJob.h
// One piece of work at a time that waits for a server. Nobody waits for it: when the next begins, or its owner goes, it
// is asked to end and its result is dropped.
#pragma once

#include "platform/threads/Background.h"

#include <memory>
#include <stop_token>

class TWebJob {
public:
    TWebJob() = default;
    TWebJob(const TWebJob&) = delete;
    TWebJob& operator=(const TWebJob&) = delete;
    ~TWebJob() { Stop(); }

    // `work` takes a stop token; `then` takes its result, on the interface thread.
    template <class Work, class Then> void Start(Work work, Then then)
    {
        Stop();
        source = {};
        const std::stop_token stop = source.get_token();
        const auto result = std::make_shared<decltype(work(stop))>();
        RunInBackground([=] { *result = work(stop); },
            [=] {
                if (!stop.stop_requested())
                    then(*result);
            });
    }

    void Stop() { source.request_stop(); }

private:
    std::stop_source source;
};
