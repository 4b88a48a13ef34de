#include "forms/tools/FileQuestion.h"
#include "tests/FreshMachine.h"

#include <QFileDialog>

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
