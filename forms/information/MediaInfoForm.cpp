#include "forms/information/MediaInfoForm.h"

#include "engine/Player.h"
#include "forms/information/FileReport.h"
#include "forms/information/Information.h"
#include "forms/information/ModuleReport.h"
#include "widgets/DialogPlaces.h"
#include "widgets/Look.h"

#include <QClipboard>
#include <QFormLayout>
#include <QLabel>
#include <QPushButton>

TMediaInfoForm::TMediaInfoForm(TPlayer& owner)
    : TDialog("MediaInfoForm", "고급 재생 정보", owner.Window)
    , player(owner)
    , video(AddChainBox("GroupBox1", "비디오 정보", { "Label1", "Button3", "Label2", "Label8" }, info.Video))
    , audio(AddChainBox("GroupBox2", "오디오 정보", { "Label4", "Button4", "Label5", "Label11" }, info.Audio))
    , memo(new TReportMemo("Memo1", this))
{
    Rows().addWidget(memo, 1);
    Buttons({
        { "Button1", "확인(&O)", Cancel },
        { "Button2", "복사(&C)", Stay, [this] { QGuiApplication::clipboard()->setText(memo->Text()); } },
    });
    MoveButtonsLeft(*this, { "Button2" });
    Button("Button1").setFocus();
    resize(GrownWithText(*this, { 640, 640 }));

    FillMediaInfoForm();
    inquiry.Ask([name = player.Now.FileName](
                    std::stop_token) -> QStringList { return ProgramLines() + BuildFileInfoReport(name); },
        [this](const QStringList& lines) {
            slowLines = lines;
            FillMediaInfoForm();
        });
}

TMediaInfoForm::TChainBox TMediaInfoForm::AddChainBox(
    const char* name, const QString& caption, const std::array<const char*, 4>& controls, const TChainInfo& chain)
{
    const auto [codecLabel, decoderButton, formatLabel, formatText] = controls;
    auto* group = Named(name, new QGroupBox(caption, this));
    const TChainBox box { Named(decoderButton, new QPushButton(group)), Named(formatText, new QLabel(group)) };
    box.Decoder->setAutoDefault(false);
    box.Format->setTextFormat(Qt::PlainText);
    box.Format->setProperty("IsData", true);
    connect(box.Decoder, &QPushButton::clicked, this,
        [this, &chain] { player.Information->ShowFilterSettings(chain.Decoder.lock()); });

    auto* rows = new QFormLayout(group);
    rows->setHorizontalSpacing(Look::Margin);
    rows->addRow(Named(codecLabel, new QLabel("코덱:", group)), box.Decoder);
    rows->addRow(Named(formatLabel, new QLabel("형식:", group)), box.Format);
    Rows().addWidget(group);
    return box;
}

void TMediaInfoForm::FillMediaInfoForm()
{
    info = GetPlayInfoText(player);
    for (const auto& [box, chain] : { std::tie(video, info.Video), std::tie(audio, info.Audio) }) {
        box.Decoder->setText(QString(chain.DecoderText).replace(u'&', "&&"));
        box.Decoder->parentWidget()->setEnabled(!chain.Decoder.expired());
        box.Format->setText(chain.TypeText);
    }
    memo->SetLines(info.Lines + slowLines);
}
