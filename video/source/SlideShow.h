// Pictures that follow each other, with a transition and a text. It belongs to the thread that makes the frames, and
// waits for files there.
#pragma once

#include "platform/graph/Time.h"
#include "video/source/Transition.h"

#include <QSet>
#include <QStringList>

#include <stop_token>

struct TVideoOptions;

class TSlideShow {
public:
    // `givesWay`: who asks `ShownSince` decides what follows a picture. Otherwise they go round.
    // `unwanted`: nobody looks at the show any more, so a picture that is being read ends.
    TSlideShow(
        const TVideoOptions& options, QStringList pictures, bool givesWay = false, std::stop_token unwanted = {});

    // A picture that can't be loaded leaves the list.
    bool IsEmpty() const { return pictures.isEmpty(); }
    QString ShownFile() const { return shown < 0 ? QString() : pictures[shown]; }

    // That picture or the first good one behind it (`backward`: before it), without a transition. If it is the only
    // one, it stays until a person steps to its neighbours in the folder. An empty `size`, here and below: each picture
    // keeps its own.
    void StartAt(const QString& name, bool backward, QSize size);

    // Before each frame: loads the next picture when it is due, or the one so many `steps` from the shown one.
    void Prepare(QSize size, int steps, const std::stop_token& stop);
    bool GoOnTo(const QString& name, QSize size);      // false: it is damaged or a film, and the shown one stays
    void Hold() { restsSince = MachineTime(); }        // the shown picture's time begins again
    void TakeList(QStringList list, bool nowGivesWay); // in place of the one before; the shown picture stays
    bool GivesWay() const { return givesWay; }
    Time ShownSince() const { return restsSince; }

    // What the next frame should have. Between pictures of their own sizes it is smaller, so that they move smoothly.
    QSize FrameSize() const;
    bool BeginsTransition() const;

    // The picture itself while it rests, for who wants no text on it and can do without a copy. Else null.
    std::shared_ptr<const TPixels> AtRest();

    // False: it has no picture.
    bool Draw(TPixels& frame, const QStringList& lines);
    bool HasChangedFrame() const { return hasChangedFrame; } // with the last Draw
    void Interrupted();                                      // something else was drawn into the frame
    bool IsMoving() const { return BeginsTransition() || transition.IsRunning(); }
    void Finish(); // the transition: the picture is shown at once

private:
    struct TText {
        QStringList Lines;
        QString FontName;
        int FontSize = 0;
        bool operator==(const TText&) const = default;
    };

    qsizetype NextIndex();
    bool LoadOne(qsizetype index, QSize size);
    void Load(qsizetype index, bool backward, QSize size, const std::stop_token& stop);
    void TakeNeighbours();
    void DrawAlbumText(QSize size);

    const TVideoOptions& options;
    const std::stop_token unwanted;
    bool givesWay;
    QStringList pictures;
    QSet<QString> damaged; // they have left it
    QSet<QString> hadTurn; // in this round of the random order
    qsizetype shown = -1;
    bool isAlone = false;
    std::shared_ptr<const TPixels> picture = std::make_shared<TPixels>();
    QSize loadedFor;
    bool fills = false;
    QSize passage;    // of the transition to it
    TPixels lettered; // the same with the text, in the size of the frame; empty where that makes no difference
    QSize letteredFor;
    TText text;
    bool isPending = false; // it waits for its transition
    bool isInFrame = false, hasChangedFrame = false;
    TTransition transition;
    Time restsSince = 0;
};
