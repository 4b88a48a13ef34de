#include "video/source/Transition.h"

#include "filterbase/frames/PlaneRows.h"

#include <QRandomGenerator>

namespace {

// The side that a sliding picture comes from.
QPoint SideOf(TTransition::TEffect effect)
{
    constexpr QPoint sides[] = { { 1, 0 }, { 1, 0 }, { 0, -1 }, { 0, 1 }, { -1, -1 }, { -1, 1 }, { 1, -1 }, { 1, 1 } };
    return sides[effect - TTransition::FromRight];
}

} // namespace

void TTransition::Begin(const TPixels& shown, int chosen)
{
    effect = TEffect(chosen == Any ? QRandomGenerator::global()->bounded(int(CrossFade), int(Any)) : chosen);
    step = effect > None && effect < Any ? 0 : lastStep;
    if (IsRunning())
        previous = shown;
}

void TTransition::Draw(TPixels& frame, const TPixels& next, int speed)
{
    const int width = next.Width(), height = next.Height(), percent = step + 1;
    const int opacity = 255 - step;
    step += std::max(effect == CrossFade ? speed : speed / 2, 1);
    if (effect != CrossFade && percent >= 100)
        End();
    frame = IsRunning() && effect != CrossFade ? previous : next;
    if (!IsRunning())
        return;

    const QSize covered(width * percent / 100, height * percent / 100);
    if (effect == CrossFade) {
        BlendRowConst(reinterpret_cast<const uint8_t*>(previous.Bits()), reinterpret_cast<uint8_t*>(frame.Bits()),
            width * height * 4, uint8_t(opacity));
    } else if (effect == Grow) {
        const QPoint middle(width / 2, height / 2), half(covered.width() / 2, covered.height() / 2);
        QImage canvas = frame.Image();
        QPainter(&canvas).drawImage(QRect(middle - half, QSize(2 * half.x(), 2 * half.y())), next.Image());
    } else {
        const QPoint side = SideOf(effect);
        DrawPixels({ 0, 0, width, height }, frame, side.x() * (width - covered.width()),
            side.y() * (height - covered.height()), width, height, next, 0, 0, TDrawMode::Opaque);
    }
}
