// One picture of many, taken at even steps over the whole film.
#pragma once

#include "engine/Listeners.h"

#include <QFont>
#include <QObject>

#include <functional>
#include <memory>

struct TPlayer;

struct TSheetWishes {
    QString FileName; // its extension chooses the format
    bool MayReplace = false;
    int Width = 1024;
    int Percent = 0; // of the film's width for each cell; 0: `Width` decides
    int Columns = 4, Rows = 4;
    int Gap = 5;
    QString FontName = "Arial";
    int FontSize = 10; // points
    bool HasHeader = true, HasTimes = true;
};

struct TSheetLayout {
    TSheetLayout(const TSheetWishes& wishes, QSize shown); // the film's size with the shape of its pixels

    bool IsTooLarge() const;
    bool HasEmptyCells() const { return Cell(0).isEmpty(); }
    int CellCount() const { return Wishes.Columns * Wishes.Rows; }
    QRect Cell(int index) const;

    TSheetWishes Wishes;
    QFont Font;
    int LineHeight = 0, Header = 0;
    QSize Size;
};

QString FileSizeText(const QString& fileName); // "10KB (10,241 bytes)"

// The film is paused for as long as this lives, and afterwards is as it was. On the interface thread.
class TSnapshotSheet : QObject, TPlayerListener {
public:
    static bool IsPossible(const TPlayer& player);
    explicit TSnapshotSheet(TPlayer& player);
    ~TSnapshotSheet() override;

    TSheetLayout Layout(const TSheetWishes& wishes) const { return { wishes, shownSize }; }
    void Make(const TSheetWishes& wishes); // once

    std::function<void(int cellsDone)> Progressed;
    std::function<void()> Ended; // it is saved, has failed, or the film has gone

private:
    struct TWork;
    void ItemCloses() override;
    void TakeCell(int index);
    void Save();
    void Step(std::function<void()> work, std::function<void()> then);

    TPlayer& player;
    const Time position;
    const bool wasRunning;
    QSize storedSize, shownSize;
    bool hasFilm = true;
    std::shared_ptr<TWork> sheet; // one step at a time works on it
};
