#include "forms/subtitles/DirectSubtitleForm.h"

#include "core/texts/MessageTable.h"
#include "engine/CurrentSubtitles.h"
#include "engine/Player.h"
#include "forms/subtitles/ToolParts.h"
#include "forms/tools/FileQuestion.h"
#include "platform/threads/Background.h"
#include "subtitles/LineEditing.h"
#include "widgets/Memo.h"
#include "widgets/URLDragDrop.h"
#include "widgets/controls/PageControls.h"

#include <QBoxLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QTextBlock>

namespace {

constexpr auto typedTrackName = "*Eng";
constexpr int64_t largestFile = 4 << 20;
constexpr size_t mostForTheMoment = 3; // lines; who types more will want to keep them

constexpr TMessage typedHint { "DirectSubTypedHint",
    "Enter: 모두 표시    Shift+Enter: 이 줄만 표시    Ctrl+Enter: 줄 바꿈" };
constexpr TMessage linesHint { "DirectSubLinesHint", "Enter: 이 줄을 표시하고 다음 줄로" };
constexpr TMessage chooseHint { "DirectSubChooseHint", "파일 선택" };
constexpr TMessage reloadHint { "DirectSubReloadHint", "파일 다시 읽기" };

QPlainTextEdit* MakeMemo(const char* name, const QString& hint, QWidget& form)
{
    auto* memo = Named(new TMemo(&form), name);
    memo->setLineWrapMode(QPlainTextEdit::NoWrap);
    memo->setTabChangesFocus(true);
    memo->setPlaceholderText(hint);
    memo->installEventFilter(&form);
    return memo;
}

} // namespace

void SendDirectSubtitle(TPlayer& player, const QString& text)
{
    // A paused picture began a little earlier, and has no later lines. Where it stands for long, they go by the clock.
    constexpr double fewest = 5; // pictures a second
    const bool stands = !player.Now.IsRunning && player.Now.FrameRate > 0;
    const int64_t now = FilePositionMs(player),
                  early = stands ? int64_t(1000 / std::max(player.Now.FrameRate, fewest)) + 1 : 0,
                  seen = std::max<int64_t>(0, now - early);
    player.Subtitles->Change([&](TSubtitleSet& set) {
        const auto typed = std::ranges::find_if(set.Tracks, [](const auto& track) { return track->IsTyped; });
        if (!set.Current().IsTyped && typed != set.Tracks.end()) { // others were chosen meanwhile
            set.Slots[0].Source = int(typed - set.Tracks.begin());
        } else if (!set.Current().IsTyped) {
            set.Slots[0].Source = set.FileNumber(); // a stream stays beside it
            set.Tracks[size_t(set.CurrentNumber())] = NewSubtitleDocument(*player.Settings);
            set.Current().FileName = typedTrackName;
            set.Current().IsTyped = true;
            set.Current().EnsureClass();
            set.Current().DefaultClass = 0;
        }
        TSubtitleTrack& track = set.Current();
        const int index = track.CurrentClass();
        const int start = ScaledTime(seen - set.SyncOffset - track.Classes[size_t(index)].Offset, 1);
        // While it is paused, the next text takes the place of the last.
        for (int64_t later = 0; later <= now - seen; later++)
            track.RemoveLinesAt(index, int(start + later));
        SetLineMarkup(track, InsertLine(track, index, { .Start = start }), EscapeBrackets(text), true);
        if (track.Source.isEmpty() && track.Classes[size_t(index)].Lines.size() <= mostForTheMoment)
            track.SavedState = track.State;
    });
}

TDirectSubtitleForm::TDirectSubtitleForm(TPlayer& player)
    : TDialog("DirectSubtitleForm", "수동 자막 입력", player.Window)
    , player(player)
{
    typed = MakeMemo("TntMemo1", typedHint, *this);
    auto* typedPage = Named(new QWidget(this), "TntTabSheet1");
    (new QVBoxLayout(typedPage))->addWidget(typed);
    typedPage->layout()->setContentsMargins(0, 0, 0, 0);

    auto* pages = Named(new TXPPageControl(this), "XPPageControl1");
    pages->setDocumentMode(true);
    pages->setTabPosition(TXPPageControl::South);
    pages->addTab(typedPage, "짧은 글");
    pages->addTab(Named(MakeLinePage(), "TntTabSheet2"), "한 줄씩");
    Rows().addWidget(pages);

    const TSettingsKey key = player.Settings->OpenArea();
    RestorePlace(*this, key, "DirectSub", { 589, 243 });
    fileName->setText(key.ReadString("DirectSubFile"));
    typed->setFocus();
}

QWidget* TDirectSubtitleForm::MakeLinePage()
{
    auto* page = new QWidget(this);
    auto* row = new QHBoxLayout;
    fileName = Named(new QLineEdit(page), "FilenameEdit1");
    TakeDroppedFile(*fileName);
    connect(fileName, &QLineEdit::textChanged, this, &TDirectSubtitleForm::ReadLines);
    row->addWidget(Named(new QLabel("읽어올 파일:"), "FileLabel"));
    row->addWidget(fileName);
    AddBarButton(*row, "...", chooseHint, [this] {
        AskForFiles(this, { .Start = fileName->text() },
            [this](const QStringList& names) { fileName->setText(names.value(0)); });
    });
    AddBarButton(*row, "R", reloadHint, [this] { ReadLines(); });

    lines = MakeMemo("TntMemo2", linesHint, *this);
    auto* column = new QVBoxLayout(page);
    column->setContentsMargins(0, 0, 0, 0);
    column->addLayout(row);
    column->addWidget(lines);
    return page;
}

void TDirectSubtitleForm::done(int result)
{
    const TSettingsKey key = player.Settings->OpenArea();
    StorePlace(*this, key, "DirectSub");
    key.WriteString("DirectSubFile", fileName->text());
    TDialog::done(result);
}

bool TDirectSubtitleForm::eventFilter(QObject* watched, QEvent* event)
{
    auto* memo = qobject_cast<QPlainTextEdit*>(watched);
    const auto* press = memo && event->type() == QEvent::KeyPress ? static_cast<QKeyEvent*>(event) : nullptr;
    if (!press || (press->key() != Qt::Key_Return && press->key() != Qt::Key_Enter))
        return TDialog::eventFilter(watched, event);

    const auto held = press->modifiers() & ~Qt::KeypadModifier;
    if (memo == lines || held == Qt::ShiftModifier) {
        SendLine(*memo);
    } else if (held == Qt::ControlModifier) {
        memo->insertPlainText("\n");
    } else {
        memo->selectAll();
        SendDirectSubtitle(player, memo->toPlainText());
    }
    return true;
}

void TDirectSubtitleForm::SendLine(QPlainTextEdit& memo)
{
    SendDirectSubtitle(player, memo.textCursor().block().text());
    memo.moveCursor(QTextCursor::NextBlock);
    memo.moveCursor(QTextCursor::StartOfBlock);
}

void TDirectSubtitleForm::ReadLines()
{
    const QString name = fileName->text();
    RunInBackground(
        this, [name] { return FileExists(name) ? ReadFile(name, largestFile) : std::nullopt; },
        [this, name](const std::optional<QByteArray>& bytes) {
            if (!bytes || name != fileName->text())
                return;
            const int caret = lines->textCursor().position();
            lines->setPlainText(DecodeSubtitleText(*bytes, NewSubtitleDocument(*player.Settings)->CodePage));
            QTextCursor cursor = lines->textCursor();
            cursor.setPosition(std::min(caret, lines->document()->characterCount() - 1));
            lines->setTextCursor(cursor);
        });
}
