#include "widgets/DialogPlaces.h"
#include "tests/FreshMachine.h"
#include "tests/TwoMonitors.h"
#include "widgets/Dialog.h"

#include <QLabel>
#include <QLineEdit>
#include <QScreen>
#include <QWindow>

class DialogPlaces : public FreshMachine {
protected:
    static void PushAtOnce(
        QWidget& window, const QRect& place) // as window managers do: the window is told, not the dialog
    {
        ASSERT_TRUE(Until([&] { return window.isActiveWindow(); }, 5000));
        window.windowHandle()->setGeometry(place);
        ASSERT_TRUE(Until([&] { return window.geometry() == place; }, 5000));
    }
    static void Drag(QWidget& window, const QRect& place) // as a person does, later
    {
        Until([] { return false; }, 1100);
        PushAtOnce(window, place);
    }

    const TDialogPlaces places { Settings };
};

TEST_F(DialogPlaces, AToolWindowComesBackAsItWasLeft)
{
    for (const bool isKept : { true, false }) { // or made anew each time
        const QString name = isKept ? "Kept" : "New";
        const auto make = [&] {
            auto tool = std::make_unique<TDialog>(name.toLatin1(), name, nullptr);
            tool->setAttribute(Qt::WA_DeleteOnClose, false);
            tool->Edit("Name", "Name", {});
            return tool;
        };
        auto tool = make();
        tool->ShowBeside();
        const QRect place(tool->screen()->availableGeometry().topLeft() + QPoint(40, 30), QSize(400, 300));
        for (const int step : { 0, 10 }) {
            Drag(*tool, place.translated(step, step));
            tool->close();
            if (!isKept)
                tool = make();
            tool->ShowBeside();
            EXPECT_EQ(tool->geometry(), place.translated(step, step)) << name.toStdString();
        }
    }
}

TEST_F(DialogPlaces, AToolWindowGoesBackToALargerScreen)
{
    const TSettingsKey stored = Settings.OpenIdentity().Open("Windows").Open("Tool");
    stored.WriteInteger("Left", 9000);
    stored.WriteInteger("Top", 8000);
    TDialog tool("Tool", "Tool", nullptr);
    tool.setAttribute(Qt::WA_DeleteOnClose, false);
    tool.Edit("Name", "Name", {});
    tool.ShowBeside();
    ASSERT_TRUE(Until([&] { return tool.isActiveWindow(); }, 5000));
    EXPECT_TRUE(tool.screen()->availableGeometry().contains(tool.geometry()));
    tool.close();
    EXPECT_EQ(stored.ReadInteger("Left"), 9000);
    EXPECT_EQ(stored.ReadInteger("Top"), 8000);
}

TEST_F(DialogPlaces, WhereAWindowManagerPushesAToolItIsNotFromThenOn)
{
    QPoint first;
    for (const bool isAgain : { false, true }) {
        TDialog tool("Tool", "Tool", nullptr);
        tool.setAttribute(Qt::WA_DeleteOnClose, false);
        tool.ShowBeside();
        EXPECT_TRUE(!isAgain || tool.pos() == first) << tool.x();
        first = tool.pos();
        PushAtOnce(tool, tool.geometry().translated(40, 30));
        tool.close();
    }
}

TEST_F(DialogPlaces, ADialogAppearsOnTheMonitorOfTheWindowWhereItWasOpened)
{
    if (!HasTwoMonitors())
        return;
    const QList<QScreen*> monitors = QGuiApplication::screens();
    QWidget film, list(&film, Qt::Tool);
    film.setGeometry(monitors[1]->geometry());
    list.setGeometry({ 30, 40, 300, 400 });
    film.show();
    list.show();
    for (QWidget* from : { &film, &list }) {
        for (const bool isModal : { true, false }) {
            from->activateWindow();
            ASSERT_TRUE(Until([&] { return from->isActiveWindow(); }, 5000));
            TDialog dialog("Form", "Form", &film);
            dialog.setAttribute(Qt::WA_DeleteOnClose, false);
            isModal ? dialog.Show() : dialog.ShowBeside();
            EXPECT_TRUE(from->screen()->geometry().contains(dialog.geometry())) << dialog.x() << ", " << isModal;
            dialog.close();
        }
    }
}

TEST_F(DialogPlaces, AToolIsNotOnTheFilmThatFillsAMonitorWhileAnotherIsFree)
{
    if (!HasTwoMonitors())
        return;
    const QRect other = QGuiApplication::screens()[0]->geometry(), filled = QGuiApplication::screens()[1]->geometry();
    const QPoint besideFilm = filled.topLeft() + QPoint(900, 300);
    QWidget film, list(&film, Qt::Tool);
    film.setGeometry({ filled.topLeft(), QSize(800, 600) });
    list.setGeometry({ 30, 40, 300, 400 });
    film.show();
    list.show();
    const auto isOn = [](const QRect& monitor, const QWidget& window) {
        return Until([&] { return monitor.contains(window.geometry()); }, 5000);
    };
    TDialog tool("Form", "Form", &film), next("Form", "Form", &film), large("Form", "Form", &film);
    for (TDialog* each : { &tool, &next, &large }) {
        each->setAttribute(Qt::WA_DeleteOnClose, false);
        each->move(besideFilm);
    }
    large.resize(other.size());
    large.ShowBeside();
    tool.ShowBeside();
    film.showFullScreen();
    EXPECT_TRUE(isOn(other, tool)) << tool.x();
    EXPECT_EQ(large.pos(), besideFilm); // it would lie on both
    list.activateWindow();
    ASSERT_TRUE(Until([&] { return list.isActiveWindow(); }, 5000));
    next.ShowBeside();
    EXPECT_TRUE(isOn(other, next)) << next.x();

    film.showNormal();
    EXPECT_TRUE(Until([&] { return tool.pos() == besideFilm; }, 5000)) << tool.x();
}

TEST_F(DialogPlaces, AQuestionOfWhichAnUnpluggedMonitorLeavesAStripIsFetched)
{
    TDialog question("Question", "Question", nullptr);
    question.setAttribute(Qt::WA_DeleteOnClose, false);
    question.Edit("Name", "Name", {});
    question.Show();
    QScreen& monitor = *question.screen();
    const QRect area = monitor.availableGeometry();
    Drag(question, { area.topRight() + QPoint(-20, 100), question.size() });
    emit monitor.availableGeometryChanged(area);
    EXPECT_TRUE(Until([&] { return area.contains(question.geometry()); }, 5000)) << question.x();
}

TEST_F(DialogPlaces, ADialogKeepsOnlyTheSizeThatAPersonGaveIt)
{
    const auto sizeOf = [](int letters, const std::function<void(TDialog&)>& use = {}) {
        TDialog dialog("Form", "Form", nullptr);
        dialog.setAttribute(Qt::WA_DeleteOnClose, false);
        dialog.Label("Text", QString(letters, 'm')).setWordWrap(false);
        dialog.Show();
        const QSize size = dialog.size();
        if (use)
            use(dialog);
        return size;
    };
    const QSize natural = sizeOf(20);
    sizeOf(20, [&](TDialog& dialog) { dialog.resize(natural * 2); }); // the program's own doing
    EXPECT_EQ(sizeOf(20), natural);
    const QSize byHand = natural + QSize(50, 70);
    sizeOf(20, [&](TDialog& dialog) { Drag(dialog, { dialog.pos(), byHand }); });
    EXPECT_EQ(sizeOf(20), byHand);
    EXPECT_GT(sizeOf(60).width(), byHand.width()) << "its text is cut";

    TDialog longer("Form", "Form", nullptr);
    longer.setAttribute(Qt::WA_DeleteOnClose, false);
    const QLabel& label = longer.Label("Text", QString("mmm ").repeated(200));
    longer.Show();
    EXPECT_EQ(longer.width(), byHand.width());
    EXPECT_GE(label.height(), label.heightForWidth(label.width())) << "its text is cut below";
}
