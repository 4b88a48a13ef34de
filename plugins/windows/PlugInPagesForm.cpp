/*
 * Keeps the pages of plug-ins as rows of a list, and has the plug-in of the chosen row make its
 * window inside Panel1. Adding and removing are done before the call returns; showing goes through
 * Post. A row number is what links TreeView1 to `pages`, so both must change together. One page at
 * most is open, held by `shownPage` and `pageWindow`: TreeView1Change opens it, ClosePage ends it.
 */
#include "plugins/windows/PlugInPagesForm.h"

#include "filterbase/PlugInModule.h"
#include "platform/threads/Post.h"
#include "platform/window/ForeignWindow.h"
#include "widgets/Look.h"

#include <vantorel/plugins.h>

#include <QBoxLayout>
#include <QListWidget>

TPlugInPagesForm::TPlugInPagesForm(QWidget* owner)
    : TDialog("WinampOptionForm", "플러그인 환경 설정", owner)
    , TreeView1(new QListWidget(this))
    , Panel1(new QWidget(this))
{
    constexpr QSize panelSize(445, 429);
    constexpr int listWidth = 140;
    // The form outlives its closing, since the pages added to it are not added again.
    setAttribute(Qt::WA_DeleteOnClose, false);
    TreeView1->setObjectName("TreeView1");
    TreeView1->setProperty("IsData", true);
    TreeView1->setFixedWidth(listWidth);
    Panel1->setObjectName("Panel1");
    Panel1->setMinimumSize(panelSize);
    Panel1->installEventFilter(this);
    connect(TreeView1, &QListWidget::currentItemChanged, this, &TPlugInPagesForm::TreeView1Change);

    auto* sides = new QHBoxLayout;
    sides->setSpacing(Look::Margin);
    sides->addWidget(TreeView1);
    sides->addWidget(Panel1, 1);
    Rows().addLayout(sides, 1);
    Buttons({ { "Button1", "닫기", TDialog::Cancel } });
}

void TPlugInPagesForm::PostAddPage(VTLPage* page) { WMPageProc(AddPage, page); }

void TPlugInPagesForm::PostRemovePage(VTLPage* page) { WMPageProc(RemovePage, page); }

void TPlugInPagesForm::PostShowPage(VTLPage* page)
{
    // The page may be removed before this runs; a record to be shown is only compared by address,
    // not read.
    Post(this, [this, page] { WMPageProc(ShowPage, page); });
}

void TPlugInPagesForm::RemovePagesOf(const void* library)
{
    // Without the test for null, pages whose library is unknown would all match.
    const auto isTheirs = [library](const TPage& page) { return library && page.Library.get() == library; };
    for (;;) { // from behind, so that none of them is shown in place of another
        const auto last = std::ranges::find_if(pages.rbegin(), pages.rend(), isTheirs);
        if (last == pages.rend())
            return;
        // `base()` lies one behind the element found, hence `prev`. The search starts anew each
        // time because Remove makes the iterators invalid.
        Remove(std::prev(last.base()));
    }
}

void TPlugInPagesForm::Remove(std::vector<TPage>::iterator page)
{
    // A copy, as `erase` ends the entry while the library must stay loaded for `destroy`.
    const TPage removed = *page;
    {
        const QSignalBlocker quiet(TreeView1); // it chooses another row before this one has gone
        delete TreeView1->takeItem(int(page - pages.begin()));
    }
    pages.erase(page);
    if (removed.Record == shownPage)
        ClosePage();
    // The list's signal was blocked above, so the row that is now current has to be opened by
    // hand.
    TreeView1Change();
    // Whether pages are left is asked only when this runs, so one added meanwhile keeps the window
    // open.
    Post(this, [this, library = removed.Library] { // whose own code may be asking for this
        if (pages.empty())
            close();
    });
}

bool TPlugInPagesForm::HasPages() const { return !pages.empty(); }

void TPlugInPagesForm::WMPageProc(TPageMessage message, VTLPage* record)
{
    const auto known = std::ranges::find(pages, record, &TPage::Record);
    switch (message) {
    case AddPage:
        // Here the record is read, so it must be a live one. Added twice, it gets two rows, and a
        // removal takes the first.
        pages.push_back({ record, LibraryOf(reinterpret_cast<void*>(record->create)) });
        TreeView1->addItem(QString::fromUtf8(record->name));
        break;
    case RemovePage:
        if (known != pages.end())
            Remove(known);
        break;
    case ShowPage:
        // In a hidden form this only chooses the row; the page is opened after showEvent.
        if (known != pages.end())
            TreeView1->setCurrentRow(int(known - pages.begin()));
        ShowBeside();
        break;
    }
}

// ---- the page ---------------------------------------------------------------------------------------

void TPlugInPagesForm::TreeView1Change()
{
    const int row = TreeView1->currentRow();
    VTLPage* page = row >= 0 && row < int(pages.size()) ? pages[size_t(row)].Record : nullptr;
    if (!isVisible() || page == shownPage)
        return;
    ClosePage();
    if (!page || !page->create)
        return;
    // Set before the call, so that a plug-in that comes back here from `create` does not have the
    // page made twice.
    shownPage = page;
    unsigned long window = 0;
    CallPlugIn([&] { window = page->create(page, Panel1->winId(), Panel1->width(), Panel1->height()); });
    if (shownPage != page) // it has been removed meanwhile
        return;
    pageWindow = window;
    ShowForeignWindow(pageWindow, {});
}

void TPlugInPagesForm::ClosePage()
{
    // Both are emptied first, so `destroy` runs once for a window even if it leads back here. A
    // page that made no window gets no `destroy`.
    VTLPage* page = std::exchange(shownPage, nullptr);
    const unsigned long window = std::exchange(pageWindow, 0);
    if (page && page->destroy && window)
        CallPlugIn([&] { page->destroy(page, window); });
}

void TPlugInPagesForm::showEvent(QShowEvent* event)
{
    TDialog::showEvent(event);
    if (!TreeView1->currentItem())
        TreeView1->setCurrentRow(0);
    Post(this, [this] { TreeView1Change(); }); // once it has its size
}

void TPlugInPagesForm::hideEvent(QHideEvent* event)
{
    // With `shownPage` emptied, the next showing makes the page anew.
    ClosePage();
    TDialog::hideEvent(event);
}

bool TPlugInPagesForm::eventFilter(QObject* watched, QEvent* event)
{
    if (watched == Panel1 && event->type() == QEvent::Resize)
        ShowForeignWindow(pageWindow, {});
    return TDialog::eventFilter(watched, event);
}
