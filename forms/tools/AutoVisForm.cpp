/*
 * Edits the options and the list by which visualisations take turns. The tree widget is the only
 * copy of the list while the form is open: each row carries its effect and preset numbers in
 * hidden columns. Marking a row selects that visual in the visualizer manager, while adding,
 * deleting and moving change just the rows. Whatever way the form is closed, done() reads rows,
 * radio buttons and seconds back and stores them.
 */
#include "forms/tools/AutoVisForm.h"

#include "audio/visual/VisualizerManager.h"
#include "commands/MenuTree.h"
#include "engine/Player.h"
#include "engine/visual/Visualization.h"
#include "widgets/Look.h"

#include <QBoxLayout>
#include <QButtonGroup>
#include <QHeaderView>
#include <QLabel>
#include <QPushButton>
#include <QRadioButton>
#include <QSpinBox>
#include <QTreeWidget>

// Only the title is shown. The other two columns hold the numbers that ChoiceOf() reads back.
enum { TitleColumn, EffectColumn, PresetColumn };

static TVisualChoice ChoiceOf(const QTreeWidgetItem& row)
{
    return { row.data(EffectColumn, Qt::DisplayRole).toInt(), row.data(PresetColumn, Qt::DisplayRole).toInt() };
}

TAutoVisForm::TAutoVisForm(TPlayer& player)
    : TDialog("AutoVisForm", "시각화 자동 전환", player.Window)
    , player(player)
    , options(player.Options<TVisualOptions>())
{
    auto* groups = new QHBoxLayout;
    groups->setSpacing(Look::Margin);
    Rows().addLayout(groups);
    // Each group works with the index of a radio button as the option's value, so the order of the
    // buttons must fit the stored numbers.
    mode = &AddRadios(*groups, "ModeGroup", "자동 전환",
        { { "XPRadioButton1", "하지 않음" }, { "XPRadioButton2", "모든 시각화" }, { "XPRadioButton8", "아래의 목록" } },
        options.VisUseMode);
    order = &AddRadios(*groups, "OrderGroup", "순서",
        { { "XPRadioButton5", "무작위" }, { "XPRadioButton6", "차례로" }, { "XPRadioButton7", "거꾸로" } },
        options.VisSelMode);
    // Any stored value but 0 marks the second button, the fixed time.
    timeMode = &AddRadios(*groups, "TimeGroup", "간격",
        { { "XPRadioButton3", "무작위 시간" }, { "XPRadioButton4", "정한 시간" } }, options.VisTimeMode == 0 ? 0 : 1);

    constexpr int longest = 3600; // s
    SpinEdit1 = new QSpinBox(this);
    SpinEdit1->setObjectName("SpinEdit1");
    SpinEdit1->setRange(1, longest);
    SpinEdit1->setSuffix(" s");
    SpinEdit1->setValue(options.VisTimeVal);
    HangOn(*timeMode->button(1), *SpinEdit1);
    timeMode->button(1)->parentWidget()->layout()->addWidget(SpinEdit1);

    AddList();
    Buttons({ { "CloseButton", "닫기", TDialog::Accept } });
    // This has to follow the radio buttons, which were filled from the same option. Before them,
    // Never could appear as the person's own choice, and done() would store it.
    options.VisUseMode.Use(TVisualOptions::Never);
}

// Builds a framed column of radio buttons and marks the one whose index is chosen. The group
// belongs to the frame, so the reference stays good as long as the form does.
QButtonGroup& TAutoVisForm::AddRadios(
    QBoxLayout& line, const char* name, const QString& caption, std::vector<TRadio> radios, int chosen)
{
    auto* frame = new QGroupBox(caption, this);
    frame->setObjectName(name);
    auto* column = new QVBoxLayout(frame);
    auto* group = new QButtonGroup(frame);
    for (const TRadio& radio : radios) {
        auto* button = new QRadioButton(radio.Text, frame);
        button->setObjectName(radio.Name);
        // The id is the place in the vector, so the third button gets 2. The loop must go by
        // reference, since a copy's address would give no place.
        group->addButton(button, int(&radio - radios.data()));
        column->addWidget(button);
    }
    column->addStretch();
    // A number that fits no button yields null here, and none is marked.
    if (QAbstractButton* button = group->button(chosen))
        button->setChecked(true);
    line.addWidget(frame, 1);
    return *group;
}

// ---- the list ---------------------------------------------------------------------------------------

void TAutoVisForm::AddList()
{
    constexpr int listWidth = 400; // an effect and its preset, in every language
    XPListView1 = new QTreeWidget(this);
    XPListView1->setObjectName("XPListView1");
    XPListView1->setRootIsDecorated(false);
    XPListView1->setHeaderHidden(true);
    XPListView1->setMinimumWidth(listWidth);
    XPListView1->setColumnCount(PresetColumn + 1);
    XPListView1->hideColumn(EffectColumn);
    XPListView1->hideColumn(PresetColumn);

    auto* line = new QHBoxLayout;
    auto* buttons = new QVBoxLayout;
    Rows().addLayout(line, 1);
    line->setSpacing(Look::RowGap);
    line->addWidget(XPListView1, 1);
    line->addLayout(buttons);
    const auto add = [&](const char* name, const QString& text, std::function<void()> click) {
        auto* button = new QPushButton(text, this);
        button->setObjectName(name);
        // Otherwise Enter could press one of these buttons while it has the focus, or the first of
        // them as the dialog's default.
        button->setAutoDefault(false);
        connect(button, &QPushButton::clicked, this, std::move(click));
        buttons->addWidget(button);
    };
    add("BitBtn3", "추가", [this] { PopupVisuals(); });
    // Deleting an item takes it out of the tree, and deleting null does nothing. The current row
    // moves on before the old one is gone: with the first of two deleted, the other still counts
    // as row 1 when the signal comes. So the buttons are set again afterwards.
    add("BitBtn4", "지우기", [this] {
        delete XPListView1->currentItem();
        EnableButtons();
    });
    add("BitBtn1", "위로", [this] { Move(-1); });
    add("BitBtn2", "아래로", [this] { Move(1); });
    buttons->addStretch();

    for (const TVisualChoice& choice : ReadAutoVisList(player.Settings->OpenIdentity()))
        AddEntry(choice);
    // The row is marked before the signal is connected, so opening the form doesn't select a
    // visual anew. An index beyond the list gives null, and no row is marked.
    XPListView1->setCurrentItem(XPListView1->topLevelItem(player.Visuals->AutoChange().AutoVisIndex));
    XPListView1->setFocus();
    // There is no row once the last one is deleted; then only the buttons change.
    connect(XPListView1, &QTreeWidget::currentItemChanged, this, [this](const QTreeWidgetItem* row) {
        if (row)
            this->player.Visuals->VisualizerManager().Select(ChoiceOf(*row));
        EnableButtons();
    });
    EnableButtons();
}

// Without a current row the index is -1 and all three are disabled. In a list of three, row 0 can
// be deleted or moved down, but not up.
void TAutoVisForm::EnableButtons()
{
    const int row = XPListView1->indexOfTopLevelItem(XPListView1->currentItem());
    findChild<QWidget*>("BitBtn4")->setEnabled(row >= 0);
    findChild<QWidget*>("BitBtn1")->setEnabled(row > 0);
    findChild<QWidget*>("BitBtn2")->setEnabled(row >= 0 && row + 1 < XPListView1->topLevelItemCount());
}

// An effect that isn't there any more gets no row, and so leaves the list.
void TAutoVisForm::AddEntry(TVisualChoice choice)
{
    for (const TEffectEntry& effect : player.Visuals->VisualizerManager().FillEffectList()) {
        // Both numbers must be found: a known effect whose preset is gone gets no row either.
        const auto preset = std::ranges::find(effect.Presets, choice.Preset, &TEffectEntry::TPreset::Number);
        if (effect.Number != choice.Effect || preset == effect.Presets.end())
            continue;
        auto* row = new QTreeWidgetItem(XPListView1, { effect.Title + " -> " + preset->Title });
        row->setData(EffectColumn, Qt::DisplayRole, choice.Effect);
        row->setData(PresetColumn, Qt::DisplayRole, choice.Preset);
    }
}

void TAutoVisForm::PopupVisuals()
{
    // A single & in a menu's text marks the shortcut letter and would vanish from the title; a
    // doubled one is shown as &.
    const auto plain = [](QString title) { return title.replace(u'&', QStringLiteral("&&")); };
    TMenuNode::TRows effects;
    for (const TEffectEntry& effect : player.Visuals->VisualizerManager().FillEffectList()) {
        TMenuNode::TRows presets;
        for (const auto& [number, title] : effect.Presets) {
            // The choice is built within the capture and held by value, since the loop's effect
            // and preset are gone when the person clicks.
            presets.push_back(Item({}, plain(title), {}, [this, choice = TVisualChoice(effect.Number, number)] {
                AddEntry(choice);
                // A new row is added at the end. Making it current sends the signal that also
                // shows the visual.
                XPListView1->setCurrentItem(XPListView1->topLevelItem(XPListView1->topLevelItemCount() - 1));
            }));
        }
        effects.push_back(Menu({}, plain(effect.Title), std::move(presets)));
    }
    player.Menus->PopupSubMenuAt(Menu("VisPopupMenu", {}, std::move(effects)), findChild<QWidget*>("BitBtn3"));
}

// Moves the current row by one place up (-1) or down (1), and does nothing at either end or
// without a row.
void TAutoVisForm::Move(int by)
{
    const int row = XPListView1->indexOfTopLevelItem(XPListView1->currentItem()), to = row + by;
    if (row < 0 || to < 0 || to >= XPListView1->topLevelItemCount())
        return;
    {
        const QSignalBlocker quiet(XPListView1); // its neighbour isn't to be shown in between
        QTreeWidgetItem* item = XPListView1->takeTopLevelItem(row);
        // The target needs no correction for the row taken out. Moving row 1 down gives 2: its
        // neighbour slips to 1, and the item goes in behind it.
        XPListView1->insertTopLevelItem(to, item);
        XPListView1->setCurrentItem(item);
    }
    XPListView1->setFocus();
    // The blocked signal would have done this, and the row's place has changed.
    EnableButtons();
}

// Rows are stored in the order shown, and the ids of the radio buttons are the option values that
// AddRadios() gave them. The base class comes last, when everything has been read from the
// widgets.
void TAutoVisForm::done(int result)
{
    std::vector<TVisualChoice> list;
    for (int i = 0; i < XPListView1->topLevelItemCount(); i++)
        list.push_back(ChoiceOf(*XPListView1->topLevelItem(i)));
    WriteAutoVisList(player.Settings->OpenIdentity(), list);
    options.VisUseMode.Set(TVisualOptions::TChange(mode->checkedId()));
    options.VisSelMode.Set(TVisualOptions::TOrder(order->checkedId()));
    options.VisTimeMode.Set(timeMode->checkedId());
    options.VisTimeVal.Set(SpinEdit1->value());
    TDialog::done(result);
}
