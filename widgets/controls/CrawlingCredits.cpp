#include "widgets/controls/CrawlingCredits.h"

#include <QRandomGenerator>

constexpr int stepEvery = 75; // ms
constexpr int deepest = 255;

TCrawlingCredits::TCrawlingCredits(QWidget* parent)
    : QWidget(parent)
{
    setAttribute(Qt::WA_OpaquePaintEvent);
    SetLines({});
    SetStarNum(100);
}

void TCrawlingCredits::SetActive(bool active)
{
    isActive = active;
    isActive&& isVisible() ? timer.start(stepEvery, this) : timer.stop();
}

void TCrawlingCredits::SetStarNum(int count)
{
    if (count <= 10)
        return;
    QRandomGenerator& random = *QRandomGenerator::global();
    stars.resize(size_t(count));
    for (TStar& star : stars)
        star = { random.bounded(-512, 512), random.bounded(-512, 512), random.bounded(-deepest, deepest + 1) };
}

void TCrawlingCredits::showEvent(QShowEvent*)
{
    position = height();
    SetActive(isActive);
}

void TCrawlingCredits::timerEvent(QTimerEvent*)
{
    for (TStar& star : stars)
        star.Z = star.Z - starsSpeed < -deepest ? deepest : star.Z - starsSpeed;
    position -= scrollSpeed;
    if (position + (property("Lines").toStringList().size() - 1) * fontMetrics().height() < 1)
        position = height();
    update();
}

// The lines darken towards the top.
QImage TCrawlingCredits::FlatText() const
{
    QImage text(size(), QImage::Format_RGB32);
    text.fill(Qt::black);
    QPainter painter(&text);
    painter.setFont(font());
    const int lineHeight = fontMetrics().height();
    for (int top = position; const QString& line : property("Lines").toStringList()) {
        if (top >= 1 && top <= height()) {
            const int grey = std::min(top, 255);
            painter.setPen(QColor(grey, grey, grey));
            painter.drawText(QRect(0, top, width(), lineHeight), Qt::AlignHCenter | Qt::TextSingleLine, line);
        }
        top += lineHeight;
    }
    return text;
}

void TCrawlingCredits::paintEvent(QPaintEvent*)
{
    constexpr int distance = 100;
    QPainter painter(this);
    painter.fillRect(rect(), Qt::black);
    for (const auto& [x, y, z] : stars) {
        const int grey = (255 - z) & 255, depth = z + deepest + 1;
        painter.setPen(QColor(grey, grey, grey));
        painter.drawEllipse(width() / 2 + x * distance / depth, height() / 2 + y * distance / depth, 2, 2);
    }
    const QImage text = FlatText();
    painter.setCompositionMode(QPainter::CompositionMode_Lighten);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    for (int y = 1; y < height(); y++) {
        const double narrowed = double(width()) * y / height();
        painter.drawImage(QRectF((width() - narrowed) / 2, y, narrowed, 1), text, QRectF(0, y, width(), 1));
    }
}
