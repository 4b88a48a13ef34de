// A look inside the graph: its filters, the files behind them, their pins and their pages.
#pragma once

#include "forms/information/PropertyPageForm.h"
#include "forms/information/ReportParts.h"

class FilterGraph;
class QStackedWidget;
class QTreeWidget;
class TCaptionBar;

// It keeps neither the graph nor a filter alive.
class TAdvFilterInfoForm : public TPropertyPageSite {
public:
    explicit TAdvFilterInfoForm(QWidget* owner);

    void FillFilterInfoTree(const FilterGraph& graph); // does nothing while the filters are the same
    void Select(const Filter& filter);

private:
    struct TNode {
        std::weak_ptr<Filter> Owner;
        TPropertyPage* Page = nullptr; // null: the filter itself
    };
    QWidget* MakeTabs();
    TNode Selected() const;
    void ShowSelected();
    void ShowModule(Filter& filter);
    void FillPinList(Filter& filter);
    void ShowPin();

    std::vector<std::weak_ptr<Filter>> filters; // of the graph, when the tree was filled
    std::vector<TNode> nodes;                   // the tree's items hold places in it
    QString moduleFile;                         // that is shown

    QTreeWidget* tree;
    TCaptionBar* captionBar;
    QStackedWidget* pages; // the first is the module's text
    TReportMemo *moduleMemo, *pinMemo;
    QComboBox* pins;
    Inquiry inquiry;
};
