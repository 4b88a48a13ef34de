/*
 * Builds the preferences window at once, but makes the form of a page only when that page is first
 * turned to. A selection in the tree, by mouse, key or ShowPage, ends in TurnTo, which sets
 * `current`; refreshing, restoring defaults and the profile box then act on that form. The table
 * of pages, the tree items and `pages` are in one order, so an index found in one of them is used
 * for the others. Changes of options, states or profiles only start a timer, and the page is
 * refreshed when that fires.
 */
#include "prefs/ConfigForm.h"

#include "core/texts/SharedTexts.h"
#include "engine/Opening.h"
#include "engine/OptionPresets.h"
#include "engine/Player.h"
#include "prefs/BaseConfigForm.h"
#include "prefs/PageTree.h"
#include "widgets/Look.h"
#include "widgets/MessageForm.h"
#include "widgets/Translator.h"
#include "widgets/controls/PageControls.h"

#include <QBoxLayout>
#include <QComboBox>
#include <QLabel>
#include <QPushButton>
#include <QScopedValueRollback>
#include <QTreeWidget>

namespace {

constexpr TMessage restoreQuestion { "CfgRestorePageMsg", "\"%s\" 페이지를 기본값으로 되돌릴까요?" };

// In lines of text, so that it grows with the letters.
constexpr int treeWidth = 11, windowWidth = 46, windowHeight = 37;

// TurnTo looks the three buttons up by these names, so a new name has to be given in both places.
template <class Control> Control* Named(const char* name, const QString& text, QWidget* parent)
{
    auto* control = new Control(text, parent);
    control->setObjectName(name);
    if constexpr (std::is_same_v<Control, QPushButton>)
        control->setAutoDefault(false); // Enter ends what is typed, and no more
    return control;
}

} // namespace

TConfigForm::TConfigForm(TPlayer& player)
    : TDialog("ConfigForm", "환경 설정", player.Window)
    , TPlayerListener(player.Listeners)
    , player(player)
    , letters(Look::LettersScale)
    , stack(new TPageControlEx(this))
{
    auto* sides = new QHBoxLayout;
    auto* right = new QVBoxLayout;
    sides->setSpacing(0);
    sides->addWidget(MakeTree());
    sides->addLayout(right, 1);
    // The margins are copied to the right-hand column before the outer layout loses them further
    // down, which lets the tree reach the edge of the window. In the other order the column would
    // get zeros.
    right->setContentsMargins(Rows().contentsMargins());
    right->setSpacing(Look::Margin);
    right->addLayout(MakeHead());
    right->addWidget(stack, 1);
    right->addWidget(notice = MakeNotice());
    right->addLayout(MakeButtons());
    Rows().setContentsMargins({});
    Rows().addLayout(sides);

    resize(QSize(windowWidth, windowHeight) * fontMetrics().height());

    refreshing.setSingleShot(true);
    // `current` is null until a page has been shown, and the timer may fire before that, since
    // filling the profile box below starts it too.
    connect(&refreshing, &QTimer::timeout, this, [this] {
        if (current)
            current->Refresh();
    });
    // Starting a timer that already runs starts it anew, so a profile that changes a hundred
    // options leads to one Refresh, once control is back in the event loop.
    for (TOptionGroup* group : player.Settings->Options().All())
        group->OnChange(this, [this](const TOptionRow&) { refreshing.start(0); });
    FillOptionProfileCombo();
}

QWidget* TConfigForm::MakeTree()
{
    TreeView4 = new QTreeWidget(this);
    TreeView4->setObjectName("TreeView4");
    TreeView4->setHeaderHidden(true);
    TreeView4->setFrameShape(QFrame::NoFrame);
    TreeView4->setFixedWidth(treeWidth * fontMetrics().height());
    // Connected before the items get their texts, so the first captions widen the tree as well as
    // later translations. The fixed width is also the minimum width, so the tree grows for a long
    // caption but doesn't shrink again for a short one.
    connect(TreeView4, &QTreeWidget::itemChanged, this, [this](const QTreeWidgetItem* item) { // into another language
        const int indents = TreeView4->indentation() * (item->parent() ? 2 : 1);
        const int rest = Look::RowGap + TreeView4->verticalScrollBar()->sizeHint().width();
        const int wanted = indents + fontMetrics().horizontalAdvance(item->text(0)) + rest;
        TreeView4->setFixedWidth(std::max(TreeView4->minimumWidth(), wanted));
    });
    QTreeWidgetItem* branch = nullptr;
    for (const TPage& page : PageTree()) {
        // A page that is no branch hangs below the latest branch, so the table has to begin with a
        // branch. With a null parent the item would belong to no tree.
        auto* item = page.IsBranch ? branch = new QTreeWidgetItem(TreeView4) : new QTreeWidgetItem(branch);
        item->setText(0, page.Caption);
        item->setSizeHint(0, { 0, fontMetrics().height() + Look::RowGap / 2 });
        pages.push_back({ item });
    }
    // The item is null when the tree loses its current one; the page then stays as it is.
    connect(TreeView4, &QTreeWidget::currentItemChanged, this, [this](QTreeWidgetItem* item) {
        if (item)
            TurnTo(size_t(std::ranges::find(pages, item, &TPageHere::Item) - pages.begin()));
    });
    connect(TreeView4, &QTreeWidget::itemClicked, TreeView4, &QTreeWidget::expandItem);
    return TreeView4;
}

QLayout* TConfigForm::MakeHead()
{
    title = new QLabel(this);
    QFont large;
    large.setBold(true);
    // QFontInfo tells the size in points even for a font that was set in pixels, where QFont
    // itself would answer -1. 10 points become 13.
    large.setPointSizeF(QFontInfo(font()).pointSizeF() * 1.3);
    title->setFont(large);

    profiles = new QComboBox(this);
    profiles->setObjectName("OptionProfileCombo");
    profiles->setProperty("IsData", true);
    // The width follows the twelve letters set below and not the longest name of a profile, which
    // could squeeze the title.
    profiles->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    profiles->setMinimumContentsLength(12);
    // `activated` comes only from the user's choice. The refill below changes the index too, and
    // with `currentIndexChanged` it would select a profile again.
    connect(profiles, &QComboBox::activated, this, [this] {
        if (!player.Opening->SelectOptionPreset(profiles->currentData().toString(), true))
            WideMessageDlg(Texts::ErrorLoadConfigInfoMsg, ErrorMessage);
        // Refilled after a failure too, so that the box goes back to the profile that is really in
        // use.
        FillOptionProfileCombo();
    });

    auto* line = new QHBoxLayout;
    line->addWidget(title, 1);
    line->addWidget(profiles);
    return line;
}

QWidget* TConfigForm::MakeNotice()
{
    auto* holder = new QWidget(this);
    auto* line = new QHBoxLayout(holder);
    line->setContentsMargins({});
    // Only the colour of plain text is changed, which the label takes from its holder; a button
    // draws its words in another colour role.
    QPalette lit = palette();
    lit.setColor(QPalette::WindowText, Look::Lamp);
    holder->setPalette(lit);
    line->addWidget(Named<QLabel>("ReopenLabel", "일부 변경은 파일을 다시 열어야 적용됩니다.", holder));
    line->addStretch();
    auto* reopen = Named<QPushButton>("ReopenButton", "지금 다시 열기", holder);
    line->addWidget(reopen);
    connect(reopen, &QPushButton::clicked, this, [this] {
        notice->hide();
        if (!player.Now.FileName.isEmpty())
            player.Opening->ReopenMedia();
    });
    holder->hide();
    return holder;
}

QLayout* TConfigForm::MakeButtons()
{
    auto* restore = Named<QPushButton>("RestoreButton", "기본값으로", this);
    auto* closing = Named<QPushButton>("CloseButton", "닫기", this);
    connect(restore, &QPushButton::clicked, this, &TConfigForm::AskToRestore);
    connect(closing, &QPushButton::clicked, this, &QDialog::reject);
    auto* line = new QHBoxLayout;
    line->addWidget(restore);
    line->addStretch();
    line->addWidget(closing);
    return line;
}

// ---- pages ----------------------------------------------------------------------------------------

TBaseConfigForm& TConfigForm::ShowPage(const QString& name)
{
    const auto tree = PageTree();
    const auto found = std::ranges::find(tree, name, [](const TPage& page) { return QLatin1String(page.Name); });
    const size_t index = found == tree.end() ? 0 : size_t(found - tree.begin());
    TreeView4->setCurrentItem(pages[index].Item);
    TreeView4->expandItem(pages[index].Item);
    // The selection above has already turned the page if the item was a new one. If it was the
    // current one, no signal came, and this call makes sure that `current` is set. A second call
    // for the same page makes nothing new.
    TurnTo(index);
    return *current;
}

QString TConfigForm::PageName() const { return current ? current->objectName() : QString(); }

void TConfigForm::TurnTo(size_t index)
{
    TPageHere& page = pages[index];
    if (!page.Form) {
        const TPage& about = PageTree()[index];
        // The scale from when the window was built holds to the end of this block and is then put
        // back, so later windows aren't affected.
        const QScopedValueRollback asHere(Look::LettersScale, letters); // though another size may be chosen by now
        page.Form = about.Make(player, about.Rows);
        page.Form->setObjectName(about.Name);
        // With no file open there is nothing to open again, and the notice stays away.
        page.Form->Delayed = [this] { notice->setVisible(!player.Now.FileName.isEmpty()); };
        TTranslator::ApplyLanguage(*page.Form);
        page.Frame = new TScrolledPage(page.Form);
        stack->addWidget(page.Frame);
        // Its controls are the last that were made, but Tab reaches them before the buttons.
        QWidget* last = previousInFocusChain();
        while (last->focusPolicy() == Qt::NoFocus) // Qt orders nothing behind a label
            last = last->previousInFocusChain();
        // Each call puts its second widget right behind its first. The chain thus runs from the
        // page through reopen, restore and close to the profiles, and is laid anew for each page
        // that is made.
        setTabOrder(last, &Button("ReopenButton"));
        setTabOrder(&Button("ReopenButton"), &Button("RestoreButton"));
        setTabOrder(&Button("RestoreButton"), &Button("CloseButton"));
        setTabOrder(&Button("CloseButton"), profiles);
    }
    current = page.Form;
    stack->setCurrentWidget(page.Frame);
    const QTreeWidgetItem* branch = page.Item->parent();
    title->setText(branch ? branch->text(0) + ": " + page.Item->text(0) : page.Item->text(0));
}

// The next item has what this one was waiting for.
void TConfigForm::ItemCloses() { notice->hide(); }

void TConfigForm::AskToRestore()
{
    // The page is captured now, so the answer restores the one that was asked about, even if
    // another is current by then.
    WideAsk(current, restoreQuestion.With(title->text()), [page = current] { page->RestoreDefaults(); });
}

void TConfigForm::FillOptionProfileCombo()
{
    profiles->clear();
    profiles->addItem(Texts::ConfigDefaultName, BasePreset);
    for (const QString& name : OptionPresetNames(*player.Settings))
        profiles->addItem(name, name);
    // The match ignores case. If no entry fits, the index is -1 and the box shows no name.
    profiles->setCurrentIndex(
        profiles->findData(CurrentOptionPreset(*player.Settings), Qt::UserRole, Qt::MatchFixedString));
    // The default alone is no choice, so the box appears only when there is a stored profile
    // beside it.
    profiles->setVisible(profiles->count() > 1);
    if (current)
        current->ListAgain();
    refreshing.start(0);
}
