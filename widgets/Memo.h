// widgets/Memo.h
#pragma once

#include <QMimeData>
#include <QPlainTextEdit>

// Text of several lines. The toolkit's own crashes when the middle button pastes while nothing is selected anywhere.
class TMemo : public QPlainTextEdit {
public:
    using QPlainTextEdit::QPlainTextEdit;

protected:
    void insertFromMimeData(const QMimeData* source) override
    {
        if (!source->formats().isEmpty())
            QPlainTextEdit::insertFromMimeData(source);
    }
};
