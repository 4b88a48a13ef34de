#include "widgets/FrontWindow.h"
#include "tests/FreshMachine.h"
#include "widgets/Dialog.h"

#include <QApplication>

#include <gtest/gtest.h>

namespace {

class TRaised : public QObject {
public:
    QObject* Last = nullptr;

private:
    bool eventFilter(QObject* window, QEvent* event) override
    {
        if (event->type() == QEvent::ZOrderChange)
            Last = window;
        return false;
    }
};

} // namespace

// Some window managers would give them to whatever lies on top, which is the playlist.
TEST(FrontWindow, ADialogGivesTheKeysBackToTheWindowThatItCameFrom)
{
    QWidget film, list(&film, Qt::Tool);
    TRaised raised;
    for (QWidget* window : { &film, &list }) {
        ReturnKeysTo(*window);
        window->installEventFilter(&raised);
        window->show();
    }
    const struct {
        QWidget *From, *Owner;
        bool IsModal;
    } cases[] = {
        { &film, &film, false },
        { &film, &film, true },
        { &list, &list, false },
        { &list, &list, true },
        { &list, &film, false },
        { &list, &film, true },
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(&each - cases);
        each.From->activateWindow();
        ASSERT_TRUE(Until([&] { return each.From->isActiveWindow(); }));
        auto* dialog = new TDialog("Form", "Form", each.Owner);
        each.IsModal ? dialog->open() : dialog->ShowBeside();
        dialog->activateWindow();
        ASSERT_TRUE(Until([&] { return dialog->isActiveWindow(); }));
        raised.Last = nullptr;
        dialog->reject();
        QCoreApplication::sendPostedEvents();
        EXPECT_EQ(raised.Last, each.From);
    }
}

// XFCE gives the keys to whatever blocks its owner, and the next words of a letter would go to the player.
TEST(FrontWindow, ADialogThatLeavesTheKeysToOthersBlocksNothing)
{
    QWidget film;
    film.show();
    auto* dialog = new TDialog("Form", "Form", &film);
    dialog->setAttribute(Qt::WA_ShowWithoutActivating);
    dialog->Show();
    EXPECT_TRUE(dialog->isVisible());
    EXPECT_FALSE(QApplication::activeModalWidget());
}
