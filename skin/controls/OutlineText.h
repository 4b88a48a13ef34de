// A window with a line of outlined text, which may be cut to the shape of its letters.
#pragma once

#include <QEvent>
#include <QPoint>
#include <QWidget>

class TOutlineText : public QWidget {
public:
    explicit TOutlineText(QWidget* parent = nullptr);

    // The text stands 5 pixels from the left. Who changes several things at once stops the painting meanwhile.
    void SetCaption(const QString& text);
    void SetOutline(bool on, QColor color = Qt::black);
    void SetTransparent(bool on); // only the letters are seen
    void SetColor(QColor ground, QColor text);
    bool PaintEnabled = true;

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent*) override { isShapeOld = true; }
    void changeEvent(QEvent* event) override;

private:
    void Change();

    QString caption;
    bool hasOutline = true, isTransparent = false;
    QColor outlineColor = Qt::black, ground, textColor = Qt::white;
    bool isShapeOld = true;
};

// Where an outline of two pixels draws the text, before the text itself.
inline constexpr QPoint outlineOffsets[] = { { 0, -2 }, { -1, -1 }, { 0, -1 }, { 1, -1 }, { -2, 0 }, { -1, 0 },
    { 1, 0 }, { 2, 0 }, { -1, 1 }, { 0, 1 }, { 1, 1 }, { 0, 2 } };
