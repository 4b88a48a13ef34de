// While the menu of a skin's button is open, the mouse slides from button to button as in a menu bar.
#pragma once

#include <QObject>
#include <QPointer>

class QMenu;
class QWidget;

class TButtonMenus : public QObject {
public:
    void Watch(QMenu& menu, QWidget* control); // it is about to open below that

private:
    bool eventFilter(QObject* menu, QEvent* event) override;

    QPointer<QWidget> opener;
};
