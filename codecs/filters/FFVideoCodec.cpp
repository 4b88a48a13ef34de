#include "codecs/filters/FFVideoCodec.h"

#include "codecs/filters/VideoCodecOptions.h"
#include "codecs/video/DefaultPalette.h"
#include "codecs/video/LibMP2Codec.h"
#include "filterbase/graph/GraphTools.h"
#include "filterbase/pictures/OutputLayouts.h"

extern "C" {
#include <libavutil/video_enc_params.h>
}

namespace {

constexpr const char* deinterlaceModes[TLibMP2Codec::DeinterlaceCount] = { "Auto Detect", "Weave", "Blended", "Bob" };

void Add(std::vector<Guid>& list, const Guid& one)
{
    if (std::ranges::find(list, one) == list.end())
        list.push_back(one);
}

} // namespace

TFFVideoCodec::TFFVideoCodec(const TBuiltInRequest& request)
    : options(request.Context.Options<TVideoCodecOptions>())
    , outputs(request.Context.Options<TOutputOptions>())
    , decoding(request.Context.Options<TDecoderOptions>())
    , closedCaptions(request.Context.Options<TClosedCaptionOptions>())
    , isReserve(request.IsReserve)
    , subpictures(*this, Input(), [this] { RedeliverPicture(); })
    , captions(request.Context)
    , discCaptions(request.Context, TClosedCaptionOptions::OfDiscs)
{
}

TFFVideoCodec::~TFFVideoCodec() = default;

std::vector<Pin*> TFFVideoCodec::Pins() { return { &Input(), &Output(), &subpictures }; }

std::shared_ptr<TFFVideoCodec> FindVideoDecoder(const FilterGraph& graph)
{
    const auto decoders = ListFiltersByInterface<IVideoDecoderObject>(graph);
    return decoders.empty() ? nullptr : std::dynamic_pointer_cast<TFFVideoCodec>(decoders.back());
}

// ---- codecs and layouts ---------------------------------------------------------------------------

TVideoCodecChoice TFFVideoCodec::Choose(const MediaType& type) const
{
    return ChooseVideoCodec(type, { options, isReserve, Input().IsConnected() });
}

std::unique_ptr<PictureCodec> TFFVideoCodec::OpenCodec(
    const MediaType& type, const AVCodecParameters& track, int threads)
{
    const TVideoCodecChoice choice = Choose(type);
    auto codec = choice.CodecId ? OpenVideoCodec(choice, { choice.CodecId, type, track, decoding, threads }) : nullptr;
    if (!codec)
        return nullptr;
    canDeinterlace = dynamic_cast<const TLibMP2Codec*>(codec.get()) != nullptr;
    std::lock_guard hold(lock);
    codecName = choice.Name;
    libraryName = codec->LibraryName();
    return codec;
}

QByteArray TFFVideoCodec::PaletteFor(const AVCodecParameters& track) const
{
    const QByteArray own = PictureDecoder::PaletteFor(track);
    return own.isEmpty() ? DefaultPalette(track) : own;
}

std::vector<Guid> TFFVideoCodec::Layouts() const
{
    std::vector<Guid> layouts;
    if (outputs.Output_YV12) // under any of its names
        layouts = { MEDIASUBTYPE_YV12, MEDIASUBTYPE_IYUV, MEDIASUBTYPE_I420 };
    for (const TOutputLayout& layout : OutputLayouts(outputs))
        Add(layouts, layout.Subtype);
    return layouts;
}

bool TFFVideoCodec::GivesAnyLayout() const { return isLinked || outputs.Output_YV12; }

// ---- the stream -----------------------------------------------------------------------------------

Result TFFVideoCodec::Receive(SampleRef sample)
{
    if (sample->start)
        isBeforePlace = *sample->start < 0;
    bytes += isBeforePlace ? 0 : int64_t(sample->Length());
    if (Wrapper())
        Wrapper()->ExportQuantisers(quantisersFor > 0);
    quantisersFor = std::max(quantisersFor - 1, 0);
    return PictureDecoder::Receive(std::move(sample));
}

void TFFVideoCodec::NoteDelivery(const AVFrame& frame, Time start, std::optional<Time> stop)
{
    pictures++;
    last.reset(av_frame_clone(&frame));
    lastStart = start;
    lastStop = stop;
    if (const auto* side = av_frame_get_side_data(&frame, AV_FRAME_DATA_A53_CC)) {
        const Time at = Input().SegmentStart() + Time(double(start) * Input().Rate());
        captions.TakePairs({ side->data, side->size }, at);
        if (showsDiscCaptions && subpictures.IsConnected())
            discCaptions.TakePairs({ side->data, side->size }, at);
    }
    if (!showsDiscCaptions)
        discCaptions.Clear();
}

void TFFVideoCodec::DrawOver(AVFrame& frame, Time start)
{
    const bool isPlanar = frame.format == AV_PIX_FMT_YUV420P || frame.format == AV_PIX_FMT_YUVJ420P;
    if (isPlanar && subpictures.HasSubpicture(start) && av_frame_make_writable(&frame) >= 0)
        subpictures.RenderSubpictures(frame, start);
}

void TFFVideoCodec::Reset()
{
    PictureDecoder::Reset();
    captions.Reset();
    discCaptions.Reset();
    last.reset();
    bytes = pictures = 0;
    isBeforePlace = false;
}

Result TFFVideoCodec::Run(Time start)
{
    const Result result = PictureDecoder::Run(start);
    if (isToRedeliver.exchange(false))
        RedeliverPicture();
    return result;
}

void TFFVideoCodec::RedeliverPicture()
{
    if (GetState() != State::Running) {
        isToRedeliver = true;
        return;
    }
    const std::unique_lock hold(Input().receiveLock, std::try_to_lock);
    if (!hold)
        return;
    if (FramePtr again(last ? av_frame_clone(last.get()) : nullptr); again && !Input().IsFlushing())
        (void)DeliverNow(std::move(again), lastStart, lastStop);
}

// ---- for the transform ----------------------------------------------------------------------------

TDecoderFacts TFFVideoCodec::DecoderFacts() const
{
    std::lock_guard hold(lock);
    return { codecName, libraryName, bytes, pictures };
}

TDecoderQuantisers TFFVideoCodec::Quantisers() const
{
    constexpr int untilForgotten = 100; // more than wait in the decoder's threads
    quantisersFor = untilForgotten;
    const auto* side = last ? av_frame_get_side_data(last.get(), AV_FRAME_DATA_VIDEO_ENC_PARAMS) : nullptr;
    auto* const coded = side ? reinterpret_cast<AVVideoEncParams*>(side->data) : nullptr;
    if (!coded || coded->type != AV_VIDEO_ENC_PARAMS_MPEG2)
        return {};
    TDecoderQuantisers found;
    found.Columns = (last->width + 15) / 16;
    found.InHalves = true; // of every codec of the family
    found.Values.reserve(coded->nb_blocks);
    for (unsigned i = 0; i < coded->nb_blocks; i++) {
        const int value = coded->qp + av_video_enc_params_block(coded, i)->delta_qp;
        found.Values.push_back(uint8_t(std::clamp(value, 0, 255)));
    }
    return found;
}

// ---- roles that it has now and then ---------------------------------------------------------------

std::shared_ptr<Object> TFFVideoCodec::AnsweringFor(const std::type_info& role)
{
    const bool isMissing = (role == typeid(IAMStreamSelect) && !canDeinterlace)
        || (role == typeid(IAMLine21Decoder)
            && (!subpictures.IsConnected() || closedCaptions.CaptionCCToSub != TClosedCaptionOptions::OfDiscs));
    return isMissing ? nullptr : PictureDecoder::AnsweringFor(role);
}

int TFFVideoCodec::Count() { return TLibMP2Codec::DeinterlaceCount; }

Result TFFVideoCodec::Info(int index, Stream& stream)
{
    constexpr int noTracks = 3; // behind the groups that hold a file's
    if (index < 0 || index >= Count())
        return E_INVALIDARG;
    stream = { Output().Type(), index == decoding.Lm2Deinterlace, noTracks, deinterlaceModes[index], {} };
    return S_OK;
}

Result TFFVideoCodec::Enable(int index)
{
    if (index < 0 || index >= Count())
        return E_INVALIDARG;
    decoding.Lm2Deinterlace.Set(index);
    return S_OK;
}
