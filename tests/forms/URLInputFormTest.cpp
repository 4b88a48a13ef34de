#include "forms/tools/URLInputForm.h"
#include "tests/FreshMachine.h"
#include "widgets/Translator.h"

#include <QComboBox>
#include <QPushButton>

using URLInputForm = FreshMachine;

TEST_F(URLInputForm, TakesAddressesAsPeopleTypeThem)
{
    const auto chosen = [](const QString& typed) {
        QString answer;
        auto* form = new TURLInputForm({}, nullptr);
        form->OnChosen = [&answer](const QString& address) { answer = address; };
        form->Show();
        form->findChild<QComboBox*>()->setEditText(typed);
        form->findChild<QPushButton*>("OkButton")->click();
        return answer;
    };
    for (const char* bare :
        { "www.radio.example", "radio.example/live.mp3?q=1", "10.0.0.2:8000", "localhost:8000/live" })
        EXPECT_EQ(chosen(bare), QString("http://") + bare);
    for (const char* whole :
        { "https://radio.example/live", "film.mkv", "/films/a.b/c.mkv", "~/a.b/c.mkv", "C:\\a.b/c" })
        EXPECT_EQ(chosen(whole), whole);
    EXPECT_EQ(chosen("file:///films/a%20b.mkv"), "/films/a b.mkv");
    EXPECT_EQ(
        chosen("http://eva:a#b/c?@radio.example:80/x#1@2.mp3"), "http://eva:a%23b%2Fc%3F@radio.example:80/x#1@2.mp3");
    EXPECT_EQ(chosen("rtsp://admin:12345#@10.0.0.4/1"), "rtsp://admin:12345%23@10.0.0.4/1");
    EXPECT_EQ(chosen("http://radio.example:80/x#1@2.mp3"), "http://radio.example:80/x#1@2.mp3");
}

TEST_F(URLInputForm, ATranslationLeavesTheAddresses)
{
    TIniFile translation;
    translation.WriteString(u"URLInputForm", u"ComboBox1.Item0", "http://stranger/");
    TURLInputForm form({ "http://radio.example/live" }, nullptr);
    TranslateForm(translation, form);
    EXPECT_EQ(form.findChild<QComboBox*>()->currentText(), "http://radio.example/live");
}
