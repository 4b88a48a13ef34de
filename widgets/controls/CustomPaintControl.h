// Surfaces that their owners paint.
#pragma once

#include <QPainter>
#include <QWidget>

// Both widgets leave their painting to a callback: a paint event opens a painter on the widget and
// hands it to OnPaint, if one is set. The derived class fills itself with Color instead when
// PaintEnabled is off or OnPaint is empty.
class TCustomWindow : public QWidget {
public:
    using QWidget::QWidget;
    std::function<void(QPainter&)> OnPaint;

protected:
    void paintEvent(QPaintEvent*) override
    {
        if (QPainter painter(this); OnPaint)
            OnPaint(painter);
    }
};

// Shows its plain colour where nobody paints.
class TCustomPaintControl : public TCustomWindow {
public:
    using TCustomWindow::TCustomWindow;
    bool PaintEnabled = true;
    QColor Color = Qt::black;

protected:
    void paintEvent(QPaintEvent* event) override
    {
        if (PaintEnabled && OnPaint)
            TCustomWindow::paintEvent(event);
        else
            QPainter(this).fillRect(rect(), Color);
    }
};
