// Dialogs come back as large as a person made them, and tool windows also where they were left. None of them goes with
// a monitor that is unplugged.
#pragma once

#include <QSize>
#include <QTimer>

class QDialog;
class QHeaderView;
class QWidget;
class TSettingsStore;

// One of these, for as long as there are dialogs. Without it nothing is remembered.
class TDialogPlaces {
public:
    explicit TDialogPlaces(TSettingsStore& settings);
    ~TDialogPlaces();

private:
    QTimer settling; // the desktop moves windows itself after a change of monitors
};

// The place is kept by the dialog's object name, or else its class. One that is moved before it is shown has a place of
// its own.
void RememberPlace(QDialog& dialog);
void RememberOrder(QHeaderView& files); // by which column, the same in each list of files

// What its screen has for a window, without what a window manager adds.
QSize RoomFor(const QWidget& window);
// A first size that was chosen at the usual font, for the one that a person has.
QSize GrownWithText(const QWidget& window, QSize size);
