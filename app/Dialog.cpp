#include "app/Dialog.h"

#include "app/Translator.h"

#include <QCheckBox>
#include <QLabel>
#include <QPushButton>
#include <QRadioButton>
#include <QVBoxLayout>

TDialog::TDialog(const char* name, const QString& caption, QWidget* owner)
    : QDialog(owner)
    , rows(new QVBoxLayout(this))
{
    setObjectName(name);
    setWindowTitle(caption);
    setAttribute(Qt::WA_DeleteOnClose);
}

QLabel& TDialog::Label(const char* name, const QString& text)
{
    auto* label = new QLabel(text, this);
    label->setObjectName(name);
    label->setWordWrap(true);
    rows->addWidget(label);
    return *label;
}

QCheckBox& TDialog::Check(const char* name, const QString& text, TOption<bool>& option)
{
    auto* box = new QCheckBox(text, this);
    box->setObjectName(name);
    box->setChecked(option);
    rows->addWidget(box);
    connect(this, &QDialog::accepted, box, [box, &option] { option.Set(box->isChecked()); });
    return *box;
}

void TDialog::Buttons(const std::vector<TButton>& buttons)
{
    auto* row = new QHBoxLayout;
    row->addStretch();
    for (const TButton& each : buttons) {
        auto* button = new QPushButton(each.Text, this);
        button->setObjectName(each.Name);
        button->setAutoDefault(false);
        button->setDefault(&each == &buttons.front());
        connect(button, &QPushButton::clicked, this, [this, each] {
            if (each.Click)
                each.Click();
            if (each.Role != Stay)
                done(each.Role == Accept ? Accepted : Rejected);
        });
        row->addWidget(button);
    }
    rows->addLayout(row);
}

void TDialog::Show()
{
    TTranslator::ApplyLanguage(*this);
    open();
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
