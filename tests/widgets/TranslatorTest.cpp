#include "widgets/Translator.h"
#include "core/texts/SharedTexts.h"
#include "tests/FreshMachine.h"
#include "widgets/Dialog.h"
#include "widgets/MessageForm.h"

#include <QApplication>
#include <QComboBox>
#include <QKeyEvent>
#include <QLabel>
#include <QPushButton>
#include <QTreeWidget>
#include <QVBoxLayout>

using Translator = FreshMachine;

TEST_F(Translator, FindsEveryKindOfControlByItsName)
{
    Ship("Language/Test.ini",
        "[TestForm]\nCaption=One#13Two\nText.Caption=a#13b\nNumber.Caption=lost\nOk.Caption=c#13d\n"
        "Box.Item1=second\nKind.Caption=Which\nKind.Items=x#13y\nList.Column1=Length\nPages.Item1=Inner\n"
        "Level.Format=%d#13dB\nBar.Caption=Top\nRoll.Item0=a\nRoll.Item2=c\nRoll.Item14=too far\nNone.Items=\n");
    QWidget form;
    form.setObjectName("TestForm");
    const auto add = [&](auto* control, const char* name) {
        control->setObjectName(name);
        return control;
    };
    auto* text = add(new QLabel("text", &form), "Text");
    auto* number = add(new QLabel("42", &form), "Number");
    number->setProperty("IsData", true);
    auto* button = add(new QPushButton("ok", &form), "Ok");
    auto* box = add(new QComboBox(&form), "Box");
    box->addItems({ "one", "two" });
    auto* radio = add(new TRadioGroup("kind", { "1", "2" }, &form), "Kind");
    radio->SetItemIndex(1);
    auto* list = add(new QTreeWidget(&form), "List");
    list->setHeaderLabels({ "Name", "Time" });
    auto* pages = add(new QTreeWidget(&form), "Pages");
    pages->setHeaderHidden(true);
    new QTreeWidgetItem(new QTreeWidgetItem(pages, { "outer" }), { "inner" });
    box->setCurrentIndex(-1);
    auto* none = add(new TRadioGroup("none", { "1" }, &form), "None");
    const auto own = [&](const char* name, const char* property) {
        auto* control = add(new QWidget(&form), name);
        control->setProperty(property, "old");
        return control;
    };
    auto *level = own("Level", "Format"), *bar = own("Bar", "Caption"), *roll = own("Roll", "Lines");

    TranslateForm(TIniFile(FindShipped("Language/Test.ini")), form);
    EXPECT_EQ(form.windowTitle(), "One\nTwo");
    EXPECT_EQ(text->text(), "a\nb");
    EXPECT_EQ(number->text(), "42");
    EXPECT_EQ(button->text(), "c#13d");
    EXPECT_EQ(box->itemText(0) + box->itemText(1), "onesecond");
    EXPECT_EQ(radio->title(), "Which");
    EXPECT_EQ(radio->findChildren<QAbstractButton*>().at(1)->text(), "y");
    EXPECT_EQ(radio->ItemIndex(), 1);
    EXPECT_EQ(list->headerItem()->text(0) + list->headerItem()->text(1), "NameLength");
    EXPECT_EQ(pages->topLevelItem(0)->text(0) + pages->topLevelItem(0)->child(0)->text(0), "outerInner");
    EXPECT_EQ(box->currentIndex(), 0);
    EXPECT_TRUE(none->findChildren<QAbstractButton*>().isEmpty());
    EXPECT_EQ(level->property("Format"), "%d\ndB");
    EXPECT_EQ(bar->property("Caption"), "Top");
    EXPECT_EQ(roll->property("Lines").toStringList().join(QString()), "a c" + QString(11 + 6, ' '));
}

TEST_F(Translator, AnotherLanguageChangesWhatIsOpen)
{
    Ship("Language/English.ini",
        "[InternalMessage]\nStartPlay=Opening\nDontOpenFile=Not opened\n[SkipForm]\nCaption=Skip\n");
    Ship("Language/Spanish.ini", "[InternalMessage]\nStartPlay=Abriendo\n[SkipForm]\nTo.Caption=Hasta\n");
    constexpr TMessage startPlay { "StartPlay", "여는 중..." };
    TTranslator translator(Settings);
    int changes = 0;
    translator.Changed = [&] { changes++; };

    auto* dialog = new TDialog("SkipForm", "건너뛰기", nullptr);
    QLabel& label = dialog->Label("To", "끝");
    dialog->Show();
    translator.ChooseLanguage("spanish.ini");
    EXPECT_EQ(label.text(), "Hasta");
    EXPECT_EQ(startPlay.Text(), "Abriendo");
    // What the file lacks is English.
    EXPECT_EQ(dialog->windowTitle(), "Skip");
    EXPECT_EQ(Texts::DontOpenFile.Text(), "Not opened");
    EXPECT_EQ(changes, 1);
    EXPECT_EQ(TTranslator(Settings).Chosen(), "spanish.ini");
    Ship("Language/Endless.ini", "[InternalMessage]\nStartPlay=Endless\n" + QByteArray(5 << 20, '\n'));
    translator.ChooseLanguage("Endless.ini");
    EXPECT_EQ(startPlay.Text(), "Opening");
    dialog->close();

    translator.ChooseLanguage("*1");
    EXPECT_EQ(startPlay.Text(), "여는 중...");
    ASSERT_TRUE(QApplication::activeModalWidget()); // it says that some texts wait for the next start
    QApplication::activeModalWidget()->close();
}

TEST_F(Translator, ClosingAMessageIsAnAnswer)
{
    const struct {
        int Buttons, Answer;
    } cases[] = {
        { YesButton | NoButton, NoButton },
        { YesButton | NoButton | CancelButton, CancelButton },
        { OkButton, OkButton },
    };
    for (const auto& each : cases) {
        int answer = 0;
        WideMessageDlg("?", ConfirmMessage, each.Buttons, [&](TMessageButton given) { answer = given; });
        QWidget* box = QApplication::activeModalWidget();
        ASSERT_TRUE(box);
        QKeyEvent escape(QEvent::KeyPress, Qt::Key_Escape, Qt::NoModifier);
        QApplication::sendEvent(box, &escape);
        EXPECT_EQ(answer, each.Answer);
    }
}
