// Edits the folders and files that a person has stored in the open dialog: their captions, and which of them stay.
#pragma once

#include "widgets/Dialog.h"

class QTreeWidget;

// A value's name is the path. Its text is the caption; one that is a number stands for the last part of the path.
QString DirectGoCaption(const TSettingsKey& stored, const QString& path);
void StoreDirectGo(const TSettingsKey& stored, const QString& path); // one that is there keeps its caption

class TDirectGoForm : public TDialog {
public:
    TDirectGoForm(const TSettingsKey& stored, QWidget* owner);

private:
    void Add(const QString& path);
    void Store() const;

    const TSettingsKey stored;
    QStringList shown; // the paths, as they were at the start
    QTreeWidget* list;
};
