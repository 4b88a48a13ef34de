// skin/controls/SkinTabControl.h
// Tabs over a page that they share: the albums above the playlist. Drawn in the colours that the page's owner gives.
#pragma once

#include "skin/layout/Align.h"

#include <QPointer>
#include <QWidget>

#include <functional>

class TSkinTabControl : public QWidget, public TAligned {
public:
    explicit TSkinTabControl(QWidget& parent);

    void SetTabSide(Qt::Edge newSide);

    struct TColors {
        QColor Back, Text, Quiet, Lit; // quiet: the closed ones; lit: the line under the open one
    };
    void SetColors(const TColors& colors);

    void SetTabs(const QStringList& names, int selected); // long names are cut, and whole in the hint
    void SetPage(QWidget* page);                          // stays its owner's

    std::function<void(int index)> OnChange; // by a person

protected:
    void resizeEvent(QResizeEvent* event) override;

private:
    class TBar;
    TBar& bar;
    Qt::Edge side = Qt::TopEdge;
    QPointer<QWidget> page;
};
