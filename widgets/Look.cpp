#include "widgets/Look.h"

#include "core/texts/TextRoutines.h"
#include "widgets/ToolkitTexts.h"

#include <QAbstractSpinBox>
#include <QApplication>
#include <QComboBox>
#include <QDoubleSpinBox>
#include <QKeyEvent>
#include <QLabel>
#include <QPainter>
#include <QProxyStyle>
#include <QScrollArea>
#include <QScrollBar>
#include <QSlider>
#include <QStyleOption>
#include <QToolTip>

#include <algorithm>

using namespace Look;

namespace {

class TLook : public QProxyStyle {
public:
    TLook()
        : QProxyStyle("Fusion")
    {
    }

    // Titles, names and messages come from strangers too. A label that isn't told what it gets would read them as HTML,
    // with pictures from anywhere. Tool tips and message boxes are labels inside.
    void polish(QWidget* widget) override
    {
        QProxyStyle::polish(widget);
        if (auto* label = qobject_cast<QLabel*>(widget); label && label->textFormat() == Qt::AutoText)
            label->setTextFormat(Qt::PlainText);
        if (widget->inherits("QTipLabel")) // a click is meant for what lies below
            widget->setWindowFlag(Qt::WindowTransparentForInput);
        if (qobject_cast<QAbstractSpinBox*>(widget)) // it can't read all that it writes in Arabic digits
            widget->setLocale(LocaleOfNumbers());
        const bool hasValue = qobject_cast<QComboBox*>(widget) || qobject_cast<QAbstractSpinBox*>(widget);
        if (hasValue || qobject_cast<QSlider*>(widget)) {
            if (widget->focusPolicy() == Qt::WheelFocus)
                widget->setFocusPolicy(Qt::StrongFocus);
            widget->installEventFilter(this);
        }
    }
    using QProxyStyle::polish;

    // Who scrolls a page doesn't mean the values that pass beneath the mouse.
    bool eventFilter(QObject* control, QEvent* event) override
    {
        if (event->type() == QEvent::KeyPress && qobject_cast<QAbstractSpinBox*>(control)) {
            const auto& key = *static_cast<QKeyEvent*>(event);
            QString plain = WithPlainDigits(key.text());
            // A French number pad writes a point where numbers have a comma. The field leaves it out: 2.5 was 25.
            const auto* field = qobject_cast<QDoubleSpinBox*>(control);
            if (field && field->decimals() > 0 && (plain == u"." || plain == u","))
                plain = field->locale().decimalPoint();
            if (plain != key.text()) {
                QKeyEvent typed(key.type(), plain.front().unicode(), key.modifiers(), plain);
                return QApplication::sendEvent(control, &typed);
            }
        }
        const bool isMeant = event->type() != QEvent::Wheel || static_cast<QWidget*>(control)->hasFocus();
        for (QObject* each = isMeant ? nullptr : control->parent(); each; each = each->parent()) {
            const auto* page = qobject_cast<QScrollArea*>(each);
            if (page && page->verticalScrollBar()->maximum() > 0) {
                event->ignore();
                return true;
            }
        }
        return QProxyStyle::eventFilter(control, event);
    }

    QPalette standardPalette() const override
    {
        QPalette palette(QColor { Text }, QColor { Plate }, QColor { Line }, QColor { Well }, QColor { Line },
            QColor { Text }, QColor { Text }, QColor { Well }, QColor { House });
        palette.setColor(QPalette::Highlight, Lamp);
        palette.setColor(QPalette::HighlightedText, Ink);
        palette.setColor(QPalette::Link, Lamp);
        palette.setColor(QPalette::AlternateBase, House);
        palette.setColor(QPalette::PlaceholderText, Quiet);
        palette.setColor(QPalette::ToolTipBase, Well);
        palette.setColor(QPalette::ToolTipText, Text);
        for (const auto role : { QPalette::Text, QPalette::WindowText, QPalette::ButtonText })
            palette.setColor(QPalette::Disabled, role, Dim);
        palette.setColor(QPalette::Disabled, QPalette::Button, House); // or the dim words would be lost on it
        palette.setColor(QPalette::Disabled, QPalette::Highlight, Dim);
        return palette;
    }

    // Fusion takes its lines from the window's colour, darkened: on a dark house they can't be seen.
    void drawPrimitive(
        PrimitiveElement what, const QStyleOption* option, QPainter* painter, const QWidget* widget) const override
    {
        if (what == PE_IndicatorCheckBox || what == PE_IndicatorRadioButton)
            DrawBox(what == PE_IndicatorRadioButton, *option, *painter);
        else
            QProxyStyle::drawPrimitive(what, option, painter, widget);
        if (what == PE_FrameFocusRect)
            DrawFocus(*option, option->rect, *painter);
    }

    void drawControl(
        ControlElement what, const QStyleOption* option, QPainter* painter, const QWidget* widget) const override
    {
        const auto* row = qstyleoption_cast<const QStyleOptionMenuItem*>(option);
        if (what == CE_MenuItem && row && row->menuItemType == QStyleOptionMenuItem::Separator && row->text.isEmpty())
            painter->fillRect(row->rect.left() + 6, row->rect.center().y(), row->rect.width() - 12, 1, QColor(Line));
        else
            QProxyStyle::drawControl(what, option, painter, widget);
        if (what == CE_TabBarTabLabel && option->state & State_HasFocus)
            DrawFocus(*option, option->rect.adjusted(3, 3, -3, -3), *painter);
    }

    void drawComplexControl(
        ComplexControl what, const QStyleOptionComplex* option, QPainter* painter, const QWidget* widget) const override
    {
        QProxyStyle::drawComplexControl(what, option, painter, widget);
        if (what == CC_Slider && option->state & State_HasFocus)
            DrawFocus(*option, subControlRect(what, option, SC_SliderHandle, widget), *painter);
    }

    QSize sizeFromContents(
        ContentsType what, const QStyleOption* option, const QSize& size, const QWidget* widget) const override
    {
        const auto* row = qstyleoption_cast<const QStyleOptionMenuItem*>(option);
        const bool isLine = what == CT_MenuItem && row && row->menuItemType == QStyleOptionMenuItem::Separator;
        const int higher = what == CT_ItemViewItem ? 6 : isLine ? 3 : 0;
        const QSize usual = QProxyStyle::sizeFromContents(what, option, size, widget) + QSize(0, higher);
        // Fusion's column of marks grows with the row's height, but it counts 21 pixels: large letters were cut.
        return what == CT_MenuItem ? usual + QSize(std::max(usual.height() * 4 / 5 - 21, 0), 0) : usual;
    }

    // Fusion's boxes stay small beside large letters, and who needs those can't see whether they are ticked.
    int pixelMetric(PixelMetric what, const QStyleOption* option, const QWidget* widget) const override
    {
        const int usual = QProxyStyle::pixelMetric(what, option, widget);
        const bool isBox = what == PM_IndicatorWidth || what == PM_IndicatorHeight || what == PM_ExclusiveIndicatorWidth
            || what == PM_ExclusiveIndicatorHeight;
        return isBox && widget ? std::max(usual, widget->fontMetrics().height() * 5 / 8) : usual;
    }

    int styleHint(
        StyleHint hint, const QStyleOption* option, const QWidget* widget, QStyleHintReturn* more) const override
    {
        if (hint == SH_DialogButtonBox_ButtonsHaveIcons || hint == SH_EtchDisabledText)
            return false;
        if (hint == SH_Menu_Scrollable) // rather than a second column with the last row
            return true;
        if (hint == SH_ItemView_ActivateItemOnSingleClick) // KDE's wish, for files. Who looks at a row would use it
            return false;
        return QProxyStyle::styleHint(hint, option, widget, more);
    }

    // The arrows of later versions of Qt are black, and can't be seen on the dark ground.
    QIcon standardIcon(StandardPixmap what, const QStyleOption* option, const QWidget* widget) const override
    {
        if constexpr (QT_VERSION >= QT_VERSION_CHECK(6, 9, 0)) {
            const double back = QGuiApplication::isRightToLeft() ? 180 : 0;
            if (what == SP_FileDialogBack)
                return Arrow(back);
            if (what == SP_ArrowForward)
                return Arrow(180 - back);
            if (what == SP_FileDialogToParent)
                return Arrow(90);
        }
        return QProxyStyle::standardIcon(what, option, widget);
    }

private:
    // It points to the left, or where it is turned from there.
    static QIcon Arrow(double degrees)
    {
        QPixmap picture(64, 64); // larger than any button's, which shrinks it
        picture.fill(Qt::transparent);
        QPainter painter(&picture);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(QPen(QColor(Text), 6, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
        painter.translate(32, 32);
        painter.rotate(degrees);
        painter.drawLine(-22, 0, 22, 0);
        painter.drawPolyline(QPolygon({ QPoint(-4, -18), QPoint(-22, 0), QPoint(-4, 18) }));
        return picture;
    }

    // Fusion's own frame is a shade of its ground, which who sees badly doesn't find.
    static void DrawFocus(const QStyleOption& option, const QRect& frame, QPainter& painter)
    {
        if (!(option.state & State_KeyboardFocusChange))
            return;
        painter.save();
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(QColor(Lamp));
        painter.setBrush(Qt::NoBrush);
        painter.drawRoundedRect(QRectF(frame).adjusted(0.5, 0.5, -0.5, -0.5), 1, 1);
        painter.restore();
    }

    static void DrawBox(bool isRound, const QStyleOption& option, QPainter& painter)
    {
        const bool isOn = option.state & State_On;
        const QColor edge = !(option.state & State_Enabled) ? Line : isOn ? Lamp : Quiet;
        const QRectF box = QRectF(option.rect).adjusted(0.5, 0.5, -0.5, -0.5);
        const double radius = isRound ? box.width() / 2 : 3;
        const double unit = box.width() / 13;
        const QPointF middle = box.center();
        painter.save();
        painter.setRenderHint(QPainter::Antialiasing);
        const bool isLit = option.state & State_Selected; // a dark well would look like a mark there
        painter.setPen(isLit ? option.palette.highlightedText().color() : edge);
        painter.setBrush(isOn ? edge : isLit ? QColor(Qt::transparent) : QColor(Well));
        painter.drawRoundedRect(box, radius, radius);
        painter.setPen(QPen(QColor(Ink), unit * (isRound ? 5 : 2), Qt::SolidLine, Qt::RoundCap));
        if (isOn && isRound)
            painter.drawPoint(middle);
        else if (isOn)
            painter.drawPolyline(QPolygonF({ middle + QPointF(-3.5, 0) * unit, middle + QPointF(-1, 3) * unit,
                middle + QPointF(3.5, -3) * unit }));
        else if (option.state & State_NoChange) // some of what it stands for
            painter.fillRect(box.adjusted(3 * unit, 3 * unit, -3 * unit, -3 * unit), QColor(isLit ? Ink : Lamp));
        painter.restore();
    }
};

} // namespace

void WearLook()
{
    static bool isWorn = false;
    if (std::exchange(isWorn, true))
        return;
    QApplication::setStyle(new TLook); // the application owns it
    QApplication::setPalette(QApplication::style()->standardPalette());
    QToolTip::setPalette(QApplication::palette());
    TranslateToolkit();
}

void TakeLetters(QWidget& form)
{
    if (LettersScale == 1)
        return;
    QFont font = form.font();
    font.setPointSizeF(QFontInfo(font).pointSizeF() * LettersScale);
    form.setFont(font);
}
