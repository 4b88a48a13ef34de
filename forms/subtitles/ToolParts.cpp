/*
 * Small helpers shared by the tool windows: hints on controls, buttons for a bar, the stored place
 * of a window and the position in the file.
 */
#include "forms/subtitles/ToolParts.h"

#include "core/settings/StoredPlace.h"
#include "engine/Playback.h"
#include "platform/window/Monitors.h"
#include "widgets/DialogPlaces.h"
#include "widgets/Look.h"
#include "widgets/StickyWindow.h"

#include <QBoxLayout>
#include <QScreen>
#include <QToolButton>

namespace {

// Sets the tip's text just when a tip is asked for, ahead of the control's own handling. Returning
// false lets the control go on and show it.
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
    TakeLetters(*button);
    const QFontMetrics metrics = button->fontMetrics();
    // At a text height of 16 the side is 22. A caption 8 wide gives a square button, as 18 is less
    // than 22; one 30 wide gives a width of 40.
    const int side = metrics.height() + 6;
    button->setText(caption);
    button->setFixedSize(std::max(side, metrics.horizontalAdvance(caption) + 10), side);
    QObject::connect(button, &QToolButton::clicked, std::move(click));
    bar.addWidget(button);
    return *button;
}

void RestorePlace(QWidget& window, const TSettingsKey& key, const QString& prefix, QSize standard)
{
    constexpr QSize least(120, 120);
    const TStoredPlace stored(key, prefix);
    const QScreen& screen = *window.parentWidget()->screen();
    window.ensurePolished(); // or a person's text size would enlarge what is stored, each time anew
    // The upper bound comes last, so on a screen smaller than the least size the screen wins.
    const QSize size = stored.Size(GrownWithText(window, standard)).expandedTo(least).boundedTo(screen.virtualSize());
    QRect place(QPoint(), size);
    place.moveCenter(screen.availableGeometry().center());
    // The centred corner is only the fallback for a window without a stored one.
    place.moveTopLeft(stored.Corner(place.topLeft()));
    window.resize(size);
    window.move(IntoWorkArea(place).topLeft());
    (new TStickyWindow(window))->SetSlack(10);
}

void StorePlace(const QWidget& window, const TSettingsKey& key, const QString& prefix)
{
    // The size and corner of a maximized window would replace the normal ones, so those stored
    // before are kept.
    if (window.isMaximized())
        return;
    const TStoredPlace stored(key, prefix);
    stored.StoreCorner(window.pos());
    stored.StoreSize(window.size());
}

int64_t FilePositionMs(const TPlayer& player)
{
    // The position counts from the start of the played range: 5 s into a range that begins at 60 s
    // gives 65000.
    return (player.Playback->GetMediaPosition() + player.Playback->RangeStart()) / millisecond;
}
