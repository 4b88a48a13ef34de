#include "platform/devices/VideoSource.h"

#include "platform/filters/CodecTypes.h"
#include "platform/graph/Formats.h"

#include <algorithm>

namespace {

constexpr Time toSettle = 150 * millisecond; // of a tuner, before its signal says anything
constexpr auto patience = std::chrono::seconds(2);

// Uncompressed ones need no decoder.
Guid SubtypeOfRaw(int pixels)
{
    constexpr std::pair<AVPixelFormat, Guid> names[] = { { AV_PIX_FMT_NV12, MEDIASUBTYPE_NV12 },
        { AV_PIX_FMT_YUV420P, MEDIASUBTYPE_IYUV }, { AV_PIX_FMT_YUYV422, MEDIASUBTYPE_YUY2 },
        { AV_PIX_FMT_UYVY422, MEDIASUBTYPE_UYVY }, { AV_PIX_FMT_YVYU422, MEDIASUBTYPE_YVYU },
        { AV_PIX_FMT_BGR24, MEDIASUBTYPE_RGB24 } };
    const auto* found = std::ranges::find(names, pixels, &std::pair<AVPixelFormat, Guid>::first);
    return found == std::end(names) ? SubtypeOfPixels(AVPixelFormat(pixels)) : found->second;
}

MediaType TypeOfRaw(const AVStream& stream, bool isTelevision)
{
    const auto& track = *stream.codecpar;
    const AVPixelFormat pixels = AVPixelFormat(track.format);
    MediaType type = TypeWith<VideoInfoHeader2>(MEDIATYPE_Video, SubtypeOfRaw(pixels));
    auto& header = *type.Edit<VideoInfoHeader2>();
    header.rcSource = header.rcTarget = { 0, 0, track.width, track.height };
    if (stream.avg_frame_rate.num > 0)
        header.AvgTimePerFrame = av_rescale(second, stream.avg_frame_rate.den, stream.avg_frame_rate.num);
    header.dwPictAspectRatioX = uint32_t(isTelevision ? 4 : track.width);
    header.dwPictAspectRatioY = uint32_t(isTelevision ? 3 : track.height);
    if (track.field_order != AV_FIELD_PROGRESSIVE)
        header.dwInterlaceFlags =
            AMINTERLACE_IsInterlaced | (track.field_order == AV_FIELD_TT ? AMINTERLACE_Field1First : 0);
    auto& bitmap = header.bmiHeader;
    const bool isRgb = type.subtype == MEDIASUBTYPE_RGB24;
    bitmap.biSize = sizeof(BitmapInfoHeader);
    bitmap.biWidth = track.width;
    bitmap.biHeight = isRgb ? -track.height : track.height; // the top row comes first
    bitmap.biPlanes = 1;
    bitmap.biBitCount = uint16_t(av_get_padded_bits_per_pixel(av_pix_fmt_desc_get(pixels)));
    bitmap.biCompression = isRgb ? BI_RGB : type.subtype.a;
    bitmap.biSizeImage = uint32_t(av_image_get_buffer_size(pixels, track.width, track.height, 1));
    type.fixedSizeSamples = true;
    type.sampleSize = bitmap.biSizeImage;
    return type;
}

std::vector<MediaType> TypesFor(const AVStream& stream, bool isTelevision)
{
    if (stream.codecpar->codec_type == AVMEDIA_TYPE_DATA) {
        MediaType type;
        type.major = MEDIATYPE_Stream;
        type.subtype = stream.codecpar->codec_id == AV_CODEC_ID_MPEG2TS ? MEDIASUBTYPE_MPEG2_TRANSPORT
                                                                        : MEDIASUBTYPE_MPEG2_PROGRAM;
        return { type };
    }
    return stream.codecpar->codec_id == AV_CODEC_ID_RAWVIDEO ? std::vector { TypeOfRaw(stream, isTelevision) }
                                                             : TypesOf(stream);
}

} // namespace

std::shared_ptr<VideoSource> VideoSource::Open(const QString& path)
{
    auto card = VideoCard::Open(path);
    return card ? std::shared_ptr<VideoSource>(new VideoSource(std::move(card))) : nullptr;
}

VideoSource::VideoSource(std::unique_ptr<VideoCard> opened)
    : card(std::move(opened))
    , standards(card->Standards())
    , hasTuner(card->HasTuner())
    , pin(&AddPin("Capture", {}))
{
    choice.standard = card->Standard();
    choice.channel = choice.Plan().Lowest();
    applied = choice;
}

VideoSource::~VideoSource() { Halt(); }

std::shared_ptr<Object> VideoSource::AnsweringFor(const std::type_info& role)
{
    const bool isMissing = ((role == typeid(IAMTuner) || role == typeid(IAMTVTuner)) && !hasTuner)
        || (role == typeid(IAMAnalogVideoDecoder) && !standards)
        || (role == typeid(IAMCrossbar) && card->Inputs().size() < 2 && !hasTuner);
    return isMissing ? nullptr : LiveSource::AnsweringFor(role);
}

// ---- capturing ------------------------------------------------------------------------------------

VideoSource::Choice VideoSource::Wanted() const
{
    std::lock_guard hold(choiceLock);
    return choice;
}

bool VideoSource::Apply() { return SetUp(Wanted()); }

bool VideoSource::SetUp(const Choice& wanted)
{
    const bool isAnotherPicture = wanted.input != applied.input || wanted.standard != applied.standard;
    if (!isOpen || isAnotherPicture) { // cards refuse these while they send
        card->End();
        (void)card->ChooseInput(wanted.input);
        if (wanted.standard && wanted.standard != card->Standard())
            (void)card->ChooseStandard(wanted.standard);
    }
    if (wanted.sound >= 0 && (wanted.sound != applied.sound || isAnotherPicture))
        (void)card->ChooseSound(wanted.sound);
    if (const auto place = wanted.Plan().Kilohertz(wanted.channel); place && hasTuner)
        (void)card->Tune(*place);
    lookAt = MachineTime() + toSettle;
    applied = wanted;
    if (isOpen && !isAnotherPicture)
        return true;
    const AVStream* stream = card->Begin();
    isOpen = stream != nullptr;
    if (stream)
        pin->SetTypes(TypesFor(*stream, standards != 0));
    return isOpen;
}

void VideoSource::Capture(std::stop_token stop)
{
    while (!stop.stop_requested()) {
        const Choice wanted = Wanted();
        bool isGone = (wanted != applied || !isOpen) && !SetUp(wanted);
        if (PacketPtr packet = isGone ? nullptr : card->Read(isGone)) {
            const bool isStream = card->IsStream();
            packet->pts = isStream ? MachineTime() : packet->pts + delay;
            packet->flags |= isStream ? AV_PKT_FLAG_KEY : AV_PKT_FLAG_DISPOSABLE;
            pin->Put(std::move(packet));
        }
        if (isGone) {
            ReportLoss();
            return;
        }
        if (hasTuner && MachineTime() >= lookAt)
            Measure();
    }
}

void VideoSource::Measure()
{
    constexpr int weakest = 10; // percent: below it there is only noise
    const int strength = card->Signal();
    lookAt = MachineTime() + second;
    std::lock_guard hold(choiceLock);
    if (choice != applied)
        return;
    signal = { true, strength >= weakest, strength, 0 };
    measured.notify_all();
}

// ---- the tuner ------------------------------------------------------------------------------------

IAMTuner::TRange VideoSource::ChannelMinMax() const
{
    const ChannelPlan plan = Wanted().Plan();
    return { plan.Lowest(), plan.Highest() };
}

int VideoSource::Channel() const { return Wanted().channel; }

void VideoSource::PutChannel(int channel)
{
    std::lock_guard hold(choiceLock);
    if (!choice.Plan().Kilohertz(channel))
        return;
    choice.channel = channel;
    signal = {};
}

QString VideoSource::ChannelName(int channel) const { return Wanted().Plan().Name(channel); }

IAMTuner::TSignal VideoSource::Signal() const
{
    std::lock_guard hold(choiceLock);
    return signal;
}

bool VideoSource::TuneTo(int channel, std::stop_token stop)
{
    if (!Wanted().Plan().Kilohertz(channel))
        return false;
    PutChannel(channel);
    std::unique_lock hold(choiceLock);
    const auto end = std::chrono::steady_clock::now() + patience;
    while (!signal.IsMeasured && choice.channel == channel && !stop.stop_requested()
        && std::chrono::steady_clock::now() < end)
        measured.wait_for(hold, std::chrono::milliseconds(20));
    return signal.IsPresent && choice.channel == channel;
}

IAMTVTuner::TInputType VideoSource::InputType() const { return Wanted().isCable ? Cable : Antenna; }

// Another plan may not have the channel.
void VideoSource::ChangePlan(const std::function<void(Choice&)>& change)
{
    std::lock_guard hold(choiceLock);
    change(choice);
    if (!choice.Plan().Kilohertz(choice.channel))
        choice.channel = choice.Plan().Lowest();
    signal = {};
}

void VideoSource::PutInputType(TInputType type)
{
    ChangePlan([type](Choice& now) { now.isCable = type == Cable; });
}

int VideoSource::CountryCode() const { return Wanted().country; }

void VideoSource::PutCountryCode(int country)
{
    ChangePlan([country](Choice& now) { now.country = country; });
}

// ---- sockets and standards ------------------------------------------------------------------------

std::vector<int> VideoSource::Outputs() const
{
    std::vector<int> outputs { VideoDecoder };
    if (!card->SoundInputs().empty())
        outputs.push_back(AudioLine);
    return outputs;
}

std::vector<int> VideoSource::Inputs() const
{
    std::vector<int> inputs = card->Inputs();
    inputs.insert(inputs.end(), card->SoundInputs().begin(), card->SoundInputs().end());
    return inputs;
}

bool VideoSource::CanRoute(int output, int input) const
{
    const int pictures = int(card->Inputs().size()), all = int(Inputs().size());
    return output == 0 ? input >= 0 && input < pictures : output == 1 && input >= pictures && input < all;
}

int VideoSource::IsRoutedTo(int output) const
{
    const Choice now = Wanted();
    return output == 0 ? now.input : now.sound < 0 ? -1 : int(card->Inputs().size()) + now.sound;
}

void VideoSource::Route(int output, int input)
{
    if (!CanRoute(output, input))
        return;
    std::lock_guard hold(choiceLock);
    if (output == 0)
        choice.input = input;
    else
        choice.sound = input - int(card->Inputs().size());
}

int VideoSource::TVFormat() const { return Wanted().standard; }

void VideoSource::PutTVFormat(int format)
{
    std::lock_guard hold(choiceLock);
    if (format & standards)
        choice.standard = format;
}
