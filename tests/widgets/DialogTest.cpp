#include "widgets/Dialog.h"
#include "tests/FreshMachine.h"
#include "widgets/Look.h"
#include "widgets/MessageForm.h"
#include "widgets/controls/PageControls.h"

#include <QApplication>
#include <QCheckBox>
#include <QDoubleSpinBox>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QMessageBox>
#include <QPushButton>
#include <QScreen>
#include <QSpinBox>
#include <QStyle>
#include <QTemporaryDir>
#include <QToolTip>
#include <QVBoxLayout>
#include <QWheelEvent>

static void Press(QWidget& control, Qt::Key key, const QString& text = {})
{
    QKeyEvent event(QEvent::KeyPress, key, {}, text);
    QApplication::sendEvent(&control, &event);
}

TEST(Dialog, EnterPressesTheButtonThatHasTheKeysAndNotTheDefaultOne)
{
    QString pressed;
    auto* dialog = new TDialog("Form", "Form", nullptr);
    const auto notes = [&](const char* name) { return [&pressed, name] { pressed += name; }; };
    dialog->Buttons({ { "Delete", "Delete", TDialog::Accept, notes("Delete") },
        { "More", "More", TDialog::Stay, notes("More") }, { "Keep", "Keep", TDialog::Cancel, notes("Keep") } });
    dialog->Button("More").setAutoDefault(false); // as of a button beside a field
    dialog->Show();
    for (const char* name : { "More", "Keep" }) {
        dialog->Button(name).setFocus();
        Press(dialog->Button(name), Qt::Key_Return);
    }
    EXPECT_EQ(pressed, "MoreKeep");

    int answer = 0;
    WideMessageDlg("Delete?", ConfirmMessage, YesButton | NoButton, [&](TMessageButton button) { answer = button; });
    QWidget* box = QApplication::activeModalWidget();
    ASSERT_TRUE(box);
    QPushButton* no = box->findChildren<QPushButton*>().last();
    no->setFocus();
    Press(*no, Qt::Key_Return);
    EXPECT_EQ(answer, NoButton);
}

TEST(Dialog, ANumberThatIsTypedAtOnceReplacesTheFirstOne)
{
    auto* dialog = new TDialog("Form", "Form", nullptr);
    QSpinBox& top = dialog->Number("Top", "Top", 0, 0, 50, "%");
    dialog->Buttons({ { "OkButton", "OK", TDialog::Accept } });
    dialog->Show();
    Press(top, Qt::Key_5, "5");
    EXPECT_EQ(top.value(), 5);
    dialog->close();
}

TEST(Dialog, ANumberCanBeCorrectedWhereDigitsAreOthers)
{
    WearLook();
    for (const auto& [language, typed] : { std::pair(QLocale::Arabic, "7"), std::pair(QLocale::Persian, "۷") }) {
        QLocale::setDefault(QLocale(language));
        auto* dialog = new TDialog("Form", "Form", nullptr);
        QSpinBox& shift = dialog->Number("Shift", "Shift", -1500, -9999, 9999, "ms");
        dialog->Show();
        Press(shift, Qt::Key_End);
        Press(shift, Qt::Key_Backspace);
        Press(shift, Qt::Key(QString(typed).front().unicode()), typed);
        EXPECT_EQ(shift.value(), -1507);
        dialog->close();
    }
    QLocale::setDefault(QLocale::system());
}

TEST(Dialog, PointAndCommaBothBeginAFractionWhereThereIsOne)
{
    WearLook();
    const auto typed = [](const char* text, int decimals) {
        QDoubleSpinBox field;
        field.setDecimals(decimals);
        field.setMaximum(5000);
        field.show();
        field.selectAll();
        for (const char* sign = text; *sign; sign++)
            Press(field, Qt::Key(*sign), QChar(*sign));
        return field.value();
    };
    for (const QLocale::Language language : { QLocale::English, QLocale::French, QLocale::German }) {
        QLocale::setDefault(QLocale(language));
        EXPECT_EQ(typed("2.5", 1), 2.5) << language;
        EXPECT_EQ(typed("2,5", 1), 2.5) << language;
    }
    EXPECT_EQ(typed("1.500", 0), 1500); // by a German
    QLocale::setDefault(QLocale::system());
}

TEST(Dialog, AnAnswerMayLeadToAMessageThatStays)
{
    QWidget owner;
    owner.show();
    InputQueryWide(
        &owner, "Find", "Name:", "film.mkv", [](const QString& name) { WideShowMessage(name); }, 4);
    auto* edit = owner.findChild<QLineEdit*>();
    ASSERT_TRUE(edit);
    Press(*edit, Qt::Key_X, "x"); // the extension isn't marked
    Press(*edit, Qt::Key_Return);
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    QWidget* box = QApplication::activeModalWidget();
    ASSERT_TRUE(box);
    EXPECT_TRUE(box->findChild<QLabel*>() && box->isVisible());
    EXPECT_FALSE(owner.findChild<QLineEdit*>());
    box->close();
}

// Where values act as they are set, and the window is only closed.
TEST(Dialog, EnterTakesAValueBeforeItClosesTheWindow)
{
    for (const bool canBeCancelled : { false, true }) {
        auto* dialog = new TDialog("Form", "Form", nullptr);
        QSpinBox& number = dialog->Number("Merit", "Merit", 0, 0, 50, {});
        dialog->Buttons(canBeCancelled ? std::vector<TDialog::TButton> { { "OkButton", "OK", TDialog::Accept },
                            { "CancelButton", "Cancel", TDialog::Cancel } }
                                       : std::vector<TDialog::TButton> { { "CloseButton", "Close", TDialog::Cancel } });
        dialog->Show();
        number.setFocus();
        Press(number, Qt::Key_5, "5");
        Press(number, Qt::Key_Return);
        EXPECT_EQ(dialog->isVisible(), !canBeCancelled);
        EXPECT_EQ(number.value(), 5);
        Press(number, Qt::Key_Return);
        EXPECT_FALSE(dialog->isVisible());
    }
}

TEST(Dialog, HasRoomForItsTitleAndForAllOfItsContent)
{
    const QString title = "A title that is longer than anything inside";
    auto* dialog = new TDialog("Form", title, nullptr);
    auto* content = new TScrolledPage(new QWidget);
    const int height = dialog->screen()->availableSize().height() * 3 / 4;
    (new QVBoxLayout(content->widget()))->addSpacing(height);
    dialog->Rows().addWidget(content);
    dialog->Show();
    EXPECT_GT(dialog->width(), dialog->fontMetrics().horizontalAdvance(title));
    EXPECT_GT(dialog->height(), height);
    dialog->close();
}

TEST(Dialog, ScrollsWhatTheScreenIsTooLowFor)
{
    auto* dialog = new TDialog("Form", "Form", nullptr);
    const QSize room = dialog->screen()->availableSize();
    constexpr int count = 60;
    for (int i = 0; i < count; i++)
        dialog->Number(qPrintable(QString::number(i)), "Number", i, 0, count, "px");
    dialog->Buttons({ { "OkButton", "OK", TDialog::Accept } });
    dialog->Show();
    EXPECT_LT(dialog->height(), room.height());
    EXPECT_TRUE(dialog->rect().contains(dialog->Button("OkButton").geometry()));
    const auto isInSight = [&](int field) {
        const auto* number = dialog->findChild<QSpinBox*>(QString::number(field));
        return number->visibleRegion().boundingRect() == number->rect();
    };
    EXPECT_TRUE(isInSight(0));
    EXPECT_FALSE(isInSight(count - 1));
    dialog->findChild<QSpinBox*>("0")->setFocus();

    auto* passed = dialog->findChild<QSpinBox*>("3"); // by the wheel, on the way down
    const QPointF middle = QRectF(passed->rect()).center();
    QWheelEvent turn(middle, passed->mapToGlobal(middle), {}, { 0, -120 }, {}, {}, Qt::NoScrollPhase, false);
    QApplication::sendEvent(passed, &turn);
    EXPECT_EQ(passed->value(), 3);
    EXPECT_FALSE(turn.isAccepted()) << "it is for the page";
    for (int i = 1; i < count; i++)
        Press(*dialog->focusWidget(), Qt::Key_Tab);
    EXPECT_TRUE(isInSight(count - 1));
    EXPECT_EQ(dialog->focusWidget()->objectName(), QString::number(count - 1));
    dialog->close();
}

// A title may say what it likes. Read as HTML, it would fetch pictures, even from "/dev/zero".
TEST(Dialog, TextFromOutsideIsNoHtml)
{
    constexpr int large = 900;
    const QTemporaryDir folder;
    const QString picture = folder.filePath("large.png");
    QImage image(large, large, QImage::Format_RGB32);
    ASSERT_TRUE(image.save(picture));
    const QString title = "<img src='" + picture + "'>";
    WearLook();
    EXPECT_LT(QLabel(title).sizeHint().height(), large);
    QMessageBox box(QMessageBox::Warning, "Title", title);
    box.show();
    EXPECT_LT(box.height(), large);
    QToolTip::showText({}, title);
    EXPECT_EQ(QToolTip::text(), title);
    for (const QWidget* window : QApplication::topLevelWidgets())
        EXPECT_LT(window->height(), large) << window->metaObject()->className();
    QToolTip::hideText();
}

TEST(Dialog, MenusHaveRoomForTheirWordsInLargeLetters)
{
    WearLook();
    const QString words = "Delete bookmarks after use";
    for (const int size : { 9, 18, 28 }) {
        QMenu menu;
        QFont letters = menu.font();
        letters.setPointSize(size);
        menu.setFont(letters);
        QAction* row = menu.addAction(words);
        menu.resize(menu.sizeHint());
        const QRect place = menu.actionGeometry(row).adjusted(3, 3, -3, -3); // without the frame
        const QImage alone = menu.grab(place).toImage();
        menu.addAction(words + words); // gives it more room than it needs
        menu.resize(menu.sizeHint());
        EXPECT_EQ(alone, menu.grab(place).toImage()) << size;
    }
}

TEST(Dialog, BoxesGrowWithTheLettersBesideThem)
{
    WearLook();
    QCheckBox box("Resume films where you stopped");
    QFont letters = box.font();
    letters.setPointSize(28);
    box.setFont(letters);
    box.setChecked(true);
    box.resize(box.sizeHint());
    const QImage picture = box.grab().toImage();
    int litRows = 0;
    for (int y = 0; y < picture.height(); y++)
        litRows += picture.pixel(4, y) == Look::Lamp;
    EXPECT_GT(litRows * 2, box.fontMetrics().height());
}

TEST(Dialog, ArrowsAreSeenOnTheDarkGround)
{
    WearLook();
    for (const auto arrow : { QStyle::SP_FileDialogBack, QStyle::SP_ArrowForward, QStyle::SP_FileDialogToParent }) {
        const QImage picture = QApplication::style()->standardIcon(arrow).pixmap(16).toImage();
        int brightest = 0;
        for (int i = 0; i < picture.width() * picture.height(); i++)
            brightest = std::max(brightest, qGray(picture.pixel(i % picture.width(), i / picture.width())));
        EXPECT_GT(brightest, 128) << arrow;
    }
}
