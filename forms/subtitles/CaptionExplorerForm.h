// Lists the lines of a track and follows the film through them. Lines are sought, repeated, set right in time, copied
// and edited here. What it shows is made anew from the tracks whenever they change.
#pragma once

#include "engine/Listeners.h"
#include "subtitles/LineEditing.h"
#include "widgets/Dialog.h"

class QSplitter;
class QToolButton;
class TCaptionEditor;
class TCaptionList;
class TDraggedTabs;
struct TPlayer;

class TCaptionExplorerForm : public TDialog, TPlayerListener {
public:
    explicit TCaptionExplorerForm(TPlayer& player);

    void RefreshTrackTabs(); // and all below them

    bool HasSeveralSelected() const;
    void ShiftSelectedLines(int ms);

    void done(int result) override;

private:
    // What decides which class tab is shown. While it stays the same, a person's choice holds.
    struct TClassChoice {
        const TSubtitleTrack* Track = nullptr; // only compared
        int Class = -1;
        bool AllClasses = false;

        bool operator==(const TClassChoice&) const = default;
    };

    void ItemCloses() override;
    void StatesChanged() override;
    void SubtitlesChanged() override { RefreshTrackTabs(); }
    void LanguageChanged() override;
    void Heartbeat(bool isSlow) override;
    void showEvent(QShowEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

    QLayout* MakeButtonBar();
    QLayout* MakeLookBar();
    QWidget* MakeListPanel();
    void MakePopupMenu();
    void ApplyLook();
    void Save(const char* row);
    void PopUp(const QStringList& menus, QWidget& button);

    TClassChoice ClassChoice() const;
    void RefreshLines();
    void ShowClass(int index);
    void ShowEdited(TLinePlace place);
    void UpdateSyncStatus();
    void GoToCurrentLine();

    int ChosenRow() const;
    std::optional<Time> PositionOfRow(int row) const;
    void SeekToRow(int row);
    void SetDelay(int64_t ms);
    void SetSyncFromSelection();
    void StepSync(const QString& row, int ms);
    void AskForShift(bool ofSelection);
    void UndoLines();
    void SetRepeatStart();
    void SetRepeatEnd();
    void RepeatSelection();
    void CopySelection();
    void GoToEndOfSelection(bool last);

    TPlayer& player;
    const TSettingsKey settings;

    QToolButton *follows = nullptr, *showsEditor = nullptr;
    TDraggedTabs *trackTabs = nullptr, *classTabs = nullptr;
    TCaptionList* list = nullptr;
    TCaptionEditor* editor;
    QSplitter* splitter;
    QLabel* status;

    std::shared_ptr<TSubtitleTrack> track;      // that is listed
    std::weak_ptr<TSubtitleTrack> playersTrack; // when that is another one, the tabs follow
    TClassChoice classChoice;
    bool hasCombinedTab = false;
};
