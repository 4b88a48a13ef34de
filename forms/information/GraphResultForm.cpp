/*
 * Tells why an item doesn't play, first as a short message and on request as a full report in the
 * same window. The constructor builds the hidden details and has Examine look at the file briefly;
 * ShowDetails has it look again, with the slow parts. Each answer replaces `findings`, and
 * ReportLines writes the whole memo anew from them, the error and the chosen pin. The pin and the
 * file's first bytes also decide the address of the codec search.
 */
#include "forms/information/GraphResultForm.h"

#include "core/AppPaths.h"
#include "core/Browser.h"
#include "core/archives/ArchiveEntry.h"
#include "core/texts/SharedTexts.h"
#include "forms/information/FileReport.h"
#include "forms/information/MediaTypeDump.h"
#include "forms/information/ModuleReport.h"
#include "forms/tools/LibrariesForm.h"
#include "platform/graph/Formats.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"
#include "sources/archives/ArchiveFileReader.h"
#include "widgets/FrontWindow.h"
#include "widgets/Look.h"

#include <QComboBox>
#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QScreen>
#include <QVBoxLayout>

namespace {

constexpr TMessage fileInfoUnknownStr { "FileInfoUnknownStr", "Unknown" };

constexpr Guid vgm2Subtype = "{8F85C35B-FFCC-4B5A-A0C8-A84D7D379D54}"_guid;

QLabel* DataLabel(const char* name, const QString& text, QWidget* parent)
{
    auto* label = Named(name, new QLabel(ReadableNames(text), parent));
    label->setProperty("IsData", true);
    // Otherwise a name that contains tags would be shown as rich text.
    label->setTextFormat(Qt::PlainText);
    label->setTextInteractionFlags(Qt::TextSelectableByMouse);
    label->setWordWrap(true);
    return label;
}

// Spells a four-letter code in capitals, so that "divx" and "DIVX" lead to the same search.
// Numbers up to WAVE_FORMAT_EXTENSIBLE are format tags and stay: 0x161 ends in the byte of the
// letter a and would turn into 0x141.
Guid SearchedSubtype(Guid subtype)
{
    if (IsCodeSubtype(subtype) && subtype.a > WAVE_FORMAT_EXTENSIBLE) {
        for (char& letter : std::span(reinterpret_cast<char*>(&subtype.a), sizeof subtype.a))
            letter = letter >= 'a' && letter <= 'z' ? char(letter - 'a' + 'A') : letter;
    }
    return subtype;
}

// None: it can't be read, or isn't a file of this machine.
std::optional<QByteArray> FirstBytesOf(const QString& name)
{
    QByteArray bytes(dumpedBytes, '\0');
    if (IsInArchive(name)) {
        const auto archive = std::make_shared<TArchiveFileReader>();
        size_t size = 0;
        if (archive->Load(name) != S_OK
            || Failed(
                Query<IAsyncReader>(&archive->Output())->SyncRead(0, std::as_writable_bytes(std::span(bytes)), size)))
            return {};
        // The buffer was made at full size; a short entry fills only its beginning, and the zeros
        // behind that must not reach the dump.
        return bytes.first(qsizetype(size));
    }
    const auto entry = LookAt(name);
    QFile file;
    if (!entry || entry->IsFolder || entry->Size == 0 // a pipe would never answer
        || !OpenFile(file, name, QIODevice::ReadOnly))
        return {};
    return file.read(dumpedBytes);
}

} // namespace

TErrorInfoForm::TErrorInfoForm(const TGraphReport& why, QWidget* parent)
    : QWidget(parent)
{
    auto* rows = new QVBoxLayout(this);
    rows->setContentsMargins({});
    rows->setSpacing(Look::RowGap);
    rows->addWidget(DataLabel("FileLabel", DisplayNameOfPath(why.FileName), this));
    QLabel* sentence = DataLabel("Label8", why.Sentence, this);
    QFont bold = sentence->font();
    bold.setBold(true);
    sentence->setFont(bold);
    rows->addWidget(sentence);
    rows->addWidget(DataLabel("Label1", why.ErrorText.section('\n', 0, 0), this)); // its number is the report's
}

TGraphResultForm::TGraphResultForm(const TGraphReport& report, QStringList playback, QWidget* owner)
    : TDialog("GraphResultForm", "알림", owner)
    , why(report)
    , playbackLines(std::move(playback))
    , details(new QWidget(this))
{
    constexpr int narrow = 440;
    Rows().addWidget(new TErrorInfoForm(why, this));
    Rows().addWidget(details, 1);
    // Has to come before the calls below: CodecSearchAddress depends on `pins`, and the answer to
    // Examine is written to `memo`.
    AddDetails();
    Buttons({
        { "Button1", "닫기", Cancel },
        { "ReportButton", "보고서 보기", Stay, [this] { ShowDetails(); } },
        { "Button2", "문제 해결(코덱 찾기)", Stay, [this] { OpenUrlInBrowser(CodecSearchAddress()); } },
        { "TntButton1", "코덱 업데이트...", Stay, [this] { (new TLibrariesForm(this))->Show(); } },
    });
    MoveButtonsLeft(*this, { "ReportButton", "Button2", "TntButton1" });
    Button("Button2").setVisible(IsRealAddress(CodecSearchAddress()));
    Button("Button1").setFocus();
    details->hide();
    setMinimumWidth(narrow);

    Examine(false);
    LeaveKeysToOthers(*this);
}

void TGraphResultForm::AddDetails()
{
    auto* rows = new QVBoxLayout(details);
    rows->setContentsMargins(0, Look::RowGap, 0, 0);
    rows->setSpacing(Look::RowGap);
    auto* fields = new QFormLayout;
    fields->setHorizontalSpacing(Look::Margin);
    const auto field = [&](const char* name, const char* labelName, const QString& label, const QString& text) {
        auto* edit = Named(name, new QLineEdit(ReadableNames(text), details));
        edit->setReadOnly(true);
        fields->addRow(Named(labelName, new QLabel(label, details)), edit);
    };
    field("Edit1", "Edit1Label", "파일이나 주소:", why.FileName);
    field("Edit2", "Edit2Label", "파일 형식:", why.Container.isEmpty() ? fileInfoUnknownStr.Text() : why.Container);
    rows->addLayout(fields);

    if (!why.Unrendered.empty()) {
        rows->addWidget(Named("Label2", new QLabel("다음 스트림을 재생할 필터를 찾지 못했습니다.", details)));
        rows->addWidget(pins = NameChoice("ComboBox1", details));
        for (const TUnrenderedPin& pin : why.Unrendered)
            pins->addItem(ReadableNames(pin.FilterName + "::" + pin.PinName));
        // Connected only after the items are in: the first addItem makes index 0 current, and the
        // handler would then use `memo`, which isn't made yet.
        connect(pins, &QComboBox::currentIndexChanged, this, [this] {
            memo->Clear();
            memo->SetLines(ReportLines());
        });
    }
    rows->addWidget(memo = new TReportMemo("Memo1", details), 1);
    memo->SetLines(ReportLines());
}

void TGraphResultForm::ShowDetails()
{
    constexpr QSize standard(680, 600);
    Button("ReportButton").hide();
    Examine(true);
    details->show();
    Button("Button1").setFocus();
    const QRect work = screen()->availableGeometry(), before = frameGeometry();
    const QSize border = before.size() - size();
    // The standard size is meant without the frame, but what has to fit the screen is the window
    // with it. Being no larger than the work area also keeps the lower bound of each clamp below
    // from exceeding the upper one.
    const QSize whole = (standard + border).boundedTo(work.size());
    resize(whole - border);
    const QPoint wanted = before.center() - QPoint(whole.width(), whole.height()) / 2;
    // The last position at which the whole window fits. bottomRight is the last pixel inside,
    // hence the 1: in a work area 1920 wide from 0, a window of 682 may start at 1919 + 1 - 682 =
    // 1238. Centred on 960 it starts at 960 - 341 = 619 and isn't moved.
    const QPoint last = work.bottomRight() + QPoint(1 - whole.width(), 1 - whole.height());
    move(std::clamp(wanted.x(), work.x(), last.x()), std::clamp(wanted.y(), work.y(), last.y()));
}

void TGraphResultForm::Examine(bool isForReport)
{
    // Takes copies of the name and the flag and touches no member, so it doesn't depend on the
    // form while it runs.
    const auto look = [name = why.FileName, isForReport](std::stop_token) {
        const auto inArchive = ParseArchiveEntry(name);
        const QString file = inArchive ? inArchive->Archive : name;
        // For an entry in an archive, it is the archive that must exist. A web address never
        // counts as missing.
        TFindings found { !IsWebAddress(file) && !LookAt(file), FirstBytesOf(name), {}, {} };
        if (isForReport) {
            found.FileLines = BuildFileInfoReport(name);
            found.ProgramLines = ProgramLines();
        }
        return found;
    };
    inquiry.Ask(look, [this](const TFindings& found) {
        // Replaces everything, which is why the second look reads the first bytes again, too.
        findings = found;
        memo->SetLines(ReportLines());
    });
}

// Works at any time: before the first answer it gives just the error and, with a pin chosen, its
// media types. Without pins the file's first bytes take the place of the types.
QStringList TGraphResultForm::ReportLines() const
{
    QStringList lines = why.ErrorText.split('\n', Qt::SkipEmptyParts);
    if (!pins) {
        lines << ReportHeading("BINARY INFO") << "FileName : " + NameInFolder(ReadableNames(why.FileName));
        // Ends the report here, without the playback lines.
        if (findings && findings->IsMissing)
            return lines << "File does not exist!";
        if (findings && findings->FirstBytes)
            lines << "Data :" << BinaryDump(*findings->FirstBytes);
    } else {
        for (int number = 0; const MediaType& type : why.Unrendered[size_t(pins->currentIndex())].Types)
            lines << QStringLiteral("Media Type %1:").arg(number++) << QString(26, u'-') << MediaTypeDump(type);
    }
    if (findings) {
        // The file's and the program's lines are empty until ShowDetails has asked for them.
        lines << findings->FileLines << QStringList(2) << ReportHeading("PLAYBACK INFO") << playbackLines
              << findings->ProgramLines;
    }
    return lines;
}

// Worked out anew at each click, as the chosen pin and the findings may have changed since the
// window opened. The first type of the pin counts; without one the default type leads to
// "gen_codec".
QString TGraphResultForm::CodecSearchAddress() const
{
    MediaType type;
    if (pins) {
        if (const auto& types = why.Unrendered[size_t(pins->currentIndex())].Types; !types.empty())
            type = types.front();
    }
    const bool isVgm2 = findings && findings->FirstBytes && findings->FirstBytes->startsWith("VGM2");
    const QString category = type.major == MEDIATYPE_Video ? "img_codec"
        : type.major == MEDIATYPE_Audio                    ? "voi_codec"
                                                           : "gen_codec";
    // A file that begins with VGM2 changes only the subtype searched for; the category still
    // follows the pin.
    return Texts::OnlineCodecSearchUrl.With(category, GuidText(isVgm2 ? vgm2Subtype : SearchedSubtype(type.subtype)));
}
