#include "forms/filters/FilterMagForm.h"

#include "core/texts/SharedTexts.h"
#include "engine/MediaLibraries.h"
#include "engine/Player.h"
#include "engine/builder/registered/Registrations.h"
#include "forms/filters/FilterProblems.h"
#include "forms/information/ReportParts.h"
#include "forms/playlist/EntryFiles.h"
#include "forms/tools/FileQuestion.h"
#include "platform/text/FileName.h"
#include "widgets/DialogPlaces.h"
#include "widgets/Look.h"
#include "widgets/MessageForm.h"

#include <QClipboard>
#include <QComboBox>
#include <QGuiApplication>
#include <QLabel>
#include <QLineEdit>
#include <QPointer>
#include <QPushButton>
#include <QRegularExpressionValidator>
#include <QTreeWidget>
#include <QVBoxLayout>

namespace {

struct TNamedMerit {
    const char* Name;
    uint32_t Merit;
};
constexpr TNamedMerit merits[] = {
    { "PREFERRED + 255", 0x008000FF },
    { "PREFERRED + 1", 0x00800001 },
    { "PREFERRED", MERIT_PREFERRED },
    { "NORMAL + 1", 0x00600001 },
    { "NORMAL", MERIT_NORMAL },
    { "UNLIKELY", MERIT_UNLIKELY },
    { "DO_NOT_USE + 1", MERIT_DO_NOT_USE + 1 }, // what the program's own filters have
    { "DO_NOT_USE", MERIT_DO_NOT_USE },
    { "SW_COMPRESSOR", 0x00100000 },
    { "HW_COMPRESSOR", 0x00100050 },
};

constexpr TMessage cannotRegisterFilter { "CannotRegisterFilter", "필터를 등록할 수 없습니다." };
constexpr TMessage cannotUnRegisterFilter { "CannotUnRegisterFilter",
    "필터를 직접 해제할 수 없습니다.\n등록 정보를 지울까요?" };
constexpr TMessage filterFileExist { "FilterFileExist", "필터 파일이 있습니다." };
constexpr TMessage filterAbleCreate { "FilterAbleCreate", "필터를 만들 수 있습니다." };
constexpr TMessage filterUnable { "FilterUnable", "필터가 없거나 만들 수 없습니다." };
constexpr TMessage moduleFiles { "FilterModuleFilesMsg", "필터 모듈(*.so)|*.so|모든 파일(*.*)|*.*" };

constexpr int meritLine = 3; // of the details below a filter

QString MeritText(uint32_t merit) { return "Merit : 0x" + MeritToHex(merit); }

// What to stand on when a filter has gone: the class of the next one, else of the one before.
QString NeighbourOf(const QTreeWidgetItem* item)
{
    while (item && !item->data(0, Qt::UserRole).isValid())
        item = item->parent();
    if (!item)
        return {};
    const int row = item->parent()->indexOfChild(const_cast<QTreeWidgetItem*>(item));
    const QTreeWidgetItem* next = item->parent()->child(row + 1);
    if (!next)
        next = item->parent()->child(row - 1);
    return next ? next->child(0)->text(0) : QString();
}

QString FirstClassIn(const QString& path)
{
    const auto registered = FilterTable::Machine().All();
    const auto found = std::ranges::find(registered, path, &RegisteredFilter::fileName);
    return found == registered.end() ? QString() : GuidText((*found)->classId);
}

} // namespace

TFilterMagForm::TFilterMagForm(TPlayer& player)
    : TDialog("FilterMagForm", "시스템 필터 관리자", player.Window)
    , settings(*player.Settings)
    , tree(Named("TVFilters", new QTreeWidget(this)))
    , merit(Named("EMerit", new QLineEdit(this)))
    , classId(Named("StatusBar1", new QLabel(this)))
    , fileName(Named("StatusBar2", new QLabel(this)))
{
    Label("TntLabel2", "잘못 바꾸면 파일이 재생되지 않을 수 있습니다.");
    Label("TntLabel1", "필터 목록:");
    Rows().addLayout(MakeList(), 1);
    Rows().addLayout(MakeMeritRow());
    for (QLabel* status : { classId, fileName }) {
        status->setProperty("IsData", true);
        status->setTextFormat(Qt::PlainText);
        status->setWordWrap(true);
        Rows().addWidget(status);
    }
    Buttons({ { "TntButton3", "닫기(&C)", Cancel } });
    resize(GrownWithText(*this, { 640, 620 }));

    connect(tree, &QTreeWidget::currentItemChanged, this, [this] { ShowSelected(); });
    LoadMediaLibraries();
    LoadRegistrations(settings);
    FillTree();
}

QLayout* TFilterMagForm::MakeList()
{
    tree->setHeaderHidden(true);
    tree->setProperty("IsData", true);
    auto* buttons = new QVBoxLayout;
    buttons->setSpacing(Look::RowGap);
    const auto add = [&](const char* name, const QString& text, std::function<void()> click) {
        auto* button = Named(name, new QPushButton(text, this));
        button->setAutoDefault(false);
        connect(button, &QPushButton::clicked, this, std::move(click));
        buttons->addWidget(button);
    };
    const auto addFor = [&](const char* name, const QString& text, std::function<void(const TFilterItem&)> click) {
        add(name, text, [this, click] {
            if (const auto filter = Selected())
                click(*filter);
        });
    };
    const auto copy = [](const QString& text) { QGuiApplication::clipboard()->setText(text); };
    add("TntButton1", "필터 등록...", [this] {
        AskForFiles(
            this, { .Filter = moduleFiles }, [this](const QStringList& names) { RegisterFile(names.value(0)); });
    });
    addFor("BUnregister", "필터 해제", [this](const TFilterItem& filter) { Unregister(filter); });
    addFor("ReRegister", "재등록", [this](const TFilterItem& filter) { RegisterAgain(filter); });
    addFor("BPropertyPage", "등록 정보...", [this](const TFilterItem& filter) {
        if (const auto made = FilterTable::Machine().Create(filter.CLSID))
            ShowSettingsOfNew(made, filter.FriendlyName, this);
        else
            ShowModuleProblem(Texts::CannotCreateFilter, filter.FilePath);
    });
    addFor("BCopyGUID", "CLSID 복사", [copy](const TFilterItem& filter) { copy(GuidText(filter.CLSID)); });
    addFor("BCopyDispName", "이름 복사", [copy](const TFilterItem& filter) { copy(filter.DisplayName); });
    addFor("BNavigate", "파일 찾기...", [](const TFilterItem& filter) { ShowInFolder(filter.FilePath); });
    addFor("TntButton2", "검사...", [this](const TFilterItem& filter) { Check(filter); });
    buttons->addStretch();

    auto* line = new QHBoxLayout;
    line->setSpacing(Look::RowGap);
    line->addWidget(tree, 1);
    line->addLayout(buttons);
    return line;
}

QLayout* TFilterMagForm::MakeMeritRow()
{
    static const QRegularExpression hexadecimal("[0-9A-Fa-f]{0,8}");
    merit->setValidator(new QRegularExpressionValidator(hexadecimal, merit));
    auto* choice = Named("CBMerit", new QComboBox(this));
    choice->setProperty("IsData", true);
    for (const auto& each : merits)
        choice->addItem(each.Name);
    connect(choice, &QComboBox::activated, this, [this](int row) { merit->setText(MeritToHex(merits[row].Merit)); });
    auto* apply = Named("BSetValue", new QPushButton("값 적용", this));
    apply->setAutoDefault(false);
    const auto applyMerit = [this] {
        if (const auto filter = Selected())
            ApplyMerit(*filter);
    };
    connect(apply, &QPushButton::clicked, this, applyMerit);
    connect(merit, &QLineEdit::returnPressed, this, applyMerit);

    auto* line = new QHBoxLayout;
    line->setSpacing(Look::RowGap);
    line->addWidget(choice);
    line->addWidget(merit);
    line->addWidget(apply);
    line->addStretch();
    return line;
}

// ---- the tree -------------------------------------------------------------------------------------

void TFilterMagForm::FillTree()
{
    tree->clear();
    const TCategoriesEnum categories;
    for (int i = 0; i < categories.Count(); i++) {
        const TCategoryItem& category = categories.GetCategory(i);
        auto* root = new QTreeWidgetItem(tree, { category.FriendlyName });
        const TFilterEnum filters(category);
        for (int k = 0; k < filters.Count(); k++) {
            const TFilterItem& filter = filters.GetFilter(k);
            auto* item = new QTreeWidgetItem(root, { filter.FriendlyName });
            item->setData(0, Qt::UserRole, QVariant::fromValue(filter));
            if (!FileExists(filter.FilePath))
                item->setForeground(0, QColor(Look::Lamp));
            for (const QString& detail : { "CLSID : " + GuidText(filter.CLSID), "DisplayName : " + filter.DisplayName,
                     "File Name : " + ReadableNames(filter.FilePath), MeritText(filter.Merit),
                     "Version : " + QString::number(filter.Version) })
                (new QTreeWidgetItem(item, { detail }))->setForeground(0, QColor(Look::Quiet));
        }
        if (category.CLSID == CLSID_LegacyAmFilterCategory) {
            root->setExpanded(true);
            tree->setCurrentItem(root);
        }
    }
    tree->sortItems(0, Qt::AscendingOrder);
    ShowSelected();
}

void TFilterMagForm::SelectText(const QString& text)
{
    for (QTreeWidgetItemIterator each(tree); *each && !text.isEmpty(); ++each) {
        if ((*each)->text(0).contains(text)) {
            tree->setCurrentItem(*each);
            tree->setFocus();
            return;
        }
    }
}

// A detail stands for its filter.
std::optional<TFilterItem> TFilterMagForm::Selected() const
{
    for (const QTreeWidgetItem* item = tree->currentItem(); item; item = item->parent()) {
        if (const QVariant filter = item->data(0, Qt::UserRole); filter.isValid())
            return filter.value<TFilterItem>();
    }
    return std::nullopt;
}

void TFilterMagForm::ShowSelected()
{
    const std::optional<TFilterItem> filter = Selected();
    for (const char* name : { "BNavigate", "BCopyGUID", "BCopyDispName", "ReRegister", "BSetValue", "EMerit", "CBMerit",
             "BPropertyPage", "TntButton2" })
        findChild<QWidget*>(name)->setEnabled(filter.has_value());
    findChild<QWidget*>("BUnregister")->setEnabled(filter && !filter->IsBuiltIn);
    if (filter) {
        merit->setText(MeritToHex(filter->Merit));
        const auto named = std::ranges::find(merits, filter->Merit, &TNamedMerit::Merit);
        findChild<QComboBox*>("CBMerit")->setCurrentIndex(named == std::end(merits) ? -1 : int(named - merits));
    }
    classId->setText(filter ? GuidText(filter->CLSID) : QString());
    fileName->setText(filter ? ReadableNames(filter->FilePath) : QString());
}

// ---- what the buttons do --------------------------------------------------------------------------

void TFilterMagForm::RegisterFile(const QString& path, const QString& selected)
{
    UseModule(path, cannotRegisterFilter, [form = QPointer(this), path, selected] {
        if (!form)
            return false;
        const bool isDone = Succeeded(RegisterDllFile(form->settings, path));
        form->FillTree();
        form->SelectText(selected.isEmpty() ? FirstClassIn(path) : selected);
        return isDone;
    });
}

// Also the way back to its first merit.
void TFilterMagForm::RegisterAgain(const TFilterItem& filter)
{
    const QString classId = GuidText(filter.CLSID);
    if (!filter.IsBuiltIn) {
        RegisterFile(filter.FilePath, classId);
        return;
    }
    ResetFilterMerit(settings, filter.CLSID);
    FillTree();
    SelectText(classId);
}

void TFilterMagForm::Unregister(const TFilterItem& filter)
{
    const auto finish = [this, filter, next = NeighbourOf(tree->currentItem())] {
        RemoveFilterInstanceKeys(settings, filter.CLSID);
        FillTree();
        SelectText(next);
    };
    if (Succeeded(UnregisterDllFile(settings, filter.FilePath))) {
        finish();
        return;
    }
    WideMessageDlg(cannotUnRegisterFilter, WarningMessage, YesButton | NoButton,
        [form = QPointer(this), finish](TMessageButton answer) {
            if (form && answer == YesButton)
                finish();
        });
}

void TFilterMagForm::ApplyMerit(const TFilterItem& filter)
{
    const uint32_t wanted = HexToInt(merit->text());
    if (!ChangeFilterMerit(settings, filter.CLSID, wanted))
        return;
    QTreeWidgetItem* item = tree->currentItem();
    if (!item->data(0, Qt::UserRole).isValid())
        item = item->parent();
    TFilterItem changed = filter;
    changed.Merit = wanted;
    item->setData(0, Qt::UserRole, QVariant::fromValue(changed));
    item->child(meritLine)->setText(0, MeritText(wanted));
}

void TFilterMagForm::Check(const TFilterItem& filter)
{
    QStringList found;
    if (FileExists(filter.FilePath))
        found += filterFileExist;
    const bool isMade = FilterTable::Machine().Create(filter.CLSID) != nullptr;
    if (isMade)
        found += filterAbleCreate;
    if (found.isEmpty())
        found += filterUnable;
    isMade ? WideShowMessage(found.join('\n')) : ShowModuleProblem(found.join('\n'), filter.FilePath);
}
