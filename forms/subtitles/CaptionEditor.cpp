#include "forms/subtitles/CaptionEditor.h"

#include "engine/CurrentSubtitles.h"
#include "engine/Playback.h"
#include "forms/subtitles/SubtitleTools.h"
#include "forms/subtitles/ToolParts.h"
#include "platform/text/FileName.h"
#include "subtitles/CaptionOptions.h"
#include "widgets/Dialog.h"
#include "widgets/Memo.h"

#include <QApplication>
#include <QBoxLayout>
#include <QComboBox>
#include <QInputMethod>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QSpinBox>
#include <QTextBlock>
#include <QTextLayout>

constexpr TMessage pictureNote { "CapExpPictureNote", "그림 자막에는 편집할 글자가 없습니다." };

TCaptionEditor::TCaptionEditor(TPlayer& player, QWidget* parent)
    : QWidget(parent)
    , History(player.SubtitleTools->History)
    , player(player)
    , memo(Named(new TMemo(this), "Memo1"))
    , start(Hinted(Named(new QSpinBox(this), "StartSpin"), TMessage("CapExpSyncInput", "시작 시간(1/1000초)")))
    , position(new QLabel(this))
    , classes(Hinted(Named(new QComboBox(this), "ClassBox"), TMessage("CapExpClassSelect", "언어 클래스")))
{
    start->setRange(-1'000'000'000, std::numeric_limits<int>::max());
    start->setSingleStep(100);
    start->setKeyboardTracking(false); // or the line would travel with each digit
    classes->setProperty("IsData", true);
    classes->setSizeAdjustPolicy(QComboBox::AdjustToContents);
    memo->setTabChangesFocus(true);
    memo->installEventFilter(this);
    memo->viewport()->installEventFilter(this);
    start->installEventFilter(this);
    classes->installEventFilter(this);
    memo->setMinimumHeight(fontMetrics().height() * 2);
    connect(memo, &QPlainTextEdit::textChanged, this, &TCaptionEditor::TakeText);
    connect(start, &QSpinBox::valueChanged, this, &TCaptionEditor::TakeStart);
    connect(classes, &QComboBox::activated, this, &TCaptionEditor::TakeClass);

    auto* bar = new QHBoxLayout;
    bar->setSpacing(BarGap);
    bar->addWidget(start);
    bar->addSpacing(GroupGap);
    bar->addWidget(position, 1);
    bar->addWidget(classes);
    AddBarButton(*bar, "N", TMessage("CapExpNewClass", "새 클래스 추가"), [this] {
        InputQueryWide(window(), TMessage("CapExpNewClassTitle", "새 클래스"),
            TMessage("CapExpNewClassQuery", "클래스 이름(예: KRCC):"), {},
            [this](const QString& name) { AddClass(name.trimmed().toUpper()); });
    });
    bar->addSpacing(GroupGap);
    AddBarButton(*bar, "A", TMessage("CapExpSubAdd", "현재 위치에 자막 추가"), [this] {
        std::unique_lock hold(SubtitleLock());
        const int index = classes->currentIndex();
        const int offset = index >= 0 && index < track->GetClassCount() ? track->Classes[size_t(index)].Offset : 0;
        hold.unlock();
        AddLine(FilePositionMs(this->player) - this->player.Subtitles->Set().SyncOffset - offset);
    });
    AddBarButton(*bar, "I", TMessage("CapExpSubInsert", "다음에 자막 삽입"), [this] { AddLine({}); });
    AddBarButton(*bar, "D", TMessage("CapExpSubDelete", "자막 삭제"), [this] { DeleteLine(); });
    bar->addSpacing(GroupGap);
    AddBarButton(*bar, "P", TMessage("CapExpPauseResume", "일시 정지/다시 재생"),
        [&player] { player.Now.IsPaused ? player.Playback->ResumePlayback() : player.Playback->PausePlayback(); });

    auto* column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(BarGap * 2);
    column->addLayout(bar);
    column->addWidget(memo);
}

bool TCaptionEditor::IsEditing() const { return memo->hasFocus() || start->hasFocus() || classes->hasFocus(); }

void TCaptionEditor::ShowPosition()
{
    position->setText(QString::number(player.Playback->GetMediaPosition() / millisecond) + "ms");
    if (waitsForFile && !IsTooEarly()) {
        waitsForFile = false;
        memo->setReadOnly(!track->FileName.isEmpty()); // where one came, its line stands there now
    }
}

// A new document would take the name of the film's own file, and keep that out.
bool TCaptionEditor::IsTooEarly() const
{
    return track->FileName.isEmpty() && (player.Now.IsOpening || player.Subtitles->AreAwaited());
}

void TCaptionEditor::PutDown()
{
    FinishLetter();
    if (IsEditing()) {
        memo->setFocus();
        memo->setReadOnly(true);
        waitsForFile = false;
    }
}

// A person who comes to the text again means the line that is there now.
bool TCaptionEditor::eventFilter(QObject* watched, QEvent* event)
{
    const bool isOfText = watched == memo || watched == memo->viewport();
    if (isOfText && (event->type() == QEvent::FocusIn || event->type() == QEvent::MouseButtonPress))
        memo->setReadOnly(waitsForFile = IsTooEarly());
    if (watched == memo && event->type() == QEvent::InputMethod && memo->isReadOnly())
        return true; // the toolkit would write it there all the same
    const bool isUndo =
        event->type() == QEvent::KeyPress && static_cast<QKeyEvent*>(event)->matches(QKeySequence::Undo);
    const bool hasTyped = isOfText ? memo->document()->isUndoAvailable()
                                   : watched == start && start->findChild<QLineEdit*>()->isUndoAvailable();
    if (isUndo && !hasTyped) { // since the line is shown
        Undo();
        return true;
    }
    return QWidget::eventFilter(watched, event);
}

void TCaptionEditor::ShowTrack(std::shared_ptr<TSubtitleTrack> next)
{
    if (track != next)
        FinishLetter();
    std::lock_guard hold(SubtitleLock());
    const bool isOther = std::exchange(track, next) != next;
    setEnabled(track->Kind == TSubtitleTrack::TextLines);
    memo->setPlaceholderText(track->Kind == TSubtitleTrack::StyledScript ? styledNote.Text()
            : track->Kind == TSubtitleTrack::Pictures                    ? pictureNote.Text()
                                                                         : QString());
    classes->clear();
    for (const TCaptionClassList& list : track->Classes)
        classes->addItem(list.Name);
    if (isOther)
        place = {};
    if (isOther || !FindLineAgain())
        ShowLine();
    classes->setCurrentIndex(place.Class >= 0 && place.Class < classes->count() ? place.Class : 0);
}

void TCaptionEditor::Load(TLinePlace next)
{
    std::unique_lock hold(SubtitleLock());
    if (FindLineAgain() && next == place)
        return;
    hold.unlock();
    FinishLetter();
    hold.lock();
    place = next;
    ShowLine();
}

bool TCaptionEditor::FindLineAgain()
{
    const auto isIt = [this](
                          const TCaptionLine& line) { return line.Start == shown->Start && line.Text == shown->Text; };
    if (!shown || !LineAt(*track, { place.Class, 0 }))
        return false;
    if (const TCaptionLine* line = LineAt(*track, place); line && isIt(*line))
        return true;
    const auto& lines = track->Classes[size_t(place.Class)].Lines;
    const auto found = std::ranges::find_if(lines, isIt);
    if (found != lines.end())
        place.Line = int(found - lines.begin());
    return found != lines.end();
}

void TCaptionEditor::ShowLine()
{
    const TCaptionLine* line = track->Kind == TSubtitleTrack::TextLines ? LineAt(*track, place) : nullptr;
    shown = line ? std::optional(*line) : std::nullopt;
    const QSignalBlocker quietMemo(memo), quietStart(start);
    memo->setPlainText(line ? MarkupOfLine(*line) : QString());
    text = memo->toPlainText();
    memo->moveCursor(QTextCursor::End);
    if (line)
        start->setValue(line->Start);
    if (place.Class >= 0 && place.Class < classes->count())
        classes->setCurrentIndex(place.Class);
}

// Before the text gives way to another line's: a Korean syllable is a letter until the next one begins.
void TCaptionEditor::FinishLetter()
{
    const auto letter = [this] { return memo->textCursor().block().layout()->preeditAreaText(); };
    if (letter().isEmpty())
        return;
    const auto tell = std::exchange(Edited, [](TLinePlace) {}); // or the list would go back to this line
    QGuiApplication::inputMethod()->reset();
    if (!letter().isEmpty()) { // only fcitx5 has made it text by now
        QInputMethodEvent commit;
        commit.setCommitString(letter());
        QApplication::sendEvent(memo, &commit);
    }
    Edited = tell;
}

// ---- changes --------------------------------------------------------------------------------------

// `change` finds a track with a name and a class, and leaves `place` at its line.
void TCaptionEditor::Edit(const std::function<void()>& change)
{
    if (!isEnabled() || IsTooEarly())
        return;
    TLinePlace edited;
    player.Subtitles->Change([&](TSubtitleSet&) {
        track->EnsureClass();
        if (track->CurrentClass() < 0)
            track->DefaultClass = 0;
        if (const QString& film = player.Now.FileName; track->FileName.isEmpty())
            track->FileName = film.startsWith(u'/') ? WithExtension(film, u".smi") : "TempSub.smi";
        if (!FindLineAgain())
            place = { std::clamp(classes->currentIndex(), 0, track->GetClassCount() - 1), -1 };
        change();
        const TCaptionLine* line = LineAt(*track, place);
        shown = line ? std::optional(*line) : std::nullopt;
        edited = place;
    });
    Edited(edited);
}

// The toolkit tells of a change also where an input method only listens, as with each key.
void TCaptionEditor::TakeText()
{
    if (std::exchange(text, memo->toPlainText()) == text)
        return;
    Edit([this] {
        if (place.Line < 0)
            place = History.Add(track, place.Class, start->value());
        place = History.Type(track, place, text, SlotOptions(*player.Settings, 0).AutoAddBR);
    });
}

void TCaptionEditor::TakeStart()
{
    if (!shown)
        return;
    Edit([this] {
        if (place.Line >= 0)
            place = History.MoveTo(track, place, start->value());
    });
}

void TCaptionEditor::TakeClass()
{
    Edit([this] {
        if (const int chosen = classes->currentIndex();
            place.Line >= 0 && chosen != place.Class && chosen < track->GetClassCount())
            place = History.MoveToClass(track, place, chosen);
    });
}

void TCaptionEditor::AddClass(const QString& name)
{
    if (name.isEmpty() || classes->findText(name, Qt::MatchFixedString) >= 0)
        return;
    player.Subtitles->Change([&](TSubtitleSet&) {
        if (track->Kind == TSubtitleTrack::TextLines)
            track->AddClass(name, true);
    });
    Edit([this] { place = { track->GetClassCount() - 1, -1 }; });
}

void TCaptionEditor::AddLine(std::optional<int64_t> at)
{
    if (IsTooEarly())
        return;
    FinishLetter();
    Edit([&] {
        if (!at && place.Line >= 0)
            place = History.InsertBehind(track, place);
        else
            place = History.Add(track, place.Class,
                int(std::clamp<int64_t>(at.value_or(start->value()), start->minimum(), start->maximum())));
        ShowLine();
    });
    player.Playback->PausePlayback();
    memo->setFocus();
    memo->setReadOnly(false);
}

void TCaptionEditor::DeleteLine()
{
    FinishLetter();
    if (!shown)
        return;
    Edit([this] {
        if (place.Line >= 0)
            place = History.Remove(track, place);
        ShowLine();
    });
}

TLinePlaces TCaptionEditor::Undo()
{
    TLinePlaces places;
    player.Subtitles->Change([&](TSubtitleSet&) {
        places = History.Undo(track);
        if (!places.empty())
            shown.reset(); // it says something else now
    });
    if (!places.empty())
        Edited(places.front());
    return places;
}
