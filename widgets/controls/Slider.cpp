/*
 * Keeps the values of one or more thumbs and draws them over a ruler, with all geometry worked out
 * as if the slider lay flat. Turn maps that flat space to the widget for painting, and its inverse
 * brings the mouse back into it. Keys, drags and the repeat timer all end in SetThumb, which
 * clamps the value, repaints and calls Changed only if something is different. ThumbPlace and
 * ValueAt are each other's counterpart, so a change to one needs the same in the other.
 */
#include "widgets/controls/Slider.h"

#include "core/texts/Placeholders.h"
#include "widgets/Look.h"

namespace {

constexpr int repeatEvery = 400; // ms
constexpr int pointsDepth = 4;

QImage BuiltInImage(TSlider::TImage flatSlot)
{
    const bool isThumb = flatSlot == TSlider::ImageHThumb;
    QImage picture(isThumb ? QSize(22, 18) : QSize(16, 4), QImage::Format_ARGB32_Premultiplied);
    picture.fill(0);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    const auto draw = [&](QRect place, QRgb color) {
        painter.setBrush(QColor(color));
        painter.drawRoundedRect(place, 2, 2);
    };
    // Two frames of 11 pixels side by side, at rest and pressed; ThumbSize halves the width again.
    if (isThumb) {
        draw({ 0, 0, 11, 18 }, Look::Quiet);
        draw({ 11, 0, 11, 18 }, Look::Lamp);
    } else {
        draw(picture.rect(), flatSlot == TSlider::ImageHRuler ? Look::Line : Look::Lamp);
    }
    return picture;
}

QImage WithoutKey(const QImage& picture)
{
    QImage keyed = picture.convertToFormat(QImage::Format_ARGB32);
    // The key is read before any pixel is replaced, and only exact matches become transparent.
    const QRgb key = keyed.pixel(keyed.rect().bottomRight());
    for (int y = 0; y < keyed.height(); y++) {
        auto* row = reinterpret_cast<QRgb*>(keyed.scanLine(y));
        std::replace(row, row + keyed.width(), key, QRgb(0));
    }
    return keyed;
}

} // namespace

TSlider::TSlider(QWidget* parent, Qt::Orientation orientation)
    : QWidget(parent)
    , orientation(orientation)
{
    setFocusPolicy(Qt::StrongFocus);
    setMouseTracking(true);
    // Fills all six slots with built-in pictures, since the sizes of thumb and ruler are taken
    // from them.
    for (int slot = ImageHThumb; slot <= ImageVRulerSel; slot++)
        SetImage(TImage(slot), {});
}

QSize TSlider::sizeHint() const { return orientation == Qt::Horizontal ? QSize(140, 40) : QSize(40, 140); }

void TSlider::SetImage(TImage slot, const QImage& picture)
{
    QImage& kept = images[slot];
    if (picture.isNull()) {
        kept = BuiltInImage(TImage(slot % ImageVThumb));
    } else if (slot < ImageVThumb) {
        kept = WithoutKey(picture);
    } else { // an upright thumb's frames stand side by side too, and are turned one by one
        // NumThumbStates is read here, so it has to be set before an upright thumb's picture. Two
        // frames of 18 by 11 come in as 36 by 11 and are kept as 22 by 18; Turn sets them upright
        // again when they are drawn.
        const int frames = slot == ImageVThumb ? NumThumbStates : 1, width = picture.width() / frames;
        const QImage keyed = WithoutKey(picture);
        kept = QImage(picture.height() * frames, width, QImage::Format_ARGB32_Premultiplied);
        kept.fill(0);
        QPainter painter(&kept);
        for (int i = 0; i < frames; i++)
            painter.drawImage(i * picture.height(), 0,
                keyed.copy(i * width, 0, width, picture.height()).transformed(QTransform().rotate(90)));
    }
    update();
}

const QImage& TSlider::Image(TImage flatSlot) const
{
    return images[flatSlot + (orientation == Qt::Vertical ? ImageVThumb : 0)];
}

void TSlider::SetEdgeSize(int size)
{
    // With a ruler picture 16 pixels wide, 7 is the largest edge that leaves a middle.
    if (size >= 0 && 2 * size < Image(ImageHRuler).width())
        edgeSize = size;
    update();
}

void TSlider::SetOrientation(Qt::Orientation newOrientation)
{
    orientation = newOrientation;
    updateGeometry();
    update();
}

// ---- values ---------------------------------------------------------------------------------------

void TSlider::SetRange(int least, int most)
{
    if (least > most)
        return;
    minValue = least;
    maxValue = most;
    // Pulls each thumb into the new range; Changed is called for those that had to move.
    for (size_t i = 0; i < thumbs.size(); i++)
        SetThumb(i, thumbs[i].Value);
    update();
}

void TSlider::SetThumb(size_t index, int value)
{
    value = std::clamp(value, minValue, maxValue);
    if (std::exchange(thumbs[index].Value, value) == value)
        return;
    update();
    Changed();
}

void TSlider::Changed()
{
    if (OnChange)
        OnChange();
}

// Lands on multiples of the increment, not on the old value plus the increment: with 10, a step up
// from 37 gives 40. SetThumb stops it at the ends of the range.
void TSlider::Step(int direction) { SetValue(increment * (Value() / increment + direction)); }

// ---- places ---------------------------------------------------------------------------------------

QTransform TSlider::Turn() const
{
    // Upright, the flat x runs from the bottom to the top: at a height of 140, flat (10, 4) is (4,
    // 130) in the widget.
    return orientation == Qt::Horizontal ? QTransform() : QTransform().translate(0, height()).rotate(-90);
}

QPoint TSlider::Flat(const QMouseEvent& event) const { return Turn().inverted().map(event.position().toPoint()); }

QSize TSlider::ThumbSize() const
{
    const QImage& thumb = Image(ImageHThumb);
    return { thumb.width() / std::clamp(NumThumbStates, 1, 2), thumb.height() };
}

QRect TSlider::ThumbPlace(int value) const
{
    const QSize size = ThumbSize();
    // The thumb's left edge has only the length less its own width to move in. With a length of
    // 140, a thumb of 11 and values from 0 to 100, 50 lies at 64. Doubles keep the span of a very
    // wide range from overflowing.
    const double range = std::max(Length() - size.width(), 0), span = double(maxValue) - minValue;
    const int left = span > 0 ? int(std::nearbyint(range * (double(value) - minValue) / span)) : 0;
    // Centres the thumb on a ruler that is thicker; a thinner ruler is centred on the thumb by
    // paintEvent.
    return { QPoint(left, std::max(Image(ImageHRuler).height() - size.height(), 0) / 2), size };
}

int TSlider::ValueAt(int position) const
{
    const int range = Length() - ThumbSize().width();
    if (range <= 0)
        return minValue;
    // Over a way of 129 pixels and values from 0 to 100, position 70 gives 54. Without Smooth that
    // becomes 50 at an increment of 10, counted from minValue.
    const auto above = int64_t(std::nearbyint(std::clamp(position, 0, range) * (double(maxValue) - minValue) / range));
    return int(minValue + (Smooth ? above : increment * (above / increment)));
}

bool TSlider::IsWithinLimits() const
{
    const QSize parent = parentWidget() ? parentWidget()->size() : size();
    const std::pair<int, int> limits[] = { { LimitLeft, x() }, { LimitTop, y() }, { LimitWidth, width() },
        { LimitHeight, height() }, { LimitParentWidth, parent.width() }, { LimitParentHeight, parent.height() } };
    return std::ranges::all_of(limits, [](auto limit) { return limit.first <= 0 || limit.second >= limit.first; });
}

// ---- keys and mouse -------------------------------------------------------------------------------

void TSlider::keyPressEvent(QKeyEvent* event)
{
    const bool isFlat = orientation == Qt::Horizontal;
    // Key 0 matches none of the branches, so the event is ignored and goes on to the parent. The
    // keypad's own modifier is let through for its arrows.
    const int key = (event->modifiers() & ~Qt::KeypadModifier) || !IsWithinLimits() ? 0 : event->key();
    if (key == Qt::Key_Home)
        SetValue(minValue);
    else if (key == Qt::Key_End)
        SetValue(maxValue);
    else if (key == (isFlat ? Qt::Key_Right : Qt::Key_Up))
        Step(1);
    else if (key == (isFlat ? Qt::Key_Left : Qt::Key_Down))
        Step(-1);
    else
        event->ignore();
}

int TSlider::SideOf(QPoint mouse) const
{
    const QRect thumb = ThumbPlace(Value());
    return mouse.x() > thumb.right() ? 1 : mouse.x() < thumb.left() ? -1 : 0;
}

void TSlider::mousePressEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton || !IsWithinLimits()) {
        event->ignore();
        return;
    }
    lastMouse = Flat(*event);
    for (size_t i = thumbs.size(); i-- > 0;) { // the later one lies on top
        if (const QRect place = ThumbPlace(thumbs[i].Value); place.contains(lastMouse)) {
            tracked = i;
            // Where in the thumb it was gripped; mouseMoveEvent subtracts it, so that the thumb
            // doesn't jump to the mouse.
            grabOffset = lastMouse.x() - place.left();
            update();
            if (OnStartTracking)
                OnStartTracking();
            return;
        }
    }
    // A press beside the thumbs steps the first one towards the mouse, at once and then by the
    // timer.
    if ((heldSide = SideOf(lastMouse))) {
        Step(heldSide);
        repeat.start(repeatEvery, this);
    }
}

void TSlider::mouseMoveEvent(QMouseEvent* event)
{
    lastMouse = Flat(*event);
    if (tracked)
        SetThumb(*tracked, ValueAt(lastMouse.x() - grabOffset));
    const auto isUnder = [this](const TSliderThumb& thumb) { return ThumbPlace(thumb.Value).contains(lastMouse); };
    setCursor(IsWithinLimits() && (tracked || std::ranges::any_of(thumbs, isUnder)) ? Qt::PointingHandCursor
                                                                                    : Qt::ArrowCursor);
}

void TSlider::mouseReleaseEvent(QMouseEvent*)
{
    repeat.stop();
    update();
    // The drag is already over when OnStopTracking is called, and a release without one calls
    // nothing.
    if (std::exchange(tracked, std::nullopt) && OnStopTracking)
        OnStopTracking();
}

void TSlider::timerEvent(QTimerEvent*)
{
    // Stops stepping once the thumb has reached or passed the mouse, so it doesn't swing to and
    // fro. The timer runs on until the release, and steps follow again if the mouse moves further
    // on.
    if (SideOf(lastMouse) == heldSide)
        Step(heldSide);
}

// ---- painting -------------------------------------------------------------------------------------

void TSlider::DrawRuler(QPainter& painter, const QImage& source, int top) const
{
    // SetImage may have brought a narrower picture since the edge was set, so it is limited again
    // here.
    const int edge = std::min(edgeSize, (source.width() - 1) / 2), middle = source.width() - 2 * edge;
    const auto draw = [&](int left, int from, int length) {
        if (length > 0)
            painter.drawImage(left, top, source, from, 0, length, source.height());
    };
    draw(0, 0, edge);
    int left = edge;
    // A length of 140 with a picture of 16 and edges of 2 takes eleven middles of 12 and gets to
    // 134. The last 6 pixels then come from the picture's right end, part of a middle and the edge
    // in one piece.
    for (; middle > 0 && left + middle <= Length() - edge; left += middle)
        draw(left, edge, middle);
    draw(left, source.width() - (Length() - left), Length() - left);
}

void TSlider::DrawPoints(QPainter& painter, const QRect& area) const
{
    constexpr int leastGap = 3;
    const int64_t span = int64_t(maxValue) - minValue, range = Length() - ThumbSize().width();
    if (span <= 0 || range <= 0)
        return;
    // The smallest multiple of the increment that keeps ticks about three pixels apart, by a
    // division that rounds up. For a span of 1000 over 129 pixels and an increment of 10 it is 30,
    // as 20 would leave only 2.6 pixels.
    const int64_t step = increment * ((leastGap * span - 1) / (range * increment) + 1);
    const auto draw = [&](int64_t value) {
        const QRect thumb = ThumbPlace(int(value));
        const bool isEnd = value == minValue || value == maxValue;
        painter.fillRect(thumb.left() + thumb.width() / 2, area.top(), 1, pointsDepth - !isEnd, QColor(Look::Dim));
    };
    for (int64_t value = minValue; value < maxValue; value += step)
        draw(value);
    // Drawn by itself, because the steps needn't hit the upper end.
    draw(maxValue);
}

void TSlider::paintEvent(QPaintEvent*)
{
    if (!IsWithinLimits())
        return;
    QPainter painter(this);
    if (!Transparent)
        painter.fillRect(rect(), palette().window());
    if (ShowFocus && hasFocus()) {
        painter.setPen(QPen(QColor(Look::Dim), 1, Qt::DotLine));
        painter.drawRect(rect().adjusted(2, 2, -3, -3));
    }
    const QSize thumb = ThumbSize();
    const int thickness = Image(ImageHRuler).height(), rulerTop = std::max(thumb.height() - thickness, 0) / 2;
    const QRect points(0, std::max(thumb.height(), thickness) + 1, Length(), pointsDepth);
    // Called before the painter is turned, so the owner draws in the widget's own coordinates and
    // gets the area mapped to them.
    if (ShowPoints && OnDrawPoints)
        OnDrawPoints(painter, Turn().mapRect(points));

    painter.setTransform(Turn());
    painter.setOpacity(isEnabled() ? 1 : 0.4);
    DrawRuler(painter, Image(ImageHRuler), rulerTop);
    if (ShowSelRuler) {
        // The selected ruler is laid out over the full length and cut off at the first thumb's
        // middle, so its pattern stays put while the thumb moves.
        painter.setClipRect(0, rulerTop, ThumbPlace(Value()).center().x(), Image(ImageHRulerSel).height());
        DrawRuler(painter, Image(ImageHRulerSel), rulerTop);
        painter.setClipping(false);
    }
    if (ShowPoints && !OnDrawPoints)
        DrawPoints(painter, points);
    // Later thumbs are painted over earlier ones; mousePressEvent searches backwards to match.
    for (size_t i = 0; i < thumbs.size(); i++) {
        const QPoint frame(tracked == i && NumThumbStates > 1 ? thumb.width() : 0, 0);
        painter.drawImage(ThumbPlace(thumbs[i].Value).topLeft(), Image(ImageHThumb), QRect(frame, thumb));
    }
}

// ---- two thumbs -----------------------------------------------------------------------------------

TLevelSlider::TLevelSlider(QWidget* parent, QLabel* tntLabel, const QString& format, double devider)
    : TSlider(parent)
    , tntLabel(tntLabel)
    , devider(devider)
{
    // The second thumb must exist before the format is set: setting a dynamic property sends an
    // event at once, and WriteLabel then reads Value2.
    thumbs.emplace_back();
    setProperty("Format", format);
}

void TLevelSlider::Changed()
{
    TSlider::Changed();
    WriteLabel();
}

bool TLevelSlider::event(QEvent* event)
{
    if (event->type() == QEvent::DynamicPropertyChange)
        WriteLabel();
    return TSlider::event(event);
}

void TLevelSlider::WriteLabel()
{
    // The pointer turns null when the label is deleted, and a divisor of 0 leaves the text as it
    // is.
    if (tntLabel && devider != 0)
        tntLabel->setText(FillPlaceholders(property("Format").toString(),
            { TPlaceholderValue(Value() / devider), TPlaceholderValue(Value2() / devider) }));
}
