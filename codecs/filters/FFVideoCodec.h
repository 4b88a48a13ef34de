// The player's own decoder of pictures. It is the machine's with a choice: a person says which codecs it takes, and
// which of them the library decodes that was made for the codec. It tells the video transform behind it about its
// pictures.
#pragma once

#include "codecs/captions/ClosedCaptionSink.h"
#include "codecs/filters/SubpictureInput.h"
#include "codecs/filters/VideoCodecTable.h"
#include "filterbase/BuiltInFilters.h"
#include "filterbase/graph/DecoderLink.h"
#include "platform/filters/PictureDecoder.h"
#include "platform/graph/Roles.h"

class FilterGraph;
struct TOutputOptions;

class TFFVideoCodec : public PictureDecoder,
                      public IVideoDecoderObject,
                      public IAMStreamSelect,
                      public IAMLine21Decoder {
public:
    explicit TFFVideoCodec(const TBuiltInRequest& request); // with settings
    ~TFFVideoCodec() override;
    Guid ClassId() const override { return CLSID_FFVideoCodec; }

    std::vector<Pin*> Pins() override; // its input, its output, and the input for a disc's sub-pictures

    // While libmpeg2 decodes, IAMStreamSelect chooses how interlaced pictures become whole ones. Of a disc whose closed
    // captions a person wants to switch, there is an IAMLine21Decoder.
    std::shared_ptr<Object> AnsweringFor(const std::type_info& role) override;

    // Shows the last picture again, at its time. On any thread; while another is on its way it is that which shows. A
    // renderer would keep it until the graph runs, and the caller may be the one who lets it run: so it waits here.
    void RedeliverPicture();
    Result Run(Time start) override;

    bool ServiceState() const override { return showsDiscCaptions; }
    void SetServiceState(bool isOn) override { showsDiscCaptions = isOn; }

    // For the transform.
    void SetLinked(bool isLinked) override { this->isLinked = isLinked; }
    TDecoderFacts DecoderFacts() const override;
    TDecoderQuantisers Quantisers() const override;

protected:
    bool AcceptsInput(const MediaType& type) const override { return Choose(type).CodecId != 0; }
    std::unique_ptr<PictureCodec> OpenCodec(
        const MediaType& type, const AVCodecParameters& track, int threads) override;
    QByteArray PaletteFor(const AVCodecParameters& track) const override;
    std::vector<Guid> Layouts() const override;
    bool GivesAnyLayout() const override;
    Result Receive(SampleRef sample) override;
    void NoteDelivery(const AVFrame& frame, Time start, std::optional<Time> stop) override;
    void DrawOver(AVFrame& frame, Time start) override;
    void Reset() override;

private:
    TVideoCodecChoice Choose(const MediaType& type) const; // a question: changes nothing
    TBaseVideoCodec* Wrapper() const { return static_cast<TBaseVideoCodec*>(Codec()); }
    int Count() override;
    Result Info(int index, Stream& stream) override;
    Result Enable(int index) override;

    const TVideoCodecOptions& options;
    const TOutputOptions& outputs;
    TDecoderOptions& decoding;
    const TClosedCaptionOptions& closedCaptions;
    const bool isReserve;
    TSubpictureInput subpictures;
    std::atomic<bool> isLinked = false;
    std::atomic<bool> canDeinterlace = false;
    std::atomic<bool> showsDiscCaptions = true;
    std::atomic<bool> isToRedeliver = false; // once it runs
    std::atomic<int64_t> bytes = 0, pictures = 0;

    // Streaming thread, or with the stream stopped.
    TCCDecoder captions, discCaptions;
    mutable int quantisersFor = 0; // packets more, since somebody has asked
    bool isBeforePlace = false;    // the sample only helps to decode what was looked for, and isn't counted
    FramePtr last;
    Time lastStart = 0;
    std::optional<Time> lastStop;

    mutable std::mutex lock; // guards what follows
    QString codecName, libraryName;
};

std::shared_ptr<TFFVideoCodec> FindVideoDecoder(const FilterGraph& graph); // null: another decoder plays
