// All filters that are registered on this machine: how they are ranked, which others join them, and which go.
#pragma once

#include "engine/builder/registered/FilterEnum.h"
#include "widgets/Dialog.h"

#include <optional>

class QTreeWidget;
class QTreeWidgetItem;
class TSettingsStore;
struct TPlayer;

class TFilterMagForm : public TDialog {
public:
    explicit TFilterMagForm(TPlayer& player);

private:
    QLayout* MakeList();
    QLayout* MakeMeritRow();

    void FillTree();
    void SelectText(const QString& text); // the first row that contains it
    std::optional<TFilterItem> Selected() const;
    void ShowSelected();

    void RegisterFile(const QString& path, const QString& selected = {}); // a class; else the module's first
    void RegisterAgain(const TFilterItem& filter);
    void Unregister(const TFilterItem& filter);
    void ApplyMerit(const TFilterItem& filter);
    void Check(const TFilterItem& filter);

    TSettingsStore& settings;
    QTreeWidget* tree;
    QLineEdit* merit;
    QLabel* classId;
    QLabel* fileName;
};
