#include "forms/tools/TimeEdit.h"

#include "core/texts/TextRoutines.h"
#include "core/texts/TimeTexts.h"

#include <QKeyEvent>
#include <QRegularExpressionValidator>

TTimeEdit::TTimeEdit(QWidget* parent)
    : QLineEdit(parent)
{
    static const QRegularExpression form(R"(([0-9]{0,6}:){0,2}[0-9]{0,6}([.,][0-9]{0,3})?)");
    setValidator(new QRegularExpressionValidator(form, this));
    setMinimumWidth(fontMetrics().horizontalAdvance("000:00:00.0000"));
}

// Letters and blanks are no part of a time, and the window may have a use for them.
void TTimeEdit::keyPressEvent(QKeyEvent* event)
{
    const QString typed = WithPlainDigits(event->text());
    if (typed != event->text())
        insert(typed);
    else if (typed.size() == 1 && (typed[0].isLetter() || typed[0] == u' ')
        && !(event->modifiers() & Qt::ControlModifier))
        event->ignore();
    else
        QLineEdit::keyPressEvent(event);
}

Time TTimeEdit::Value() const
{
    double seconds = 0;
    for (const QString& part : text().replace(u',', u'.').split(u':'))
        seconds = seconds * 60 + part.toDouble();
    return qRound64(seconds * 1000) * millisecond;
}

void TTimeEdit::SetValue(Time time)
{
    time = std::max<Time>(time, 0);
    const Time fraction = time % second / millisecond;
    setText(FormatSecondsText(time / second)
        + (fraction ? QStringLiteral(".%1").arg(fraction, 3, 10, QChar(u'0')) : QString()));
}
