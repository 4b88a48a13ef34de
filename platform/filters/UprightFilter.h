// Turns and mirrors uncompressed pictures, without any loss, so that all below it see a film as it was meant.
#pragma once

#include "platform/filters/Orientation.h"
#include "platform/graph/TransformFilter.h"

class UprightFilter : public TransformFilter {
public:
    explicit UprightFilter(Orientation orientation);

    static Orientation StillNeededAt(OutputPin& pin); // for what comes out of it

protected:
    bool AcceptsInput(const MediaType& type) const override;
    std::vector<MediaType> OutputTypes() const override { return { Upright(Input().Type()) }; }
    bool AcceptsOutput(const MediaType& type) const override;
    std::shared_ptr<Allocator> DecideAllocator(std::shared_ptr<Allocator> offered) override;
    Result Receive(SampleRef sample) override;

private:
    MediaType Upright(const MediaType& type) const;

    const Orientation orientation;
};
