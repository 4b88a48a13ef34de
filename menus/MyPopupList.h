// menus/MyPopupList.h
// Opens the menus of a skin's buttons. While one is open, the mouse slides from button to button as in a menu bar.
#pragma once

#include <QObject>
#include <QPointer>

class QMenu;
class QWidget;

class TMyPopupList : public QObject {
public:
    void PopUp(QMenu& menu, QWidget* control); // below it; without one, at the mouse

private:
    bool eventFilter(QObject* menu, QEvent* event) override;

    QPointer<QWidget> opener;
};
