#include "sources/frames/AVI2DTSTransform.h"

#include "filterbase/BuiltInFilters.h"
#include "platform/graph/Formats.h"
#include "sources/frames/FrameWrapping.h"

#include <algorithm>

namespace {

constexpr uint16_t ac3Tag = 0x2000, dtsTag = 0x2001;
constexpr size_t pieceSize = 2013; // what a pack of a disc has room for

// Where the first frame begins; 0 without any.
size_t FirstFrameIn(std::span<const std::byte> bytes, bool isDts)
{
    constexpr unsigned char ac3[] = { 0x0B, 0x77 }, dts[] = { 0x7F, 0xFE, 0x80, 0x01 };
    const auto syncWord =
        std::as_bytes(isDts ? std::span<const unsigned char>(dts) : std::span<const unsigned char>(ac3));
    const auto found = std::ranges::search(bytes, syncWord);
    return found.empty() ? 0 : size_t(found.begin() - bytes.begin());
}

} // namespace

Guid TAVI2DTSTransform::ClassId() const { return CLSID_AVI2DTSTransform; }

bool TAVI2DTSTransform::AcceptsInput(const MediaType& type) const
{
    const uint16_t tag = WaveTagOf(type);
    const bool isOther = Output().IsConnected() && Input().IsConnected() && tag != WaveTagOf(*Input().SharedType());
    return type.major == MEDIATYPE_Audio && (tag == ac3Tag || tag == dtsTag) && type.subtype == SubtypeOf(tag)
        && !isOther; // the decoder below was chosen for the one
}

bool TAVI2DTSTransform::IsDts() const { return WaveTagOf(*Input().SharedType()) == dtsTag; }

std::vector<MediaType> TAVI2DTSTransform::OutputTypes() const
{
    if (!Input().IsConnected())
        return {};
    constexpr size_t extraOfAc3 = 5;
    const MediaType taken = Input().Type();
    const auto* in = taken.As<WaveFormat>();
    MediaType type = TypeWith<WaveFormat>(
        MEDIATYPE_Audio, IsDts() ? MEDIASUBTYPE_DTS : MEDIASUBTYPE_DOLBY_AC3, IsDts() ? 0 : extraOfAc3);
    auto* out = type.Edit<WaveFormat>();
    out->wFormatTag = IsDts() ? WAVE_FORMAT_PCM : ac3Tag;
    out->nChannels = in && in->nChannels ? in->nChannels : 6;
    out->nSamplesPerSec = in && in->nSamplesPerSec ? in->nSamplesPerSec : 48000;
    if (!IsDts()) {
        out->cbSize = extraOfAc3;
        type.format[qsizetype(sizeof(WaveFormat))] = 1; // the bytes stand as the published format has them
    }
    return WrappedTypesOf(type);
}

bool TAVI2DTSTransform::AcceptsOutput(const MediaType& type) const
{
    return IsWrapping(type.major) && type.subtype == (IsDts() ? MEDIASUBTYPE_DTS : MEDIASUBTYPE_DOLBY_AC3);
}

// Two of them would only hand the sound round.
Result TAVI2DTSTransform::CheckConnect(Pin& pin, Pin& other)
{
    return other.filter.ClassId() == ClassId() ? E_INVALIDARG : TransformFilter::CheckConnect(pin, other);
}

Result TAVI2DTSTransform::Receive(SampleRef sample)
{
    if (sample->Length() == 0)
        return S_OK;
    if (Output().SharedType()->major == MEDIATYPE_Audio) { // with all that the splitter says about it
        sample->type = Output().SharedType();
        return Output().Deliver(std::move(sample));
    }
    const std::span<const std::byte> all = sample->Data();
    if (all.size() <= mostInPacket)
        return DeliverPiece(*sample, all, 0);
    for (size_t at = 0; at < all.size(); at += pieceSize) {
        const auto piece = all.subspan(at, std::min(pieceSize, all.size() - at));
        SampleProperties properties = *sample;
        if (at > 0) {
            properties.start = properties.stop = {};
            properties.discontinuity = false;
        } else if (sample->start && sample->stop) {
            properties.stop = *sample->start + (*sample->stop - *sample->start) * Time(piece.size()) / Time(all.size());
        }
        if (const Result result = DeliverPiece(properties, piece, FirstFrameIn(piece, IsDts())); result != S_OK)
            return result;
    }
    return S_OK;
}

Result TAVI2DTSTransform::DeliverPiece(
    const SampleProperties& properties, std::span<const std::byte> piece, size_t firstFrame)
{
    const auto type = Output().SharedType();
    const QByteArray head = WrappingOf(type->major, IsDts(), piece.size(), firstFrame);
    const size_t size = size_t(head.size()) + piece.size();
    SampleRef out = Output().GetBuffer(size);
    if (!out)
        return S_FALSE;
    static_cast<SampleProperties&>(*out) = properties;
    out->type = type;
    out->SetLength(size);
    const auto to = out->Buffer();
    std::ranges::copy(std::as_bytes(std::span(head.constData(), size_t(head.size()))), to.begin());
    std::ranges::copy(piece, to.begin() + head.size());
    return Output().Deliver(std::move(out));
}
