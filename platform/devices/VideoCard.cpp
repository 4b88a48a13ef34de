/*
 * Drives a capture card or camera through V4L2 and hands out its pictures, or its ready-made MPEG
 * stream, as packets. `Open` checks what the device can do and settles `isStream`, which then
 * decides the path: a stream is fetched with plain `read`, pictures come from kernel buffers
 * mapped into this process. `Begin` agrees on a format with the driver, describes it in an
 * AVStream and, for pictures, maps and queues the buffers; `Read` then takes packets until `End`
 * undoes this. Requests to the driver go through `Ask`.
 */
#include "platform/devices/VideoCard.h"

#include "platform/graph/Time.h"
#include "platform/text/FileName.h"

#include <fcntl.h>
#include <linux/videodev2.h>
#include <poll.h>
#include <sys/ioctl.h>
#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>
#include <bit>
#include <cerrno>

namespace {

constexpr int aMoment = 50; // ms
constexpr uint32_t pictures = V4L2_BUF_TYPE_VIDEO_CAPTURE;

// How long ago the kernel's clock showed this. It goes on while the program is stopped, as ours doesn't.
Time AgeOf(const timeval& moment)
{
    // Monotonic kernel stamps and steady_clock both count CLOCK_MONOTONIC on Linux, so the
    // difference is a true age. It is divided into steps of 100 ns: 40 ms come out as 400000.
    const auto since = std::chrono::seconds(moment.tv_sec) + std::chrono::microseconds(moment.tv_usec);
    return (std::chrono::steady_clock::now().time_since_epoch() - since) / std::chrono::nanoseconds(100);
}

// What we can take on, the better first among equals.
struct KnownFormat {
    uint32_t code;
    AVCodecID codec;
    // AV_PIX_FMT_NONE marks compressed formats. `Begin` sets `packedBytes` to 0 for them, so that
    // `TakePicture` copies their bytes whole and doesn't look for rows.
    AVPixelFormat pixels;
};
constexpr KnownFormat knownFormats[] = {
    { V4L2_PIX_FMT_NV12, AV_CODEC_ID_RAWVIDEO, AV_PIX_FMT_NV12 },
    { V4L2_PIX_FMT_YUV420, AV_CODEC_ID_RAWVIDEO, AV_PIX_FMT_YUV420P },
    { V4L2_PIX_FMT_YUYV, AV_CODEC_ID_RAWVIDEO, AV_PIX_FMT_YUYV422 },
    { V4L2_PIX_FMT_UYVY, AV_CODEC_ID_RAWVIDEO, AV_PIX_FMT_UYVY422 },
    { V4L2_PIX_FMT_YVYU, AV_CODEC_ID_RAWVIDEO, AV_PIX_FMT_YVYU422 },
    { V4L2_PIX_FMT_BGR24, AV_CODEC_ID_RAWVIDEO, AV_PIX_FMT_BGR24 },
    { V4L2_PIX_FMT_MJPEG, AV_CODEC_ID_MJPEG, AV_PIX_FMT_NONE },
    { V4L2_PIX_FMT_JPEG, AV_CODEC_ID_MJPEG, AV_PIX_FMT_NONE },
    { V4L2_PIX_FMT_H264, AV_CODEC_ID_H264, AV_PIX_FMT_NONE },
    { V4L2_PIX_FMT_HEVC, AV_CODEC_ID_HEVC, AV_PIX_FMT_NONE },
};

const KnownFormat* Known(uint32_t code)
{
    const auto* found = std::ranges::find(knownFormats, code, &KnownFormat::code);
    return found == std::end(knownFormats) ? nullptr : found;
}

// In the order of AnalogStandardNames.
constexpr v4l2_std_id standards[] = { V4L2_STD_NTSC_M, V4L2_STD_NTSC_M_JP, V4L2_STD_NTSC_443, 0, V4L2_STD_PAL_B,
    V4L2_STD_PAL_D, V4L2_STD_PAL_H, V4L2_STD_PAL_I, V4L2_STD_PAL_M, V4L2_STD_PAL_N, V4L2_STD_PAL_60, V4L2_STD_SECAM_B,
    V4L2_STD_SECAM_D, V4L2_STD_SECAM_G, V4L2_STD_SECAM_H, V4L2_STD_SECAM_K, V4L2_STD_SECAM_K1, V4L2_STD_SECAM_L,
    V4L2_STD_SECAM_LC };

template <size_t size> QString TextOf(const uint8_t (&text)[size])
{
    return QString::fromUtf8(reinterpret_cast<const char*>(text), qstrnlen(reinterpret_cast<const char*>(text), size));
}

int KindOfPictureInput(const v4l2_input& input)
{
    if (input.type == V4L2_INPUT_TYPE_TUNER)
        return IAMCrossbar::VideoTuner;
    // S-Video, S Video and SVIDEO become one spelling here. What is neither that nor a tuner
    // counts as composite, cameras included.
    const QString name = TextOf(input.name).remove('-').remove(' ');
    return name.contains(u"svideo", Qt::CaseInsensitive) ? IAMCrossbar::SVideo : IAMCrossbar::Composite;
}

int KindOfSoundInput(const v4l2_audio& input)
{
    const QString name = TextOf(input.name);
    return name.contains(u"tele", Qt::CaseInsensitive) || name.contains(u"tuner", Qt::CaseInsensitive)
        ? IAMCrossbar::AudioTuner
        : name.contains(u"mic", Qt::CaseInsensitive) ? IAMCrossbar::AudioMic
                                                     : IAMCrossbar::AudioLine;
}

} // namespace

// ---- what it is -----------------------------------------------------------------------------------

std::unique_ptr<VideoCard> VideoCard::Open(const QString& path)
{
    // Non-blocking, so that `read` and VIDIOC_DQBUF return EAGAIN instead of waiting; the waiting
    // is left to `poll` in `Read`.
    const int file = open(NativeName(path).constData(), O_RDWR | O_NONBLOCK | O_CLOEXEC);
    if (file < 0)
        return nullptr;
    std::unique_ptr<VideoCard> card(new VideoCard(file, path));
    v4l2_capability about {};
    const bool isKnown = card->Ask(VIDIOC_QUERYCAP, &about);
    // `capabilities` covers the whole device, `device_caps` just this file of it, and the latter
    // is filled in only when the flag says so.
    const uint32_t can = about.capabilities & V4L2_CAP_DEVICE_CAPS ? about.device_caps : about.capabilities;
    if (!isKnown || !(can & V4L2_CAP_VIDEO_CAPTURE) || !(can & (V4L2_CAP_STREAMING | V4L2_CAP_READWRITE))) {
        // Closed before errno is set, since `close` may change it.
        card.reset(); // or it is the second file of a camera, which only tells about the pictures
        errno = ENODEV;
        return nullptr;
    }
    v4l2_format format {};
    format.type = pictures;
    card->isStream = card->Ask(VIDIOC_G_FMT, &format) && format.fmt.pix.pixelformat == V4L2_PIX_FMT_MPEG;
    card->ListInputs();
    return card;
}

VideoCard::VideoCard(int file, QString path)
    : file(file)
    , path(std::move(path))
{
}

VideoCard::~VideoCard()
{
    End();
    close(file);
}

bool VideoCard::Ask(unsigned long request, void* about) const
{
    int result = 0;
    // A signal may interrupt the request, which is then repeated; callers see only other failures,
    // with errno still telling which.
    while ((result = ioctl(file, request, about)) < 0 && errno == EINTR) { }
    return result >= 0;
}

QString VideoCard::Name() const
{
    v4l2_capability about {};
    return Ask(VIDIOC_QUERYCAP, &about) ? TextOf(about.card) : path;
}

void VideoCard::ListInputs()
{
    // Ends at the first index the driver refuses. The position in each list equals the driver's
    // index, the number that `ChooseInput` and `ChooseSound` take. As this appends, a second call
    // would double the lists.
    v4l2_input input {};
    for (; Ask(VIDIOC_ENUMINPUT, &input); input.index++)
        inputs.push_back(KindOfPictureInput(input));
    v4l2_audio sound {};
    for (; Ask(VIDIOC_ENUMAUDIO, &sound); sound.index++)
        soundInputs.push_back(KindOfSoundInput(sound));
}

bool VideoCard::HasTuner() const { return std::ranges::count(inputs, IAMCrossbar::VideoTuner) > 0; }

int VideoCard::Standards() const
{
    v4l2_std_id known = 0;
    v4l2_input input {};
    for (; Ask(VIDIOC_ENUMINPUT, &input); input.index++)
        known |= input.std;
    int bits = 0;
    // Bit i stands for standards[i]: a card that knows only PAL_B gives 1 << 4 = 16. The zero at
    // index 3 keeps the numbering and never sets its bit.
    for (size_t i = 0; i < std::size(standards); i++)
        bits |= int((known & standards[i]) != 0) << i;
    return bits;
}

int VideoCard::Standard() const
{
    v4l2_std_id now = 0;
    if (!Ask(VIDIOC_G_STD, &now))
        return 0;
    // The driver may report several standards at once; the first in the table wins, so at most one
    // bit is returned.
    const auto* found = std::ranges::find_if(standards, [&](v4l2_std_id one) { return (now & one) != 0; });
    return found == std::end(standards) ? 0 : 1 << (found - std::begin(standards));
}

// ---- choices --------------------------------------------------------------------------------------

bool VideoCard::ChooseInput(int index) { return Ask(VIDIOC_S_INPUT, &index); }

bool VideoCard::ChooseSound(int index)
{
    v4l2_audio sound {};
    sound.index = uint32_t(index);
    return Ask(VIDIOC_S_AUDIO, &sound);
}

bool VideoCard::ChooseStandard(int bit)
{
    // Turns the bit back into an index: 16 has 4 trailing zeros and means PAL_B. For 0 the count
    // is 32, past the table; like the zero at index 3 that gives false without asking the driver.
    const int number = std::countr_zero(unsigned(bit));
    v4l2_std_id standard = size_t(number) < std::size(standards) ? standards[number] : 0;
    return standard && Ask(VIDIOC_S_STD, &standard);
}

bool VideoCard::Tune(int kilohertz)
{
    v4l2_tuner tuner {};
    v4l2_frequency frequency {};
    if (!Ask(VIDIOC_G_TUNER, &tuner))
        return false;
    const bool isFine = tuner.capability & V4L2_TUNER_CAP_LOW; // counts in 62.5 Hz, others in 62.5 kHz
    frequency.type = V4L2_TUNER_ANALOG_TV;
    // 471250 kHz are 7540000 fine steps or 7540 coarse ones. The product is 64 bits wide so that
    // it can't overflow before the division.
    frequency.frequency = uint32_t(isFine ? int64_t(kilohertz) * 16 : int64_t(kilohertz) * 16 / 1000);
    return Ask(VIDIOC_S_FREQUENCY, &frequency);
}

int VideoCard::Signal() const
{
    v4l2_tuner tuner {};
    return Ask(VIDIOC_G_TUNER, &tuner) ? int(tuner.signal * 100 / 0xFFFF) : 0;
}

// ---- the stream -----------------------------------------------------------------------------------

// The largest picture that moves as films do, up to what screens show. Where a card doesn't say what it can, it stays
// as it is.
VideoCard::Format VideoCard::BestFormat() const
{
    constexpr int widest = 1920, highest = 1080, slowest = 24;
    Format best;
    const auto add = [&](uint32_t code, int width, int height) {
        v4l2_frmivalenum interval {};
        interval.pixel_format = code;
        interval.width = uint32_t(width);
        interval.height = uint32_t(height);
        if (!Ask(VIDIOC_ENUM_FRAMEINTERVALS, &interval))
            return;
        const v4l2_fract& least = // the first is the shortest
            interval.type == V4L2_FRMIVAL_TYPE_DISCRETE ? interval.discrete : interval.stepwise.min;
        // Compares the rate with 24 without dividing: for 1/30 s, 30 < 24 is false and the size
        // may stay; for 1/15 s, 15 < 24 is true and it is too slow.
        const bool isSlow = least.denominator < least.numerator * slowest;
        // Only a larger area replaces the choice, so among equal sizes the earlier entry of
        // `knownFormats` stays, and raw pictures win over compressed ones.
        const bool isBetter =
            !isSlow && width <= widest && height <= highest && width * height > best.width * best.height;
        if (isBetter)
            best = { code, width, height, { int(least.numerator), int(least.denominator) } };
    };
    for (const KnownFormat& known : knownFormats) {
        v4l2_frmsizeenum size {};
        size.pixel_format = known.code;
        for (; Ask(VIDIOC_ENUM_FRAMESIZES, &size); size.index++) {
            // A range of sizes is a single entry. Its maximum, cut to 1920 x 1080 in each
            // direction, is tried once, and the listing ends.
            const bool isOne = size.type == V4L2_FRMSIZE_TYPE_DISCRETE;
            add(known.code, int(isOne ? size.discrete.width : std::min<uint32_t>(size.stepwise.max_width, widest)),
                int(isOne ? size.discrete.height : std::min<uint32_t>(size.stepwise.max_height, highest)));
            if (!isOne)
                break;
        }
    }
    return best;
}

const AVStream* VideoCard::Begin()
{
    // Drivers may refuse another format while buffers are allocated, so an earlier run is undone
    // first. That also frees the stream the earlier call returned.
    End();
    const Format best = isStream ? Format() : BestFormat();
    v4l2_format format {};
    format.type = pictures;
    if (!Ask(VIDIOC_G_FMT, &format))
        return nullptr;
    auto& pix = format.fmt.pix;
    if (best.code) {
        pix = {};
        pix.pixelformat = best.code;
        pix.width = uint32_t(best.width);
        pix.height = uint32_t(best.height);
        pix.field = V4L2_FIELD_ANY;
    } else if (!isStream && !Known(pix.pixelformat)) {
        pix.pixelformat = V4L2_PIX_FMT_YUYV;
    }
    if (!Ask(VIDIOC_S_FMT, &format))
        return nullptr; // somebody else uses it
    // VIDIOC_S_FMT writes back what the driver really chose, which may differ in format and size.
    // So the lookup and the track go by `pix`, not by `best`.
    const KnownFormat* known = Known(pix.pixelformat);
    if (!isStream && !known)
        return nullptr;

    v4l2_streamparm rate {};
    rate.type = pictures;
    if (best.code && Ask(VIDIOC_G_PARM, &rate) && rate.parm.capture.capability & V4L2_CAP_TIMEPERFRAME) {
        rate.parm.capture.timeperframe = { uint32_t(best.frameTime.num), uint32_t(best.frameTime.den) };
        (void)Ask(VIDIOC_S_PARM, &rate);
    }
    context.reset(avformat_alloc_context());
    AVStream* const stream = avformat_new_stream(context.get(), nullptr);
    auto& track = *stream->codecpar;
    if (isStream) {
        v4l2_control kind { V4L2_CID_MPEG_STREAM_TYPE, V4L2_MPEG_STREAM_TYPE_MPEG2_TS };
        // A card that can't even say which it sends only has a transport stream.
        const bool isTransport = Ask(VIDIOC_S_CTRL, &kind) || !Ask(VIDIOC_G_CTRL, &kind);
        track.codec_type = AVMEDIA_TYPE_DATA;
        track.codec_id = isTransport ? AV_CODEC_ID_MPEG2TS : AV_CODEC_ID_NONE; // else a programme's stream
        return stream;
    }
    track.codec_type = AVMEDIA_TYPE_VIDEO;
    const auto& frameTime = rate.parm.capture.timeperframe;
    // Asked again, as the driver may have settled on another rate. A frame time of 1/25 s turns
    // into a rate of 25/1.
    if (Ask(VIDIOC_G_PARM, &rate) && frameTime.numerator)
        stream->avg_frame_rate = { int(frameTime.denominator), int(frameTime.numerator) };
    track.codec_id = known->codec;
    track.format = known->pixels;
    track.width = int(pix.width);
    track.height = int(pix.height);
    // Plain INTERLACED leaves the field order to the standard: NTSC sends the bottom field first,
    // PAL and SECAM the top one. So a height of 480 gives AV_FIELD_BB and 576 gives AV_FIELD_TT.
    const bool isTopFirst =
        pix.field == V4L2_FIELD_INTERLACED_TB || (pix.field == V4L2_FIELD_INTERLACED && pix.height != 480);
    const bool isInterlaced = pix.field == V4L2_FIELD_INTERLACED_BT || pix.field == V4L2_FIELD_INTERLACED || isTopFirst;
    track.field_order = !isInterlaced ? AV_FIELD_PROGRESSIVE : isTopFirst ? AV_FIELD_TT : AV_FIELD_BB;
    // Bytes of a row without padding: 640 pixels of YUYV make 1280. `TakePicture` compares this
    // with `rowBytes`, the driver's distance from row to row.
    packedBytes = known->pixels == AV_PIX_FMT_NONE ? 0 : av_image_get_linesize(known->pixels, track.width, 0);
    rowBytes = int(pix.bytesperline);
    return MapBuffers() ? stream : nullptr;
}

bool VideoCard::MapBuffers()
{
    constexpr uint32_t wanted = 6; // the kernel drops pictures when all are full
    v4l2_requestbuffers request {};
    request.count = wanted;
    request.type = pictures;
    request.memory = V4L2_MEMORY_MMAP;
    if (!Ask(VIDIOC_REQBUFS, &request))
        return false;
    // The driver may grant another number than was wanted and writes it back into `count`.
    for (uint32_t i = 0; i < request.count; i++) {
        v4l2_buffer buffer {};
        buffer.index = i;
        buffer.type = pictures;
        buffer.memory = V4L2_MEMORY_MMAP;
        if (!Ask(VIDIOC_QUERYBUF, &buffer))
            return false;
        void* const at = mmap(nullptr, buffer.length, PROT_READ | PROT_WRITE, MAP_SHARED, file, off_t(buffer.m.offset));
        if (at == MAP_FAILED)
            return false;
        // Kept at once, so that `End` unmaps it even if a later step fails. Its position must
        // equal the driver's index, by which `TakePicture` finds it.
        buffers.emplace_back(static_cast<uint8_t*>(at), buffer.length);
        if (!Ask(VIDIOC_QBUF, &buffer))
            return false;
    }
    int type = int(pictures);
    return !buffers.empty() && Ask(VIDIOC_STREAMON, &type);
}

void VideoCard::End()
{
    int type = int(pictures);
    if (!buffers.empty())
        (void)Ask(VIDIOC_STREAMOFF, &type);
    // Unmapped before the buffers are given back with a count of 0, as a driver may refuse to free
    // memory that is still mapped.
    for (const auto& buffer : buffers)
        munmap(buffer.data(), buffer.size());
    v4l2_requestbuffers none {}; // else the format stays as it is
    none.type = pictures;
    none.memory = V4L2_MEMORY_MMAP;
    if (!std::exchange(buffers, {}).empty())
        (void)Ask(VIDIOC_REQBUFS, &none);
    // Frees the AVStream that `Begin` returned; pointers to it end here.
    context.reset();
}

PacketPtr VideoCard::Read(bool& isGone)
{
    pollfd ready { file, POLLIN, 0 };
    // A quiet 50 ms gives null and leaves `isGone` untouched, so the caller must have set it to
    // false.
    if (poll(&ready, 1, aMoment) <= 0)
        return nullptr;
    return isStream ? ReadStream(isGone) : TakePicture(isGone);
}

PacketPtr VideoCard::ReadStream(bool& isGone)
{
    // A transport stream packet has 188 bytes, so there is room for 64 of them, 12032 bytes.
    constexpr int atOnce = 188 * 64;
    PacketPtr packet(av_packet_alloc());
    if (av_new_packet(packet.get(), atOnce) < 0)
        return nullptr;
    const ssize_t count = read(file, packet->data, atOnce);
    isGone = count < 0 && errno != EAGAIN && errno != EINTR;
    av_shrink_packet(packet.get(), int(std::max<ssize_t>(count, 0)));
    return count > 0 ? std::move(packet) : nullptr;
}

PacketPtr VideoCard::TakePicture(bool& isGone)
{
    v4l2_buffer buffer {};
    buffer.type = pictures;
    buffer.memory = V4L2_MEMORY_MMAP;
    if (!Ask(VIDIOC_DQBUF, &buffer)) {
        isGone = errno != EAGAIN && errno != EIO; // a disturbed signal isn't the end
        return nullptr;
    }
    // A view into mapped memory that the driver may overwrite once the buffer is queued again,
    // hence the copy below. It is cut to the mapping's size.
    const auto bytes = buffers[buffer.index].first(std::min<size_t>(buffer.bytesused, buffers[buffer.index].size()));
    PacketPtr packet(av_packet_alloc());
    const bool isWhole = !(buffer.flags & V4L2_BUF_FLAG_ERROR) && !bytes.empty();
    // Rows may be longer in the card's memory than their pixels are. That only concerns layouts of one plane.
    const size_t rows = packedBytes && rowBytes > packedBytes ? bytes.size() / size_t(rowBytes) : 0;
    // With 480 rows of 1408 bytes, 1400 of them pixels, the packet takes 672000 bytes instead of
    // 675840. Where `rows` is 0 there is no padding to cut.
    const size_t size = rows ? rows * size_t(packedBytes) : bytes.size();
    if (isWhole && av_new_packet(packet.get(), int(size)) >= 0) {
        for (size_t row = 0; row < rows; row++)
            std::copy_n(bytes.data() + row * size_t(rowBytes), packedBytes, packet->data + row * size_t(packedBytes));
        if (!rows)
            std::ranges::copy(bytes, packet->data);
        // Dates the picture back to the kernel's stamp. A stamp of another clock can't be compared
        // with steady_clock, so the present moment is taken.
        const bool isMonotonic = (buffer.flags & V4L2_BUF_FLAG_TIMESTAMP_MASK) == V4L2_BUF_FLAG_TIMESTAMP_MONOTONIC;
        packet->pts = MachineTime() - (isMonotonic ? AgeOf(buffer.timestamp) : 0);
        packet->flags |= AV_PKT_FLAG_KEY;
    }
    (void)Ask(VIDIOC_QBUF, &buffer);
    // The size is still 0 if the picture was damaged or empty or no memory was left. Its buffer
    // went back to the driver all the same, else the queue would run dry.
    return packet->size ? std::move(packet) : nullptr;
}
