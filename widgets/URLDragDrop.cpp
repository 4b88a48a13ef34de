#include "widgets/URLDragDrop.h"

#include "platform/text/FileName.h"
#include "platform/text/Files.h"
#include "platform/threads/Background.h"

#include <QDropEvent>
#include <QLineEdit>
#include <QMimeData>
#include <QUrl>
#include <QWidget>

// File managers offer their files as text too. A browser puts a link's title on the next line.
static QStringList NamesIn(const QMimeData& data)
{
    QStringList names;
    for (const QUrl& address : data.urls())
        names += NameFromElsewhere(QString::fromUtf8(address.toEncoded()), "/");
    if (!names.isEmpty())
        return names;
    const QString line = data.text().section('\n', 0, 0).section('\r', 0, 0).trimmed();
    return line.isEmpty() ? QStringList() : QStringList(NameFromElsewhere(line, "/"));
}

TURLDragDrop::TURLDragDrop(QWidget& window)
    : QObject(&window)
{
    window.setAcceptDrops(true);
    window.installEventFilter(this);
}

// Never as a move: the source would delete its files.
bool TURLDragDrop::Accept(QDropEvent& drag) const
{
    const Qt::DropAction action = drag.possibleActions() & Qt::CopyAction ? Qt::CopyAction : Qt::LinkAction;
    const bool hasNames = drag.mimeData()->hasUrls() || drag.mimeData()->hasText();
    drag.setDropAction(action);
    drag.setAccepted(hasNames && drag.dropAction() == action);
    return drag.isAccepted();
}

bool TURLDragDrop::eventFilter(QObject*, QEvent* event)
{
    if (event->type() != QEvent::DragEnter && event->type() != QEvent::DragMove && event->type() != QEvent::Drop)
        return false;
    auto& drag = *static_cast<QDropEvent*>(event);
    if (!drag.mimeData()->hasUrls() && !TakesText())
        return false; // a field inserts it
    if (Accept(drag) && event->type() == QEvent::Drop) {
        if (const QStringList names = NamesIn(*drag.mimeData()); !names.isEmpty())
            OnDrop(names, drag.modifiers());
    }
    return true;
}

void TakeDroppedFile(QLineEdit& field, bool isForNew)
{
    auto* target = new TURLDragDrop(field);
    target->TakesText = [] { return false; };
    target->OnDrop = [&field, isForNew](const QStringList& names, Qt::KeyboardModifiers) {
        const auto look = [isForNew, name = names.front()] { return isForNew && FolderExists(name); };
        RunInBackground(&field, look, [&field, name = names.front()](bool isPlace) {
            field.selectAll();
            field.insert(isPlace ? name + u'/' + NameInFolder(field.text()) : name); // as if it was typed
            Q_EMIT field.editingFinished();
        });
    };
}
