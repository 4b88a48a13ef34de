#include "widgets/DialogPlaces.h"

#include "core/settings/StoredPlace.h"
#include "platform/window/Monitors.h"
#include "platform/window/WindowManager.h"

#include <QApplication>
#include <QDeadlineTimer>
#include <QDialog>
#include <QEvent>
#include <QHeaderView>
#include <QLayout>
#include <QScreen>
#include <QTimer>

#include <optional>
#include <utility>

static TSettingsStore* store = nullptr;

// The least that a window manager adds above. Places are kept without it, since it isn't known before a window shows.
constexpr QMargins title(0, 20, 0, 0);

// Xfwm leaves a few pixels of them in sight, and the other windows may be waiting for an answer.
static void FetchDialogs()
{
    for (QWidget* window : QApplication::topLevelWidgets()) {
        const QRect place = IntoWorkArea(window->geometry() + title) - title;
        if (qobject_cast<QDialog*>(window) && window->isVisible() && place != window->geometry())
            window->setGeometry(place);
    }
}

TDialogPlaces::TDialogPlaces(TSettingsStore& settings)
{
    constexpr int settlesAfter = 1000; // ms
    store = &settings;
    settling.setSingleShot(true);
    settling.setInterval(settlesAfter);
    QObject::connect(&settling, &QTimer::timeout, FetchDialogs);
    WatchMonitors(&settling, [this] { settling.start(); });
}

TDialogPlaces::~TDialogPlaces() { store = nullptr; }

namespace {

// The film's window, perhaps by way of the playlist.
QWidget& OutermostOwner(QWidget& dialog)
{
    QWidget* owner = &dialog;
    while (owner->parentWidget())
        owner = owner->parentWidget();
    return *owner;
}

class TDialogPlace : public QObject {
public:
    explicit TDialogPlace(QDialog& dialog)
        : QObject(&dialog)
        , dialog(dialog)
        , film(OutermostOwner(dialog))
    {
        dialog.installEventFilter(this);
        film.installEventFilter(this);
    }

private:
    bool eventFilter(QObject* watched, QEvent* event) override
    {
        if (watched != &dialog) {
            if (event->type() == QEvent::WindowStateChange)
                FilmChanges(static_cast<const QWindowStateChangeEvent&>(*event).oldState());
            return false;
        }
        if (event->type() == QEvent::Resize && !IsByHand(*event))
            own.setSize(dialog.size());
        else if (event->type() == QEvent::Move && !IsByHand(*event))
            own.moveTopLeft(dialog.geometry().topLeft());
        else if (event->type() == QEvent::Show && !event->spontaneous())
            Restore();
        else if (event->type() == QEvent::Hide && !event->spontaneous())
            Store();
        return false;
    }

    // Where the program has put it, the window manager may shift it soon after that.
    bool IsByHand(const QEvent& event)
    {
        constexpr int answersWithin = 1000; // ms
        if (!event.spontaneous())
            answers.setRemainingTime(answersWithin);
        else if (!answers.hasExpired() && IsMouseButtonDown())
            answers.setRemainingTime(0);
        return event.spontaneous() && answers.hasExpired();
    }

    // What stands on the screen that a film begins to fill waits on another one, if there is room for it.
    void FilmChanges(Qt::WindowStates before)
    {
        constexpr int restsAfter = 300; // ms, in which the film may go to another screen
        if ((before ^ film.windowState()) & Qt::WindowFullScreen)
            QTimer::singleShot(restsAfter, this, [this] { film.isFullScreen() ? LeaveFilm() : GoBack(); });
    }

    void LeaveFilm()
    {
        const QRect filled = film.screen()->geometry(), place = dialog.geometry();
        const bool hasOwnPlace = !(dialog.windowState() & (Qt::WindowMinimized | Qt::WindowMaximized));
        if (!isTool || !dialog.isVisible() || !hasOwnPlace || !place.intersects(filled))
            return;
        for (const QScreen* each : QGuiApplication::screens()) {
            const QRect room = each->availableGeometry() - title;
            const QRect there = PushedInto(room, place.translated(each->geometry().topLeft() - filled.topLeft()));
            if (each->geometry().intersects(filled) || !room.contains(there))
                continue;
            Store();
            besideFilm = place.topLeft();
            return dialog.setGeometry(there);
        }
    }

    void GoBack()
    {
        const bool isWhereItWaited = dialog.isVisible() && dialog.geometry().topLeft() == own.topLeft();
        if (const auto place = std::exchange(besideFilm, {}); place && isWhereItWaited)
            dialog.setGeometry({ *place, dialog.size() });
    }

    TStoredPlace Stored() const
    {
        const QString name = dialog.objectName();
        const TSettingsKey windows = store->OpenIdentity().Open("Windows");
        return TStoredPlace(windows.Open(name.isEmpty() ? dialog.metaObject()->className() : name));
    }

    void Restore()
    {
        besideFilm.reset();
        isRemembered = store && !dialog.testAttribute(Qt::WA_Moved);
        isTool = !dialog.isModal(); // a question stands over whom it asks
        if (!isRemembered)
            return;
        const TStoredPlace stored = Stored();
        if (const QSize size = stored.Size(); !size.isEmpty()) {
            const int least = dialog.layout()->totalMinimumHeightForWidth(size.width()); // it may say more than then
            dialog.resize(size.expandedTo({ 0, least }).boundedTo(RoomFor(dialog)));
        }
        own = dialog.geometry();
        if (!isTool || !stored.HasCorner())
            return;
        const bool hasSize = dialog.testAttribute(Qt::WA_Resized);
        const QRect place(stored.Corner(), hasSize ? dialog.size() : dialog.sizeHint());
        dialog.setGeometry(IntoWorkArea(place + title) - title);
        dialog.setAttribute(Qt::WA_Resized, hasSize); // else it takes that of its content
        own = dialog.geometry();
    }

    void Store()
    {
        if (!isRemembered || !store || dialog.isMaximized())
            return;
        if (dialog.size() != own.size())
            Stored().StoreSize(dialog.size());
        if (isTool && dialog.geometry().topLeft() != own.topLeft())
            Stored().StoreCorner(dialog.geometry().topLeft());
        dialog.setAttribute(Qt::WA_Moved, false); // the next time it is ours again
    }

    QDialog& dialog;
    QWidget& film;
    std::optional<QPoint> besideFilm; // where it stood before that filled the screen
    bool isRemembered = false, isTool = false;
    QDeadlineTimer answers; // of the window manager
    QRect own;              // by the program. Another one was made by hand, and only that is stored.
};

} // namespace

void RememberPlace(QDialog& dialog) { new TDialogPlace(dialog); }

void RememberOrder(QHeaderView& files)
{
    const auto stored = [] { return store->OpenIdentity().Open("Windows").Open("FileList"); };
    const bool isDown = store && stored().ReadBool("SortsDown");
    files.setSortIndicator(
        store ? stored().ReadInteger("SortColumn") : 0, isDown ? Qt::DescendingOrder : Qt::AscendingOrder);
    QObject::connect(&files, &QHeaderView::sortIndicatorChanged, &files, [stored](int column, Qt::SortOrder order) {
        if (!store)
            return;
        stored().WriteInteger("SortColumn", column);
        stored().WriteBool("SortsDown", order == Qt::DescendingOrder);
    });
}

QSize RoomFor(const QWidget& window)
{
    constexpr QSize frame(4, 48);
    return window.screen()->availableSize() - frame;
}

QSize GrownWithText(const QWidget& window, QSize size)
{
    constexpr int usualLine = 17;
    return (size * std::max(window.fontMetrics().height(), usualLine) / usualLine).boundedTo(RoomFor(window));
}
