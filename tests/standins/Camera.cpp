// A camera or a TV card. Its "device.txt":
//     name Stand-in TV card
//     pictures YUYV 320 240 25          or MJPG; or MPEG, which is read as a stream
//     input tuner Television            in their order; or "composite", "svideo"
//     sound Television                  sockets for sound, of a card that has some
//     standard NTSC_M
//     stream program                    of MPEG, where it isn't a transport stream
// Raw pictures that are shown in turn: "input1.yuv" of the second input, "175250.yuv" of a channel (its picture carrier
// in kHz). Where there are none the picture is black, without a signal. "captions.608": two bytes a picture.
#include "tests/standins/StandIn.h"

#include <linux/videodev2.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <mutex>
#include <sstream>
#include <thread>

namespace {

using Clock = std::chrono::steady_clock;

constexpr struct {
    const char* Name;
    v4l2_std_id Bits;
} standards[] = { { "NTSC_M", V4L2_STD_NTSC_M }, { "PAL_B", V4L2_STD_PAL_B }, { "PAL_I", V4L2_STD_PAL_I },
    { "SECAM_L", V4L2_STD_SECAM_L } };

struct TInput {
    std::string Kind, Name;
};

// What all who have opened it share.
struct TCard {
    explicit TCard(std::string place)
        : Folder(std::move(place))
        , About(ReadAbout(Folder))
    {
        std::istringstream(ValueOf(About, "pictures")) >> Format >> Width >> Height >> Rate;
        const auto [from, to] = About.equal_range("input");
        for (auto row = from; row != to; ++row) {
            TInput input;
            std::istringstream text(row->second);
            text >> input.Kind >> std::ws;
            std::getline(text, input.Name);
            Inputs.push_back(input);
        }
        if (Inputs.empty())
            Inputs.push_back({ "camera", "Camera" });
        const auto [first, last] = About.equal_range("standard");
        for (auto row = first; row != last; ++row) {
            for (const auto& one : standards)
                Standards |= row->second == one.Name ? one.Bits : 0;
        }
        Standard = Standards & (~Standards + 1);
    }

    bool IsStream() const { return Format == "MPEG"; }
    bool IsProgram() const { return ValueOf(About, "stream") == "program"; }
    uint32_t Code() const
    {
        return v4l2_fourcc(uint32_t(Format[0]), uint32_t(Format[1]), uint32_t(Format[2]), uint32_t(Format[3]));
    }
    size_t PictureBytes() const { return size_t(Width) * size_t(Height) * (Format == "YUYV" ? 2 : 3); }
    bool HasTuner() const { return Inputs[size_t(Input)].Kind == "tuner"; }
    std::string File() const // that is shown
    {
        const uint32_t kilohertz = Frequency * 125 / 2; // the tuner counts in 62.5 kHz
        return Folder + '/' + (HasTuner() ? std::to_string(kilohertz) : "input" + std::to_string(Input))
            + (IsStream()              ? IsProgram() ? ".mpg" : ".ts"
                    : Format == "MJPG" ? ".mjpeg"
                                       : ".yuv");
    }

    const std::string Folder;
    const TAbout About;
    std::string Format = "YUYV";
    int Width = 320, Height = 240, Rate = 25;
    std::vector<TInput> Inputs;
    v4l2_std_id Standards = 0;

    std::mutex Lock; // guards what follows
    int Input = 0;
    uint32_t Sound = 0;
    v4l2_std_id Standard = 0;
    uint32_t Frequency = 0;
    bool IsStreaming = false;
};

std::shared_ptr<TCard> CardOf(const std::string& folder)
{
    static std::mutex lock;
    static std::map<std::string, std::shared_ptr<TCard>> cards;
    std::lock_guard hold(lock);
    auto& card = cards[folder];
    if (!card)
        card = std::make_shared<TCard>(folder);
    return card;
}

template <size_t size, class Byte> void Write(Byte (&to)[size], const std::string& text)
{
    std::copy_n(text.begin(), std::min(text.size(), size - 1), to);
}

class TCamera : public TStandIn {
public:
    TCamera(std::shared_ptr<TCard> card, int memory)
        : card(std::move(card))
        , memory(memory)
    {
    }
    ~TCamera() override { StopStreaming(); }

    int Command(unsigned long request, void* given) override
    {
        while (Exists(card->Folder + "/stuck"))
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
        if (Exists(card->Folder + "/gone"))
            return -ENODEV;
        std::lock_guard hold(card->Lock);
        switch (request) {
        case VIDIOC_QUERYCAP: {
            auto& about = *static_cast<v4l2_capability*>(given) = {};
            Write(about.driver, "standin");
            Write(about.card, ValueOf(card->About, "name"));
            about.device_caps = V4L2_CAP_VIDEO_CAPTURE | (card->IsStream() ? V4L2_CAP_READWRITE : V4L2_CAP_STREAMING);
            if (std::any_of(card->Inputs.begin(), card->Inputs.end(), [](auto& one) { return one.Kind == "tuner"; }))
                about.device_caps |= V4L2_CAP_TUNER;
            about.capabilities = about.device_caps | V4L2_CAP_DEVICE_CAPS;
            return 0;
        }
        case VIDIOC_ENUMINPUT: {
            auto& input = *static_cast<v4l2_input*>(given);
            if (input.index >= card->Inputs.size())
                return -EINVAL;
            const TInput& one = card->Inputs[input.index];
            Write(input.name, one.Name);
            input.type = one.Kind == "tuner" ? V4L2_INPUT_TYPE_TUNER : V4L2_INPUT_TYPE_CAMERA;
            input.std = card->Standards;
            return 0;
        }
        case VIDIOC_G_INPUT:
            *static_cast<int*>(given) = card->Input;
            return 0;
        case VIDIOC_S_INPUT:
            if (const int input = *static_cast<int*>(given); input >= 0 && size_t(input) < card->Inputs.size())
                card->Input = input;
            else
                return -EINVAL;
            return 0;
        case VIDIOC_ENUMAUDIO:
        case VIDIOC_S_AUDIO:
        case VIDIOC_G_AUDIO: {
            auto& sound = *static_cast<v4l2_audio*>(given);
            auto [row, end] = card->About.equal_range("sound");
            if (request == VIDIOC_G_AUDIO)
                sound.index = card->Sound;
            if (sound.index >= uint32_t(std::distance(row, end)))
                return -EINVAL;
            std::advance(row, sound.index);
            Write(sound.name, row->second);
            if (request == VIDIOC_S_AUDIO)
                card->Sound = sound.index;
            return 0;
        }
        case VIDIOC_G_STD:
            *static_cast<v4l2_std_id*>(given) = card->Standard;
            return card->Standards ? 0 : -ENODATA;
        case VIDIOC_S_STD:
            if (!(*static_cast<v4l2_std_id*>(given) & card->Standards))
                return -EINVAL;
            card->Standard = *static_cast<v4l2_std_id*>(given) & card->Standards;
            return 0;
        case VIDIOC_ENUMSTD: {
            auto& standard = *static_cast<v4l2_standard*>(given);
            uint32_t index = 0;
            for (const auto& one : standards) {
                if (one.Bits & card->Standards && index++ == standard.index) {
                    standard.id = one.Bits;
                    Write(standard.name, one.Name);
                    standard.frameperiod = { 1, uint32_t(card->Rate) };
                    return 0;
                }
            }
            return card->Standards ? -EINVAL : -ENODATA;
        }
        case VIDIOC_G_TUNER: {
            auto& tuner = *static_cast<v4l2_tuner*>(given);
            if (!card->HasTuner())
                return -EINVAL;
            Write(tuner.name, "Television");
            tuner.type = V4L2_TUNER_ANALOG_TV;
            tuner.rangelow = 44 * 16;
            tuner.rangehigh = 958 * 16;
            tuner.signal = Exists(card->File()) ? 0xFFFF : 0;
            return 0;
        }
        case VIDIOC_G_FREQUENCY:
            static_cast<v4l2_frequency*>(given)->frequency = card->Frequency;
            return card->HasTuner() ? 0 : -EINVAL;
        case VIDIOC_S_FREQUENCY:
            card->Frequency = static_cast<const v4l2_frequency*>(given)->frequency;
            return card->HasTuner() ? 0 : -EINVAL;
        case VIDIOC_ENUM_FMT: {
            auto& format = *static_cast<v4l2_fmtdesc*>(given);
            if (format.index || format.type != V4L2_BUF_TYPE_VIDEO_CAPTURE)
                return -EINVAL;
            format.pixelformat = card->Code();
            format.flags = card->IsStream() ? V4L2_FMT_FLAG_COMPRESSED : 0;
            return 0;
        }
        case VIDIOC_ENUM_FRAMESIZES: {
            auto& size = *static_cast<v4l2_frmsizeenum*>(given);
            if (size.index || size.pixel_format != card->Code())
                return -EINVAL;
            size.type = V4L2_FRMSIZE_TYPE_DISCRETE;
            size.discrete = { uint32_t(card->Width), uint32_t(card->Height) };
            return 0;
        }
        case VIDIOC_ENUM_FRAMEINTERVALS: {
            auto& interval = *static_cast<v4l2_frmivalenum*>(given);
            if (interval.index)
                return -EINVAL;
            interval.type = V4L2_FRMIVAL_TYPE_DISCRETE;
            interval.discrete = { 1, uint32_t(card->Rate) };
            return 0;
        }
        case VIDIOC_G_FMT:
        case VIDIOC_S_FMT:
        case VIDIOC_TRY_FMT: {
            auto& format = *static_cast<v4l2_format*>(given);
            if (format.type != V4L2_BUF_TYPE_VIDEO_CAPTURE)
                return -EINVAL;
            format.fmt.pix = {};
            format.fmt.pix.width = uint32_t(card->Width);
            format.fmt.pix.height = uint32_t(card->Height);
            format.fmt.pix.pixelformat = card->Code();
            format.fmt.pix.field = V4L2_FIELD_NONE;
            format.fmt.pix.bytesperline = card->Format == "YUYV" ? uint32_t(card->Width) * 2 : 0;
            format.fmt.pix.sizeimage = uint32_t(card->PictureBytes());
            return 0;
        }
        case VIDIOC_G_CTRL:
        case VIDIOC_S_CTRL: {
            auto& control = *static_cast<v4l2_control*>(given);
            const int sent = card->IsProgram() ? V4L2_MPEG_STREAM_TYPE_MPEG2_PS : V4L2_MPEG_STREAM_TYPE_MPEG2_TS;
            if (!card->IsStream() || control.id != V4L2_CID_MPEG_STREAM_TYPE)
                return -EINVAL;
            if (request == VIDIOC_S_CTRL)
                return control.value == sent ? 0 : -ERANGE;
            control.value = sent;
            return 0;
        }
        case VIDIOC_G_PARM:
        case VIDIOC_S_PARM: {
            auto& capture = static_cast<v4l2_streamparm*>(given)->parm.capture;
            capture = {};
            capture.capability = V4L2_CAP_TIMEPERFRAME;
            capture.timeperframe = { 1, uint32_t(card->Rate) };
            return 0;
        }
        default:
            return TakeBufferCommand(request, given);
        }
    }

    long Read(void* to, size_t size) override
    {
        if (Exists(card->Folder + "/gone"))
            return -ENODEV;
        std::lock_guard hold(card->Lock);
        Follow();
        auto* next = static_cast<uint8_t*>(to);
        size_t left = size;
        for (; stream && left >= stream->PacketSize() && stream->Available(); left -= stream->PacketSize())
            next = std::copy_n(stream->Next(), stream->PacketSize(), next);
        return !card->IsStream() ? -EINVAL : left == size ? -EAGAIN : long(size - left);
    }

    bool HasMore() const override
    {
        if (Exists(card->Folder + "/gone"))
            return true;
        std::lock_guard hold(card->Lock);
        if (card->IsStream())
            const_cast<TCamera*>(this)->Follow();
        return card->IsStream() ? stream && stream->Available()
                                : isOn && !queue.empty() && Clock::now() >= DueAt(shown);
    }

private:
    int TakeBufferCommand(unsigned long request, void* given)
    {
        switch (request) {
        case VIDIOC_REQBUFS: {
            auto& wanted = *static_cast<v4l2_requestbuffers*>(given);
            if (wanted.memory != V4L2_MEMORY_MMAP || card->IsStream())
                return -EINVAL;
            if (Exists(card->Folder + "/busy") || (card->IsStreaming && !isOn))
                return -EBUSY;
            count = std::min(wanted.count, 32U);
            wanted.count = count;
            queue.clear();
            return ftruncate(memory, off_t(Stride() * count)) ? -ENOMEM : 0;
        }
        case VIDIOC_QUERYBUF:
        case VIDIOC_QBUF: {
            auto& buffer = *static_cast<v4l2_buffer*>(given);
            if (buffer.index >= count)
                return -EINVAL;
            buffer.length = uint32_t(card->PictureBytes());
            buffer.m.offset = uint32_t(buffer.index * Stride());
            if (request == VIDIOC_QBUF)
                queue.push_back(buffer.index);
            return 0;
        }
        case VIDIOC_STREAMON:
            isOn = card->IsStreaming = true;
            began = Clock::now();
            shown = 1;
            return 0;
        case VIDIOC_STREAMOFF:
            isOn = card->IsStreaming = false;
            queue.clear();
            return 0;
        case VIDIOC_DQBUF:
            return TakePicture(*static_cast<v4l2_buffer*>(given));
        default:
            return -ENOTTY;
        }
    }

    int TakePicture(v4l2_buffer& buffer)
    {
        if (!isOn)
            return -EINVAL;
        const auto now = Clock::now();
        if (queue.empty() || now < DueAt(shown))
            return -EAGAIN;
        while (now >= DueAt(shown + 1)) { // nobody took it in time
            shown++;
            sequence++;
        }
        const size_t size = card->PictureBytes();
        buffer.index = queue.front();
        queue.erase(queue.begin());
        buffer.bytesused = buffer.length = uint32_t(size);
        buffer.m.offset = uint32_t(buffer.index * Stride());
        buffer.sequence = sequence++;
        buffer.field = V4L2_FIELD_NONE;
        buffer.flags = V4L2_BUF_FLAG_TIMESTAMP_MONOTONIC;
        const auto due = std::chrono::duration_cast<std::chrono::microseconds>(DueAt(shown).time_since_epoch()).count();
        buffer.timestamp = { due / 1'000'000, due % 1'000'000 };

        // The picture follows the machine's clock: a flash at the beginning of a second can be compared with a sound
        // then.
        const auto picture = Picture(size_t(due * card->Rate / 1'000'000));
        buffer.bytesused = uint32_t(picture.size());
        shown++;
        return pwrite(memory, picture.data(), picture.size(), off_t(buffer.m.offset)) >= 0 ? 0 : -EIO;
    }

    std::vector<uint8_t> Picture(size_t number) const
    {
        const auto file = ReadWhole(card->File());
        std::vector<size_t> begins; // and the end of the last
        const size_t size = card->PictureBytes();
        for (size_t at = 0; file && at + 3 <= file->size(); at++) {
            const uint8_t* const byte = file->data() + at;
            const bool isStart = byte[0] == 0xFF && byte[1] == 0xD8 && byte[2] == 0xFF;
            if (card->Format == "MJPG" ? isStart : at % size == 0)
                begins.push_back(at);
            at += card->Format == "MJPG" ? 0 : size - 1;
        }
        if (begins.empty()) { // black; of YUYV luminance comes first
            std::vector<uint8_t> black(size, 128);
            for (size_t i = 0; i < black.size(); i += 2)
                black[i] = 16;
            return black;
        }
        begins.push_back(file->size());
        const size_t chosen = number % (begins.size() - 1);
        return { file->data() + begins[chosen], file->data() + begins[chosen + 1] };
    }

    void Follow()
    {
        const std::string file = card->File();
        if (streamed != file)
            stream = Exists(file) ? std::make_unique<TPacedStream>(ReadWhole(file)) : nullptr;
        streamed = file;
    }

    void StopStreaming()
    {
        std::lock_guard hold(card->Lock);
        if (isOn)
            card->IsStreaming = false;
    }

    size_t Stride() const { return (card->PictureBytes() + 4095) / 4096 * 4096; }
    Clock::time_point DueAt(int64_t picture) const
    {
        return began + std::chrono::microseconds(picture * 1'000'000 / card->Rate);
    }

    const std::shared_ptr<TCard> card;
    const int memory;
    uint32_t count = 0, sequence = 0;
    std::vector<uint32_t> queue;
    bool isOn = false;
    Clock::time_point began;
    int64_t shown = 0;
    std::unique_ptr<TPacedStream> stream;
    std::string streamed;
};

// The lines behind the picture, as the kernel slices them.
class TCaptions : public TStandIn {
public:
    explicit TCaptions(std::shared_ptr<TCard> card)
        : card(std::move(card))
    {
    }

    int Command(unsigned long request, void* given) override
    {
        if (Exists(card->Folder + "/gone"))
            return -ENODEV;
        if (request == VIDIOC_QUERYCAP) {
            auto& about = *static_cast<v4l2_capability*>(given) = {};
            Write(about.card, ValueOf(card->About, "name"));
            about.device_caps = V4L2_CAP_SLICED_VBI_CAPTURE | V4L2_CAP_READWRITE;
            about.capabilities = about.device_caps | V4L2_CAP_DEVICE_CAPS;
            return 0;
        }
        if (request != VIDIOC_S_FMT && request != VIDIOC_G_FMT && request != VIDIOC_TRY_FMT)
            return -ENOTTY;
        auto& format = *static_cast<v4l2_format*>(given);
        if (format.type != V4L2_BUF_TYPE_SLICED_VBI_CAPTURE)
            return -EINVAL;
        format.fmt.sliced.service_set = V4L2_SLICED_CAPTION_525;
        format.fmt.sliced.io_size = sizeof(v4l2_sliced_vbi_data);
        return 0;
    }

    long Read(void* to, size_t size) override
    {
        if (Exists(card->Folder + "/gone"))
            return -ENODEV;
        if (size < sizeof(v4l2_sliced_vbi_data))
            return -EINVAL;
        const auto bytes = ReadWhole(card->Folder + "/captions.608");
        if (!bytes || bytes->size() < 2 || !HasMore())
            return -EAGAIN;
        v4l2_sliced_vbi_data line {};
        line.id = V4L2_SLICED_CAPTION_525;
        line.line = 21;
        std::copy_n(bytes->data() + taken++ % (bytes->size() / 2) * 2, 2, line.data);
        std::memcpy(to, &line, sizeof line);
        return sizeof line;
    }
    bool HasMore() const override
    {
        return Clock::now() >= began + std::chrono::microseconds(int64_t(taken) * 1'000'000 / card->Rate);
    }

private:
    const std::shared_ptr<TCard> card;
    const Clock::time_point began = Clock::now();
    size_t taken = 0;
};

} // namespace

std::shared_ptr<TStandIn> OpenCamera(const std::string& folder, int memory)
{
    return std::make_shared<TCamera>(CardOf(folder), memory);
}

std::shared_ptr<TStandIn> OpenCaptions(const std::string& folder)
{
    return Exists(folder + "/captions.608") ? std::make_shared<TCaptions>(CardOf(folder)) : nullptr;
}
