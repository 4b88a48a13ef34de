// AC-3 and DTS come out of an AVI file under a wave format tag. This gives them the names that decoders of discs know,
// and puts them into packets where one asks for that.
#pragma once

#include "platform/graph/TransformFilter.h"

class TAVI2DTSTransform : public TransformFilter {
public:
    Guid ClassId() const override;

protected:
    bool AcceptsInput(const MediaType& type) const override;
    std::vector<MediaType> OutputTypes() const override;
    bool AcceptsOutput(const MediaType& type) const override;
    Result CheckConnect(Pin& pin, Pin& other) override;
    Result Receive(SampleRef sample) override;

private:
    Result DeliverPiece(const SampleProperties& properties, std::span<const std::byte> piece, size_t firstFrame);
    bool IsDts() const;
};
