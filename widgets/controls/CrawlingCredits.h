// Credits that crawl into the distance before a field of stars. It moves only while it is seen.
#pragma once

#include <QBasicTimer>
#include <QWidget>

class TCrawlingCredits : public QWidget {
public:
    explicit TCrawlingCredits(QWidget* parent);

    void SetLines(const QStringList& lines) { setProperty("Lines", lines); } // as language files do
    void SetActive(bool active);
    void SetStarNum(int count); // above 10; like the next two it refuses what makes no sense
    void SetScrollSpeed(int pixels) { scrollSpeed = pixels > 0 ? pixels : scrollSpeed; }
    void SetStarsSpeed(int steps) { starsSpeed = steps > 0 ? steps : starsSpeed; }
    int StarNum() const { return int(stars.size()); }

    QSize sizeHint() const override { return { 100, 100 }; }

protected:
    void showEvent(QShowEvent*) override;
    void hideEvent(QHideEvent*) override { timer.stop(); }
    void timerEvent(QTimerEvent*) override;
    void paintEvent(QPaintEvent*) override;

private:
    QImage FlatText() const;

    struct TStar {
        int X, Y, Z;
    };
    std::vector<TStar> stars;
    int scrollSpeed = 2, starsSpeed = 30;
    int position = 0; // of the first line
    bool isActive = true;
    QBasicTimer timer;
};
