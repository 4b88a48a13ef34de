// forms/information/ReportParts.h
// What the windows of this folder are made of.
#pragma once

#include "platform/threads/Background.h"
#include "widgets/Dialog.h"

#include <QPlainTextEdit>

// A question to a worker. Its answer is dropped when a newer one was asked, or when the owner has gone.
class TInquiry {
public:
    template <class Question, class Then> void Ask(Question question, Then then)
    {
        const auto answer = std::make_shared<decltype(question())>();
        latest = std::make_shared<int>();
        RunInBackground([answer, question] { *answer = question(); },
            [answer, then, wanted = std::weak_ptr(latest)] {
                if (!wanted.expired())
                    then(*answer);
            });
    }
    void Cancel() { latest.reset(); }

private:
    std::shared_ptr<int> latest;
};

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
