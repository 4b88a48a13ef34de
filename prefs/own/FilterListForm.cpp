#include "prefs/own/FilterListForm.h"

#include "core/texts/SharedTexts.h"
#include "engine/MediaLibraries.h"
#include "engine/Player.h"
#include "engine/builder/registered/ModuleFilters.h"
#include "engine/builder/registered/Registrations.h"
#include "forms/filters/FilterProblems.h"
#include "forms/tools/FileQuestion.h"
#include "platform/text/FileName.h"
#include "widgets/Captions.h"
#include "widgets/Look.h"
#include "widgets/MessageForm.h"

#include <QHeaderView>
#include <QMenu>
#include <QPointer>
#include <QPushButton>
#include <QScopedValueRollback>
#include <QTreeWidget>
#include <QVBoxLayout>

namespace {

constexpr TMessage cfgFilterOverrideMsg { "CfgFilterOverrideMsg", "이미 목록에 있는 필터입니다. 새 것으로 바꿀까요?" };
constexpr TMessage moduleFiles { "CfgFilterModulesMsg", "필터 모듈(*.so)|*.so|모든 파일(*.*)|*.*" };
constexpr TMessage noneFits { "CfgNoFilterFitsMsg", "이 목록에 넣을 수 있는 필터가 없습니다." };

constexpr const char* forSelected[] = { "UpButton", "DownButton", "SettingsButton", "RemoveButton" };

} // namespace

TFilterListForm::TFilterListForm(TPlayer& player, TPageRows rows, const TSettingsKey& key)
    : TBaseConfigForm(player, rows)
    , key(key)
    , list(new QTreeWidget(this))
{
    list->setObjectName("Filters");
    list->setRootIsDecorated(false);
    list->setHeaderHidden(true);
    list->setColumnCount(2);
    list->header()->setSectionResizeMode(QHeaderView::Stretch);
    auto* line = new QHBoxLayout;
    auto* side = new QVBoxLayout;
    line->addWidget(list, 1);
    line->addLayout(side);
    AddButtons(*side);
    AddWide(*line, true);
    connect(list, &QTreeWidget::currentItemChanged, this, [this] {
        for (const char* name : forSelected)
            findChild<QWidget*>(name)->setEnabled(Selected() != nullptr);
        ShowSelected();
    });
    connect(list, &QTreeWidget::itemChanged, this, [this](QTreeWidgetItem* item, int column) {
        TUserFilter& filter = filters[size_t(list->indexOfTopLevelItem(item))];
        if (const bool isOff = item->checkState(0) != Qt::Checked; column == 0 && isOff != filter.Disabled) {
            filter.Disabled = isOff;
            StoreList();
        }
    });
}

void TFilterListForm::AddButtons(QBoxLayout& side)
{
    AddButton(side, "FileButton", "파일에서 추가...", [this] {
        AskForFiles(this, { .Filter = moduleFiles }, [this](const QStringList& names) { AddFromFile(names.value(0)); });
    });
    AddButton(side, "RegisteredButton", "등록된 필터 추가...", [this] { AddRegistered(); });
    AddButton(side, "RemoveButton", "빼기", [this] { Remove(); });
    AddButton(side, "UpButton", "위로", [this] { Move(-1); });
    AddButton(side, "DownButton", "아래로", [this] { Move(1); });
    AddButton(side, "SettingsButton", "등록 정보...", [this] { ShowSettings(); });
    side.addStretch();
}

// ---- showing --------------------------------------------------------------------------------------

void TFilterListForm::Refresh()
{
    if (std::vector<TUserFilter> stored = ReadAllUserFilters(key); stored != filters || !list->topLevelItemCount()) {
        filters = std::move(stored);
        FillList(list->indexOfTopLevelItem(list->currentItem()));
    }
    TBaseConfigForm::Refresh();
}

void TFilterListForm::FillList(int marked)
{
    {
        const QSignalBlocker quiet(list);
        list->clear();
        for (const TUserFilter& filter : filters) {
            auto* item = new QTreeWidgetItem(list, { ReadableNames(filter.name), About(filter) });
            item->setCheckState(0, filter.Disabled ? Qt::Unchecked : Qt::Checked);
            item->setToolTip(0, ReadableNames(filter.path));
            if (const QString problem = ModuleProblem(filter.path); !filter.path.isEmpty() && !problem.isEmpty()) {
                item->setForeground(0, QColor(Look::Lamp));
                item->setToolTip(0, ReadableNames(filter.path + '\n' + problem));
            }
        }
    }
    list->setCurrentItem(list->topLevelItem(std::clamp(marked, 0, std::max(0, int(filters.size()) - 1))));
    Q_EMIT list->currentItemChanged(list->currentItem(), nullptr);
}

TUserFilter* TFilterListForm::Selected()
{
    const int row = list->indexOfTopLevelItem(list->currentItem());
    return row >= 0 && size_t(row) < filters.size() ? &filters[size_t(row)] : nullptr;
}

// ---- changing -------------------------------------------------------------------------------------

void TFilterListForm::StoreList()
{
    WriteUserFilters(key, filters);
    const QSignalBlocker quiet(list);
    for (size_t i = 0; i < filters.size() && list->topLevelItemCount() == int(filters.size()); i++)
        list->topLevelItem(int(i))->setText(1, About(filters[i]));
    if (Delayed)
        Delayed();
}

void TFilterListForm::AddFromFile(const QString& path)
{
    UseModule(path, Texts::CannotCreateFilter, [form = QPointer(this), path] {
        TModuleFilters mapper;
        if (!form || (Failed(mapper.CaptureDllRegistration(path)) && mapper.Filters.empty()))
            return false;
        form->Add(mapper.Filters);
        return true;
    });
}

void TFilterListForm::AddRegistered()
{
    LoadMediaLibraries();
    LoadRegistrations(*player.Settings);
    auto* menu = new QMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    for (const RegisteredFilter* row : FilterTable::Machine().All()) {
        TUserFilter filter = UserFilterOf(*row);
        filter.ftype = TUserFilter::Registered;
        filter.dispname = DisplayNameOf(*row);
        if (Entry(filter))
            menu->addAction(Literal(row->name), this, [this, filter] { Add({ filter }); });
    }
    if (menu->isEmpty())
        menu->addAction(noneFits)->setEnabled(false);
    const auto* button = findChild<QWidget*>("RegisteredButton");
    menu->popup(button->mapToGlobal(QPoint(0, button->height())));
}

// A filter that is there already is replaced if the person wants it.
void TFilterListForm::Add(const std::vector<TUserFilter>& fresh)
{
    bool hasAny = false;
    for (const TUserFilter& each : fresh) {
        const std::optional<TUserFilter> entry = Entry(each);
        hasAny |= entry.has_value();
        if (entry && !Find(*entry))
            filters.push_back(*entry);
        else if (entry)
            WideAsk(this, ReadableNames(entry->name) + '\n' + cfgFilterOverrideMsg, [=, this] { Replace(*entry); });
    }
    if (!hasAny)
        WideShowMessage(noneFits);
    StoreList();
    FillList(int(filters.size()) - 1);
}

TUserFilter* TFilterListForm::Find(const TUserFilter& filter)
{
    const auto found = std::ranges::find(filters, filter.ClassID(), &TUserFilter::ClassID);
    return found == filters.end() ? nullptr : &*found;
}

void TFilterListForm::Replace(const TUserFilter& filter)
{
    if (TUserFilter* known = Find(filter)) {
        *known = filter;
        StoreList();
        FillList(int(known - filters.data()));
    }
}

void TFilterListForm::Move(int by)
{
    const int row = list->indexOfTopLevelItem(list->currentItem());
    if (row < 0 || row + by < 0 || size_t(row + by) >= filters.size())
        return;
    std::swap(filters[size_t(row)], filters[size_t(row + by)]);
    StoreList();
    FillList(row + by);
}

void TFilterListForm::Remove()
{
    const int row = list->indexOfTopLevelItem(list->currentItem());
    if (row < 0)
        return;
    filters.erase(filters.begin() + row);
    StoreList();
    FillList(row);
}

void TFilterListForm::ShowSettings()
{
    const TUserFilter* selected = Selected();
    if (!selected)
        return;
    if (const auto filter = selected->Candidate(MeritLow, {})->CreateFilter({ player.Settings }))
        ShowSettingsOfNew(filter, selected->name, window());
    else
        ShowModuleProblem(Texts::CannotCreateFilter, selected->path);
}

void TFilterListForm::RestoreDefaults()
{
    filters.clear();
    StoreList();
    FillList(0);
    TBaseConfigForm::RestoreDefaults();
}
