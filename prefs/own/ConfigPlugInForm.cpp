/*
 * Lists modules first and failures below them in one tree, so a row's index alone tells which of
 * the two it is. Refresh fetches both from the derived page and the shared records of problems,
 * and rebuilds the tree only when something visible has changed. A tick calls the module's Switch,
 * and the buttons open its settings or try a failed file again. The vectors and the rows have to
 * stay in step, since every lookup goes by index.
 */
#include "prefs/own/ConfigPlugInForm.h"

#include "filterbase/PlugInModule.h"
#include "platform/graph/FilterTable.h"
#include "platform/text/FileName.h"
#include "platform/threads/Post.h"

#include <QHBoxLayout>
#include <QHeaderView>
#include <QPushButton>
#include <QTreeWidget>

TConfigPlugInForm::TConfigPlugInForm(TPlayer& player, TPageRows rows)
    : TBaseConfigForm(player, rows)
    , list(new QTreeWidget(this))
{
    list->setObjectName("Modules");
    list->setProperty("IsData", true);
    list->setRootIsDecorated(false);
    list->setHeaderHidden(true);
    list->setColumnCount(2);
    list->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
    connect(list, &QTreeWidget::currentItemChanged, this, [this] {
        EnableButtons();
        MarkChanged();
    });
    connect(list, &QTreeWidget::itemChanged, this, [this](QTreeWidgetItem* item) {
        const size_t row = size_t(list->indexOfTopLevelItem(item));
        // itemChanged also comes for changes other than a tick, so the box is compared with IsOn.
        // A row past the modules is a failure, and an index of -1 becomes a huge size_t that is
        // turned away here too.
        if (row >= modules.size() || !modules[row].Switch || modules[row].IsOn == (item->checkState(0) == Qt::Checked))
            return;
        modules[row].Switch(!modules[row].IsOn);
        Post(this, [this] { // since this item is still at work
            // With the old modules gone, Refresh finds a difference and rebuilds the list, so the
            // box shows the state the module really has, even if switching did not work.
            modules.clear();
            Refresh();
        });
    });

    auto* line = new QHBoxLayout;
    auto* side = new QVBoxLayout;
    line->addWidget(list, 1);
    line->addLayout(side);
    AddButton(*side, "ConfigureButton", "설정...", [this] {
        if (Marked() >= 0)
            modules[size_t(Marked())].Configure();
    });
    AddButton(*side, "AgainButton", "다시 시도", [this] { TryAgain(); });
    side->addStretch();
    AddWide(*line, true);
}

int TConfigPlugInForm::Marked() const
{
    // With three modules, row 2 gives 2, while row 3 is the first failure and gives -1. No current
    // item gives -1 as well.
    const int row = list->indexOfTopLevelItem(list->currentItem());
    return row < int(modules.size()) ? row : -1;
}

static bool IsFilterModule(const QString& fileName)
{
    return std::ranges::any_of(
        FilterTable::Machine().All(), [&](const RegisteredFilter* filter) { return filter->fileName == fileName; });
}

// ---- showing --------------------------------------------------------------------------------------

std::vector<TConfigPlugInForm::TFailure> TConfigPlugInForm::Failures() const
{
    std::vector<TFailure> found;
    // Recorded problems count only for this page's files; misplaced files are looked for in its
    // folder.
    const QStringList files = Files();
    for (const TPlugInProblem& problem : PlugInProblems()) {
        if (files.contains(problem.FileName))
            found.push_back({ problem.FileName, problem.Why });
    }
    for (const TPlugInProblem& problem : FindMisplacedFiles(Folder())) {
        if (!IsFilterModule(problem.FileName)) // those may be called anything
            found.push_back({ problem.FileName, problem.Why });
    }
    return found;
}

void TConfigPlugInForm::Refresh()
{
    TBaseConfigForm::Refresh();
    std::vector<TModule> now = Modules();
    std::vector<TFailure> nowFailed = Failures(); // loading may have added some
    const auto isSame = [](const TModule& a, const TModule& b) {
        return a.FileName == b.FileName && a.Title == b.Title && a.IsOn == b.IsOn;
    };
    // The functions in a module can't be compared, so only its texts and state are. The new
    // modules are taken over in either case, so that later clicks call the fresh functions.
    const bool isShown = std::ranges::equal(now, modules, isSame) && nowFailed == failures;
    modules = std::move(now);
    failures = std::move(nowFailed);
    if (!isShown)
        ShowList();
    EnableButtons();
}

void TConfigPlugInForm::ShowList()
{
    const int marked = list->indexOfTopLevelItem(list->currentItem());
    {
        // Setting check states would otherwise set off itemChanged while the rows are still being
        // filled.
        const QSignalBlocker quiet(list);
        list->clear();
        for (const TModule& module : modules) {
            auto* item = new QTreeWidgetItem(list, { module.Title, ReadableNames(NameInFolder(module.FileName)) });
            // An item without a check state has no box at all.
            if (module.Switch)
                item->setCheckState(0, module.IsOn ? Qt::Checked : Qt::Unchecked);
        }
        for (const TFailure& failure : failures) {
            auto* item = new QTreeWidgetItem(list, { ReadableNames(NameInFolder(failure.FileName)), failure.Why });
            item->setToolTip(1, failure.Why);
        }
    }
    // The mark stays at its row if it can: row 4 of a list that shrinks to three becomes row 2,
    // and no mark becomes row 0. In an empty list there is no item to mark and no signal comes, so
    // MarkChanged is called directly below.
    list->setCurrentItem(list->topLevelItem(std::clamp(marked, 0, std::max(0, list->topLevelItemCount() - 1))));
    MarkChanged();
}

void TConfigPlugInForm::EnableButtons()
{
    const int module = Marked();
    findChild<QWidget*>("ConfigureButton")->setEnabled(module >= 0 && modules[size_t(module)].Configure);
    findChild<QWidget*>("AgainButton")->setEnabled(module < 0 && list->currentItem());
}

// ---- changing -------------------------------------------------------------------------------------

void TConfigPlugInForm::TryAgain()
{
    list->setFocus(); // else it goes to the next button, as this one turns grey
    // With three modules, row 4 gives failures[1]. A module's row or a missing item wraps round to
    // a huge number and fails the next test.
    const size_t row = size_t(list->indexOfTopLevelItem(list->currentItem())) - modules.size();
    if (row < failures.size())
        TryPlugInAgain(failures[row].FileName);
    LoadAgain();
    Refresh();
}

void TConfigPlugInForm::RestoreDefaults()
{
    for (const TModule& module : modules) {
        // Switch is tested first, since calling an empty std::function throws.
        if (module.Switch && module.IsOn)
            module.Switch(false);
    }
    TBaseConfigForm::RestoreDefaults();
}
