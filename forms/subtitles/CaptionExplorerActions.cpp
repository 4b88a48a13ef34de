// What the explorer does with its rows: seeking, timing, repeating, copying.
#include "commands/MenuTree.h"
#include "core/texts/SharedTexts.h"
#include "engine/CurrentSubtitles.h"
#include "engine/EngineHost.h"
#include "engine/Playback.h"
#include "engine/PlaybackOptions.h"
#include "forms/subtitles/CaptionEditor.h"
#include "forms/subtitles/CaptionExplorerForm.h"
#include "forms/subtitles/CaptionList.h"
#include "forms/subtitles/CaptionSyncForm.h"
#include "forms/subtitles/ToolParts.h"

#include <QClipboard>

bool TCaptionExplorerForm::HasSeveralSelected() const
{
    const QItemSelection selection = list->selectionModel()->selection();
    return std::ranges::any_of(selection,
        [&](const QItemSelectionRange& range) { return range.height() > 1 || range.top() != selection.first().top(); });
}

int TCaptionExplorerForm::ChosenRow() const
{
    const std::vector<int> rows = list->SelectedRows();
    return rows.empty() ? -1 : rows.front();
}

std::optional<Time> TCaptionExplorerForm::PositionOfRow(int row) const
{
    const auto ms = list->TimeOf(row);
    return ms ? std::optional(std::max<Time>(0, *ms * millisecond - player.Playback->RangeStart())) : std::nullopt;
}

// A picture begins a little before most lines, and a paused one would stand there without its line.
void TCaptionExplorerForm::SeekToRow(int row)
{
    if (const auto position = PositionOfRow(row)) {
        const bool stands = !player.Now.IsRunning && player.Now.FrameRate > 0;
        player.Playback->SeekTo(*position + (stands ? Time(second / player.Now.FrameRate) : 0), { true, false });
    }
}

// ---- timing ---------------------------------------------------------------------------------------

void TCaptionExplorerForm::SetDelay(int64_t ms)
{
    player.Subtitles->Change([ms](TSubtitleSet& set) { set.SyncOffset = ScaledTime(ms, 1); });
}

void TCaptionExplorerForm::SetSyncFromSelection()
{
    const auto time = list->TimeOf(ChosenRow());
    if (!time)
        return;
    const int64_t early = FilePositionMs(player) - *time;
    if (HasSeveralSelected())
        ShiftSelectedLines(ScaledTime(early, 1));
    else
        SetDelay(player.Subtitles->Set().SyncOffset + early);
}

void TCaptionExplorerForm::ShiftSelectedLines(int ms)
{
    TLinePlaces places;
    for (const int row : list->SelectedRows())
        places.push_back(list->PlaceOfRow(row));
    if (places.empty())
        return;
    if (track->Script)
        return player.Host->ShowMessage(styledNote);
    player.Subtitles->Change([&](TSubtitleSet&) { places = editor->History.Shift(track, places, ms); });
    list->Select(places);
    player.Host->ShowMessage(Texts::CaptionSyncMsg.With(ms / 1000.0));
}

void TCaptionExplorerForm::UndoLines()
{
    if (const TLinePlaces places = editor->Undo(); !places.empty())
        list->Select(places);
}

void TCaptionExplorerForm::StepSync(const QString& row, int ms)
{
    if (HasSeveralSelected())
        ShiftSelectedLines(ms);
    else
        player.Menus->Click(row);
}

void TCaptionExplorerForm::AskForShift(bool ofSelection)
{
    auto* dialog = new TCaptionSyncForm(player, this);
    if (ofSelection) {
        dialog->OnlyAsk();
        connect(dialog, &QDialog::accepted, this, [this, dialog] { ShiftSelectedLines(dialog->AppliedShift); });
    }
    dialog->Show();
}

// ---- repeating ------------------------------------------------------------------------------------

void TCaptionExplorerForm::SetRepeatStart()
{
    if (const auto position = PositionOfRow(ChosenRow()))
        player.Playback->ABRepeatCommand(TPlayback::SetRepeatStart, *position);
}

void TCaptionExplorerForm::SetRepeatEnd()
{
    const auto position = PositionOfRow(ChosenRow());
    if (!position)
        return;
    TPlayback& playback = *player.Playback;
    playback.ABRepeatCommand(
        TPlayback::SetRepeatEnd, *position + (track->Kind == TSubtitleTrack::Pictures ? 0 : second));
    playback.RepeatCount = playback.Options.NorRepeatCnt;
    if (playback.Options.AutoRepeatStart)
        playback.ABRepeatCommand(TPlayback::ToggleRepeat);
}

void TCaptionExplorerForm::RepeatSelection()
{
    TPlayback& playback = *player.Playback;
    if (!player.Now.IsRepeating) {
        const std::vector<int> rows = list->SelectedRows();
        const auto start = PositionOfRow(ChosenRow());
        if (!start)
            return;
        // In the combined list the next row may be the same words in another language, a few ms later.
        constexpr Time together = 50 * millisecond;
        int next = rows.back() + 1;
        const auto last = PositionOfRow(rows.back());
        while (next < list->RowCount() && PositionOfRow(next).value_or(0) < last.value_or(0) + together)
            next++;
        const Time end = PositionOfRow(next).value_or(last.value_or(*start));
        playback.ABRepeatCommand(TPlayback::SetRepeatStart, *start);
        playback.ABRepeatCommand(TPlayback::SetRepeatEnd, end > *start ? end : playback.GetMediaDuration());
        playback.RepeatCount = playback.Options.CapRepeatCnt;
    }
    playback.ABRepeatCommand(TPlayback::ToggleRepeat);
}

// ---- the selection --------------------------------------------------------------------------------

void TCaptionExplorerForm::CopySelection()
{
    QStringList lines;
    for (const int row : list->SelectedRows()) {
        const auto time = list->TimeOf(row);
        if (const QString text = list->TextOf(row).replace(u'\r', u' ').trimmed(); !text.isEmpty())
            lines << (time ? SignedClockText(*time) + "  " + text : text);
    }
    if (!lines.isEmpty())
        QGuiApplication::clipboard()->setText(lines.join(u'\n'));
}

void TCaptionExplorerForm::GoToEndOfSelection(bool last)
{
    const std::vector<int> rows = list->SelectedRows();
    if (rows.size() < 2 || (!last && player.Now.IsRepeating))
        return;
    const int row = last ? rows.back() : rows.front();
    list->ShowRow(row);
    list->selectionModel()->setCurrentIndex(list->model()->index(row, 0), QItemSelectionModel::NoUpdate);
}
