// What a person does in a dialog, and what stands around the player meanwhile.
#pragma once

#include "tests/app/actions/Actions.h"
#include "widgets/MessageForm.h"

#include <QAbstractButton>
#include <QApplication>
#include <QDialog>

template <class Control> Control& ControlOf(TTrial& trial, const char* name)
{
    for (Control* control : trial.Window.findChildren<Control*>(name)) {
        if (control->isVisible())
            return *control;
    }
    throw std::runtime_error(std::string("no control is called ") + name);
}

inline void Press(TTrial& trial, const char* button) { ControlOf<QAbstractButton>(trial, button).click(); }

// To the question that is asked last.
inline void Agree(TTrial&) { static_cast<QDialog*>(QApplication::activeModalWidget())->done(YesButton); }

TPreparation ChoosesFile(std::function<QString()> name); // in the file dialog that is open
TDemand Plays(const QString& ending);                    // of the name
TDemand IsAt(double seconds);
QString Beep(const QString& name); // a minute of sound

// The tests' folder, on loopback for as long as the window lives. The maker's addresses lead there too.
QString Serve(TTrial& trial);
