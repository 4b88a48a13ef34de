#include "forms/information/AboutPictures.h"

#include "filterbase/frames/FrameConvert.h"
#include "filterbase/pictures/Pixels.h"
#include "widgets/Look.h"

#include <QPainterPath>
#include <QRandomGenerator>
#include <QtMath>

namespace {

constexpr QSize pictureSize(96, 72);
constexpr int pictureCount = 7;

// `angle`: degrees to the right of straight down.
void DrawBeam(QPainter& painter, QPointF lamp, double length, double angle, double spread, QColor light)
{
    constexpr int veils = 6; // one over the other, for a soft edge
    QRadialGradient fading(lamp, length);
    light.setAlpha(200 / veils);
    fading.setColorAt(0, light);
    light.setAlpha(0);
    fading.setColorAt(1, light);
    for (int veil = 1; veil <= veils; veil++) {
        const double opening = spread * (0.5 + 0.5 * veil / veils);
        QPainterPath cone(lamp);
        cone.arcTo(lamp.x() - length, lamp.y() - length, 2 * length, 2 * length, 270 + angle - opening / 2, opening);
        painter.fillPath(cone, fading);
    }
}

// Half a disc under its line.
void DrawLamp(QPainter& painter, QPointF place, double radius, QColor light)
{
    const double thickness = std::max(1.0, radius / 8);
    painter.fillRect(QRectF(place.x() - 1.6 * radius, place.y() - thickness, 3.2 * radius, thickness), Look::Quiet);
    QPainterPath half(place);
    half.arcTo(place.x() - radius, place.y() - radius, 2 * radius, 2 * radius, 180, 180);
    painter.fillPath(half, light);
}

// Each has one lamp more than the one before it.
QImage DrawnPicture(int lamps)
{
    QImage picture(pictureSize, QImage::Format_RGB32);
    picture.fill(Look::Plate);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    const double room = double(picture.width()) / lamps;
    for (int i = 0; i < lamps; i++) {
        const QPointF place(room * (i + 0.5), 14 + 16 * (i % 2));
        DrawBeam(painter, place, picture.height(), 0, 90.0 / std::sqrt(lamps), Look::Lamp);
        DrawLamp(painter, place, 22 / std::pow(lamps, 0.6), Look::Lamp);
    }
    return picture;
}

} // namespace

THiddenPicture::THiddenPicture(QWidget* parent)
    : QWidget(parent)
    , picture(std::make_unique<TPlanarImage>(pictureSize.width(), pictureSize.height()))
{
    setFixedSize(181, 137);
    setCursor(Qt::CrossCursor);
    ChoosePicture();
}

THiddenPicture::~THiddenPicture() = default;

void THiddenPicture::ChoosePicture()
{
    const QImage drawn = DrawnPicture(1 + QRandomGenerator::global()->bounded(pictureCount));
    ConvertFrameToYV12Image(*picture, drawn.width(), drawn.height(), drawn.constBits(), drawn.width(), formatRGB32);
    wholeLuma.assign(picture->PlaneY, picture->PlaneY + picture->Width * picture->Height);
    std::fill_n(picture->PlaneY, wholeLuma.size(), 0);
    update();
}

void THiddenPicture::showEvent(QShowEvent*) { timer.start(300, this); }

void THiddenPicture::timerEvent(QTimerEvent*)
{
    if (!isPressed)
        ChoosePicture();
}

void THiddenPicture::mousePressEvent(QMouseEvent* event)
{
    isPressed = true;
    mouseMoveEvent(event);
}

void THiddenPicture::mouseMoveEvent(QMouseEvent* event)
{
    constexpr int reach = 5;
    const QPoint middle(event->pos().x() * picture->Width / width(), event->pos().y() * picture->Height / height());
    const QRect touched = QRect(middle, middle).adjusted(-reach, -reach, reach, reach) & QRect({}, pictureSize);
    for (int y = touched.top(); y <= touched.bottom(); y++) {
        for (int x = touched.left(); x <= touched.right(); x++) {
            const size_t at = size_t(y * picture->Width + x);
            const int distance = std::max(2, (QPoint(x, y) - middle).manhattanLength());
            picture->PlaneY[at] = uint8_t(std::min<int>(wholeLuma[at], wholeLuma[at] / distance + picture->PlaneY[at]));
        }
    }
    update();
}

void THiddenPicture::paintEvent(QPaintEvent*)
{
    TPixels pixels(picture->Width, picture->Height);
    ConvertYV12ImageToFrame(*picture, picture->Width, picture->Height, pixels.Bits(), picture->Width, formatRGB32);
    pixels.Blur(2);
    for (uint32_t& pixel : std::span(pixels.Bits(), wholeLuma.size()))
        pixel |= 0xFF000000;
    QPainter painter(this);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.drawImage(rect(), pixels.Image());
}

TLampAnimation::TLampAnimation(QWidget* parent)
    : QWidget(parent)
    , light(Look::Lamp)
{
    setMouseTracking(true);
    setAttribute(Qt::WA_OpaquePaintEvent);
    clock.start();
}

void TLampAnimation::KeyProcess(QChar key)
{
    light = key == u' ' ? QColor(Look::Lamp) : QColor::fromHsv(key.unicode() * 47 % 360, 170, 245);
}

void TLampAnimation::showEvent(QShowEvent*) { timer.start(33, this); }

void TLampAnimation::timerEvent(QTimerEvent*)
{
    const double swing = 28 * std::sin(double(clock.elapsed()) / 1600);
    angle += (aim.value_or(swing) - angle) / 8;
    update();
}

void TLampAnimation::mouseMoveEvent(QMouseEvent* event)
{
    const QPointF way = event->position() - LampPlace();
    aim = std::clamp(qRadiansToDegrees(std::atan2(way.x(), way.y())), -70.0, 70.0);
}

void TLampAnimation::paintEvent(QPaintEvent*)
{
    constexpr double spread = 44;
    constexpr int motes = 260;
    QPainter painter(this);
    painter.fillRect(rect(), Qt::black);
    painter.setRenderHint(QPainter::Antialiasing);
    DrawBeam(painter, LampPlace(), 1.2 * height(), angle, spread, light);

    // The same dust in every picture; where it has sunk to follows from the time.
    QRandomGenerator dust(1);
    const double seconds = double(clock.elapsed()) / 1000;
    painter.setPen(Qt::NoPen);
    for (int i = 0; i < motes; i++) {
        const double across = dust.generateDouble(), down = dust.generateDouble(), weight = dust.generateDouble();
        const QPointF place(across * width() + 12 * std::sin(seconds / 2 + i),
            std::fmod(down + seconds * (0.01 + weight / 40), 1) * height());
        const QPointF way = place - LampPlace();
        const double off = std::abs(qRadiansToDegrees(std::atan2(way.x(), way.y())) - angle);
        QColor lit = light.lighter(130);
        lit.setAlphaF(float(std::max(0.06, 1 - off / (spread / 2))));
        painter.setBrush(lit);
        painter.drawEllipse(place, 0.6 + weight, 0.6 + weight);
    }
    DrawLamp(painter, LampPlace(), height() / 12.0, light);
}
