#include "forms/tools/FileDialog.h"
#include "forms/tools/FileList.h"
#include "platform/text/FileName.h"
#include "tests/FreshMachine.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QComboBox>
#include <QCompleter>
#include <QDir>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QScopeGuard>
#include <QScreen>
#include <QShortcut>

#include <sys/stat.h>

#include <future>

class FileQuestion : public FreshMachine {
protected:
    FileQuestion()
    {
        MakeFolders(Folder + "season 2");
        for (const char* name : { "film.avi", "film.srt", "other.mkv", ".hidden.avi", "old \xE9.avi" })
            WriteFile(Folder + NameFromNative(name), "x");
    }

    TFileDialog& Asked(TFileQuestion question)
    {
        if (question.Start.isEmpty())
            question.Start = Folder;
        TFileDialog& dialog = AskForFiles(nullptr, question, [this](const QStringList& names) { Chosen = names; });
        EXPECT_TRUE(Until([&] { return dialog.isVisible() && ListOf(dialog).topLevelItemCount() > 0; }));
        return dialog;
    }
    static TFileList& ListOf(const TFileDialog& dialog)
    {
        return static_cast<TFileList&>(*dialog.findChild<QTreeWidget*>("Files"));
    }
    static QStringList Listed(const TFileDialog& dialog)
    {
        QStringList texts;
        for (int i = 0; i < ListOf(dialog).topLevelItemCount(); i++)
            texts += ListOf(dialog).topLevelItem(i)->text(0);
        return texts;
    }
    static void Type(const TFileDialog& dialog, const QString& text)
    {
        dialog.findChild<QLineEdit*>("fileNameEdit")->setText(text);
        dialog.Button("OpenButton").click();
    }

    const QString Folder = QDir::homePath() + "/films/";
    QStringList Chosen;
};

TEST_F(FileQuestion, BeginsAtTheFirstPlaceThatIsThere)
{
    EXPECT_EQ(FirstPlaceOf({ "", "http://host/a.avi", "/no/such/a.avi", Folder + "a.avi", "/" })(),
        (FileEntry { Folder + "a.avi", false }));
}

TEST_F(FileQuestion, AFolderThatHangsDoesNotKeepTheDialogAway)
{
    auto* dialog = new TFileDialog("FileDialog", {}, nullptr);
    std::promise<void> wakes;
    ShowWhenFound(*dialog, [woken = wakes.get_future().share()] {
        woken.wait();
        return std::optional(FileEntry { "/", true });
    });
    EXPECT_TRUE(Until([&] { return dialog->isVisible(); }));
    wakes.set_value();
    EXPECT_FALSE(Until([&] { return dialog->Folder() == u"/"; }, 200)); // a person is at work in it by now
    dialog->close();
}

TEST_F(FileQuestion, ListsFoldersAndFilesOfAKind)
{
    const TFileDialog& films = Asked({ .Filter = "Films|*.avi;*.mkv|All|*.*" });
    EXPECT_EQ(Listed(films), QStringList({ "season 2", "film.avi", "old é.avi", "other.mkv" }));
    films.Types().setCurrentIndex(1);
    EXPECT_EQ(Listed(films).size(), 5);
    const TFileDialog& folders = Asked({ .Kind = TFileQuestion::Folder });
    EXPECT_EQ(Listed(folders), QStringList("season 2"));
}

TEST_F(FileQuestion, WhatIsTypedBeforeTheFolderIsReadStays)
{
    TFileDialog dialog("FileDialog", { .Kind = TFileQuestion::NewFile }, nullptr);
    auto* name = dialog.findChild<QLineEdit*>("fileNameEdit");
    dialog.Propose(Folder + "film.srt");
    QKeyEvent key(QEvent::KeyPress, Qt::Key_N, Qt::NoModifier, "n");
    QApplication::sendEvent(name, &key);
    EXPECT_TRUE(Until([&] { return ListOf(dialog).topLevelItemCount() > 0; }));
    EXPECT_EQ(name->text(), "n");
}

TEST_F(FileQuestion, TakesWhatIsSelectedOrTyped)
{
    const QString foreign = Folder + NameFromNative("old \xE9.avi");
    TFileDialog& selected = Asked({ .Start = foreign });
    EXPECT_TRUE(Until([&] { return !ListOf(selected).Selected().isEmpty(); }));
    selected.accept();
    EXPECT_EQ(Chosen, QStringList(foreign));

    const struct {
        TFileQuestion::TKind Kind;
        QString Typed;
        QStringList Names;
    } cases[] = {
        { TFileQuestion::OneFile, Folder + "film.srt", { Folder + "film.srt" } }, // the filter leaves it out
        { TFileQuestion::OneFile, "~/films/film.avi", { Folder + "film.avi" } },
        { TFileQuestion::OneFile, "old é.avi", { foreign } },
        { TFileQuestion::Files, "\"film.avi\" \"other.mkv\"", { Folder + "film.avi", Folder + "other.mkv" } },
        { TFileQuestion::Folder, "season 2", { Folder + "season 2" } },
        { TFileQuestion::Folder, "", { Folder.chopped(1) } },
        { TFileQuestion::NewFile, "new", { Folder + "new" } },
        { TFileQuestion::NewFile, "\"Heroes\".srt", { Folder + "\"Heroes\".srt" } },
    };
    for (const auto& each : cases) {
        Chosen.clear();
        const TFileDialog& dialog = Asked({ .Kind = each.Kind, .Filter = "Films|*.avi;*.mkv" });
        Type(dialog, each.Typed);
        EXPECT_TRUE(Until([&] { return !Chosen.isEmpty(); }, 5000)) << each.Typed.toStdString();
        EXPECT_EQ(Chosen, each.Names);
    }
}

TEST_F(FileQuestion, AFolderIsEnteredAndATakenNameAskedAbout)
{
    TFileDialog& dialog = Asked({ .Kind = TFileQuestion::NewFile, .Start = Folder + "proposed.avi" });
    Type(dialog, "season 2");
    EXPECT_TRUE(Until([&] { return dialog.Folder() == Folder + "season 2/"; }));
    EXPECT_EQ(dialog.findChild<QLineEdit*>("fileNameEdit")->text(), "proposed.avi");
    Type(dialog, "../film.avi");
    QWidget* question = nullptr;
    const auto isAsked = [&] { return (question = QApplication::activeModalWidget()) && question != &dialog; };
    for (const int key : { Qt::Key_Return, Qt::Key_Space }) { // both keep the file
        ASSERT_TRUE(Until(isAsked));
        for (const QEvent::Type type : { QEvent::KeyPress, QEvent::KeyRelease }) {
            QKeyEvent event(type, key, {});
            QApplication::sendEvent(question->focusWidget(), &event);
        }
        EXPECT_FALSE(isAsked());
        if (key == Qt::Key_Return)
            dialog.accept();
    }
    // So that whoever goes on with Enter comes to an end.
    EXPECT_TRUE(Until([&] { return dialog.Chosen() == QStringList(Folder + "Copy (2) of film.avi"); }));
    Type(dialog, Folder + "film.avi");
    ASSERT_TRUE(Until(isAsked));
    EXPECT_TRUE(Chosen.isEmpty());
    question->findChild<QPushButton*>()->click();
    EXPECT_TRUE(Until([&] { return Chosen == QStringList(Folder + "film.avi"); }));
}

TEST_F(FileQuestion, ProposesANameThatIsFree)
{
    const QString longest = QString(83, u'가') + "ab.srt"; // 255 bytes
    for (const QString& name : { QString("Copy of other.mkv"), QString("Copy (2) of other.mkv"), longest })
        WriteFile(Folder + name, "x");
    const std::pair<QString, QString> cases[] = {
        { "new.srt", "new.srt" },
        { "film.srt", "Copy (2) of film.srt" },
        { "other.mkv", "Copy (3) of other.mkv" },
        { "Copy of other.mkv", "Copy (3) of other.mkv" },
        { longest, "Copy (2) of " + QString(79, u'가') + ".srt" },
    };
    for (const auto& [wanted, proposed] : cases) {
        const TFileDialog& dialog =
            Asked({ .Kind = TFileQuestion::NewFile, .Start = Folder + wanted, .ProposesFree = true });
        EXPECT_EQ(dialog.Chosen(), QStringList(Folder + proposed));
    }
}

TEST_F(FileQuestion, ASuggestedFolderIsEnteredAndLeavesNoName)
{
    TFileDialog& dialog = Asked({ .Kind = TFileQuestion::NewFile });
    QLineEdit& name = *dialog.findChild<QLineEdit*>("fileNameEdit");
    const auto press = [](QObject& where, int key, const QString& text = {}) {
        QKeyEvent event(QEvent::KeyPress, key, {}, text);
        QApplication::sendEvent(&where, &event);
    };
    press(name, Qt::Key_S, "s");
    QWidget& suggestions = *name.completer()->popup();
    ASSERT_TRUE(Until([&] { return suggestions.isVisible(); }));
    press(suggestions, Qt::Key_Down);
    press(suggestions, Qt::Key_Return);
    EXPECT_TRUE(Until([&] { return dialog.Folder() == Folder + "season 2/"; }));
    EXPECT_EQ(name.text(), "");
}

TEST_F(FileQuestion, AFileInAFolderWithoutRightsIsNotCalledMissing)
{
    const TFileDialog& dialog = Asked({});
    const QByteArray closed = NativeName(Folder + "season 2");
    constexpr uid_t nobody = 65534;
    const uid_t person = geteuid();
    const auto opens = qScopeGuard([&] {
        EXPECT_EQ(seteuid(person), 0);
        chmod(closed, 0700);
    });
    chmod(closed, 0);
    ASSERT_TRUE(person != 0 || seteuid(nobody) == 0); // root may read everything
    Type(dialog, "season 2/film.avi");
    QWidget* box = nullptr;
    ASSERT_TRUE(Until([&] { return (box = QApplication::activeModalWidget()) && box != &dialog; }));
    EXPECT_TRUE(box->findChild<QLabel*>()->text().contains("권한"));
}

TEST_F(FileQuestion, AFolderThatWasEnteredIsChosen)
{
    TFileDialog& dialog = Asked({ .Kind = TFileQuestion::Folder });
    ListOf(dialog).Select(Folder + "season 2");
    Q_EMIT ListOf(dialog).itemDoubleClicked(ListOf(dialog).topLevelItem(0), 0);
    dialog.accept();
    EXPECT_TRUE(Until([&] { return Chosen == QStringList(Folder + "season 2"); }));
}

TEST_F(FileQuestion, VeryManyMarkedFilesAreAskedAboutAndChosen)
{
    constexpr int count = 160; // the field has no room for their names
    const QString many = Folder + "many/";
    const auto make = [&](int number) {
        return WriteFile(many + QString::number(number) + QString(210, u'a') + ".mp3", "x");
    };
    MakeFolders(many);
    for (int number = 0; number < count; number++)
        make(number);
    TFileDialog& dialog = Asked({ .Kind = TFileQuestion::Files, .Start = many });
    TFileList& list = ListOf(dialog);
    QLineEdit& name = *dialog.findChild<QLineEdit*>("fileNameEdit");
    list.selectAll();
    EXPECT_TRUE(name.placeholderText().contains("160"));
    list.topLevelItem(5)->setSelected(false);
    make(count);
    list.ReadAgain(); // keeps the marks
    ASSERT_TRUE(Until([&] { return list.topLevelItemCount() > count; }));
    EXPECT_EQ(dialog.Chosen().size(), count - 1);

    name.setText("typed.mp3"); // in their place
    EXPECT_EQ(dialog.Chosen(), QStringList(many + "typed.mp3"));
    list.selectAll();
    for (QShortcut* each : list.findChildren<QShortcut*>()) {
        if (each->key() == QKeySequence(Qt::Key_Delete))
            Q_EMIT each->activated();
    }
    QWidget* question = QApplication::activeModalWidget();
    ASSERT_NE(question, &dialog);
    EXPECT_LT(question->height(), question->screen()->geometry().height()); // or its buttons are out of reach
    question->close();
    dialog.accept();
    EXPECT_EQ(Chosen.size(), count + 1);
}
