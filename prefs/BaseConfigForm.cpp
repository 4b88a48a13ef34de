/*
 * Builds a page of options from a table of rows and keeps its controls in step with the options.
 * AddRows makes the controls and enters them in `shownRows`. A choice comes from a control into
 * Change, which stores it, calls Refresh and then lets it take effect. Refresh carries values the
 * other way, with `isRefreshing` set so that a value being shown is not taken for a choice.
 * Controls and options are linked by name alone, and one name may stand for several options.
 */
#include "prefs/BaseConfigForm.h"

#include "engine/Player.h"
#include "prefs/Preferences.h"
#include "prefs/RowControl.h"
#include "widgets/Look.h"

#include <QGridLayout>
#include <QLabel>
#include <QPushButton>
#include <QScopedValueRollback>

enum { LabelColumn, ControlColumn };

TBaseConfigForm::TBaseConfigForm(TPlayer& player, TPageRows rows)
    : player(player)
    , grid(new QGridLayout)
{
    TakeLetters(*this); // it is put into its dialog later
    auto* whole = new QVBoxLayout(this);
    whole->setContentsMargins({});
    whole->addLayout(grid);
    // Takes the spare height, so the rows stay at the top unless AddWide gives that room to one of
    // them.
    whole->addStretch();
    grid->setHorizontalSpacing(Look::Margin);
    grid->setVerticalSpacing(Look::RowGap);
    grid->setColumnStretch(ControlColumn, 1);
    AddRows(rows);
    for (const TPageRow& row : rows) {
        // Such a row is made and then hidden, so its option still counts in OptionNames and
        // RestoreDefaults. Its widget must bear the row's name, or nothing is found to hide.
        if (row.IsOffered && !row.IsOffered())
            findChild<QWidget*>(row.Name)->hide();
    }
}

// A field that loses the focus on its way out must find nobody to tell.
TBaseConfigForm::~TBaseConfigForm()
{
    // The controls are deleted by QWidget's destructor, when the members of this class,
    // `shownRows` among them, have already gone.
    for (QObject* control : findChildren<QObject*>())
        control->blockSignals(true);
}

// ---- making rows ----------------------------------------------------------------------------------

static QLabel* NewLabel(const QString& name, const QString& text, QWidget& page)
{
    auto* label = new QLabel(text, &page);
    label->setObjectName(name);
    return label;
}

void TBaseConfigForm::AddRows(TPageRows rows)
{
    for (const TPageRow& row : rows) {
        // Taken before anything is added, so that label and control land on the same line. An
        // empty grid already counts one row.
        const int line = grid->rowCount();
        // Check boxes that follow each other share a grid; a row of another kind ends it.
        if (row.Kind != TPageRow::Check)
            checks = nullptr;
        if (!row.HasOption()) {
            AddWords(row);
        } else if (row.Kind != TPageRow::Check) {
            // The option that switches this one gets a check box in place of the label. It takes
            // over the row's conditions, but with `Switch` emptied, as it must not depend on
            // itself.
            TPageRow itsSwitch = row;
            itsSwitch.Kind = TPageRow::Check;
            itsSwitch.Name = std::exchange(itsSwitch.Switch, nullptr);
            QWidget* label =
                row.Switch ? &AddControl(itsSwitch, nullptr) : NewLabel(row.Name + QString("Label"), row.Label, *this);
            // The check box is not passed as the label: Refresh disables labels along with their
            // control, and a switch turned off could then never be turned on again.
            QWidget& control = AddControl(row, row.Switch ? nullptr : label);
            grid->addWidget(label, line, LabelColumn);
            // A control with a limited width stands at the left; others fill the column.
            grid->addWidget(&control, line, ControlColumn,
                control.maximumWidth() < QWIDGETSIZE_MAX ? Qt::AlignLeft : Qt::Alignment());
        } else if (checkColumns == 1) {
            grid->addWidget(&AddControl(row, nullptr), line, LabelColumn, 1, 2);
        } else {
            if (!checks) {
                AddWide(*(checks = new QGridLayout));
                for (int column = 0; column < checkColumns; column++)
                    checks->setColumnStretch(column, 1);
            }
            const int place = checks->count();
            checks->addWidget(&AddControl(row, nullptr), place / checkColumns, place % checkColumns);
        }
    }
}

void TBaseConfigForm::AddWords(const TPageRow& row)
{
    QLabel* label = NewLabel(row.Name, row.Label, *this);
    if (row.Kind == TPageRow::Heading) {
        QFont font;
        font.setBold(true);
        label->setFont(font);
        label->setContentsMargins(0, grid->count() ? Look::RowGap : 0, 0, 0);
        // Holds for the check boxes that follow, until the next heading.
        checkColumns = row.Columns;
    } else {
        // The label is still without its text; ShowHindrances fills it and hides it when nothing
        // hinders.
        if (row.Kind == TPageRow::Needs)
            needs.push_back({ row.Hindrance, label });
        QPalette colors = label->palette();
        colors.setColor(QPalette::WindowText, row.Kind == TPageRow::Needs ? Look::Lamp : Look::Quiet);
        label->setPalette(colors);
        label->setTextFormat(Qt::PlainText);
        label->setWordWrap(true);
    }
    grid->addWidget(label, grid->rowCount(), LabelColumn, 1, 2);
}

QWidget& TBaseConfigForm::AddControl(const TPageRow& row, QWidget* label)
{
    auto control = TRowControl::Make(row, player, *this);
    // Keeps the index and not the address, since `shownRows` moves its entries as it grows. It is
    // the size before this row is added, hence its own place.
    control->Changed = [this, index = shownRows.size()](const QVariant& value) { Change(index, value); };
    if (auto* words = qobject_cast<QLabel*>(label))
        words->setBuddy(control->Widget);
    shownRows.push_back({ row, std::move(control), label, {} });
    // The last Needs row applies to all options after it, until another follows; a heading does
    // not end it.
    shownRows.back().Row.Hindrance = needs.empty() ? nullptr : needs.back().Hindrance;
    return *shownRows.back().Control->Widget;
}

void TBaseConfigForm::AddField(const char* name, const QString& label, QBoxLayout& line)
{
    const int row = grid->rowCount();
    grid->addWidget(NewLabel(name + QString("Label"), label, *this), row, LabelColumn);
    grid->addLayout(&line, row, ControlColumn);
    line.setSpacing(Look::RowGap);
}

void TBaseConfigForm::AddWide(QLayout& line, bool takesRoom)
{
    const int row = grid->rowCount();
    grid->addLayout(&line, row, LabelColumn, 1, 2);
    line.setSpacing(Look::RowGap);
    if (takesRoom) {
        // The row takes the spare height of the grid, and the grid, item 0 of the page's layout,
        // takes that of the page. Both are needed.
        grid->setRowStretch(row, 1);
        static_cast<QBoxLayout*>(layout())->setStretch(0, 1);
    }
}

QPushButton& TBaseConfigForm::AddButton(
    QBoxLayout& line, const char* name, const QString& text, std::function<void()> click)
{
    auto* button = new QPushButton(text, this);
    button->setObjectName(name);
    // Otherwise Enter in a field of the dialog could press this button.
    button->setAutoDefault(false);
    connect(button, &QPushButton::clicked, this, std::move(click));
    line.addWidget(button);
    return *button;
}

// ---- showing --------------------------------------------------------------------------------------

std::vector<TOptionRow*> TBaseConfigForm::OptionsNamed(const QString& name) const
{
    std::vector<TOptionRow*> found;
    for (const TOptionGroup* group : player.Settings->Options().All())
        std::ranges::copy_if(
            group->Rows(), std::back_inserter(found), [&](TOptionRow* row) { return row->Name == name; });
    return found;
}

QVariant TBaseConfigForm::ValueOf(const QString& name) const
{
    const auto options = OptionsNamed(name);
    // Of several options with the name the last one speaks, while Store writes to them all.
    // Without one, the value is invalid.
    return options.empty() ? QVariant() : options.back()->Value();
}

QStringList TBaseConfigForm::OptionNames() const
{
    QStringList names;
    for (const TShownRow& each : shownRows)
        names += each.Row.Name;
    return names;
}

QVariant TBaseConfigForm::MeaningOf(const QString& name) const
{
    const auto found = std::ranges::find_if(shownRows, [&](const TShownRow& each) { return name == each.Row.Name; });
    // The control says what its value means; an option without a row here counts by its plain
    // value.
    return found == shownRows.end() ? ValueOf(name) : found->Control->Meaning(ValueOf(name));
}

bool TBaseConfigForm::IsInUse(const TPageRow& row) const
{
    if (row.Hindrance && !row.Hindrance(player).isEmpty())
        return false;
    const auto holds = [&](const TPageRow::TCondition& condition) {
        // `Values` is a set of bits, one for each meaning: 6 is binary 110 and holds for 1 and 2.
        // Meanings above 31 count as 31, which keeps the shift within 32 bits. A condition without
        // an option holds.
        return !condition.Option || (condition.Values >> std::min(MeaningOf(condition.Option).toUInt(), 31u) & 1);
    };
    return std::ranges::all_of(row.Conditions, holds) && (!row.Switch || ValueOf(row.Switch).toBool());
}

void TBaseConfigForm::Refresh()
{
    const QScopedValueRollback refreshing(isRefreshing, true);
    for (TShownRow& each : shownRows) {
        const QVariant value = ValueOf(each.Row.Name);
        if (value.isValid() && std::exchange(each.Shown, value) != value) // else somebody may be typing in it
            each.Control->Show(value);
        // A name without an option leaves its control disabled.
        const bool isOn = value.isValid() && IsInUse(each.Row);
        each.Control->Widget->setEnabled(isOn);
        if (each.Label)
            each.Label->setEnabled(isOn);
    }
    ShowHindrances();
}

// Says what keeps rows from having an effect, each reason once.
void TBaseConfigForm::ShowHindrances()
{
    QStringList said;
    for (const TNeed& need : needs) {
        const QString text = need.Hindrance ? need.Hindrance(player) : QString();
        need.Label->setText(text);
        need.Label->setVisible(!text.isEmpty() && !said.contains(text));
        said += text;
    }
}

void TBaseConfigForm::ListAgain()
{
    for (const TShownRow& each : shownRows)
        each.Control->ListAgain();
}

void TBaseConfigForm::showEvent(QShowEvent* event)
{
    // Values are read at each showing, so changes made while the page was hidden come in here.
    Refresh();
    ListAgain();
    QWidget::showEvent(event);
}

// ---- changing -------------------------------------------------------------------------------------

void TBaseConfigForm::Store(const QString& name, const QVariant& value)
{
    for (TOptionRow* option : OptionsNamed(name)) {
        option->Take(value);
        option->Save();
    }
}

void TBaseConfigForm::StoreDefault(const QString& name)
{
    for (TOptionRow* option : OptionsNamed(name)) {
        // The fresh value goes first; the option's own standard serves where there is none.
        option->Take(player.Preferences->FreshValues().value(option->Name, option->Standard()));
        option->Save();
    }
}

void TBaseConfigForm::Change(size_t index, const QVariant& value)
{
    if (isRefreshing)
        return;
    const TPageRow row = shownRows[index].Row;
    const QVariant before = ValueOf(row.Name);
    if (value == before) // a choice that was made again; storing would end its hold
        return;
    Store(row.Name, value);
    // If 500 is typed over 100 and the option stays at 100, Refresh would see no change and leave
    // the 500 standing. Emptied, it shows the 100 again.
    shownRows[index].Shown.clear(); // the option may have taken another value
    Refresh();
    // Asked anew, because an option that kept its old value has nothing to take effect.
    if (ValueOf(row.Name) != before)
        TakeEffect(row);
}

void TBaseConfigForm::TakeEffect(const TPageRow& row)
{
    // The effect comes first, so that the lists and the listeners already find its result.
    if (row.Effect)
        row.Effect(player);
    if (row.Lister) // one list may depend on the choice in another
        ListAgain();
    if (row.WaitsForItem && Delayed)
        Delayed();
    player.Listeners.Tell(&TPlayerListener::StatesChanged); // the skin's buttons show options too
}

void TBaseConfigForm::RestoreDefaults()
{
    // Effects wait until all options are restored, so that none of them works on a mixture of old
    // and new values.
    std::vector<TPageRow> changed; // one for each effect
    for (const TShownRow& each : shownRows) {
        const QVariant before = ValueOf(each.Row.Name);
        StoreDefault(each.Row.Name);
        const auto isAlike = [&](const TPageRow& row) {
            // Two rows are alike if TakeEffect would do the same for both. It only asks whether
            // there is a lister, so different listers count as equal; five changed rows with one
            // effect run it once.
            return row.Effect == each.Row.Effect && row.WaitsForItem == each.Row.WaitsForItem
                && !row.Lister == !each.Row.Lister;
        };
        if (ValueOf(each.Row.Name) != before && std::ranges::none_of(changed, isAlike))
            changed.push_back(each.Row);
    }
    for (const TPageRow& row : changed)
        TakeEffect(row);
    // Last, so that the page shows what the options hold once the effects have run.
    Refresh();
}
