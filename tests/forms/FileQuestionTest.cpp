#include "forms/tools/FileQuestion.h"
#include "tests/FreshMachine.h"

#include <QFileDialog>
#include <QMessageBox>
#include <QPointer>
#include <QTimer>

#include <future>

using FileQuestion = FreshMachine;

TEST_F(FileQuestion, BeginsAtTheFirstPlaceThatIsThere)
{
    const QString folder = QDir::homePath() + "/films";
    ASSERT_TRUE(MakeFolders(folder));
    EXPECT_EQ(FirstPlaceOf({ "", "http://host/a.avi", "/no/such/a.avi", folder + "/a.avi", "/" })(),
        (FileEntry { folder + "/a.avi", false }));
}

TEST_F(FileQuestion, AFolderThatHangsDoesNotKeepTheDialogAway)
{
    QFileDialog dialog(nullptr, {}, QDir::homePath());
    dialog.setOption(QFileDialog::DontUseNativeDialog);
    std::promise<void> wakes;
    ShowWhenFound(dialog, [woken = wakes.get_future().share()] {
        woken.wait();
        return std::optional(FileEntry { "/", true });
    });
    EXPECT_TRUE(Until([&] { return dialog.isVisible(); }));
    wakes.set_value();
    EXPECT_FALSE(Until([&] { return dialog.directory() != QDir::home(); }, 200)); // a person is at work in it by now
}

TEST_F(FileQuestion, OutlivesWhatTheToolkitAsksInsideIt)
{
    const QString taken = QDir::homePath() + "/taken.txt";
    ASSERT_TRUE(WriteFile(taken, "x"));
    const QPointer<QDialog> dialog =
        &AskForFiles(nullptr, { .Kind = TFileQuestion::NewFile, .Start = taken }, [](const QStringList&) {});
    ASSERT_TRUE(Until([&] { return dialog->isVisible(); }));
    bool hasAsked = false;
    QTimer::singleShot(100, dialog, [&] {
        hasAsked = dialog->findChild<QMessageBox*>();
        dialog->close();
    });
    dialog->accept(); // waits for the answer
    EXPECT_TRUE(hasAsked);
    EXPECT_TRUE(Until([&] { return !dialog; }));
}
