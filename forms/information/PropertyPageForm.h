// The pages of one filter, a tab for each.
#pragma once

#include "widgets/Dialog.h"

class Filter;
class TPropertyPage;

// A window that shows filters' pages, with OK, Cancel and Apply.
class TPropertyPageSite : public TDialog {
protected:
    using TDialog::TDialog;

    void AddPageButtons(std::vector<TButton> others = {});
    std::vector<TPropertyPage*> TakePages(Filter& filter, QWidget& parent); // which owns them

private:
    void ApplyPages();

    QPushButton* applyButton = nullptr;
};

class TPropertyPageForm : public TPropertyPageSite {
public:
    TPropertyPageForm(Filter& filter, QWidget* owner);
    bool HasPages() const { return hasPages; }

private:
    bool hasPages = false;
};

bool FilterHasSettings(Filter& filter);

// The filter's own window, or its pages. False: it has neither.
bool ShowFilterPropertyPages(Filter& filter, QWidget* owner);
