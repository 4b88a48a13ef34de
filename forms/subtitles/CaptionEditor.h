// The explorer's panel in which one line is written, timed, added and deleted. Every change is made at once.
#pragma once

#include "core/texts/MessageTable.h"
#include "subtitles/LineHistory.h"

#include <QWidget>

class QComboBox;
class QLabel;
class QPlainTextEdit;
class QSpinBox;
struct TPlayer;

inline constexpr TMessage styledNote { "CapExpStyledNote", "모양이 정해진 자막은 여기서 편집할 수 없습니다." };

class TCaptionEditor : public QWidget {
public:
    TCaptionEditor(TPlayer& player, QWidget* parent);

    void ShowTrack(std::shared_ptr<TSubtitleTrack> track); // also after it has changed
    void Load(TLinePlace place);                           // without such a line, typing makes one in that class
    void ShowPosition();                                   // with each heartbeat
    void PutDown(); // the film goes: what is still typed was meant for it, not for the next one's lines

    bool IsEditing() const; // its fields have the keys
    QPlainTextEdit& Memo() const { return *memo; }

    std::function<void(TLinePlace)> Edited; // where the line stands now

    TLineHistory& History;
    TLinePlaces Undo(); // answers the lines that are back

private:
    bool IsTooEarly() const;
    bool eventFilter(QObject* watched, QEvent* event) override;
    bool FindLineAgain();
    void ShowLine();
    void FinishLetter();
    void Edit(const std::function<void()>& change);

    void TakeText();
    void TakeStart();
    void TakeClass();
    void AddClass(const QString& name);
    void AddLine(std::optional<int64_t> start); // none: behind the edited one
    void DeleteLine();

    TPlayer& player;
    QPlainTextEdit* memo;
    QSpinBox* start;
    QLabel* position;
    QComboBox* classes;

    std::shared_ptr<TSubtitleTrack> track;
    TLinePlace place;
    std::optional<TCaptionLine> shown; // by which the line is found again: a stream may put others before it
    QString text;                      // of the memo, which the line says already
    bool waitsForFile = false;         // the memo takes nothing meanwhile
};
