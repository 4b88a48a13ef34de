// Asks how a sheet of snapshots is to look, and shows how it gets on. The film waits while it is open.
#pragma once

#include "capture/snapshots/SnapshotSheet.h"
#include "widgets/Dialog.h"

class QFontComboBox;
class QProgressBar;
class QRadioButton;

class TSnapShotForm : public TDialog {
public:
    TSnapShotForm(TPlayer& player, const QString& proposedName); // where TSnapshotSheet::IsPossible

private:
    TSheetWishes Wishes() const;
    void Browse();
    void CheckLayout();
    void Make();

    TPlayer& player;
    TSnapshotSheet sheet;
    QString agreedName; // the person has let it be replaced
    QLineEdit* fileName;
    QRadioButton* byPercent;
    QSpinBox *sheetWidth, *percent, *columns, *rowCount, *gap, *fontSize;
    QFontComboBox* fontName;
    QCheckBox *hasHeader, *hasTimes;
    QLabel* verdict;
    QProgressBar* progress;
};
