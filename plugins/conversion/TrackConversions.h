// Plug-ins have the player write tracks of audio CDs into files, and ask for the encoders that it knows.
// On the interface thread.
#pragma once

#include "plugins/conversion/ConversionThread.h"

class TPlugInMessages;

class TTrackConversions {
public:
    // 1: it has begun. 0: the request's `error` says why not.
    int StartTrackConversion(convertFileStruct& request);
    void StopTrackConversion(convertFileStruct& request); // waits until it has ended
    void SetPriority(const convertSetPriority& request);

private:
    struct TRunning {
        const convertFileStruct* Request;
        std::unique_ptr<TConversionThread> Thread;
    };
    std::vector<TRunning> running;
};

// Requests 506 to 512. What was begun ends with the messages.
void AddConversionRequests(TPlugInMessages& messages);
