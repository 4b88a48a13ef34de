#include "widgets/LetterEcho.h"

#include <QApplication>
#include <QInputMethodEvent>
#include <QLineEdit>
#include <QMouseEvent>
#include <gtest/gtest.h>

// What input methods send: "녕?" is a letter that is still being put together, "녕" is text, and "" says nothing. "|"
// is a click into the second field, "!" one into the first, where the toolkit ends the letter.
TEST(LetterEcho, EndsBeforeItsField)
{
    const TLetterEcho echo;
    const struct {
        const char* What;
        QStringList Events;
        QString First, Second;
    } cases[] = {
        { "ibus writes the syllable again", { "녕?", "녕", "|", "", "녕", "" }, "녕", "" },
        { "also in the same field", { "녕?", "!", "녕", "", "녕", "" }, "녕", "" },
        { "and a person types it at once", { "녕?", "녕", "|", "", "녕", "", "녕?", "", "녕" }, "녕", "녕" },
        { "fcitx5 has no echo", { "녕?", "녕", "|", "녕?", "녕" }, "녕", "녕" },
        { "typed twice", { "ㅋ?", "", "ㅋ", "ㅋ?", "", "ㅋ" }, "ㅋㅋ", "" },
        { "the second one is picked from a list", { "哈?", "哈", "哈" }, "哈哈", "" },
        { "dead keys come as text", { "é", "|", "é" }, "é", "é" },
    };
    for (const auto& [what, events, first, second] : cases) {
        QLineEdit fields[2];
        QLineEdit* field = &fields[0];
        for (const QString& sent : events) {
            if (sent == u"|" || sent == u"!") {
                QMouseEvent press(QEvent::MouseButtonPress, {}, {}, {}, Qt::LeftButton, Qt::LeftButton, {});
                QFocusEvent leaves(QEvent::FocusOut);
                QApplication::sendEvent(field, sent == u"!" ? static_cast<QEvent*>(&press) : &leaves);
                field = &fields[sent == u"|"];
                continue;
            }
            const bool isLetter = sent.endsWith(u'?');
            QInputMethodEvent input(isLetter ? sent.chopped(1) : QString(), {});
            input.setCommitString(isLetter ? QString() : sent);
            QApplication::sendEvent(field, &input);
        }
        EXPECT_EQ(fields[0].text(), first) << what;
        EXPECT_EQ(fields[1].text(), second) << what;
    }
}
