// Where a recording gets a broadcast's packets as they come.
#pragma once

#include <QString>

#include <functional>

class Sample;

class IStreamTap {
public:
    virtual ~IStreamTap() = default;

    // Called for every sample, on the streaming thread, also while the picture is paused. Null: nobody records.
    virtual void SetSampleHook(std::function<void(const Sample&)> hook) = 0;

    virtual QString Extension() const = 0; // ".ts"
};
