#include "forms/subtitles/CaptionEditFpsForm.h"

#include "core/texts/SharedTexts.h"
#include "core/texts/TextRoutines.h"
#include "engine/CurrentSubtitles.h"
#include "engine/EngineHost.h"
#include "engine/Player.h"
#include "forms/subtitles/ToolParts.h"

#include <QBoxLayout>
#include <QComboBox>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>

constexpr auto presetsKey = "FPSConvList";

TCaptionEditFpsForm::TCaptionEditFpsForm(TPlayer& player)
    : TDialog("CaptionEditFpsForm", "자막 FPS 편집", player.Window)
    , player(player)
    , list(Named(new QListWidget(this), "TntListBox1"))
{
    auto* side = new QVBoxLayout;
    for (const TButton& each : std::initializer_list<TButton> {
             { "TntButton3", "추가(&A)", Stay, [this] { Add(); } },
             { "TntButton4", "삭제(&D)", Stay, [this] { Delete(); } },
             { "TntButton5", "위로(&U)", Stay, [this] { Move(-1); } },
             { "TntButton6", "아래로(&L)", Stay, [this] { Move(1); } },
         }) {
        auto* button = Named(new QPushButton(each.Text, this), each.Name);
        button->setAutoDefault(false);
        connect(button, &QPushButton::clicked, each.Click);
        side->addWidget(button);
    }
    side->addStretch();
    auto* top = new QHBoxLayout;
    top->addWidget(list);
    top->addLayout(side);
    Rows().addLayout(top);

    name = &Edit("TntEdit1", "이름:", {});
    madeFor = AddRate("TntComboBox2", "자막의 fps:");
    filmHas = AddRate("TntComboBox3", "이 영상의 fps:");
    Buttons({ { "TntButton2", "닫기(&O)", Accept }, { "Button1", "적용(&P)", Stay, [this] { Apply(); } } });

    const TSettingsKey stored = player.Settings->OpenIdentity().Open(presetsKey);
    for (const QString& number : stored.GetKeyNames()) {
        const TSettingsKey own = stored.Open(number);
        presets.push_back(
            { own.ReadOptionString("name", "New name"), own.ReadOptionString("DstFPS", madeFor->currentText()),
                own.ReadOptionString("SrcFPS", filmHas->currentText()) });
    }
    connect(list, &QListWidget::itemSelectionChanged, this, &TCaptionEditFpsForm::ShowPreset);
    connect(name, &QLineEdit::textChanged, this, &TCaptionEditFpsForm::TakeFields);
    for (const QComboBox* rate : { madeFor, filmHas })
        connect(rate, &QComboBox::editTextChanged, this, &TCaptionEditFpsForm::TakeFields);
    ListPresets(-1);
    madeFor->setFocus();
}

QComboBox* TCaptionEditFpsForm::AddRate(const char* objectName, const QString& label)
{
    QComboBox& box = Choice(objectName, label, { "12", "15", "23.976", "24", "25", "29.97", "30" }, 0);
    box.setProperty("IsData", true);
    box.setEditable(true);
    box.setCompleter(nullptr);
    box.setInsertPolicy(QComboBox::NoInsert);
    box.setEditText(QString::number(SubtitleFrameRate, 'g', 5));
    return &box;
}

void TCaptionEditFpsForm::done(int result)
{
    const TSettingsKey identity = player.Settings->OpenIdentity();
    identity.DeleteKey(presetsKey);
    for (int number = 0; const TCaptionFPSPreset& preset : presets) {
        const TSettingsKey own = identity.Open(presetsKey).Open(QString::number(number++));
        own.WriteString("name", preset.PresetName);
        own.WriteString("DstFPS", preset.DstFps);
        own.WriteString("SrcFPS", preset.SrcFps);
    }
    TDialog::done(result);
}

// Presets are read anywhere; many people type "23,976", and Persian keyboards have digits of their own.
static QString RateIn(const QComboBox& field) { return WithPlainDigits(field.currentText()).replace(u',', u'.'); }

static int SelectedRow(const QListWidget& list) { return list.row(list.selectedItems().value(0)); }

void TCaptionEditFpsForm::ListPresets(int selected)
{
    const QSignalBlocker quiet(list);
    list->clear();
    for (const TCaptionFPSPreset& preset : presets)
        list->addItem(preset.PresetName);
    list->setCurrentRow(selected);
    ShowPreset();
}

void TCaptionEditFpsForm::ShowPreset()
{
    const int row = SelectedRow(*list);
    Button("TntButton4").setEnabled(row >= 0);
    Button("TntButton5").setEnabled(row > 0);
    Button("TntButton6").setEnabled(row >= 0 && row + 1 < list->count());
    EnableField(*name, row >= 0);
    const QSignalBlocker quiet[] { QSignalBlocker(name), QSignalBlocker(madeFor), QSignalBlocker(filmHas) };
    name->setText(row < 0 ? QString() : presets[size_t(row)].PresetName);
    if (row >= 0) {
        madeFor->setEditText(presets[size_t(row)].DstFps);
        filmHas->setEditText(presets[size_t(row)].SrcFps);
    }
}

void TCaptionEditFpsForm::TakeFields()
{
    if (const int row = SelectedRow(*list); row >= 0) {
        presets[size_t(row)] = { name->text(), RateIn(*madeFor), RateIn(*filmHas) };
        list->item(row)->setText(name->text());
    }
}

void TCaptionEditFpsForm::Add()
{
    presets.push_back({ "New Preset", RateIn(*madeFor), RateIn(*filmHas) });
    ListPresets(int(presets.size()) - 1);
    name->setFocus();
    name->selectAll();
}

void TCaptionEditFpsForm::Delete()
{
    const int row = SelectedRow(*list);
    presets.erase(presets.begin() + row);
    ListPresets(std::min(row, int(presets.size()) - 1));
}

void TCaptionEditFpsForm::Move(int by)
{
    const int row = SelectedRow(*list);
    std::swap(presets[size_t(row)], presets[size_t(row + by)]);
    ListPresets(row + by);
}

void TCaptionEditFpsForm::Apply()
{
    const double made = RateIn(*madeFor).toDouble(), film = RateIn(*filmHas).toDouble();
    if (!(made > 0 && film > 0 && std::isnormal(made / film)))
        return;
    player.Subtitles->Change([&](TSubtitleSet& set) { set.Current().ConvertFrameRate(made, film); });
    player.Host->ShowMessage(Texts::CaptionFPSChangeMsg.With(made, film));
}
