#include "subtitles/PackedPictures.h"

#include "platform/filters/SubtitleDecoder.h"
#include "subtitles/VobSubTrack.h"

#include <QDataStream>
#include <QIODevice>

constexpr qsizetype mostBytes = 4 << 20;

static int64_t NumberOf(const QString& reference)
{
    bool isNumber = false;
    const int64_t number = QStringView(reference).mid(1).toLongLong(&isNumber, 16);
    return isNumber ? number : -1;
}

QByteArray PackPictures(const ShownSubtitle& shown)
{
    constexpr int quickly = 1;
    if (shown.pictures.empty())
        return {};
    QByteArray plain;
    QDataStream out(&plain, QIODevice::WriteOnly);
    out << shown.frame << qint32(shown.pictures.size());
    for (const auto& [place, image, isForced] : shown.pictures) {
        out << place << isForced << image.colorTable();
        for (int y = 0; y < image.height(); y++)
            out.writeRawData(reinterpret_cast<const char*>(image.constScanLine(y)), image.width());
    }
    return qCompress(plain, quickly);
}

ShownSubtitle UnpackPictures(const QByteArray& packed)
{
    const QByteArray plain = qUncompress(packed);
    QDataStream in(plain);
    ShownSubtitle shown;
    qint32 count = 0;
    in >> shown.frame >> count;
    for (; count > 0; count--) {
        auto& [place, image, isForced] = shown.pictures.emplace_back();
        QList<QRgb> colors;
        in >> place >> isForced >> colors;
        image = QImage(place.size(), QImage::Format_Indexed8);
        image.setColorTable(colors);
        for (int y = 0; y < image.height(); y++)
            in.readRawData(reinterpret_cast<char*>(image.scanLine(y)), image.width());
    }
    return shown;
}

QString TPackedPictures::Add(const QByteArray& packed)
{
    kept.push_back(packed);
    bytes += packed.size();
    for (; bytes > mostBytes && kept.size() > 1; first++) {
        bytes -= kept.front().size();
        kept.pop_front();
    }
    return PictureReference(first + std::ssize(kept) - 1);
}

QByteArray TPackedPictures::Find(const QString& reference) const
{
    const int64_t index = NumberOf(reference) - first;
    return index >= 0 && index < std::ssize(kept) ? kept[size_t(index)] : QByteArray();
}
