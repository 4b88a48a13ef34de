#include "forms/tools/ShaderCombineForm.h"

#include "engine/Player.h"
#include "forms/tools/ShaderEditorForm.h"
#include "video/VideoOptions.h"

#include <QComboBox>
#include <QListWidget>
#include <QPushButton>
#include <QVBoxLayout>

TShaderCombineForm::TShaderCombineForm(TPlayer& player)
    : TDialog("ShaderCombineForm", "픽셀 셰이더 조합", player.Window)
    , files(Choice("ShaderFile", "셰이더", {}, -1))
    , list(new QListWidget(this))
{
    auto& combination = player.Options<TVideoOptions>().CombinePixelShader;
    list->setObjectName("ShaderList");
    for (const QString& line : QString(combination).split('\n', Qt::SkipEmptyParts))
        list->addItem(line.trimmed());

    auto* const beside = new QVBoxLayout;
    const auto button = [&](const char* name, const char* text, std::function<void()> click) {
        auto* const made = new QPushButton(text, this);
        made->setObjectName(name);
        made->setAutoDefault(false);
        connect(made, &QPushButton::clicked, this, [this, click] {
            click();
            EnableButtons();
        });
        beside->addWidget(made);
    };
    button("AddButton", "추가", [this] {
        list->addItem(files.currentText());
        list->setCurrentRow(list->count() - 1);
    });
    button("RemoveButton", "제거", [this] { delete list->currentItem(); });
    button("UpButton", "위로", [this] { Move(-1); });
    button("DownButton", "아래로", [this] { Move(1); });
    beside->addStretch();
    auto* const row = new QHBoxLayout;
    row->addWidget(list);
    row->addLayout(beside);
    Rows().addLayout(row);

    const auto store = [this, &combination] { // the presenter follows the option
        QStringList lines;
        for (int i = 0; i < list->count(); i++)
            lines << list->item(i)->text();
        combination.Set(lines.join('\n'));
    };
    Buttons({ { "OkButton", "확인", Accept, store }, { "CancelButton", "취소", Cancel } });

    connect(list, &QListWidget::currentRowChanged, this, &TShaderCombineForm::EnableButtons);
    EnableButtons();
    ListShaderFiles(*this, [this](const QStringList& names) {
        files.addItems(names);
        EnableButtons();
    });
}

void TShaderCombineForm::Move(int by)
{
    const int row = list->currentRow();
    list->insertItem(row + by, list->takeItem(row));
    list->setCurrentRow(row + by);
}

void TShaderCombineForm::EnableButtons()
{
    const int row = list->currentRow();
    Button("AddButton").setEnabled(files.count() > 0);
    Button("RemoveButton").setEnabled(row >= 0);
    Button("UpButton").setEnabled(row > 0);
    Button("DownButton").setEnabled(row >= 0 && row < list->count() - 1);
}
