#include "widgets/FieldNames.h"

#include <QCheckBox>
#include <QGridLayout>
#include <QLabel>

static QString WordsOf(QLayoutItem* head)
{
    QWidget* const words = head ? head->widget() : nullptr;
    const auto* label = qobject_cast<QLabel*>(words);
    const auto* box = qobject_cast<QCheckBox*>(words);
    return label ? label->text() : box ? box->text() : QString();
}

static void NameParts(QLayoutItem& field, const QString& name)
{
    QWidget* const widget = field.widget();
    if (QLayout* parts = widget ? widget->layout() : field.layout()) {
        for (int i = 0; i < parts->count(); i++)
            NameParts(*parts->itemAt(i), name);
        return;
    }
    const auto* button = qobject_cast<QAbstractButton*>(widget);
    const bool hasWords = button && !button->text().isEmpty() && button->text() != "...";
    if (widget && widget->focusPolicy() & Qt::TabFocus && !hasWords)
        widget->setAccessibleName(name);
}

// Qt finds a label by itself only for a field that stands right beside it in the same widget, and for one field each:
// not for a slider with its number.
void NameFields(QWidget& form)
{
    for (const QGridLayout* table : form.findChildren<QGridLayout*>()) {
        for (int row = 0; row < table->rowCount(); row++) {
            QLayoutItem *head = table->itemAtPosition(row, 0), *field = table->itemAtPosition(row, 1);
            if (const QString name = WordsOf(head); field && field != head && !name.isEmpty())
                NameParts(*field, name);
        }
    }
}
