// Tabs over a page that they share: the albums above the playlist. Drawn in the colours that the page's owner gives.
#pragma once

#include "skin/layout/Align.h"
#include "skin/package/SkinScale.h"

#include <QPointer>
#include <QWidget>

#include <functional>

class TSkinTabControl : public QWidget, public TAligned {
public:
    explicit TSkinTabControl(QWidget& parent);

    TSkinScale Scale;      // of the skin
    bool MultiLine = true; // tabs that don't fit begin another row; else the row moves to the open one
    void SetTabSide(Qt::Edge newSide);

    struct TColors {
        QColor Back, Text, Quiet, Lit; // quiet: the closed ones; lit: the line under the open one
    };
    void SetColors(const TColors& colors);

    void SetTabs(const QStringList& names, int selected); // long names are cut, and whole in the hint
    void SetPage(QWidget* page);                          // stays its owner's

    std::function<void(int index)> OnChange; // by a person

protected:
    bool event(QEvent* event) override;
    void paintEvent(QPaintEvent*) override;
    void resizeEvent(QResizeEvent*) override { Arrange(); }
    void mousePressEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;

private:
    struct TTab {
        QString Name, Text;
        QRect Place;
    };
    void Arrange();
    int TabAt(QPoint point) const; // -1: none
    void Choose(int index);

    std::vector<TTab> tabs;
    int open = -1;
    QRect bar;
    TColors colors { Qt::black, Qt::white, Qt::gray, Qt::white };
    Qt::Edge side = Qt::TopEdge;
    QPointer<QWidget> page;
};
