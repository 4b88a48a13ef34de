// The streams of a file and all that is known about them, as a tree.
#pragma once

#include "forms/information/ReportParts.h"

class QTreeWidget;
struct TFileDescription;

class TFileInfoForm : public TDialog {
public:
    // `hasCurrent`: the first of the files is the one that is open.
    TFileInfoForm(QStringList files, bool hasCurrent, int chosen, QWidget* owner);

    void FillFileInfoTree(const QString& fileName);
    QString TreeText() const;

private:
    void Take(const TFileDescription& file);

    const QStringList files; // one for each item of the list
    QString shown;
    QTreeWidget* tree;
    Inquiry inquiry;
};
