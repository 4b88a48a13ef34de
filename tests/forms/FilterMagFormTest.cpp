#include "forms/filters/FilterMagForm.h"
#include "engine/Player.h"
#include "forms/information/PropertyPageForm.h"
#include "forms/tools/FileDialog.h"
#include "platform/filters/MachineFilters.h"
#include "platform/filters/Splitter.h"
#include "tests/FreshMachine.h"

#include <QApplication>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QSlider>
#include <QTreeWidget>

namespace {

class FilterManager : public FreshMachine {
protected:
    FilterManager()
    {
        qputenv("XDG_CONFIG_HOME", qgetenv("HOME"));
        RegisterMachineFilters();
        player.Settings = &Settings;
        player.Window = &window;
        form = new TFilterMagForm(player);
        form->Show();
    }

    template <class Control> Control& The(const char* name) { return *form->findChild<Control*>(name); }
    void Press(const char* name) { The<QPushButton>(name).click(); }
    bool Select(const QString& text)
    {
        QTreeWidget& tree = The<QTreeWidget>("TVFilters");
        tree.setCurrentItem(tree.findItems(text, Qt::MatchContains | Qt::MatchRecursive).value(0));
        return tree.currentItem();
    }
    void Choose(const QString& file)
    {
        Press("TntButton1");
        TFileDialog* dialog = nullptr;
        ASSERT_TRUE(Until([&] { return (dialog = OpenForm<TFileDialog>(*form)) != nullptr; }));
        dialog->Propose(file);
        dialog->accept();
        ASSERT_TRUE(Until([&] { return !dialog->isVisible(); }));
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete); // a message doesn't go with it
    }
    TPropertyPageForm* Pages()
    {
        for (QDialog* each : form->findChildren<QDialog*>()) {
            if (auto* pages = dynamic_cast<TPropertyPageForm*>(each))
                return pages;
        }
        return nullptr;
    }
    // What a message says. It is closed with this answer.
    QString Answer(int button = 0)
    {
        for (QWidget* each : QApplication::topLevelWidgets()) {
            if (!each->isVisible() || !each->isModal() || each == form)
                continue;
            QString said;
            for (const QLabel* label : each->findChildren<QLabel*>())
                said += label->text();
            each->findChildren<QPushButton*>().value(button)->click();
            QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
            return said;
        }
        return "nothing was said";
    }

    QWidget window;
    TPlayer player;
    TFilterMagForm* form;
};

const QString inverter = "Invert the picture";

} // namespace

TEST_F(FilterManager, RegistersAModuleShowsItsPageAndForgetsItAgain)
{
    Choose(QCoreApplication::applicationDirPath() + "/../examples/filter_invert.so");
    EXPECT_TRUE(The<QLabel>("StatusBar2").text().endsWith("filter_invert.so"));
    Press("TntButton2");
    EXPECT_EQ(Answer(), "필터 파일이 있습니다.\n필터를 만들 수 있습니다.");

    Press("BPropertyPage");
    TPropertyPageForm* pages = Pages();
    ASSERT_NE(pages, nullptr);
    pages->findChild<QSlider*>("Strength")->setValue(40);
    pages->Button("Button1").click();
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    Press("BPropertyPage");
    EXPECT_EQ(form->findChild<QSlider*>("Strength")->value(), 40);
    Pages()->close();

    Press("ReRegister");
    Press("BUnregister");
    EXPECT_FALSE(Select(inverter));

    Choose("/etc/hostname");
    const QString said = Answer();
    EXPECT_TRUE(said.startsWith("필터를 등록할 수 없습니다.\n\n")) << said.toStdString(); // and why
}

TEST_F(FilterManager, RanksWhatTheProgramBringsButKeepsIt)
{
    ASSERT_TRUE(Select("FFmpeg Splitter"));
    EXPECT_FALSE(The<QPushButton>("BUnregister").isEnabled());
    const uint32_t merit = FilterTable::Machine().Find(CLSID_MachineSplitter)->merit;
    EXPECT_EQ(The<QLineEdit>("EMerit").text(), "00200001");
    Q_EMIT The<QComboBox>("CBMerit").activated(1);
    EXPECT_EQ(FilterTable::Machine().Find(CLSID_MachineSplitter)->merit, merit); // not yet
    Press("BSetValue");
    EXPECT_EQ(FilterTable::Machine().Find(CLSID_MachineSplitter)->merit, 0x800001u);
    EXPECT_TRUE(Select("Merit : 0x00800001"));
    EXPECT_EQ(The<QLineEdit>("EMerit").text(), "00800001");
    Press("ReRegister");
    EXPECT_EQ(FilterTable::Machine().Find(CLSID_MachineSplitter)->merit, merit);
    EXPECT_EQ(The<QLineEdit>("EMerit").text(), "00200001");
    EXPECT_EQ(The<QComboBox>("CBMerit").currentText(), "DO_NOT_USE + 1");

    ASSERT_TRUE(Select("필터"));
    EXPECT_FALSE(The<QWidget>("EMerit").isEnabled());
}
