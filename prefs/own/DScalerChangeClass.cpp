#include "prefs/own/DScalerChangeClass.h"

#include "core/texts/MessageTable.h"
#include "widgets/Look.h"
#include "widgets/controls/StatusTrackBar.h"

#include <QCheckBox>
#include <QComboBox>
#include <QGridLayout>
#include <QLineEdit>
#include <QPushButton>

namespace {

constexpr TMessage standardValue { "CfgDefaultValueMsg", "기본값" };

enum TType { YesOrNo = 1, OnOrOff, ItemOfList, Slider, Text };
enum { LabelColumn, ControlColumn, DefaultColumn };

int NumberOf(const VTLFilterSetting& setting) { return setting.value ? int(*setting.value) : 0; }

QString TextOf(const VTLFilterSetting& setting)
{
    return setting.value ? QString::fromUtf8(reinterpret_cast<const char*>(*setting.value)) : QString();
}

} // namespace

TDScalerChangeClass::TDScalerChangeClass(TDScalerPlugIns& host, size_t filter, QWidget& page)
    : QWidget(&page)
    , host(host)
    , filter(filter)
    , path(host.Filters().at(filter)->Path)
    , grid(new QGridLayout(this))
{
    grid->setContentsMargins({});
    grid->setHorizontalSpacing(Look::Margin);
    grid->setVerticalSpacing(Look::RowGap);
    grid->setColumnStretch(ControlColumn, 1);
    BuildDScalerSettingsPanel();
}

VTLFilterSetting* TDScalerChangeClass::Setting(size_t index) const
{
    const auto& filters = host.Filters();
    const bool isSame = filter < filters.size() && filters[filter]->Path == path;
    return isSame && index < filters[filter]->Settings.size() ? &filters[filter]->Settings[index] : nullptr;
}

void TDScalerChangeClass::BuildDScalerSettingsPanel()
{
    for (size_t i = 0; const VTLFilterSetting* setting = Setting(i); i++) {
        if (setting->type < YesOrNo || setting->type > Text)
            continue;
        const int row = grid->rowCount();
        auto* label = new QLabel(QString::fromUtf8(setting->displayName), this);
        const TControl control = MakeControl(i, *label);
        control.Show(*setting);
        control.Widget->setObjectName("Setting" + QString::number(i));
        if (setting->type == YesOrNo || setting->type == OnOrOff) { // its text can be clicked
            delete label;
            grid->addWidget(control.Widget, row, LabelColumn, 1, 2);
        } else {
            label->setBuddy(control.Widget);
            grid->addWidget(label, row, LabelColumn);
            grid->addWidget(control.Widget, row, ControlColumn);
        }

        auto* standard = new QPushButton(standardValue, this);
        standard->setObjectName("DefaultButton");
        standard->setAutoDefault(false);
        connect(standard, &QPushButton::clicked, this, [this, i, control] { DefaultClicked(i, control); });
        grid->addWidget(standard, row, DefaultColumn);
    }
}

TDScalerChangeClass::TControl TDScalerChangeClass::MakeControl(size_t index, QLabel& label)
{
    const VTLFilterSetting& about = *Setting(index);
    const auto change = [this, index](const QVariant& value) { SettingChanged(index, value); };
    switch (about.type) {
    case YesOrNo:
    case OnOrOff: {
        auto* box = new QCheckBox(label.text(), this);
        connect(box, &QCheckBox::toggled, this, [change](bool isOn) { change(int(isOn)); });
        return { box, [box](const VTLFilterSetting& setting) { box->setChecked(NumberOf(setting)); } };
    }
    case ItemOfList: {
        auto* choice = new QComboBox(this);
        for (int i = 0; about.list && i <= about.maximum - about.minimum; i++)
            choice->addItem(QString::fromUtf8(about.list[i]));
        const int first = about.minimum;
        connect(choice, &QComboBox::currentIndexChanged, this, [change, first](int item) { change(first + item); });
        return { choice,
            [choice, first](const VTLFilterSetting& setting) { choice->setCurrentIndex(NumberOf(setting) - first); } };
    }
    case Slider: {
        const QString name = QString::fromUtf8(about.displayName).replace('%', "%%");
        auto* slider = new TStatusTrackBar(this, &label, name + " : %.0n");
        slider->setRange(about.minimum, about.maximum);
        slider->setSingleStep(std::max(about.step, 1));
        slider->setPageStep(std::max(about.step, 1) * 10);
        for (const int end : { about.minimum, about.maximum }) { // the slider stays where it is
            slider->setValue(end);
            label.setMinimumWidth(std::max(label.minimumWidth(), label.sizeHint().width()));
        }
        connect(slider, &QSlider::valueChanged, this, change);
        return { slider, [slider](const VTLFilterSetting& setting) { slider->setValue(NumberOf(setting)); } };
    }
    default: {
        auto* edit = new QLineEdit(this);
        if (about.maximum > 0)
            edit->setMaxLength(about.maximum);
        connect(edit, &QLineEdit::textChanged, this, change);
        return { edit, [edit](const VTLFilterSetting& setting) { edit->setText(TextOf(setting)); } };
    }
    }
}

void TDScalerChangeClass::SettingChanged(size_t index, const QVariant& value)
{
    VTLFilterSetting* setting = Setting(index);
    if (!setting)
        return;
    if (setting->type == Text) {
        if (TextOf(*setting) != value.toString())
            host.Change(*setting, value.toString());
    } else if (NumberOf(*setting) != value.toInt()) {
        host.Change(*setting, value.toInt());
    }
}

void TDScalerChangeClass::DefaultClicked(size_t index, const TControl& control)
{
    if (VTLFilterSetting* setting = Setting(index)) {
        host.ChangeToDefault(*setting);
        control.Show(*setting);
    }
}
