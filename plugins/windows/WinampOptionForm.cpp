/*
 * Shows the pages of plug-ins as rows of a list, the chosen one as a window that its plug-in makes
 * inside Panel1. Requests to add, remove or show take one path: PostPage pairs the record with its
 * library, Post carries both, and WMPageProc acts on them later. `pages` and the rows of TreeView1
 * must stay in the same order, since a row number is used for both. `shownPage` and `pageWindow`
 * hold the one page that is open.
 */
#include "plugins/windows/WinampOptionForm.h"

#include "filterbase/PlugInModule.h"
#include "platform/threads/Post.h"
#include "platform/window/ForeignWindow.h"
#include "widgets/Look.h"

#include <vantorel/plugins.h>

#include <QBoxLayout>
#include <QListWidget>

TWinampOptionForm::TWinampOptionForm(QWidget* owner)
    : TDialog("WinampOptionForm", "플러그인 환경 설정", owner)
    , TreeView1(new QListWidget(this))
    , Panel1(new QWidget(this))
{
    constexpr QSize panelSize(445, 429);
    constexpr int listWidth = 140;
    // Closing must not delete the form, which holds the pages for the next showing.
    setAttribute(Qt::WA_DeleteOnClose, false);
    TreeView1->setObjectName("TreeView1");
    TreeView1->setProperty("IsData", true);
    TreeView1->setFixedWidth(listWidth);
    Panel1->setObjectName("Panel1");
    Panel1->setMinimumSize(panelSize);
    Panel1->installEventFilter(this);
    connect(TreeView1, &QListWidget::currentItemChanged, this, &TWinampOptionForm::TreeView1Change);

    auto* sides = new QHBoxLayout;
    sides->setSpacing(Look::Margin);
    sides->addWidget(TreeView1);
    sides->addWidget(Panel1, 1);
    Rows().addLayout(sides, 1);
    Buttons({ { "Button1", "닫기", TDialog::Cancel } });
}

void TWinampOptionForm::PostAddPage(VTLPage* page) { PostPage(AddPage, page); }

void TWinampOptionForm::PostRemovePage(VTLPage* page) { PostPage(RemovePage, page); }

void TWinampOptionForm::PostShowPage(VTLPage* page) { PostPage(ShowPage, page); }

// The plug-in may be gone by then.
void TWinampOptionForm::PostPage(TPageMessage message, VTLPage* record)
{
    // The library is looked up now, while the record can be read, and travels with the message so
    // that its code is still loaded on arrival. Open passes no record.
    const TPage page { record, LibraryOf(record ? reinterpret_cast<void*>(record->create) : nullptr) };
    Post(this, [this, message, page] { WMPageProc(message, page); });
}

bool TWinampOptionForm::HasPages() const { return !pages.empty(); }

void TWinampOptionForm::WMPageProc(TPageMessage message, const TPage& page)
{
    const auto known = std::ranges::find(pages, page.Record, &TPage::Record);
    // -1 stands for a record that is not in the list, such as the null of Open.
    const int row = known == pages.end() ? -1 : int(known - pages.begin());
    switch (message) {
    case AddPage:
        // The entry comes before its row, so no row is ever without one. A record added twice gets
        // two rows.
        pages.push_back(page);
        TreeView1->addItem(QString::fromUtf8(page.Record->name));
        break;
    case RemovePage:
        if (row < 0)
            break;
        // `known` stays valid across this call: what a plug-in asks for from `destroy` is posted
        // and changes `pages` later.
        if (page.Record == shownPage)
            ClosePage();
        {
            const QSignalBlocker quiet(TreeView1); // it chooses another row before this one has gone
            delete TreeView1->takeItem(row);
        }
        pages.erase(known);
        // Stands in for the signal that was blocked, and opens the row that is now current.
        TreeView1Change();
        break;
    case ShowPage:
        if (row >= 0)
            TreeView1->setCurrentRow(row);
        ShowBeside();
        break;
    }
}

// ---- the page ---------------------------------------------------------------------------------------

void TWinampOptionForm::TreeView1Change()
{
    const int row = TreeView1->currentRow();
    VTLPage* page = row >= 0 && row < int(pages.size()) ? pages[size_t(row)].Record : nullptr;
    // The list, the showing and a removal all lead here; a page that is already open is left
    // alone.
    if (!isVisible() || page == shownPage)
        return;
    ClosePage();
    if (!page || !page->create)
        return;
    // Set before `create`, so that coming here again for the same page during that call does
    // nothing.
    shownPage = page;
    pageWindow = page->create(page, Panel1->winId(), Panel1->width(), Panel1->height());
    ShowForeignWindow(pageWindow, {});
}

void TWinampOptionForm::ClosePage()
{
    // Emptied before the call, so that `destroy` cannot be reached twice for one window.
    VTLPage* page = std::exchange(shownPage, nullptr);
    const unsigned long window = std::exchange(pageWindow, 0);
    if (page && page->destroy && window)
        page->destroy(page, window);
}

void TWinampOptionForm::showEvent(QShowEvent* event)
{
    TDialog::showEvent(event);
    if (!TreeView1->currentItem())
        TreeView1->setCurrentRow(0);
    Post(this, [this] { TreeView1Change(); }); // once it has its size
}

void TWinampOptionForm::hideEvent(QHideEvent* event)
{
    // The plug-in's window goes while Panel1 is still there; the next showing makes another.
    ClosePage();
    TDialog::hideEvent(event);
}

bool TWinampOptionForm::eventFilter(QObject* watched, QEvent* event)
{
    if (watched == Panel1 && event->type() == QEvent::Resize)
        ShowForeignWindow(pageWindow, {});
    return TDialog::eventFilter(watched, event);
}
