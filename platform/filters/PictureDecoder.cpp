/*
 * Decodes the packets of a picture stream and hands the pictures on with times counted from the
 * asked-for one, which is 0. Receive makes a packet of each sample and sends it through Decode, or
 * through DecodePiece where packets aren't whole pictures. Each picture that comes out goes to
 * Deliver, which holds back those before 0, and then to DeliverNow, which settles the output type
 * and either lends the decoder's memory or converts. SetInputType opens the decoder, so it has to
 * come before Receive. The decoder, the held-back picture and the running times carry over from
 * packet to packet until Reset clears them.
 */
#include "platform/filters/PictureDecoder.h"

#include "platform/filters/SplitterEvents.h"
#include "platform/graph/FilterGraph.h"
#include "platform/graph/Roles.h"
#include "platform/text/Log.h"

#include <algorithm>

namespace {

// Before the asked-for time, pictures that no other needs are left out; near it, each may be the one.
constexpr Time nearTarget = second / 2;

// So late, pictures that no other needs are left out until it has caught up.
constexpr Time tooLate = 80 * millisecond;

// The older names of full-range layouts say what the colour flags say too.
AVPixelFormat PlainFormat(int format)
{
    switch (format) {
    case AV_PIX_FMT_YUVJ420P:
        return AV_PIX_FMT_YUV420P;
    case AV_PIX_FMT_YUVJ422P:
        return AV_PIX_FMT_YUV422P;
    case AV_PIX_FMT_YUVJ444P:
        return AV_PIX_FMT_YUV444P;
    default:
        // What comes back unchanged had no older name; ColoursOf relies on that to tell full
        // range.
        return AVPixelFormat(format);
    }
}

Colour ColoursOf(const AVFrame& frame)
{
    // An older name means full range, whatever color_range says.
    const bool isFull = PlainFormat(frame.format) != frame.format;
    return ColourFrom(
        frame.colorspace, isFull ? AVCOL_RANGE_JPEG : frame.color_range, frame.color_trc, frame.color_primaries);
}

// The machine's splitter sends it with the first packet; other splitters state it in the type.
void AddPalette(AVPacket& packet, const QByteArray& palette)
{
    // A palette that came with the packet wins over the one from the type.
    if (palette.isEmpty() || av_packet_get_side_data(&packet, AV_PKT_DATA_PALETTE, nullptr))
        return;
    if (uint8_t* const to = av_packet_new_side_data(&packet, AV_PKT_DATA_PALETTE, size_t(palette.size())))
        std::ranges::copy(palette, to);
}

int Even(int value) { return value + (value & 1); }

} // namespace

PictureDecoder::PictureDecoder()
    : TransformFilter("Input", "Output")
{
}

// ---- types ----------------------------------------------------------------------------------------

bool PictureDecoder::AcceptsInput(const MediaType& type) const
{
    return type.major == MEDIATYPE_Video && HasDecoder(type);
}

Result PictureDecoder::CheckConnect(Pin& pin, Pin& other)
{
    if (&pin == &Input()) {
        const auto seeking = Query<IMediaSeeking>(&other);
        // SetInputType passes this on to ThreadsFor, so it counts only for a decoder that is
        // opened afterwards.
        canSeek = seeking && seeking->Capabilities() & AM_SEEKING_CanSeekAbsolute;
    }
    return S_OK;
}

std::unique_ptr<PictureCodec> PictureDecoder::OpenCodec(const MediaType&, const AVCodecParameters& track, int threads)
{
    auto opened = std::make_unique<LibavPictureCodec>();
    return opened->Open(track, threads) ? std::move(opened) : nullptr;
}

Result PictureDecoder::SetInputType(const MediaType& type)
{
    const auto track = ParametersOf(type);
    // The new decoder is opened before anything of the old one is touched, so a type that is
    // refused leaves the old one at work with all its state.
    std::unique_ptr<PictureCodec> opened =
        track ? OpenCodec(type, *track, ThreadsFor(type, track->codec_id, canSeek)) : nullptr;
    if (!opened)
        return VFW_E_TYPE_NOT_ACCEPTED;
    // This has to stay ahead of the lines below: the pictures that come out are still measured by
    // the old pixel shape and frame time.
    if (codec && GetState() != State::Stopped)
        EndOfStream(); // what the old one still holds comes first
    codec = std::move(opened);
    frames.Reset();
    inputType = type;
    // Receive gives it to the first packet and empties it.
    palette = PaletteFor(*track);
    typePixel = track->sample_aspect_ratio;
    // Undecided until a picture states a pixel shape of its own; see FollowPicture.
    followsCodecShape.reset();
    isForBothEyes = false;
    fruitless = Fruitless();
    lastNative = {};
    frameTime = FrameTimeOf(type);
    return S_OK;
}

std::shared_ptr<Allocator> PictureDecoder::DecideAllocator(std::shared_ptr<Allocator> offered)
{
    constexpr int onTheirWay = 6; // one on the screen, the others due soon
    return offered ? offered : std::make_shared<Allocator>(onTheirWay, 0);
}

void PictureDecoder::Disconnected(Pin& pin)
{
    // Without a decoder Receive answers VFW_E_NOT_CONNECTED and EndOfStream returns at once.
    if (&pin == &Input())
        codec.reset();
    lastNative = {}; // the next filter is offered the pictures as they are, too
}

MediaType PictureDecoder::TypeFor(const Guid& subtype, QSize size, QSize aspect, const Colour& colour) const
{
    MediaType type = TypeWith<VideoInfoHeader2>(MEDIATYPE_Video, subtype);
    const AVPixelFormat pixels = PixelsOf(type);
    const bool isPublished = subtype != SubtypeOfPixels(pixels);
    // Published layouts get even sides in memory while the rectangles keep the true size: a
    // picture of 1919 x 1079 lies in 1920 x 1080.
    const QSize memory = isPublished ? QSize(Even(size.width()), Even(size.height())) : size;
    auto& header = *type.Edit<VideoInfoHeader2>();
    header.rcSource = header.rcTarget = { 0, 0, size.width(), size.height() };
    header.AvgTimePerFrame = FrameTimeOf(inputType);
    header.dwPictAspectRatioX = uint32_t(aspect.width());
    header.dwPictAspectRatioY = uint32_t(aspect.height());
    header.dwControlFlags = ControlFlagsFor(colour);
    auto& bitmap = header.bmiHeader;
    bitmap.biSize = sizeof(BitmapInfoHeader);
    bitmap.biWidth = memory.width();
    bitmap.biHeight = isPublished && !IsCodeSubtype(subtype) ? -memory.height() : memory.height(); // top row first
    bitmap.biPlanes = 1;
    bitmap.biBitCount = uint16_t(av_get_padded_bits_per_pixel(av_pix_fmt_desc_get(pixels)));
    bitmap.biCompression = IsCodeSubtype(subtype) ? subtype.a : BI_RGB;
    // FFmpeg answers with a negative number where it can't tell the size, which would turn into a
    // huge one here. Rows are packed without padding: 1920 x 1080 in YV12 takes 3110400 bytes.
    bitmap.biSizeImage = uint32_t(std::max(av_image_get_buffer_size(pixels, memory.width(), memory.height(), 1), 0));
    type.fixedSizeSamples = true;
    type.sampleSize = bitmap.biSizeImage;
    return type;
}

MediaType PictureDecoder::TypeFor(const Guid& subtype, const AVFrame& frame) const
{
    // The type's shape wins only once a picture has contradicted it. While that is undecided the
    // picture states none, and the next lines fall back to the type, or else to square pixels.
    AVRational pixel = typePixel.num && !followsCodecShape.value_or(true) ? typePixel : frame.sample_aspect_ratio;
    if (pixel.num <= 0 || pixel.den <= 0)
        pixel = typePixel.num > 0 ? typePixel : AVRational { 1, 1 };
    AVRational aspect {};
    // For example, 720 x 576 with pixels of 16:15 gives 11520:8640, reduced to 4:3.
    av_reduce(&aspect.num, &aspect.den, int64_t(frame.width) * pixel.num, int64_t(frame.height) * pixel.den, 1 << 16);
    if (isForBothEyes)
        aspect = ShapeForOneEye(aspect);
    MediaType type = TypeFor(subtype, { frame.width, frame.height }, { aspect.num, aspect.den }, ColoursOf(frame));
    if (IsInterlaced(frame)) {
        type.Edit<VideoInfoHeader2>()->dwInterlaceFlags =
            AMINTERLACE_IsInterlaced | (IsTopFirst(frame) ? AMINTERLACE_Field1First : 0);
    }
    return type;
}

std::vector<Guid> PictureDecoder::Layouts() const
{
    // In order of preference: OutputTypes offers them so, and FollowPicture tries them so.
    return { MEDIASUBTYPE_YV12, MEDIASUBTYPE_IYUV, MEDIASUBTYPE_I420, MEDIASUBTYPE_YUY2, MEDIASUBTYPE_RGB32 };
}

std::vector<MediaType> PictureDecoder::OutputTypes() const
{
    std::vector<MediaType> types;
    for (const Guid& subtype : Layouts())
        types.push_back(TypeFor(subtype, PictureSizeOf(inputType), AspectOf(inputType), StatedColourOf(inputType)));
    return types;
}

// The size doesn't matter here, since Convert scales to whatever the type says.
bool PictureDecoder::AcceptsOutput(const MediaType& type) const { return PixelsOf(type) != AV_PIX_FMT_NONE; }

// The stream's pictures have changed, or turn out to be something else than its type said.
Result PictureDecoder::FollowPicture(const AVFrame& frame)
{
    // Decided once for each input type, by the first picture that states a shape. If it agrees
    // with the type, or the type has none, later changes in the stream are followed; otherwise the
    // type's shape holds.
    if (!followsCodecShape && frame.sample_aspect_ratio.num > 0)
        followsCodecShape = typePixel.num <= 0 || av_cmp_q(frame.sample_aspect_ratio, typePixel) == 0;
    // Pictures without this record keep what an earlier one said.
    if (const AVFrameSideData* stereo = av_frame_get_side_data(&frame, AV_FRAME_DATA_STEREO3D))
        isForBothEyes = HoldsBothEyes({ stereo->data, stereo->size });
    const MediaType native = TypeFor(SubtypeOfPixels(PlainFormat(frame.format)), frame);
    // What the next filter asks for goes first. lastNative stays as it was, so the picture's own
    // type is still compared afterwards.
    const auto wanted = Output().Pool() ? Output().Pool()->Wanted() : nullptr;
    if (wanted && PixelsOf(*wanted) != AV_PIX_FMT_NONE && *wanted != Output().Type())
        return Output().ChangeType(*wanted);
    if (native == lastNative)
        return S_OK;
    // Noted before the tries, so that a next filter that refuses them all isn't asked again for
    // each picture.
    lastNative = native;
    const Guid current = Output().Type().subtype;
    const auto flags = av_pix_fmt_desc_get(AVPixelFormat(frame.format))->flags;
    // Pictures with a palette, or in a graphics card's memory, are more than their planes.
    const bool fits = !(flags & (AV_PIX_FMT_FLAG_PAL | AV_PIX_FMT_FLAG_HWACCEL)) && GivesAnyLayout();
    // The picture's own layout is offered only where the output has other pixels. If that fails,
    // or isn't needed, the present layout is tried with the new size and colours, then the others.
    if (fits && PixelsOf(Output().Type()) != PlainFormat(frame.format) && Succeeded(Output().ChangeType(native)))
        return S_OK;
    if (Succeeded(Output().ChangeType(TypeFor(current, frame))))
        return S_OK;
    for (const Guid& subtype : Layouts()) {
        if (Succeeded(Output().ChangeType(TypeFor(subtype, frame))))
            return S_OK;
    }
    return S_FALSE; // it stays as it is, and pictures are scaled to it
}

// ---- the stream -----------------------------------------------------------------------------------

void PictureDecoder::SetSampleHook(std::function<void(const Sample&)> hook)
{
    std::lock_guard hold(hookLock);
    // Swapped, so that the old hook is destroyed with the parameter, after the lock is released.
    // Receive calls the hook under the same lock, so the old one is no longer running when this
    // returns.
    sampleHook.swap(hook);
}

Result PictureDecoder::Receive(SampleRef sample)
{
    if (!codec)
        return VFW_E_NOT_CONNECTED;
    {
        std::lock_guard hold(hookLock);
        if (sampleHook)
            sampleHook(*sample);
    }
    if (!sample->Length()) { // nothing follows a still picture, and the decoder would keep it
        EndOfStream();
        return S_OK;
    }
    // Read now, because the sample is given away in the next line.
    const std::optional<Time> start = sample->start;
    const PacketPtr packet = times.Take(std::move(sample), Input().Rate());
    if (times.IsOvertaken()) {
        hasLeftOut = true;
        return S_OK;
    }
    if (std::exchange(hasLeftOut, false)) {
        Log("Decoding is far behind, and goes on at the key frame that is due");
        EndOfStream(); // the next one needs nothing of what it still holds
    }
    AddPalette(*packet, std::exchange(palette, {}));
    packet->time_base = times.Base();
    // IsBeforeTarget stands first so that isLate can't keep it from being called: it also keeps
    // lastBegun up to date.
    codec->LeaveOutUnneeded((start && IsBeforeTarget(*start)) || isLate);
    const Result result = times.IsFramed() ? Decode(packet.get()) : DecodePiece(packet.get());
    if (fruitless && start)
        NoteFruitless(*start);
    return result;
}

// A broadcast may begin some seconds before its first key frame, and each thread keeps a slide back.
void PictureDecoder::NoteFruitless(Time start)
{
    constexpr Time longest = 5 * second;
    constexpr int most = 50;
    fruitless->Since = std::min(fruitless->Since, start);
    // Both limits must be reached. With packets 40 ms apart, 50 of them span only 2 s, so the 5 s
    // decide; with slides 10 s apart, the count does.
    if (++fruitless->Packets < most || start - fruitless->Since < longest)
        return;
    // Reported once, until another input type starts a new count.
    fruitless.reset();
    if (FilterGraph* graph = Graph())
        graph->Notify({ EC_STREAM_ERROR_STOPPED });
}

// A seek shows the last picture that has begun by then. A picture that follows a later one of those isn't it, unless it
// came in pieces: then the last of them comes with the next picture.
bool PictureDecoder::IsBeforeTarget(Time start)
{
    // Compared before lastBegun moves on. After a packet at -300 ms, one at -340 ms is overtaken:
    // the first is nearer to the asked-for time.
    const bool isOvertaken = times.IsFramed() && start < lastBegun;
    if (start <= 0)
        lastBegun = std::max(lastBegun, start);
    // The limit is in the film's own time: at double rate, -300 ms is 600 ms of film, which is
    // beyond the half second. At one picture a second the limit is 2 s.
    const Time inMedia = Time(double(start) * Input().Rate());
    return isOvertaken || inMedia < -std::max(nearTarget, 2 * frameTime);
}

Result PictureDecoder::DecodePiece(const AVPacket* piece)
{
    for (const PacketPtr& frame : frames.Add(codec->Id(), piece)) {
        // The codec takes its time base from each packet it is sent.
        frame->time_base = times.Base();
        if (const Result result = Decode(frame.get()); result != S_OK)
            return result;
    }
    return S_OK;
}

Result PictureDecoder::Decode(const AVPacket* packet)
{
    bool isSent = false;
    while (!isSent) {
        // False means that the decoder is full and hasn't taken the packet. Taking its pictures
        // makes room, and the same packet is sent again. With null, all it still holds comes out.
        isSent = codec->Send(packet);
        while (FramePtr frame = codec->Take()) {
            fruitless.reset();
            const Result result = Deliver(std::move(frame));
            // Anything but S_OK ends the loop, S_FALSE for want of a buffer too; what the decoder
            // still holds stays there.
            if (result != S_OK)
                return result;
        }
    }
    return S_OK;
}

Result PictureDecoder::Deliver(FramePtr frame)
{
    const int64_t stamp = frame->best_effort_timestamp;
    // With 40 ms a picture, a repeat_pict of 1 makes it 60 ms.
    const Time usual = frameTime + frameTime * frame->repeat_pict / 2; // a field may be shown again
    const int64_t stated = DurationOf(*frame);
    const Time length = times.ToStream(stated > 0 ? times.Length(stated) : usual);
    // Without a time of its own it follows the one before it.
    const Time start = stamp == AV_NOPTS_VALUE ? nextStart : times.ToStream(times.OnSegment(stamp));
    // It may be the one on show at 0, which only the next picture can tell, so each replaces the
    // one before.
    if (start < 0) {
        candidate = std::move(frame);
        candidateStart = start;
        nextStart = start + length;
        return S_OK;
    }
    // With pictures at -30 and 10 ms, the first is shown from 0 to 10 ms. If one starts at exactly
    // 0, the candidate is dropped.
    if (FramePtr earlier = std::move(candidate); earlier && start > 0) {
        const Result result = DeliverNow(std::move(earlier), candidateStart, start);
        if (result != S_OK)
            return result;
    }
    nextStart = start + length;
    return DeliverNow(std::move(frame), start, length > 0 ? std::optional(start + length) : std::nullopt);
}

void PictureDecoder::EndOfStream()
{
    // The order matters: pieces still being gathered go into the decoder first, then the null
    // packet empties it.
    if (!codec || DecodePiece(nullptr) != S_OK || Decode(nullptr) != S_OK)
        return;
    if (candidate) // the film ends before the asked-for time: its last picture is shown
        (void)DeliverNow(std::move(candidate), candidateStart, 0);
    // Once it has been sent null, libavcodec takes no more packets until it is flushed.
    codec->Flush();
}

void PictureDecoder::Reset()
{
    // Unlike in EndOfStream, pictures still in the decoder are thrown away.
    if (codec)
        codec->Flush();
    frames.Reset();
    candidate.reset();
    // A first picture without a stamp then starts at the asked-for time.
    nextStart = 0;
    // Packets after a seek mustn't be measured against those from before it.
    lastBegun = never;
    hasLeftOut = false;
    isLate = false;
}

void PictureDecoder::Lateness(Time by)
{
    if (isLate.exchange(by > tooLate) != isLate)
        Log(isLate ? "Decoding is late, and leaves out pictures: " : "Decodes all pictures again: ", InSeconds(by),
            " s");
    TransformFilter::Lateness(by);
}

Result PictureDecoder::DeliverNow(FramePtr frame, Time began, std::optional<Time> stop)
{
    // A picture that began at -30 ms is stamped 0, and `into` says that 30 ms of it are over.
    const Time start = std::max<Time>(began, 0);
    (void)FollowPicture(*frame);
    NoteDelivery(*frame, start, stop);
    DrawOver(*frame, start);
    SampleRef sample = Output().GetBuffer();
    if (!sample)
        return S_FALSE;
    sample->start = start;
    sample->stop = stop;
    sample->into = start - began;
    sample->syncPoint = true;
    // Read only now, since FollowPicture may have changed it.
    const MediaType type = Output().Type();
    const QSize size = PictureSizeOf(type);
    const auto* bitmap = BitmapOf(type);
    const AVPixelFormat format = PixelsOf(type);
    // The memory has to match as well as the picture: an odd width in a published layout has an
    // extra column, so it is converted.
    const bool isAsItIs = format == PlainFormat(frame->format) && size == QSize(frame->width, frame->height)
        && bitmap->biWidth == frame->width && std::abs(bitmap->biHeight) == frame->height;
    if (!isAsItIs) {
        // S_OK all the same, since S_FALSE would stop the decoding of this packet.
        if (!Convert(*frame, *sample, type))
            return S_OK; // one picture less
        return Output().Deliver(std::move(sample));
    }
    SamplePlanes planes;
    int rowBytes[4] = {};
    av_image_fill_linesizes(rowBytes, format, frame->width);
    const auto* about = av_pix_fmt_desc_get(format);
    const bool isExchanged = type.subtype == MEDIASUBTYPE_YV12;
    for (int i = 0; i < 4 && frame->data[i] && rowBytes[i]; i++) {
        // YV12 has its two chroma planes in the other order, so plane 1 takes data[2] and plane 2
        // takes data[1].
        const int from = isExchanged && i ? 3 - i : i;
        const bool isSmaller = i == 1 || i == 2;
        // Rounded up, so 1079 rows of luma go with 540 of chroma where that is halved.
        const int rows = isSmaller ? AV_CEIL_RSHIFT(frame->height, about->log2_chroma_h) : frame->height;
        planes.plane[size_t(i)] = { reinterpret_cast<const std::byte*>(frame->data[from]), frame->linesize[from],
            rowBytes[i], rows };
    }
    auto source = std::make_shared<FrameSource>();
    // The planes point into the frame's buffers, so the frame travels with the sample and keeps
    // them alive. From here on `frame` is null.
    source->frame = std::move(frame);
    planes.source = std::move(source);
    sample->SetPlanes(std::move(planes));
    return Output().Deliver(std::move(sample));
}

bool PictureDecoder::Convert(const AVFrame& frame, Sample& sample, const MediaType& type)
{
    const AVPixelFormat format = PixelsOf(type);
    const auto* bitmap = BitmapOf(type);
    const QSize size = PictureSizeOf(type);
    const int width = bitmap->biWidth;
    const int height = std::abs(bitmap->biHeight);
    const int bytes = av_image_get_buffer_size(format, width, height, 1);
    if (bytes <= 0)
        return false;
    // The buffer has to have its full size before the plane pointers into it are worked out.
    sample.Reserve(size_t(bytes));
    sample.SetLength(size_t(bytes));
    uint8_t* plane[4] = {};
    int pitch[4] = {};
    av_image_fill_arrays(plane, pitch, reinterpret_cast<uint8_t*>(sample.Buffer().data()), format, width, height, 1);
    // The scaler writes the planes in the usual order, so the pointers are exchanged instead.
    if (type.subtype == MEDIASUBTYPE_YV12)
        std::swap(plane[1], plane[2]);
    if (bitmap->biCompression == BI_RGB && bitmap->biHeight > 0) { // the lowest row comes first
        // Writing starts at the last row in memory and goes backwards. With two rows of 16 bytes,
        // the top one goes to byte 16 and the next to byte 0.
        plane[0] += ptrdiff_t(pitch[0]) * (height - 1);
        pitch[0] = -pitch[0];
    }
    // FFmpeg hands back the same context if nothing has changed, or else frees it and makes
    // another. It is released first so that it isn't freed twice. The picture is scaled to its
    // visible size, while the rows keep the width of the memory.
    scaler.reset(sws_getCachedContext(scaler.release(), frame.width, frame.height, AVPixelFormat(frame.format),
        size.width(), size.height(), format, SWS_BILINEAR | SWS_ACCURATE_RND, nullptr, nullptr, nullptr));
    if (!scaler)
        return false;
    const Colour colour = ColoursOf(frame);
    const int* matrix = sws_getCoefficients(SpaceOf(ColourOf(type)));
    // The range of what comes out: full for RGB, otherwise that of the picture, so that levels
    // aren't stretched from one YUV layout to another.
    const bool toRgb = !(av_pix_fmt_desc_get(format)->flags & AV_PIX_FMT_FLAG_RGB) ? colour.fullRange : true;
    // Brightness stays at 0, and contrast and saturation at 1, which is 1 << 16 in fixed point.
    sws_setColorspaceDetails(scaler.get(), matrix, colour.fullRange, matrix, toRgb, 0, 1 << 16, 1 << 16);
    return sws_scale(scaler.get(), frame.data, frame.linesize, 0, frame.height, plane, pitch) > 0;
}
