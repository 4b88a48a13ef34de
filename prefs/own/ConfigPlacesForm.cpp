/*
 * Shows a grid of number fields, one row for a place and one column for a side, and keeps each
 * field tied to an option through its object name. That name is the whole link: a changed field
 * stores under it, Refresh reads by it, and RestoreDefaults resets whatever OptionNames gathers
 * from the fields.
 */
#include "prefs/own/ConfigPlacesForm.h"

#include "core/texts/MessageTable.h"
#include "skin/window/WindowOptions.h"

#include <QGridLayout>
#include <QLabel>
#include <QSpinBox>

TConfigPlacesForm::TConfigPlacesForm(TPlayer& player, TPageRows rows)
    : TBaseConfigForm(player, rows)
{
    constexpr TMessage asItIs { "CfgAsItIsMsg", "그대로" };
    constexpr std::pair<const char*, const char*> sides[] = { { "Left", "왼쪽" }, { "Top", "위" }, { "Width", "너비" },
        { "Height", "높이" } };
    constexpr int places = 5, farthest = 16384;

    auto* table = new QGridLayout;
    AddWide(*table);
    for (int column = 1; const auto& [side, caption] : sides) {
        auto* head = new QLabel(caption, this);
        head->setObjectName(side);
        table->addWidget(head, 0, column);
        table->setColumnStretch(column++, 1);
    }
    for (int place = 0; place < places; place++) {
        table->addWidget(new QLabel(QString::number(place + 1), this), place + 1, 0);
        for (int column = 1; const auto& side : sides) {
            auto* field = fields.emplace_back(new QSpinBox(this));
            // Options count from 0 but the row captions from 1, so the left side in the row
            // captioned 1 is "UserDefPosLeft0".
            field->setObjectName(QString("UserDefPos") + side.first + QString::number(place));
            // A spin box shows its special text at its minimum, so AsItIs has to be the lower end
            // of the range.
            field->setRange(TWindowOptions::AsItIs, farthest);
            field->setSpecialValueText(asItIs);
            field->setSuffix(" px");
            // Typing 1280 then stores once, when the entry is finished, and not also 1, 12 and
            // 128.
            field->setKeyboardTracking(false);
            connect(
                field, &QSpinBox::valueChanged, this, [this, field](int value) { Store(field->objectName(), value); });
            table->addWidget(field, place + 1, column++);
        }
    }
}

void TConfigPlacesForm::Refresh()
{
    for (QSpinBox* field : fields) {
        // Unblocked, setValue would set off the lambda that stores the value just read.
        const QSignalBlocker quiet(field);
        if (const int value = ValueOf(field->objectName()).toInt(); value != field->value())
            field->setValue(value);
    }
}

void TConfigPlacesForm::RestoreDefaults()
{
    for (const QString& name : OptionNames())
        StoreDefault(name);
    Refresh();
}

QStringList TConfigPlacesForm::OptionNames() const
{
    QStringList names;
    for (const QSpinBox* field : fields)
        names += field->objectName();
    return names;
}
