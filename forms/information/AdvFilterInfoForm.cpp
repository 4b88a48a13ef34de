#include "forms/information/AdvFilterInfoForm.h"

#include "core/texts/MessageTable.h"
#include "filterbase/graph/GraphTools.h"
#include "forms/information/MediaTypeDump.h"
#include "forms/information/ModuleReport.h"
#include "forms/playlist/EntryFiles.h"
#include "platform/text/FileName.h"
#include "widgets/DialogPlaces.h"
#include "widgets/PropertyPage.h"
#include "widgets/controls/CaptionBar.h"
#include "widgets/controls/PageControls.h"

#include <QBoxLayout>
#include <QComboBox>
#include <QPushButton>
#include <QSplitter>
#include <QTreeWidget>

namespace {

constexpr TMessage fileInfoFileStr { "FileInfoFileStr", " File: " };
constexpr TMessage inputPinInfo { "InputPinInfo", "[입력]" };
constexpr TMessage outputPinInfo { "OutputPinInfo", "[출력]" };

QStringList Heading(const QString& title)
{
    const QString rule(41, u'=');
    return { rule, title, rule };
}

// The graph's thread may be replacing filters meanwhile, so a peer counts only if its filter can be held.
QStringList PeerLines(const Pin& pin, const std::vector<std::weak_ptr<Filter>>& filters)
{
    const Pin* peer = pin.ConnectedTo();
    for (const auto& each : filters) {
        if (const auto filter = each.lock(); filter && std::ranges::count(filter->Pins(), peer)) {
            return Heading("Connected Pin/Filter")
                << "Pin: " + peer->name << "Filter: " + filter->Name() + '(' + GuidText(filter->ClassId()) + ')'
                << QStringList(2);
        }
    }
    return {};
}

} // namespace

TAdvFilterInfoForm::TAdvFilterInfoForm(QWidget* owner)
    : TPropertyPageSite("AdvFilterInfoForm", "고급 필터 설정", owner)
    , tree(Named("TreeView1", new QTreeWidget(this)))
{
    tree->setHeaderHidden(true);
    auto* splitter = Named("Splitter1", new QSplitter(this));
    splitter->addWidget(tree);
    splitter->addWidget(MakeTabs());
    splitter->setChildrenCollapsible(false);
    splitter->setHandleWidth(Look::RowGap);
    splitter->setStretchFactor(1, 1);
    splitter->setSizes({ 290, 560 });
    Rows().addWidget(splitter, 1);
    AddPageButtons({ { "TntButton1", "파일 찾아보기(&B)", Stay, [this] { ShowInFolder(moduleFile); } } });
    MoveButtonsLeft(*this, { "TntButton1" });
    resize(GrownWithText(*this, { 890, 540 }));

    connect(tree, &QTreeWidget::currentItemChanged, this, [this] { ShowSelected(); });
    connect(pins, &QComboBox::currentIndexChanged, this, [this] { ShowPin(); });
}

QWidget* TAdvFilterInfoForm::MakeTabs()
{
    auto* tabs = Named("PageControl1", new TXPPageControl(this));
    const auto addTab = [&](const char* name, const QString& caption, QWidget* head, QWidget* body) {
        auto* sheet = Named(name, new QWidget(tabs));
        sheet->setAutoFillBackground(true);
        auto* rows = new QVBoxLayout(sheet);
        rows->addWidget(head);
        rows->addWidget(body, 1);
        tabs->addTab(sheet, caption);
    };
    captionBar = Named("CaptionBar1", new TCaptionBar(this, "미디어 설정"));
    pages = Named("Panel4", new TPageControlEx(this));
    pages->addWidget(moduleMemo = new TReportMemo("Memo1", this));
    pins = NameChoice("TntComboBox1", this);
    pinMemo = new TReportMemo("TntMemo1", this);
    addTab("TntTabSheet1", "필터 정보", captionBar, pages);
    addTab("TntTabSheet2", "핀 정보", pins, pinMemo);
    return tabs;
}

void TAdvFilterInfoForm::FillFilterInfoTree(const FilterGraph& graph)
{
    const auto held = graph.Filters();
    if (std::ranges::equal(held, filters, {}, {}, [](const auto& known) { return known.lock(); }))
        return;
    filters.assign(held.begin(), held.end());

    const auto selected = Selected().Owner.lock();
    tree->clear();
    for (const TNode& node : std::exchange(nodes, {}))
        delete node.Page;
    const auto describe = [this](QTreeWidgetItem* item, const QString& text, TNode node) {
        item->setText(0, ReadableNames(text));
        item->setData(0, Qt::UserRole, int(nodes.size()));
        nodes.push_back(node);
        return item;
    };
    const auto listed = ListGraphFilters(graph, true);
    for (auto each = listed.rbegin(); each != listed.rend(); ++each) {
        const QString name = Query<IFileSourceFilter>(each->Filter) ? "Source" : each->Name;
        QTreeWidgetItem* root = describe(new QTreeWidgetItem(tree), name, { each->Filter });
        for (TPropertyPage* page : TakePages(*each->Filter, *pages)) {
            pages->addWidget(page);
            describe(new QTreeWidgetItem(root), page->Title(), { each->Filter, page });
        }
    }
    tree->expandAll();
    tree->setCurrentItem(tree->topLevelItem(0));
    if (selected)
        Select(*selected);
}

void TAdvFilterInfoForm::Select(const Filter& filter)
{
    for (int i = 0; i < tree->topLevelItemCount(); i++) {
        QTreeWidgetItem* root = tree->topLevelItem(i);
        if (nodes[root->data(0, Qt::UserRole).toUInt()].Owner.lock().get() == &filter)
            tree->setCurrentItem(root);
    }
}

TAdvFilterInfoForm::TNode TAdvFilterInfoForm::Selected() const
{
    const QTreeWidgetItem* item = tree->currentItem();
    return item ? nodes[item->data(0, Qt::UserRole).toUInt()] : TNode();
}

void TAdvFilterInfoForm::ShowSelected()
{
    const TNode node = Selected();
    const auto filter = node.Owner.lock();
    inquiry.Cancel();
    moduleMemo->Clear();
    pins->clear();
    Button("TntButton1").setEnabled(false);
    pages->setCurrentWidget(node.Page ? static_cast<QWidget*>(node.Page) : moduleMemo);
    if (!filter)
        return;
    captionBar->SetCaption(tree->currentItem()->text(0));
    if (!node.Page)
        ShowModule(*filter);
    FillPinList(*filter);
}

void TAdvFilterInfoForm::ShowModule(Filter& filter)
{
    QStringList head;
    if (const auto source = Query<IFileSourceFilter>(&filter); source && !source->FileName().isEmpty())
        head << QString() << fileInfoFileStr.Text() + source->FileName();
    inquiry.Ask([classId = filter.ClassId()](std::stop_token) { return BuildModuleReport(classId); },
        [this, head](const TModuleReport& report) {
            moduleFile = report.FileName;
            moduleMemo->SetLines(head + QStringList(report.Text));
            Button("TntButton1").setEnabled(!moduleFile.isEmpty());
        });
}

void TAdvFilterInfoForm::FillPinList(Filter& filter)
{
    for (const Pin* pin : filter.Pins())
        pins->addItem((pin->IsOutput() ? outputPinInfo : inputPinInfo).Text() + ' ' + pin->name);
}

void TAdvFilterInfoForm::ShowPin()
{
    pinMemo->Clear();
    const auto filter = Selected().Owner.lock();
    const std::vector<Pin*> all = filter ? filter->Pins() : std::vector<Pin*>();
    if (size_t(pins->currentIndex()) >= all.size())
        return;
    const Pin& pin = *all[size_t(pins->currentIndex())];
    QStringList lines = PeerLines(pin, filters);
    for (int number = 0; const MediaType& type : pin.Types())
        lines << Heading("Enum Media Type " + QString::number(number++)) << MediaTypeDump(type) << QStringList(2);
    pinMemo->SetLines(lines);
}
