// Lets a window take what is dropped on it: files, links, or a line of text. The source keeps what it gave.
#pragma once

#include <QObject>
#include <QStringList>

#include <functional>

class QDropEvent;
class QWidget;

class TURLDragDrop : public QObject {
public:
    explicit TURLDragDrop(QWidget& window); // which owns it

    std::function<bool()> TakesText = [] { return true; };
    std::function<void(const QStringList& names, Qt::KeyboardModifiers held)> OnDrop; // never without a name

private:
    bool eventFilter(QObject* watched, QEvent* event) override;
    bool Accept(QDropEvent& drag) const;
};
