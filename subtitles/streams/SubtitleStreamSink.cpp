#include "subtitles/streams/SubtitleStreamSink.h"

#include "filterbase/BuiltInFilters.h"
#include "platform/filters/CodecTypes.h"
#include "platform/filters/SubtitleDecoder.h"
#include "platform/graph/Formats.h"
#include "subtitles/PackedPictures.h"

#include <QStringDecoder>
#include <QtEndian>

namespace {

constexpr std::pair<Guid, TSubtitleKind> kinds[] = {
    { MEDIASUBTYPE_UTF8, TSubtitleKind::Utf8 },
    { MEDIASUBTYPE_SSA, TSubtitleKind::Ssa },
    { MEDIASUBTYPE_ASS, TSubtitleKind::Ass },
    { "{370689E7-B226-4F67-978D-F10BC1A9C6AE}"_guid, TSubtitleKind::Ass2 },
    { MEDIASUBTYPE_USF, TSubtitleKind::Usf },
    { "{76C421C4-DB89-42EC-936E-A9FBC1794714}"_guid, TSubtitleKind::Ssf },
    { MEDIASUBTYPE_VOBSUB, TSubtitleKind::VobSub },
};

// The kind of samples that need no decoder.
std::optional<TSubtitleKind> PlainKindOf(const MediaType& type)
{
    constexpr Guid withoutCode = "{00000000-0000-0010-8000-00AA00389B71}"_guid;
    if ((type.major == MEDIATYPE_Text && type.subtype == GUID_NULL) || type.subtype == withoutCode)
        return TSubtitleKind::Text;
    for (const auto& [subtype, kind] : kinds) {
        if (type.major == MEDIATYPE_Subtitle && type.subtype == subtype)
            return kind;
    }
    return {};
}

QByteArray UpToZero(QByteArrayView bytes)
{
    return bytes.first(std::ranges::find(bytes, '\0') - bytes.begin()).toByteArray();
}

QString WideUpToZero(QByteArrayView bytes)
{
    const QString text = QStringDecoder(QStringDecoder::Utf16LE)(bytes);
    return text.left(text.indexOf(QChar(0)));
}

int Ms(double time) { return int(std::lround(std::clamp(time / millisecond, -1e9, 1.5e9))); }

// Each record is a type of 16 bits, a size, and so many bytes. One that is cut short ends the walk.
template <class Size, class Visit> void ForEachRecord(QByteArrayView records, Visit visit)
{
    constexpr qsizetype head = 2 + sizeof(Size);
    while (records.size() >= head) {
        const qsizetype size = qFromLittleEndian<Size>(records.data() + 2);
        if (size > records.size() - head)
            return;
        visit(qFromLittleEndian<uint16_t>(records.data()), records.sliced(head, size));
        records = records.sliced(head + size);
    }
}

} // namespace

TSubtitleStreamSink::TSubtitleStreamSink(const TFilterContext& context)
    : RendererFilter("in")
    , receiver(context.Subtitles)
{
}

TSubtitleStreamSink::~TSubtitleStreamSink() = default;

Guid TSubtitleStreamSink::ClassId() const { return CLSID_CaptionRenderFilter; }

bool TSubtitleStreamSink::AcceptsInput(const MediaType& type) const
{
    return type.major == MEDIATYPE_Subtitle || PlainKindOf(type);
}

Result TSubtitleStreamSink::SetInputType(const MediaType& type)
{
    info = { this, PlainKindOf(type).value_or(TSubtitleKind::Unreadable) };
    resendInfo = true;
    decoder.reset();
    if (info.Kind == TSubtitleKind::Unreadable && HasDecoder(type)) {
        decoder = std::make_unique<SubtitleDecoder>(type);
        info.Kind = decoder->GivesPictures() ? TSubtitleKind::Pictures : TSubtitleKind::Utf8;
    }
    const auto* format = type.As<SubtitleInfo>();
    if (!format)
        return S_OK;
    const QByteArrayView block = type.format;
    QByteArray language = UpToZero({ format->IsoLang, sizeof format->IsoLang });
    if (const auto* more = type.As<SubtitleTrackInfo>(); more && format->dwOffset >= sizeof *more) {
        info.Flags = more->Flags;
        if (const QByteArray tag = UpToZero({ more->LanguageTag, sizeof more->LanguageTag }); !tag.isEmpty())
            language = tag;
    }
    if (language != "und")
        info.TrackName = QString::fromLatin1(language);
    const QString title = WideUpToZero(block.sliced(offsetof(SubtitleInfo, TrackName), sizeof format->TrackName));
    if (!title.isEmpty())
        info.TrackName += u'(' + title + u')';
    if (!decoder && format->dwOffset >= sizeof(SubtitleInfo) && format->dwOffset < block.size())
        info.Header = UpToZero(block.sliced(format->dwOffset));
    return S_OK;
}

void TSubtitleStreamSink::PostStreamInfo()
{
    if (receiver && Input().IsConnected() && std::exchange(resendInfo, false))
        receiver->Receive(info);
}

void TSubtitleStreamSink::NewSegment(Time, Time, double)
{
    if (decoder)
        decoder->Reset();
    resendInfo = true;
    PostStreamInfo();
}

Result TSubtitleStreamSink::Receive(SampleRef sample)
{
    if (!receiver)
        return S_OK;
    const QByteArrayView bytes(sample->Data().data(), qsizetype(sample->Length()));
    if (info.Kind == TSubtitleKind::Unreadable && (bytes.startsWith("GAB1") || bytes.startsWith("GAB2"))) {
        info.Kind = TSubtitleKind::Text; // of the files that an AVI film carries, libavformat knows only some
        receiver->Receive(info);
    }
    PostStreamInfo();
    if (info.Kind == TSubtitleKind::Unreadable)
        return S_FALSE;
    if (decoder) {
        ReceiveDecoded(std::move(sample));
        return S_OK;
    }
    const auto inMedia = [&](Time time) { return Ms(double(Input().SegmentStart()) + double(time) * Input().Rate()); };
    const int start = inMedia(sample->start.value_or(0)), stop = sample->stop ? inMedia(*sample->stop) : -1;
    constexpr qsizetype gabHead = 5;

    if (info.Kind == TSubtitleKind::VobSub)
        receiver->Receive(TSubtitleBitmapMsg { this, bytes.toByteArray(), start, stop });
    else if (info.Kind != TSubtitleKind::Text && info.Kind != TSubtitleKind::Ssf)
        receiver->Receive(TSubtitleTextMsg { this, {}, UpToZero(bytes), start, stop });
    else if (bytes.size() >= gabHead && bytes.startsWith("GAB1"))
        ReadGab1(bytes.sliced(gabHead));
    else if (bytes.size() >= gabHead && bytes.startsWith("GAB2"))
        ReadGab2(bytes.sliced(gabHead));
    else if (info.Kind == TSubtitleKind::Text)
        receiver->Receive(TSubtitleTextMsg { this, {}, UpToZero(bytes), start, stop });
    return S_OK;
}

void TSubtitleStreamSink::ReceiveDecoded(SampleRef sample)
{
    const auto shown = decoder->Decode(std::move(sample), Input().SegmentStart(), Input().Rate());
    if (!shown)
        return;
    const int start = Ms(double(shown->start)), stop = shown->stop ? Ms(double(*shown->stop)) : -1;
    if (info.Kind == TSubtitleKind::Pictures)
        receiver->Receive(TSubtitleBitmapMsg { this, PackPictures(*shown), start, stop });
    else
        receiver->Receive(TSubtitleTextMsg { this, shown->text.isEmpty() ? " " : shown->text, {}, start, stop });
}

void TSubtitleStreamSink::ReadGab1(QByteArrayView records)
{
    constexpr int narrowLine = 1, wideLine = 3, timesSize = 8;
    ForEachRecord<uint16_t>(records, [&](int type, QByteArrayView record) {
        if ((type != narrowLine && type != wideLine) || record.size() < timesSize)
            return;
        const QByteArrayView text = record.sliced(timesSize);
        receiver->Receive(TSubtitleTextMsg { this, type == wideLine ? WideUpToZero(text) : QString(),
            type == narrowLine ? UpToZero(text) : QByteArray(), Ms(qFromLittleEndian<uint32_t>(record.data())),
            Ms(qFromLittleEndian<uint32_t>(record.data() + 4)) });
    });
}

void TSubtitleStreamSink::ReadGab2(QByteArrayView records)
{
    constexpr int trackName = 2, wholeFile = 4;
    QString name;
    ForEachRecord<uint32_t>(records, [&](int type, QByteArrayView record) {
        if (type == trackName)
            name = WideUpToZero(record);
        else if (type == wholeFile)
            receiver->Receive(TSubtitleFileMsg { this, name, record.toByteArray() });
    });
}
