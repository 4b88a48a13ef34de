#include "platform/devices/CaptionSource.h"

#include "platform/graph/Formats.h"
#include "platform/text/FileName.h"

#include <fcntl.h>
#include <linux/videodev2.h>
#include <poll.h>
#include <sys/ioctl.h>
#include <unistd.h>

#include <array>
#include <cerrno>
#include <cstring>

namespace {

constexpr int mostDevices = 16;

// Cards have a file for pictures and another for these lines.
std::optional<v4l2_capability> LookAt(int file)
{
    v4l2_capability about {};
    return file >= 0 && ioctl(file, VIDIOC_QUERYCAP, &about) >= 0 ? std::optional(about) : std::nullopt;
}

int OpenDevice(const QString& path) { return open(NativeName(path).constData(), O_RDWR | O_NONBLOCK | O_CLOEXEC); }

bool TakesCaptions(int file)
{
    // The driver writes back the services it will really deliver, so success alone isn't enough:
    // the caption bit must still be set.
    v4l2_format format {};
    format.type = V4L2_BUF_TYPE_SLICED_VBI_CAPTURE;
    format.fmt.sliced.service_set = V4L2_SLICED_CAPTION_525;
    return ioctl(file, VIDIOC_S_FMT, &format) >= 0 && format.fmt.sliced.service_set & V4L2_SLICED_CAPTION_525;
}

MediaType BytePairs()
{
    MediaType type;
    type.major = MEDIATYPE_AUXLine21Data;
    type.subtype = "{6E8D4A22-310C-11D0-B79A-00AA003767A7}"_guid;
    return type;
}

} // namespace

std::shared_ptr<CaptionSource> CaptionSource::OpenFor(const QString& videoDevice, Time delay)
{
    const int video = OpenDevice(videoDevice);
    const auto card = LookAt(video);
    if (video >= 0)
        close(video);
    // Without an answer from the picture device there is nothing to compare with, and the loop
    // doesn't run. VBI numbers needn't match video numbers, hence the search by bus and card name.
    for (int i = 0; card && i < mostDevices; i++) {
        const int file = OpenDevice(QStringLiteral("/dev/vbi%1").arg(i));
        const auto found = LookAt(file);
        const bool isSame = found && std::memcmp(found->bus_info, card->bus_info, sizeof card->bus_info) == 0
            && std::memcmp(found->card, card->card, sizeof card->card) == 0;
        // From here the source owns the file and closes it in its destructor.
        if (isSame && TakesCaptions(file))
            return std::shared_ptr<CaptionSource>(new CaptionSource(file, delay));
        if (file >= 0)
            close(file);
    }
    return nullptr;
}

CaptionSource::CaptionSource(int file, Time delay)
    : file(file)
    , delay(delay)
    , pin(AddPin("VBI", { BytePairs() }))
{
}

CaptionSource::~CaptionSource()
{
    // Capture uses the file, so it must have ended before the file is closed.
    Halt();
    close(file);
}

void CaptionSource::Capture(std::stop_token stop)
{
    constexpr int aMoment = 50; // ms
    constexpr uint32_t captionLine = 21;
    std::array<v4l2_sliced_vbi_data, 64> lines;
    while (!stop.stop_requested()) {
        pollfd ready { file, POLLIN, 0 };
        // The short wait lets a stop request be noticed within about 50 ms. A timeout gives size
        // 0, and a failed read other than ENODEV just leads to the next round.
        const ssize_t size = poll(&ready, 1, aMoment) > 0 ? read(file, lines.data(), sizeof lines) : 0;
        if (size < 0 && errno == ENODEV)
            return; // the picture's source says it
        for (size_t i = 0; size > 0 && i < size_t(size) / sizeof lines[0]; i++) {
            const auto& line = lines[i];
            const bool isCaption = line.id == V4L2_SLICED_CAPTION_525 && line.field == 0 && line.line == captionLine;
            PacketPtr packet(av_packet_alloc());
            if (!isCaption || av_new_packet(packet.get(), 2) < 0)
                continue;
            std::memcpy(packet->data, line.data, 2);
            // Captions get the picture's delay too, so that both stay together.
            packet->pts = MachineTime() + delay;
            // LivePin::Put holds back packets without this flag while it waits for a beginning,
            // and a pair can begin at any time.
            packet->flags |= AV_PKT_FLAG_KEY;
            pin.Put(std::move(packet));
        }
    }
}
