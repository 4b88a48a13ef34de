// One question at a time to a worker. Nobody waits for it: when the next is asked, or its owner goes, the worker is
// told to end and its answer is dropped.
#pragma once

#include "platform/threads/Background.h"

#include <stop_token>

class Inquiry {
public:
    Inquiry() = default;
    Inquiry(const Inquiry&) = delete;
    Inquiry& operator=(const Inquiry&) = delete;
    ~Inquiry() { Cancel(); }

    // `work` takes a stop token; `then` takes its answer, on the interface thread.
    template <class Work, class Then> void Ask(Work work, Then then)
    {
        Cancel();
        source = {};
        const std::stop_token stop = source.get_token();
        const auto answer = std::make_shared<std::invoke_result_t<const Work&, std::stop_token>>();
        RunInBackground([=] { *answer = work(stop); },
            [=] {
                if (!stop.stop_requested())
                    then(*answer);
            });
    }

    void Cancel() { source.request_stop(); }

private:
    std::stop_source source;
};
