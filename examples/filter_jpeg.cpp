// A decoder: Motion JPEG, by what Qt has for photos.
#include "vantorel/filters.h"

#include <QImage>

VTL_FILTER_MODULE

namespace {

constexpr Guid classOfDecoder = "{3E6D1B52-8C0F-4B7A-A1E9-64D0C2F75A18}"_guid;
constexpr Guid jpeg = SubtypeOf("MJPG");

class TDecoder : public TransformFilter {
public:
    Guid ClassId() const override { return classOfDecoder; }

protected:
    bool AcceptsInput(const MediaType& type) const override
    {
        return type.major == MEDIATYPE_Video && type.subtype == jpeg && BitmapOf(type);
    }

    std::vector<MediaType> OutputTypes() const override
    {
        const QSize size = PictureSizeOf(Input().Type());
        MediaType type = TypeWith<VideoInfoHeader>(MEDIATYPE_Video, MEDIASUBTYPE_RGB32);
        auto& header = *type.Edit<VideoInfoHeader>();
        header.AvgTimePerFrame = FrameTimeOf(Input().Type());
        header.bmiHeader.biSize = sizeof(BitmapInfoHeader);
        header.bmiHeader.biWidth = size.width();
        header.bmiHeader.biHeight = -size.height(); // the highest row comes first
        header.bmiHeader.biPlanes = 1;
        header.bmiHeader.biBitCount = 32;
        header.bmiHeader.biSizeImage = uint32_t(size.width() * size.height() * 4);
        return { type };
    }

    // Pictures may be held for a while further down, so there is more than one buffer.
    std::shared_ptr<Allocator> DecideAllocator(std::shared_ptr<Allocator> offered) override
    {
        constexpr int pictures = 4;
        return offered ? offered : std::make_shared<Allocator>(pictures, 0);
    }

    Result Receive(SampleRef coded) override
    {
        const std::span<std::byte> bytes = coded->Data();
        const QImage picture = QImage::fromData(reinterpret_cast<const uchar*>(bytes.data()), int(bytes.size()))
                                   .convertToFormat(QImage::Format_RGB32);
        if (picture.size() != PictureSizeOf(Input().Type()))
            return S_OK; // a broken one is left out
        const size_t size = size_t(picture.sizeInBytes());
        SampleRef decoded = Output().GetBuffer(size);
        if (!decoded)
            return S_FALSE; // the stream has stopped
        static_cast<SampleProperties&>(*decoded) = *coded;
        decoded->type.reset(); // that of the connection
        memcpy(decoded->Buffer().data(), picture.constBits(), size);
        decoded->SetLength(size);
        return Output().Deliver(std::move(decoded));
    }
};

} // namespace

Result DllRegisterServer(FilterTable& table)
{
    RegisteredFilter filter;
    filter.classId = classOfDecoder;
    filter.name = QStringLiteral("JPEG by Qt");
    filter.merit = MERIT_NORMAL;
    filter.pins = { { false, { { MEDIATYPE_Video, jpeg } } }, { true, { { MEDIATYPE_Video, MEDIASUBTYPE_RGB32 } } } };
    filter.create = [] { return std::make_shared<TDecoder>(); };
    table.Register(std::move(filter));
    return S_OK;
}
