#include "forms/playlist/EntryFiles.h"
#include "tests/FreshMachine.h"
#include "tests/engine/Bench.h"

#include <QApplication>
#include <QPushButton>

using EntryFiles = FreshMachine;

TEST_F(EntryFiles, ReplaceAListOfTheSameNameInOtherLettersOnlyWhenAPersonWantsIt)
{
    Bench bench;
    const QString list = QDir::homePath() + "/mine.pls";
    ASSERT_TRUE(WriteFile(list, "old"));
    QString written;
    UnlessKept(bench.Player, QDir::homePath() + "/mine.PLS", [&](const QString& name) { written = name; });
    ASSERT_TRUE(Until([] { return QApplication::activeModalWidget() != nullptr; }));
    EXPECT_EQ(written, "");
    QApplication::activeModalWidget()->findChild<QPushButton*>()->click();
    EXPECT_EQ(written, list);
}
