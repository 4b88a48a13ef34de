#include "video/source/PictureFiles.h"

#include "platform/text/FileName.h"
#include "platform/text/Files.h"
#include "platform/text/FolderNames.h"

#include <QImageReader>

#include <chrono>
#include <cmath>
#include <semaphore>

namespace {

constexpr QSize smallestFrame(16, 16), largestFrame(8192, 8192);

// Gives nothing more once nobody wants it.
class TWantedFile : public QFile {
public:
    explicit TWantedFile(std::stop_token unwanted)
        : unwanted(std::move(unwanted))
    {
    }

protected:
    qint64 readData(char* to, qint64 most) override
    {
        return unwanted.stop_requested() ? -1 : QFile::readData(to, most);
    }

private:
    const std::stop_token unwanted;
};

// A JPEG that is given up is still made to its end, in grey, and many at once fill the memory and hold up each other.
// So two are made at a time, and what is given up before its turn isn't begun. Two whose disk hangs never end: then the
// others begin after a second.
class TPermit {
public:
    explicit TPermit(const std::stop_token& unwanted)
    {
        using namespace std::chrono_literals;
        const auto end = std::chrono::steady_clock::now() + 1s;
        while (!isMine && !unwanted.stop_requested() && std::chrono::steady_clock::now() < end)
            isMine = permits.try_acquire_for(20ms);
    }
    ~TPermit()
    {
        if (isMine)
            permits.release();
    }
    TPermit(const TPermit&) = delete;

private:
    static inline std::counting_semaphore<> permits { 2 };
    bool isMine = false;
};

bool IsFilm(QFile& file)
{
    const QByteArray head = file.peek(4096);
    if (head.startsWith("\x89PNG")) // https://www.w3.org/TR/png-3/#acTL-chunk
        return head.left(head.indexOf("IDAT")).contains("acTL");
    if (!head.startsWith("GIF"))
        return head.startsWith("RIFF") || head.mid(4, 4) == "ftyp";
    const int pictures = QImageReader(&file).imageCount();
    file.seek(0);
    return pictures > 1;
}

// In megabytes, 0 for none. Qt 6.4 allows half as many as later ones, and a photo of 45 megapixels needs more.
int LimitOfReader()
{
    static const int limit = [] {
        constexpr int later = 256;
        if (const int usual = QImageReader::allocationLimit(); usual > 0 && usual < later)
            QImageReader::setAllocationLimit(later);
        return QImageReader::allocationLimit();
    }();
    return limit;
}

// Larger photos are decoded smaller. JPEG can be decoded in fewer eighths of its size, of which the reader may take one
// more than it is asked for.
QSize SizeWithinLimit(QSize size)
{
    const int megabytes = LimitOfReader();
    const double share = std::sqrt(megabytes * double(1 << 18) / (double(size.width()) * size.height()));
    return megabytes <= 0 || share >= 1 ? size : size * (std::max(int(share * 8) - 1, 1) / 8.0);
}

// The reader can do it too, but in memory of its own.
TPixels Turned(const QImage& picture, bool clockwise)
{
    TPixels result(picture.height(), picture.width());
    QImage canvas = result.Image();
    QPainter painter(&canvas);
    painter.setCompositionMode(QPainter::CompositionMode_Source);
    painter.translate(clockwise ? picture.height() : 0, clockwise ? 0 : picture.width());
    painter.rotate(clockwise ? 90 : -90);
    painter.drawImage(0, 0, picture);
    return result;
}

QRect Fitted(QSize picture, QSize frame)
{
    const double ratio = double(picture.height()) / picture.width();
    QSize size(frame.width(), int(std::lrint(frame.width() * ratio)));
    if (size.height() > frame.height())
        size = { int(std::lrint(frame.height() / ratio)), frame.height() };
    size = size.expandedTo({ 1, 1 });
    return { QPoint((frame.width() - size.width()) / 2, (frame.height() - size.height()) / 2), size };
}

} // namespace

bool IsPictureName(const QString& name)
{
    static const QStringList extensions { ".JPG", ".JPEG", ".BMP", ".PNG", ".GIF" }; // long lists are asked about
    return extensions.contains(ExtensionOfFile(name), Qt::CaseInsensitive);
}

QStringList CollectPictures(const QString& folder)
{
    QStringList found;
    for (const FolderName& entry : NamesIn(folder)) {
        if (IsPictureName(entry.Name) && entry.MayBeFile())
            found += entry.Name;
    }
    return found;
}

bool IsFilmInDisguise(const QString& name, std::stop_token unwanted)
{
    TWantedFile file(std::move(unwanted));
    return OpenFile(file, name, QIODevice::ReadOnly) && IsFilm(file);
}

TPixels LoadPicture(const QString& name, QSize frame, bool fills, std::stop_token unwanted)
{
    TWantedFile file(unwanted);
    const auto entry = LookAt(name);
    if (!entry || entry->Size == 0 || !OpenFile(file, name, QIODevice::ReadOnly) || IsFilm(file)) // a pipe has no size
        return {};
    QImageReader reader(&file); // it has a limit on memory
    reader.setDecideFormatFromContent(true);
    reader.setAutoTransform(true);

    const QImageIOHandler::Transformations turn = reader.transformation();
    const QSize size = reader.size(), readable = SizeWithinLimit(size);
    if (readable != size)
        reader.setScaledSize(readable);

    const TPermit permit(unwanted);
    if (unwanted.stop_requested())
        return {};

    // Memory that the reader takes itself costs more time than decoding a large photo, so it's offered the result's.
    TPixels direct;
    QImage picture;
    bool isTurned = false;
    if (readable == size && size == AllowedFrame(size) && reader.imageFormat() == QImage::Format_RGB32) {
        direct.SetSize(size.width(), size.height());
        picture = direct.Image();
        isTurned = turn == QImageIOHandler::TransformationRotate90 || turn == QImageIOHandler::TransformationRotate270;
        reader.setAutoTransform(!isTurned);
    }
    if (!reader.read(&picture) || unwanted.stop_requested()) // what a JPEG lacks comes grey
        return {};
    if (isTurned) {
        direct = Turned(picture, turn == QImageIOHandler::TransformationRotate90);
        picture = direct.Image();
    }
    if (!frame.isEmpty())
        return FitPicture(picture, frame, fills);
    if (picture.constBits() == reinterpret_cast<const uchar*>(direct.Bits()) && picture.width() == direct.Width())
        return direct;
    const QSize own = picture.size();
    return FitPicture(picture, AllowedFrame(own.scaled(own.boundedTo(largestFrame), Qt::KeepAspectRatio)));
}

QSize AllowedFrame(QSize size) { return size.expandedTo(smallestFrame).boundedTo(largestFrame); }

TPixels FitPicture(const QImage& picture, QSize frame, bool fills)
{
    TPixels result(frame.width(), frame.height());
    QImage canvas = result.Image();
    canvas.fill(Qt::black);
    const QRect place = fills ? canvas.rect() : Fitted(picture.size(), frame);
    QPainter(&canvas).drawImage(
        place.topLeft(), picture.scaled(place.size(), Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
    return result;
}
