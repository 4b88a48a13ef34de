// Lets a window take what is dropped on it: files, links, or a line of text. The source keeps what it gave.
#pragma once

#include <QObject>
#include <QStringList>

#include <functional>

class QDropEvent;
class QLineEdit;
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

// The first file that is dropped on a field becomes its whole text; mere text is inserted as usual. Where a new file is
// named, a folder takes the place of the one that stands there.
void TakeDroppedFile(QLineEdit& field, bool isForNew = false);
