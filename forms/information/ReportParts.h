// What the windows of this folder are made of.
#pragma once

#include "platform/threads/Inquiry.h"
#include "widgets/Dialog.h"

#include <QPlainTextEdit>

// A text to be read and passed on: addresses stand in it without their passwords.
class TReportMemo : public QPlainTextEdit {
public:
    TReportMemo(const char* name, QWidget* parent);

    // Only what differs is replaced, so the selection and the scroll position stay.
    void SetLines(const QStringList& lines);
    void Clear();
    const QString& Text() const { return shown; }

private:
    QString shown;
};

template <class Control> Control* Named(const char* name, Control* control)
{
    control->setObjectName(name);
    return control;
}

// A list of names, however many and however long.
QComboBox* NameChoice(const char* name, QWidget* parent);

QBoxLayout& ButtonRow(TDialog& dialog); // its last one
void MoveButtonsLeft(TDialog& dialog, std::initializer_list<const char*> names);
