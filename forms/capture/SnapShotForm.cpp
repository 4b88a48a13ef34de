#include "forms/capture/SnapShotForm.h"

#include "capture/CapturedPicture.h"
#include "core/texts/SharedTexts.h"
#include "engine/Player.h"
#include "forms/capture/TargetField.h"

#include <QCheckBox>
#include <QComboBox>
#include <QFontComboBox>
#include <QLabel>
#include <QProgressBar>
#include <QRadioButton>
#include <QScrollArea>
#include <QSpinBox>

namespace {

constexpr TMessage sheetSize { "SheetSizeMsg", "%d × %d 픽셀" };
constexpr TMessage tooLarge { "SheetTooLargeMsg", "%d × %d 픽셀은 너무 큽니다." };
constexpr TMessage noRoom { "SheetNoRoomMsg", "화면이 들어갈 자리가 없습니다." };

} // namespace

TSnapShotForm::TSnapShotForm(TPlayer& player, const QString& proposedName)
    : TDialog("SnapShotForm", "스냅샷 만들기", player.Window)
    , player(player)
    , sheet(player)
{
    const TSheetWishes usual;
    fileName = &AddTargetField(*this, "FilenameEdit1", "파일", [this] { Browse(); });
    fileName->setText(proposedName);
    const int format = player.Options<TCaptureOptions>().DirectCaptureFormat;
    connect(&Choice("Format", "형식", { "BMP", "JPEG", "PNG" }, uint(format) > PngFormat ? BmpFormat : format),
        &QComboBox::currentIndexChanged, this, [this](int index) {
            const QString typed = fileName->text();
            const bool namesFormat = PictureFileName(typed, index) == typed;
            fileName->setText(PictureFileName(namesFormat ? WithExtension(typed, u"") : typed, index));
        });

    auto* bySize = new QRadioButton("크기로", this);
    byPercent = new QRadioButton("퍼센트로", this);
    byPercent->setObjectName("TntRadioButton2");
    bySize->setChecked(true);
    QBoxLayout& ways = AddField("TntRadioButton1", "가로 크기", *bySize);
    ways.addWidget(byPercent);
    ways.addStretch();
    sheetWidth = &Number("SpinEdit1", "전체 가로", usual.Width, 300, 9000, "픽셀");
    percent = &Number("SpinEdit6", "한 칸의 가로", 30, 4, 100, "% (영상 대비)");
    HangOn(*bySize, *sheetWidth);
    HangOn(*byPercent, *percent);
    columns = &Number("SpinEdit2", "가로 칸 수", usual.Columns, 1, 100, "칸");
    rowCount = &Number("SpinEdit3", "세로 칸 수", usual.Rows, 1, 100, "칸");
    gap = &Number("SpinEdit5", "여백", usual.Gap, 1, 20, "픽셀");

    fontName = new QFontComboBox(this);
    fontName->setFontFilters(QFontComboBox::ScalableFonts);
    fontName->setCurrentFont(QFont(usual.FontName));
    fontName->setProperty("IsData", true);
    AddField("FontComboBox1", "글꼴", *fontName);
    fontSize = &Number("SpinEdit4", "글자 크기", usual.FontSize, 7, 40, "pt");
    hasHeader = &Check("TntCheckBox1", "파일 정보 표시", usual.HasHeader);
    hasTimes = &Check("TntCheckBox2", "재생 시간 표시", usual.HasTimes);

    verdict = new QLabel(this);
    verdict->setProperty("IsData", true);
    progress = new QProgressBar(this);
    AddField("Verdict", "결과", *verdict).addWidget(progress, 1);
    progress->hide();
    Buttons({ { "Button1", "확인", Stay, [this] { Make(); } }, { "Button2", "취소", Cancel } });

    for (QSpinBox* number : { sheetWidth, percent, columns, rowCount, gap, fontSize }) {
        number->setMinimumWidth(sheetWidth->sizeHint().width());
        connect(number, &QSpinBox::valueChanged, this, [this] { CheckLayout(); });
    }
    for (QAbstractButton* button : std::initializer_list<QAbstractButton*> { byPercent, hasHeader })
        connect(button, &QAbstractButton::toggled, this, [this] { CheckLayout(); });
    connect(fontName, &QFontComboBox::currentFontChanged, this, [this] { CheckLayout(); });
    connect(fileName, &QLineEdit::textChanged, this, [this] { CheckLayout(); });
    CheckLayout();

    sheet.Progressed = [this](int done) { progress->setValue(done); };
    sheet.Ended = [this] { accept(); };
}

TSheetWishes TSnapShotForm::Wishes() const
{
    QString name = TypedTarget(*fileName, player);
    if (name.endsWith(u'/'))
        name.clear();
    else if (!name.isEmpty())
        name = PictureFileName(name, findChild<QComboBox*>("Format")->currentIndex());
    return { name, name == agreedName, sheetWidth->value(), byPercent->isChecked() ? percent->value() : 0,
        columns->value(), rowCount->value(), gap->value(), fontName->currentFont().family(), fontSize->value(),
        hasHeader->isChecked(), hasTimes->isChecked() };
}

void TSnapShotForm::Browse()
{
    AskForFiles(this, { TFileQuestion::NewFile, {}, Texts::CaptureFileFilter, Wishes().FileName },
        [this](const QStringList& names) { fileName->setText(agreedName = names.front()); });
}

void TSnapShotForm::CheckLayout()
{
    const TSheetLayout layout = sheet.Layout(Wishes());
    const qlonglong width = layout.Size.width(), height = layout.Size.height();
    QString refusal;
    if (layout.Wishes.FileName.isEmpty())
        refusal = Texts::InvalidCaptureFile;
    else if (layout.IsTooLarge())
        refusal = tooLarge.With(width, height);
    else if (layout.HasEmptyCells())
        refusal = noRoom;
    verdict->setText(refusal.isEmpty() ? sheetSize.With(width, height) : refusal);
    Button("Button1").setEnabled(refusal.isEmpty());
}

void TSnapShotForm::Make()
{
    const TSheetWishes wishes = Wishes();
    for (QWidget* control : findChildren<QWidget*>()) // on a low screen they stand in a page that scrolls
        control->setEnabled(control == progress || control == &Button("Button2") || control->isAncestorOf(progress));
    progress->setRange(0, wishes.Columns * wishes.Rows);
    progress->show();
    if (auto* page = findChild<QScrollArea*>())
        page->ensureWidgetVisible(verdict);
    sheet.Make(wishes);
}
