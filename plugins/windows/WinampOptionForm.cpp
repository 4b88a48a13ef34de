#include "plugins/windows/WinampOptionForm.h"

#include "platform/threads/Post.h"
#include "widgets/Look.h"

#include <vantorel/plugins.h>

#include <QBoxLayout>
#include <QListWidget>

constexpr int isPage = Qt::UserRole;

static VTLPage* PageOf(const QListWidgetItem* item)
{
    return item ? static_cast<VTLPage*>(item->data(isPage).value<void*>()) : nullptr;
}

TWinampOptionForm::TWinampOptionForm(QWidget* owner)
    : TDialog("WinampOptionForm", "플러그인 환경 설정", owner)
    , TreeView1(new QListWidget(this))
    , Panel1(new QWidget(this))
{
    constexpr QSize panelSize(445, 429);
    constexpr int listWidth = 140;
    setAttribute(Qt::WA_DeleteOnClose, false);
    TreeView1->setObjectName("TreeView1");
    TreeView1->setProperty("IsData", true);
    TreeView1->setFixedWidth(listWidth);
    Panel1->setObjectName("Panel1");
    Panel1->setMinimumSize(panelSize);
    Panel1->setAttribute(Qt::WA_NativeWindow);
    Panel1->installEventFilter(this);
    connect(TreeView1, &QListWidget::currentItemChanged, this, &TWinampOptionForm::TreeView1Change);

    auto* sides = new QHBoxLayout;
    sides->setSpacing(Look::Margin);
    sides->addWidget(TreeView1);
    sides->addWidget(Panel1, 1);
    Rows().addLayout(sides, 1);
    Buttons({ { "Button1", "닫기", TDialog::Cancel } });
}

void TWinampOptionForm::PostAddPage(VTLPage* page)
{
    Post(this, [this, page] { WMPageProc(AddPage, page); });
}

void TWinampOptionForm::PostRemovePage(VTLPage* page)
{
    Post(this, [this, page] { WMPageProc(RemovePage, page); });
}

void TWinampOptionForm::PostShowPage(VTLPage* page)
{
    Post(this, [this, page] { WMPageProc(ShowPage, page); });
}

bool TWinampOptionForm::HasPages() const { return TreeView1->count() > 0; }

void TWinampOptionForm::WMPageProc(TPageMessage message, VTLPage* page)
{
    int row = 0;
    while (row < TreeView1->count() && PageOf(TreeView1->item(row)) != page)
        row++;
    QListWidgetItem* known = TreeView1->item(row);
    switch (message) {
    case AddPage:
        if (page) {
            auto* item = new QListWidgetItem(QString::fromUtf8(page->name), TreeView1);
            item->setData(isPage, QVariant::fromValue<void*>(page));
        }
        break;
    case RemovePage:
        if (known && page == shownPage)
            ClosePage();
        delete known;
        break;
    case ShowPage:
        if (known)
            TreeView1->setCurrentItem(known);
        ShowBeside();
        break;
    }
}

// ---- the page ---------------------------------------------------------------------------------------

void TWinampOptionForm::TreeView1Change()
{
    VTLPage* page = PageOf(TreeView1->currentItem());
    if (!isVisible() || page == shownPage)
        return;
    ClosePage();
    if (!page || !page->create)
        return;
    inside = std::make_unique<HostedWindows>(*Panel1);
    shownPage = page;
    pageWindow = page->create(page, Panel1->winId(), Panel1->width(), Panel1->height());
    inside->Place(Panel1->rect());
    inside->Show();
}

void TWinampOptionForm::ClosePage()
{
    VTLPage* page = std::exchange(shownPage, nullptr);
    inside.reset();
    if (page && page->destroy && pageWindow)
        page->destroy(page, pageWindow);
    pageWindow = 0;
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
    ClosePage();
    TDialog::hideEvent(event);
}

bool TWinampOptionForm::eventFilter(QObject* watched, QEvent* event)
{
    if (watched == Panel1 && event->type() == QEvent::Resize && inside)
        inside->Place(Panel1->rect());
    return TDialog::eventFilter(watched, event);
}
