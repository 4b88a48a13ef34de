#include "widgets/LetterEcho.h"

#include <QApplication>
#include <QInputMethodEvent>

constexpr int longestEcho = 1000; // ms, on a busy machine

TLetterEcho::TLetterEcho() { qApp->installEventFilter(this); }

bool TLetterEcho::eventFilter(QObject*, QEvent* event)
{
    switch (event->type()) {
    case QEvent::FocusOut:
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonRelease: // a button that leaves the keys where they are acts now
        echoComes.setRemainingTime(longestEcho);
        return false;
    case QEvent::InputMethod:
        return IsEcho(*static_cast<QInputMethodEvent*>(event));
    default:
        return false;
    }
}

// Who types the same letter again puts it together again. Where an input method offers whole words to pick instead, the
// person is still in the field.
bool TLetterEcho::IsEcho(const QInputMethodEvent& input)
{
    const QString& text = input.commitString();
    const QString before = std::exchange(letter, input.preeditString());
    if (!letter.isEmpty()) {
        finished.clear();
        echoComes = {};
    } else if (!text.isEmpty()) { // else it says nothing, as ibus does around each text
        const bool isEcho = text == finished && !echoComes.hasExpired();
        finished = !isEcho && text == before ? text : QString();
        return isEcho;
    }
    return false;
}
