#include "menus/SpecialRows.h"

#include "core/Browser.h"

#include <QApplication>
#include <QMenu>
#include <QScreen>

namespace {

bool isRefilling = false;

// Fills an open menu anew. It stays on the screen, however it has grown.
void Refill(QMenu& menu)
{
    const QAction* active = menu.activeAction();
    const qsizetype row = menu.actions().indexOf(active);
    isRefilling = true;
    Q_EMIT menu.aboutToShow();
    isRefilling = false;
    const QRect screen = menu.screen()->availableGeometry();
    const QSize size = menu.sizeHint().boundedTo(screen.size());
    const QPoint furthest = screen.bottomRight() + QPoint(1 - size.width(), 1 - size.height());
    menu.setGeometry({ QPoint(std::min(menu.x(), furthest.x()), std::min(menu.y(), furthest.y())), size });
    if (QAction* again = menu.actions().value(row); again && !again->menu())
        menu.setActiveAction(again);
}

} // namespace

TMenuNode TextItem(const QString& name, TMessage text, const QString& keys, TMenuNode::TAction click)
{
    return Item(name, {}, keys, std::move(click)).Titled([text] { return text.Text(); });
}

TMenuNode DataItem(const QString& name, const QString& caption, TMenuNode::TAction click)
{
    return Item(name, {}, {}, std::move(click)).Titled([caption] { return caption; });
}

TMenuNode DataMenu(const QString& name, const QString& caption, TMenuNode::TRows items)
{
    return Menu(name, {}, std::move(items)).Titled([caption] { return caption; });
}

TMenuNode ListMenu(const QString& name, const QString& caption, std::function<TMenuNode::TRows()> list)
{
    return Menu(name, caption, { Listed(list) }).VisibleIf([list] { return !list().empty(); });
}

TMenuNode WebItem(const QString& name, const QString& caption, std::function<QString()> address)
{
    return Item(name, caption, {}, [address] { OpenUrlInBrowser(address()); }).VisibleIf([address] {
        return IsRealAddress(address());
    });
}

TMenuNode WhenShown(const QString& menu, std::function<void(TMenuNode::TAction refill)> look)
{
    const auto refill = [menu] {
        for (QWidget* window : QApplication::topLevelWidgets()) {
            if (auto* shown = qobject_cast<QMenu*>(window); shown && shown->isVisible() && shown->objectName() == menu)
                Refill(*shown);
        }
    };
    const auto start = [look, refill] {
        if (!isRefilling)
            look(refill);
        return TMenuNode::TRows();
    };
    return Listed(start).OnlyShown().ForPerson();
}
