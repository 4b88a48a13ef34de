#include "forms/subtitles/ToolParts.h"

#include "engine/Playback.h"
#include "widgets/StickyWindow.h"

#include <QBoxLayout>
#include <QGuiApplication>
#include <QScreen>
#include <QToolButton>

namespace {

class THint : public QObject {
public:
    THint(QWidget& control, TMessage hint)
        : QObject(&control)
        , hint(hint)
    {
        control.setAccessibleName(hint);
        control.installEventFilter(this);
    }

private:
    bool eventFilter(QObject* control, QEvent* event) override
    {
        if (event->type() == QEvent::ToolTip)
            static_cast<QWidget*>(control)->setToolTip(hint);
        return false;
    }

    const TMessage hint;
};

} // namespace

void SetHint(QWidget& control, TMessage hint)
{
    new THint(control, hint); // the control owns it
}

QToolButton& AddBarButton(QBoxLayout& bar, const QString& caption, TMessage hint, std::function<void()> click)
{
    auto* button = Hinted(Named(new QToolButton, hint.Key()), hint);
    const QFontMetrics metrics = button->fontMetrics();
    const int side = metrics.height() + 6;
    button->setText(caption);
    button->setFixedSize(std::max(side, metrics.horizontalAdvance(caption) + 10), side);
    QObject::connect(button, &QToolButton::clicked, std::move(click));
    bar.addWidget(button);
    return *button;
}

void RestorePlace(QWidget& window, const TSettingsKey& key, const QString& prefix, QSize standard)
{
    constexpr int reach = 60; // pixels that stay inside the work area
    const auto read = [&](const char* name, int otherwise) {
        return std::clamp(key.ReadOptionInteger(prefix + name, otherwise), -100'000, 100'000);
    };
    const QScreen* screen = window.parentWidget()->screen();
    const QSize size = QSize(read("Width", standard.width()), read("Height", standard.height()))
                           .expandedTo({ 2 * reach, 2 * reach })
                           .boundedTo(screen->virtualSize());
    const QPoint middle = screen->availableGeometry().center();
    const QPoint corner(read("Left", middle.x() - size.width() / 2), read("Top", middle.y() - size.height() / 2));
    if (const QScreen* own = QGuiApplication::screenAt(QRect(corner, size).center()))
        screen = own;
    const QRect work = screen->availableGeometry();
    window.resize(size);
    window.move(qBound(work.left() + reach - size.width(), corner.x(), work.right() - reach),
        qBound(work.top(), corner.y(), work.bottom() - reach));
    (new TStickyWindow(window))->SetSlack(10);
}

void StorePlace(const QWidget& window, const TSettingsKey& key, const QString& prefix)
{
    key.WriteInteger(prefix + "Left", window.x());
    key.WriteInteger(prefix + "Top", window.y());
    key.WriteInteger(prefix + "Width", window.width());
    key.WriteInteger(prefix + "Height", window.height());
}

int64_t FilePositionMs(const TPlayer& player)
{
    return (player.Playback->GetMediaPosition() + player.Playback->RangeStart()) / millisecond;
}
