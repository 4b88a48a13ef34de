#include "forms/tools/PanScanPresetForm.h"

#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>
#include <QSpinBox>
#include <QVBoxLayout>

constexpr int TPanScan::*sides[] = { &TPanScan::X, &TPanScan::Y, &TPanScan::Width, &TPanScan::Height };

TPanScanPresetForm::TPanScanPresetForm(QWidget* owner, TSettingsStore& settings)
    : TDialog("PanScanPresetForm", "팬 & 스캔 프리셋", owner)
    , presets(ReadPanScanPresets(settings))
    , list(new QListWidget(this))
{
    for (const TPanScanPreset& preset : presets)
        list->addItem(preset.Name);
    Rows().addWidget(list);

    constexpr int most = 1000, leastSide = -90;
    name = &Edit("Name", "이름", {});
    numbers = { &Number("X", "오른쪽으로 이동", 0, -most, most, "%"), &Number("Y", "아래로 이동", 0, -most, most, "%"),
        &Number("Width", "가로 확대", 0, leastSide, most, "%"),
        &Number("Height", "세로 확대", 0, leastSide, most, "%") };
    Buttons({ { "OkButton", "확인", Accept, [this, &settings] { WritePanScanPresets(settings, presets); } },
        { "AddButton", "추가", Stay, [this] { Add(); } }, { "DeleteButton", "삭제", Stay, [this] { Delete(); } },
        { "CancelButton", "취소", Cancel } });

    connect(list, &QListWidget::currentRowChanged, this, &TPanScanPresetForm::ShowChosen);
    connect(name, &QLineEdit::textEdited, this, &TPanScanPresetForm::TakeFields);
    for (QSpinBox* number : numbers)
        connect(number, &QSpinBox::valueChanged, this, &TPanScanPresetForm::TakeFields);
    list->setCurrentRow(0);
}

void TPanScanPresetForm::ShowChosen()
{
    const size_t row = size_t(list->currentRow());
    const bool isChosen = row < presets.size();
    const TPanScanPreset preset = isChosen ? presets[row] : TPanScanPreset();
    name->setText(preset.Name);
    name->setEnabled(isChosen);
    findChild<QPushButton*>("DeleteButton")->setEnabled(isChosen);
    for (size_t i = 0; i < numbers.size(); i++) {
        const QSignalBlocker quiet(numbers[i]);
        numbers[i]->setValue(preset.Margins.*sides[i]);
        numbers[i]->setEnabled(isChosen);
    }
}

void TPanScanPresetForm::TakeFields()
{
    const size_t row = size_t(list->currentRow());
    if (row >= presets.size())
        return;
    presets[row].Name = name->text();
    list->currentItem()->setText(name->text());
    for (size_t i = 0; i < numbers.size(); i++)
        presets[row].Margins.*sides[i] = numbers[i]->value();
}

void TPanScanPresetForm::Add()
{
    presets.push_back({ NewPanScanPresetName(), {} });
    list->addItem(presets.back().Name);
    list->setCurrentRow(list->count() - 1);
    name->selectAll();
    name->setFocus();
}

void TPanScanPresetForm::Delete()
{
    const int row = list->currentRow();
    delete list->takeItem(row);
    presets.erase(presets.begin() + row);
    ShowChosen();
}
