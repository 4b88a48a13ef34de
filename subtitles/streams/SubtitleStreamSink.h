// The end of a stream of subtitles. It draws nothing and holds up nothing: it hands each sample to the item's receiver.
#pragma once

#include "filterbase/FilterContext.h"
#include "filterbase/SubtitleMessages.h"
#include "platform/graph/RendererFilter.h"

class SubtitleDecoder;

class TSubtitleStreamSink : public RendererFilter {
public:
    explicit TSubtitleStreamSink(const TFilterContext& context);
    ~TSubtitleStreamSink() override;
    Guid ClassId() const override;
    bool IsReady() const override { return true; }
    bool HasEnded() const override { return true; }

    // When the graph stands, so that the stream is listed before its first line; else the first sample does it.
    void PostStreamInfo();

protected:
    bool AcceptsInput(const MediaType& type) const override;
    Result SetInputType(const MediaType& type) override;
    Result Receive(SampleRef sample) override;
    void NewSegment(Time start, Time stop, double rate) override;

private:
    void ReceiveDecoded(SampleRef sample);
    void ReadGab1(QByteArrayView records);
    void ReadGab2(QByteArrayView records);

    const std::shared_ptr<ISubtitleReceiver> receiver; // null: nobody

    // While the graph is built, then on the streaming thread.
    TSubtitleStreamInfoMsg info;
    std::unique_ptr<SubtitleDecoder> decoder; // null: samples are taken as they come
    bool resendInfo = true;
};
