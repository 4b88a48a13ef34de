#include "widgets/Dialog.h"

#include "platform/window/WindowManager.h"
#include "widgets/DialogPlaces.h"
#include "widgets/FrontWindow.h"
#include "widgets/Look.h"
#include "widgets/Translator.h"
#include "widgets/controls/PageControls.h"

#include <QCheckBox>
#include <QComboBox>
#include <QGridLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QScreen>
#include <QSlider>
#include <QSpinBox>
#include <QVBoxLayout>

static constexpr int sliderLength = 200;
static constexpr const char* buttonRow = "ButtonRow";
static constexpr const char *closesOnly = "ClosesOnly", *entered = "Entered"; // properties of buttons and fields

TDialog::TDialog(const char* name, const QString& caption, QWidget* owner)
    : QDialog(owner)
    , rows(new QVBoxLayout(this))
{
    WearLook();
    TakeLetters(*this);
    rows->setContentsMargins(Look::Margin, Look::Margin, Look::Margin, Look::Margin);
    rows->setSpacing(Look::RowGap);
    setObjectName(name);
    setWindowTitle(caption);
    setAttribute(Qt::WA_DeleteOnClose);
    ReturnKeysTo(*this);
    RememberPlace(*this);
    for (const auto closes : { &QDialog::accepted, &QDialog::rejected }) // first of all that follow
        connect(this, closes, this, &TDialog::GoBack);
}

// The film's window owns most dialogs, also those that were opened in the playlist.
void TDialog::GoBack()
{
    QWidget* const owner = parentWidget() ? parentWidget()->window() : nullptr;
    GoBackTo(cameFrom && cameFrom->isVisible() ? cameFrom.data() : owner);
}

QLabel& TDialog::Label(const char* name, const QString& text)
{
    auto* label = new QLabel(text, this);
    label->setObjectName(name);
    label->setWordWrap(true);
    rows->addWidget(label);
    return *label;
}

namespace {

// Enter answers the dialog on every desktop. On GNOME and XFCE it would switch the box.
class TCheckBox : public QCheckBox {
public:
    using QCheckBox::QCheckBox;

private:
    void keyPressEvent(QKeyEvent* event) override
    {
        if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
            event->ignore();
        else
            QCheckBox::keyPressEvent(event);
    }
};

} // namespace

QCheckBox& TDialog::Check(const char* name, const QString& text, bool isOn)
{
    auto* box = new TCheckBox(text, this);
    box->setObjectName(name);
    box->setChecked(isOn);
    rows->addWidget(box);
    return *box;
}

QCheckBox& TDialog::Check(const char* name, const QString& text, TOption<bool>& option)
{
    QCheckBox& box = Check(name, text, bool(option));
    connect(this, &QDialog::accepted, &box, [&box, &option] { option.Set(box.isChecked()); });
    return box;
}

QBoxLayout& TDialog::AddField(const char* name, const QString& label, QWidget& control, const QString& unit)
{
    if (!fields || rows->itemAt(rows->count() - 1) != fields) {
        fields = new QGridLayout;
        fields->setHorizontalSpacing(Look::Margin);
        fields->setColumnStretch(1, 1);
        rows->addLayout(fields);
    }
    const auto text = [&](const QString& words, const char* ending) {
        auto* made = new QLabel(words, this);
        made->setObjectName(QString(name) + ending);
        return made;
    };
    control.setObjectName(name);
    auto* line = new QHBoxLayout;
    line->setSpacing(Look::RowGap);
    line->addWidget(&control);
    if (!unit.isEmpty()) {
        line->addWidget(text(unit, "Unit"));
        line->addStretch();
    }
    QLabel* head = text(label, "Label");
    head->setBuddy(&control);
    const int row = fields->rowCount();
    fields->addWidget(head, row, 0);
    fields->addLayout(line, row, 1);
    return *line;
}

QLineEdit& TDialog::Edit(const char* name, const QString& label, const QString& text)
{
    auto* edit = new QLineEdit(text, this);
    AddField(name, label, *edit);
    return *edit;
}

QSpinBox& TDialog::Number(const char* name, const QString& label, int value, int least, int most, const QString& unit)
{
    auto* number = new QSpinBox(this);
    number->setRange(least, most);
    number->setValue(value);
    AddField(name, label, *number, unit);
    return *number;
}

QComboBox& TDialog::Choice(const char* name, const QString& label, const QStringList& items, int chosen)
{
    auto* choice = new QComboBox(this);
    choice->setSizeAdjustPolicy(QComboBox::AdjustToContents);
    choice->addItems(items);
    choice->setCurrentIndex(chosen);
    AddField(name, label, *choice);
    return *choice;
}

QSpinBox& TDialog::Slider(const char* name, const QString& label, int value, int least, int most, const QString& unit)
{
    auto* slider = new QSlider(Qt::Horizontal, this);
    auto* number = new QSpinBox(this);
    slider->setObjectName(QString(name) + "Slider");
    slider->setMinimumWidth(sliderLength);
    slider->setRange(least, most);
    number->setRange(least, most);
    number->setMinimumWidth(fontMetrics().horizontalAdvance("-0000") + 2 * Look::Margin);
    connect(slider, &QSlider::valueChanged, number, &QSpinBox::setValue);
    connect(number, &QSpinBox::valueChanged, slider, &QSlider::setValue);
    number->setValue(value);
    AddField(name, label, *number, unit).insertWidget(0, slider, 1);
    return *number;
}

void TDialog::EnableField(QWidget& control, bool isOn)
{
    control.setEnabled(isOn);
    for (const char* ending : { "Label", "Unit", "Slider" }) {
        if (auto* part = findChild<QWidget*>(control.objectName() + ending))
            part->setEnabled(isOn);
    }
}

void TDialog::HangOn(QAbstractButton& button, QWidget& control)
{
    connect(&button, &QAbstractButton::toggled, &control, [this, &control](bool isOn) { EnableField(control, isOn); });
    EnableField(control, button.isChecked());
}

void TDialog::Buttons(const std::vector<TButton>& buttons)
{
    const auto has = [&](TRole role) { return std::ranges::count(buttons, role, &TButton::Role) > 0; };
    const TButton& first = buttons.front();
    const bool onlyCloses = !first.Click && first.Role != Stay && !(has(Accept) && has(Cancel));
    auto* row = new QHBoxLayout;
    row->setObjectName(buttonRow);
    row->addStretch();
    int tools = 0; // those beside one that closes stand apart, on the left
    for (const TButton& each : buttons) {
        auto* button = new QPushButton(each.Text, this);
        button->setObjectName(each.Name);
        button->setDefault(&each == &first);
        button->setProperty(closesOnly, onlyCloses && &each == &first);
        connect(button, &QPushButton::clicked, this, [this, each] {
            if (each.Click)
                each.Click();
            if (each.Role != Stay)
                done(each.Role == Accept ? Accepted : Rejected);
        });
        if (each.Role == Stay && first.Role != Stay)
            row->insertWidget(tools++, button);
        else
            row->addWidget(button);
    }
    rows->addSpacing(Look::RowGap);
    rows->addLayout(row);
}

QPushButton& TDialog::Button(const char* name) const { return *findChild<QPushButton*>(name); }

// The field that gets the keys first, as if Tab had led there: who types replaces what it holds.
static void SelectFirstField(QDialog& dialog)
{
    const auto takesKeys = [&](const QWidget* each) {
        return each->focusPolicy() & Qt::TabFocus && each->isEnabled() && each->isVisibleTo(&dialog);
    };
    QWidget* first = dialog.focusWidget() ? dialog.focusWidget() : dialog.nextInFocusChain();
    while (first != &dialog && !takesKeys(first))
        first = first->nextInFocusChain();
    if (auto* number = qobject_cast<QAbstractSpinBox*>(first))
        number->selectAll();
    else if (auto* line = qobject_cast<QLineEdit*>(first))
        line->selectAll();
}

// Fields that a check box or a heading keeps apart still begin in one column, in whichever language.
static bool AlignFields(const QLayout& rows)
{
    std::vector<QGridLayout*> grids;
    int widest = 0;
    for (QLayout* row : rows.findChildren<QLayout*>(Qt::FindDirectChildrenOnly)) {
        auto* grid = qobject_cast<QGridLayout*>(row);
        for (int line = 0; grid && line < grid->rowCount(); line++) {
            if (const QLayoutItem* head = grid->itemAtPosition(line, 0))
                widest = std::max(widest, head->sizeHint().width());
        }
        if (grid)
            grids.push_back(grid);
    }
    for (QGridLayout* grid : grids)
        grid->setColumnMinimumWidth(0, widest);
    return !grids.empty();
}

// Where the screen is too low for all rows, those above the buttons scroll.
static void ScrollIfTooHigh(QDialog& dialog, QVBoxLayout& rows, const QWidget& opener)
{
    dialog.ensurePolished(); // in a person's text size
    const int width = dialog.testAttribute(Qt::WA_Resized) ? dialog.width() : rows.totalSizeHint().width();
    const int least = std::max(rows.totalMinimumSize().height(), rows.totalMinimumHeightForWidth(width));
    if (least <= RoomFor(opener).height())
        return;
    auto* page = new QWidget;
    auto* scrolled = new TScrolledPage(page);
    rows.insertWidget(0, scrolled, 1); // first, or Tab would go another way
    auto* moved = new QVBoxLayout(page);
    moved->setContentsMargins({});
    moved->setSpacing(rows.spacing());
    const auto isMoved = [](QLayoutItem* item) {
        return item && !(item->layout() && item->layout()->objectName() == buttonRow);
    };
    while (isMoved(rows.itemAt(1))) {
        const int stretch = rows.stretch(1);
        QLayoutItem* item = rows.takeAt(1);
        if (QWidget* widget = item->widget()) {
            moved->addWidget(widget, stretch, item->alignment());
            delete item;
        } else if (QLayout* row = item->layout()) {
            moved->addLayout(row, stretch);
        } else {
            moved->addItem(item);
        }
    }
    AlignFields(*moved);
    scrolled->setMinimumWidth(page->minimumSizeHint().width() + scrolled->verticalScrollBar()->sizeHint().width());
}

// The toolkit would give a window two thirds of the screen at most.
static QSize NaturalSize(const QLayout& layout)
{
    const QSize size = layout.totalSizeHint();
    return layout.hasHeightForWidth() ? QSize(size.width(), layout.totalHeightForWidth(size.width())) : size;
}

void TDialog::showEvent(QShowEvent* event)
{
    if (AlignFields(*rows))
        layout()->activate(); // it may grow, and is placed on the screen by its size
    if (!event->spontaneous()) {
        constexpr int frameButtons = 120; // of the window manager
        const int titleWidth = fontMetrics().horizontalAdvance(windowTitle()) + frameButtons;
        const QSize wanted =
            (testAttribute(Qt::WA_Resized) ? size() : NaturalSize(*layout())).expandedTo({ titleWidth, 0 });
        resize(wanted.boundedTo(RoomFor(cameFrom ? *cameFrom : *this)));
    }
    QDialog::showEvent(event);
    if (event->spontaneous())
        return;
    // Its owner's film may fill another screen than the one where a person looks. The toolkit has put it there, or it
    // has stood there before the film did.
    const QWidget* owner = parentWidget() ? parentWidget()->window() : nullptr;
    const bool isOnFilm = owner && owner->isFullScreen() && owner->screen()->geometry().intersects(geometry());
    if ((isOnFilm || !testAttribute(Qt::WA_Moved)) && cameFrom && owner && cameFrom->screen() != owner->screen()) {
        adjustPosition(cameFrom);
        setAttribute(Qt::WA_Moved, false); // by nobody's hand
    }
    SelectFirstField(*this);
}

// Where the default button only closes the window, values act as they are set. Enter is the field's there, until it
// comes once more with nothing changed.
static bool KeepsEnter(const QDialog& dialog, QWidget* field)
{
    const auto buttons = dialog.findChildren<QPushButton*>();
    const bool mayClose = std::ranges::none_of(
        buttons, [](const QPushButton* each) { return each->isDefault() && each->property(closesOnly).toBool(); });
    const auto* number = qobject_cast<QAbstractSpinBox*>(field);
    const auto* line = qobject_cast<QLineEdit*>(field);
    if (mayClose || !(number ? !number->isReadOnly() : line && !line->isReadOnly()))
        return false;
    const QVariant text = number ? number->text() : line->text(), before = field->property(entered);
    field->setProperty(entered, text);
    return text != before;
}

// Enter works the button that has the keys. Qt would press the default one, although another looks chosen.
void TDialog::keyPressEvent(QKeyEvent* event)
{
    QWidget* const focused = focusWidget();
    auto* button = qobject_cast<QPushButton*>(focused);
    const bool isEnter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    if (button && isEnter)
        button->click();
    else if (!isEnter || !KeepsEnter(*this, focused))
        QDialog::keyPressEvent(event);
}

void TDialog::Show()
{
    cameFrom = FrontWindow();
    TTranslator::ApplyLanguage(*this);
    ScrollIfTooHigh(*this, *rows, cameFrom ? *cameFrom : *this);
    OpenWithKeys(*this);
}

void TDialog::ShowBeside(bool takesKeys)
{
    if (QWidget* front = FrontWindow(); front != this)
        cameFrom = front;
    if (!isVisible()) { // which isn't the same as being hidden while it was never shown
        TTranslator::ApplyLanguage(*this);
        ScrollIfTooHigh(*this, *rows, cameFrom ? *cameFrom : *this);
    }
    ShowWindow(*this, takesKeys);
    raise();
}

void InputQueryWide(QWidget* owner, const QString& caption, const QString& prompt, const QString& value,
    std::function<void(const QString&)> then, std::optional<qsizetype> marked)
{
    auto* dialog = new TDialog("StrInputForm", caption, owner);
    dialog->Label("TntLabel1", prompt).setProperty("IsData", true);
    auto* edit = new QLineEdit(value, dialog);
    edit->setObjectName("TntEdit1");
    edit->setAccessibleName(prompt);
    edit->setMinimumWidth(40 * edit->fontMetrics().horizontalAdvance(u'0'));
    dialog->Rows().addWidget(edit);
    dialog->Buttons({ { "Button1", "확인", TDialog::Accept }, { "Button2", "취소", TDialog::Cancel } });
    // Not by the button: what `then` shows would belong to this dialog, and close with it.
    QObject::connect(dialog, &QDialog::accepted, edit, [edit, then] { then(edit->text()); });
    dialog->Show();
    dialog->setWindowTitle(caption); // whatever a language file calls the window
    edit->setSelection(0, int(marked.value_or(value.size())));
}

// ---- radio groups ---------------------------------------------------------------------------------

TRadioGroup::TRadioGroup(const QString& caption, const QStringList& items, QWidget* parent)
    : QGroupBox(caption, parent)
{
    new QVBoxLayout(this);
    SetItems(items);
}

void TRadioGroup::SetItems(const QStringList& items)
{
    const int chosen = ItemIndex();
    qDeleteAll(findChildren<QRadioButton*>());
    for (const QString& item : items)
        layout()->addWidget(new QRadioButton(item, this));
    SetItemIndex(chosen);
}

int TRadioGroup::ItemIndex() const
{
    const auto items = findChildren<QRadioButton*>();
    const auto chosen =
        std::find_if(items.begin(), items.end(), [](const QRadioButton* each) { return each->isChecked(); });
    return chosen == items.end() ? -1 : int(chosen - items.begin());
}

void TRadioGroup::SetItemIndex(int index)
{
    if (QRadioButton* chosen = findChildren<QRadioButton*>().value(index))
        chosen->setChecked(true);
}
