// The streams of a file and all that is known about them, as a tree.
#pragma once

#include "forms/information/ReportParts.h"

class QComboBox;
class QTreeWidget;
struct TFileDescription;

class TFileInfoForm : public TDialog {
public:
    // `hasCurrent`: the first of the files is the one that is open.
    TFileInfoForm(QStringList files, bool hasCurrent, int chosen, QWidget* owner);

    void FillFileInfoTree(const QString& fileName);
    void TakeCurrent(const QString& fileName); // another file is open now
    QString TreeText() const;

private:
    void Take(const TFileDescription& file);

    QStringList files; // one for each item of the list
    const bool hasCurrent;
    QString shown;
    QComboBox* choice;
    QTreeWidget* tree;
    Inquiry inquiry;
};
