#include "widgets/Notices.h"

#include "core/Browser.h"
#include "widgets/controls/CaptionBar.h"

#include <QScreen>

namespace {

constexpr int slideEvery = 25; // ms

// The task bar is where the work area is cut most.
Qt::Edge TaskBarSide(const QScreen& screen)
{
    const QRect whole = screen.geometry(), work = screen.availableGeometry();
    const std::pair<int, Qt::Edge> cuts[] = { { whole.bottom() - work.bottom(), Qt::BottomEdge },
        { work.top() - whole.top(), Qt::TopEdge }, { work.left() - whole.left(), Qt::LeftEdge },
        { whole.right() - work.right(), Qt::RightEdge } };
    return std::ranges::max_element(cuts, {}, [](auto cut) { return cut.first; })->second;
}

class TVTLMSNPopUp : public QWidget {
public:
    TVTLMSNPopUp(const TNotice& notice, QRect place, Qt::Edge side)
        : QWidget(
            nullptr, Qt::ToolTip | Qt::FramelessWindowHint | Qt::WindowDoesNotAcceptFocus | Qt::WindowStaysOnTopHint)
        , notice(notice)
        , place(place)
        , side(side)
    {
        setObjectName("VTLMSNPopUp");
        setAttribute(Qt::WA_DeleteOnClose);
        setAttribute(Qt::WA_ShowWithoutActivating);
        setMouseTracking(true);
        connect(&slide, &QTimer::timeout, this,
            [this] { SlideTo(shown + direction * std::max(this->notice.ScrollSpeed, 1)); });
        slide.start(slideEvery);
        SlideTo(notice.AllowScroll ? 1 : Depth());
        show();
    }

protected:
    void paintEvent(QPaintEvent*) override
    {
        QPainter painter(this);
        painter.translate(place.topLeft() - pos());
        const QRect all(QPoint(), place.size());
        PaintBackground(painter, all);
        painter.drawImage(notice.IconLeft, notice.IconTop, notice.IconBitmap);
        painter.fillRect(0, all.height() - 3, all.width(), 3, QColor(Look::Lamp));
        painter.setPen(QColor(Look::Line));
        painter.drawRect(all.adjusted(0, 0, -1, -1));

        QFont bold = font(), underlined = font();
        bold.setBold(true);
        underlined.setUnderline(true);
        const int left = notice.IconBitmap.isNull() ? 8 : 48;
        painter.setPen(QColor(Look::Text));
        painter.setFont(notice.TitleFont.value_or(bold));
        painter.drawText(all.adjusted(left, 8, 0, 0), Qt::TextSingleLine,
            painter.fontMetrics().elidedText(notice.Title, Qt::ElideRight, all.width() - left - 8));
        painter.setPen(QColor(isOnLink ? Look::Lamp : Look::Text));
        painter.setFont(isOnLink ? notice.HoverFont.value_or(underlined) : notice.Font.value_or(font()));
        painter.drawText(all.adjusted(7, 8 + fontMetrics().height(), -8, -3),
            int(notice.TextAlignment | Qt::AlignVCenter) | Qt::TextWordWrap, notice.Text, &textPlace);
    }

    void mouseMoveEvent(QMouseEvent* event) override
    {
        setCursor(IsOnText(*event) ? notice.TextCursor : Qt::ArrowCursor);
        ShowLink(notice.AllowHyperlink && IsOnText(*event));
    }
    void leaveEvent(QEvent*) override { ShowLink(false); }

    void mouseReleaseEvent(QMouseEvent* event) override
    {
        const bool isLeft = event->button() == Qt::LeftButton;
        if (isLeft ? !IsOnText(*event) : event->button() != Qt::RightButton)
            return;
        close();
        if (isLeft && notice.AllowHyperlink) {
            if (notice.OnURLClick)
                notice.OnURLClick(notice.URL);
            if (notice.AutoOpenURL)
                OpenUrlInBrowser(notice.URL);
        } else if (notice.OnClick) {
            notice.OnClick();
        }
    }

private:
    int Depth() const { return side == Qt::LeftEdge || side == Qt::RightEdge ? place.width() : place.height(); }
    bool IsOnText(const QMouseEvent& event) const
    {
        return textPlace.contains(event.position().toPoint() + pos() - place.topLeft());
    }

    void ShowLink(bool on)
    {
        if (std::exchange(isOnLink, on) != on)
            update();
    }

    void SlideTo(int pixels)
    {
        shown = std::min(pixels, Depth());
        if (shown <= 0) {
            close();
            return;
        }
        const int hidden = Depth() - shown;
        setGeometry(place.adjusted(side == Qt::RightEdge ? hidden : 0, side == Qt::BottomEdge ? hidden : 0,
            side == Qt::LeftEdge ? -hidden : 0, side == Qt::TopEdge ? -hidden : 0));
        if (hidden > 0)
            return;
        slide.stop();
        direction = -1;
        if (notice.TimeOut > 0)
            QTimer::singleShot(std::chrono::seconds(notice.TimeOut), this, [this] { slide.start(); });
    }

    void PaintBackground(QPainter& painter, const QRect& all) const
    {
        const bool isVertical = notice.GradientOrientation == Qt::Vertical;
        const int lines = isVertical ? all.height() : all.width();
        for (int i = 0; i < lines; i++)
            painter.fillRect(isVertical ? QRect(0, i, all.width(), 1) : QRect(i, 0, 1, all.height()),
                ColorBetween(notice.GradientColor1, notice.GradientColor2, i, lines - 1));
        const QImage& image = notice.BackgroundImage;
        if (notice.BackgroundDrawMethod == TNotice::Tiled && !image.isNull())
            painter.fillRect(all, image);
        else
            painter.drawImage(notice.BackgroundDrawMethod == TNotice::Stretched ? all : image.rect(), image);
    }

    const TNotice notice;
    const QRect place; // when it is all out
    const Qt::Edge side;
    QTimer slide;
    int shown = 0, direction = 1;
    QRect textPlace;
    bool isOnLink = false;
};

} // namespace

bool TNotices::ShowPopUp()
{
    const QScreen& screen = DefaultMonitor ? *DefaultMonitor : *QGuiApplication::primaryScreen();
    const Qt::Edge sideBefore = std::exchange(side, TaskBarSide(screen));
    const auto isFree = [&](const QPointer<QWidget>& window) { return !window || window->isHidden(); };
    if (side != sideBefore)
        CloseAllPopUps();
    const auto slot = std::ranges::find_if(stack, isFree);
    const int offset = CascadePopups ? int(slot - stack.begin()) * (Height + PopupMarge) : 0;

    const QRect work = screen.availableGeometry();
    const int left = side == Qt::LeftEdge ? work.left() + PopupStartX : work.right() + 1 - Width - PopupStartX;
    const int top =
        side == Qt::TopEdge ? work.top() + PopupStartY + offset : work.bottom() + 1 - PopupStartY - Height - offset;
    const QRect place(left, top, Width, Height);
    if (offset > 0 && !work.contains(place))
        return false;
    WearLook();
    (slot == stack.end() ? stack.emplace_back() : *slot) = new TVTLMSNPopUp(*this, place, side); // it frees itself
    return true;
}

void TNotices::CloseAllPopUps()
{
    for (const auto& window : std::exchange(stack, {})) {
        if (window)
            window->close();
    }
}
