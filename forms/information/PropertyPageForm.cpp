#include "forms/information/PropertyPageForm.h"

#include "filterbase/BuiltInFilters.h"
#include "forms/information/ReportParts.h"
#include "platform/graph/Filter.h"
#include "platform/text/FileName.h"
#include "widgets/PropertyPage.h"
#include "widgets/controls/PageControls.h"

#include <QBoxLayout>
#include <QPushButton>

void TPropertyPageSite::AddPageButtons(std::vector<TButton> others)
{
    const auto apply = [this] { ApplyPages(); };
    others.insert(others.begin(),
        {
            { "Button1", "확인(&O)", Accept, apply },
            { "Button2", "취소(&C)", Cancel },
            { "Button3", "적용(&A)", Stay, apply },
        });
    Buttons(others);
    applyButton = &Button("Button3");
    applyButton->setEnabled(false);
}

std::vector<TPropertyPage*> TPropertyPageSite::TakePages(Filter& filter, QWidget& parent)
{
    std::vector<TPropertyPage*> taken;
    const auto offered = Query<ISpecifyPropertyPages>(&filter);
    try {
        for (auto& page : offered ? offered->GetPages() : std::vector<std::unique_ptr<TPropertyPage>>()) {
            page->OnStatusChange = [this] { applyButton->setEnabled(true); };
            page->setAutoFillBackground(true);
            page->setParent(&parent);
            taken.push_back(page.release());
        }
    } catch (const std::exception& fault) {
        qWarning("%s: its settings can't be shown: %s", qUtf8Printable(ReadableNames(filter.Name())), fault.what());
    }
    return taken;
}

// One page that fails doesn't keep the others from it.
void TPropertyPageSite::ApplyPages()
{
    for (QWidget* child : findChildren<QWidget*>()) {
        if (auto* page = dynamic_cast<TPropertyPage*>(child)) {
            try {
                page->Apply();
            } catch (const std::exception& fault) {
                qWarning("%s: not applied: %s", qUtf8Printable(page->Title()), fault.what());
            }
        }
    }
    applyButton->setEnabled(false);
}

TPropertyPageForm::TPropertyPageForm(Filter& filter, QWidget* owner)
    : TPropertyPageSite(
        "PropertyPageForm", filter.Name().isEmpty() ? "Filter Info" : ReadableNames(filter.Name()), owner)
{
    auto* tabs = Named("PageControl1", new TXPPageControl(this));
    Rows().addWidget(tabs, 1);
    AddPageButtons();
    for (TPropertyPage* page : TakePages(filter, *tabs))
        tabs->addTab(page, page->Title());
    hasPages = tabs->count() > 0;
}

bool FilterHasSettings(Filter& filter)
{
    return filter.ClassId() == CLSID_FFAudioCodec || Query<ISpecifyPropertyPages>(&filter)
        || Query<IVTLFilterConfig>(&filter);
}

bool ShowFilterPropertyPages(Filter& filter, QWidget* owner)
{
    if (const auto own = Query<IVTLFilterConfig>(&filter)) {
        own->ShowConfig();
        return true;
    }
    auto form = std::make_unique<TPropertyPageForm>(filter, owner);
    const bool hasPages = form->HasPages();
    if (hasPages)
        form.release()->Show();
    return hasPages;
}
