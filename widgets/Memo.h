#pragma once

#include <QKeyEvent>
#include <QMimeData>
#include <QPlainTextEdit>

// Text of several lines. The toolkit's own crashes when the middle button pastes while nothing is selected anywhere.
class TMemo : public QPlainTextEdit {
public:
    using QPlainTextEdit::QPlainTextEdit;

protected:
    void keyPressEvent(QKeyEvent* event) override
    {
        constexpr auto others = Qt::AltModifier | Qt::ControlModifier;
        const QString text = event->text();
        if ((event->modifiers() & others) == Qt::AltModifier && !text.isEmpty() && text[0].isPrint())
            event->ignore(); // a shortcut: the toolkit would type its letter
        else
            QPlainTextEdit::keyPressEvent(event);
    }

    // For the toolkit's own, an input method goes on composing also in a text that can only be read.
    QVariant inputMethodQuery(Qt::InputMethodQuery query) const override
    {
        return query == Qt::ImEnabled && isReadOnly() ? false : QPlainTextEdit::inputMethodQuery(query);
    }

    void insertFromMimeData(const QMimeData* source) override
    {
        if (!source->formats().isEmpty())
            QPlainTextEdit::insertFromMimeData(source);
    }
};
