/*
 * Lays out a bar of tabs at one side of the widget and gives the rest to the page. Arrange does
 * all the geometry and stores a rectangle for each tab; painting, clicks and hints only read
 * these. Whatever changes the tabs, the side, the page or the size must therefore run Arrange
 * again. A click or the wheel goes through Choose, the one place that calls OnChange, while
 * SetTabs selects silently.
 */
#include "skin/controls/SkinTabControl.h"

#include "skin/controls/TextLayer.h"

#include <QToolTip>
#include <QWheelEvent>

namespace {

// Measures that grow with a font that is a multiple of the usual one.
struct TMeasures {
    // Scale is declared before Times, which is worked out with it. If Scale(13) is 13, a font of
    // 18 pixels gives 1 and one of 26 gives 2, which doubles all measures.
    explicit TMeasures(const TSkinTabControl& control)
        : Scale(control.Scale)
        , Times(std::max(1, qRound(double(control.fontInfo().pixelSize()) / Scale(13))))
    {
    }
    const TSkinScale Scale;
    const int Times, Padding = Scale(12) * Times, Thickness = Scale(32) * Times, LitLine = Scale(2) * Times,
                     Gap = Scale(8) * Times;
};

} // namespace

TSkinTabControl::TSkinTabControl(QWidget& parent)
    : QWidget(&parent)
{
}

void TSkinTabControl::SetColors(const TColors& newColors)
{
    colors = newColors;
    update();
}

void TSkinTabControl::SetTabs(const QStringList& names, int selected)
{
    constexpr int longest = 15;
    tabs.clear();
    for (const QString& name : names)
        tabs.push_back({ name, name.size() > longest ? name.left(longest) + "..." : name, {} });
    // An index outside the list means that no tab is open.
    open = selected >= 0 && selected < names.size() ? selected : -1;
    Arrange();
}

void TSkinTabControl::SetPage(QWidget* newPage)
{
    page = newPage;
    if (page) {
        page->setParent(this);
        // Giving a widget a new parent hides it, so it has to be shown again.
        page->show();
    }
    Arrange();
}

void TSkinTabControl::SetTabSide(Qt::Edge newSide)
{
    side = newSide;
    Arrange();
}

// In rows along the side. Upright ones are laid out as rows too, and then turned.
void TSkinTabControl::Arrange()
{
    const bool isUpright = side == Qt::LeftEdge || side == Qt::RightEdge;
    const TMeasures measures(*this);
    const int padding = measures.Padding, thickness = measures.Thickness;
    const auto widthOf = [&](const TTab& tab) { return fontMetrics().horizontalAdvance(tab.Text) + 2 * padding; };
    const int room = isUpright ? height() : width();
    // The depth of one row. Upright tabs stand in columns instead, each as wide as the widest
    // name.
    int across = isUpright ? 0 : thickness;
    for (size_t i = 0; isUpright && i < tabs.size(); i++)
        across = std::max(across, widthOf(tabs[i]));

    QPoint at;
    for (TTab& tab : tabs) {
        const int along = isUpright ? thickness : widthOf(tab);
        // With room for 300, the third of three tabs of 120 would end at 360 and begins a new row.
        // A tab wider than the room stays where it is if it is the first of its row, so no row is
        // left empty.
        if (MultiLine && at.x() > 0 && at.x() + along > room)
            at = { 0, at.y() + across };
        tab.Place = { at, QSize(along, across) };
        at.rx() += along;
    }
    // How far a single row must move for the open tab to end inside the room: 60 if it ends at 360
    // of 300. The 1 is there because QRect::right() is the last pixel, not the one after it.
    const int hidden = open < 0 ? 0 : std::max(tabs[size_t(open)].Place.right() + 1 - room, 0);

    const TAlign align = side == Qt::BottomEdge ? TAlign::Bottom
        : side == Qt::LeftEdge                  ? TAlign::Left
        : side == Qt::RightEdge                 ? TAlign::Right
                                                : TAlign::Top;
    const int depth = tabs.empty() ? 0 : at.y() + across;
    std::vector<TDocked> docked { { align, { depth, depth }, {} } };
    const QRect rest = Dock(docked, rect());
    bar = docked[0].Place;
    for (TTab& tab : tabs) {
        const QRect place = tab.Place.translated(MultiLine ? 0 : -hidden, 0);
        // Turned first, by swapping x with y and width with height, and then moved to the bar,
        // whose corner is already in the widget's coordinates.
        tab.Place = (isUpright ? QRect(place.topLeft().transposed(), place.size().transposed()) : place)
                        .translated(bar.topLeft());
    }
    if (page)
        page->setGeometry(rest.adjusted(0, side == Qt::TopEdge ? measures.Gap : 0, 0, 0));
    update();
}

void TSkinTabControl::paintEvent(QPaintEvent*)
{
    const TMeasures measures(*this);
    const int padding = measures.Padding, litLine = measures.LitLine;
    QPainter painter(this);
    painter.fillRect(rect(), colors.Back);
    TTextLayer names(painter, *this);
    for (int i = 0; const TTab& tab : tabs) {
        const bool isOpen = i++ == open;
        const QRect text = tab.Place.adjusted(padding, 0, -padding, 0);
        names.Painter.setPen(isOpen ? colors.Text : colors.Quiet);
        names.Painter.drawText(text, Qt::AlignVCenter | Qt::TextSingleLine, tab.Text);
        // The line is as wide as the text area and leaves its own thickness free below: in a tab
        // 32 high with a line of 2, it fills rows 28 and 29.
        if (isOpen)
            painter.fillRect(text.left(), text.bottom() - 2 * litLine + 1, text.width(), litLine, colors.Lit);
    }
}

int TSkinTabControl::TabAt(QPoint point) const
{
    const auto found = std::ranges::find_if(tabs, [&](const TTab& tab) { return tab.Place.contains(point); });
    return found == tabs.end() ? -1 : int(found - tabs.begin());
}

void TSkinTabControl::Choose(int index)
{
    // The exchange comes last, so an index out of range leaves the open tab as it was.
    if (index < 0 || index >= int(tabs.size()) || std::exchange(open, index) == index)
        return;
    // In a single row the newly open tab may be out of sight. The layout is finished before the
    // handler runs.
    Arrange();
    if (OnChange)
        OnChange(index);
}

void TSkinTabControl::mousePressEvent(QMouseEvent* event)
{
    const int index = event->button() == Qt::LeftButton ? TabAt(event->position().toPoint()) : -1;
    // Presses beside the tabs, or with another button, go on to the parent.
    event->setAccepted(index >= 0);
    Choose(index);
}

void TSkinTabControl::wheelEvent(QWheelEvent* event)
{
    // The wheel may also arrive from the page, which must not change tabs.
    event->setAccepted(bar.contains(event->position().toPoint()) && event->angleDelta().y() != 0);
    // Turning down opens the next tab. At either end Choose refuses the step, so it doesn't wrap
    // around.
    if (event->isAccepted())
        Choose(open + (event->angleDelta().y() < 0 ? 1 : -1));
}

bool TSkinTabControl::event(QEvent* event)
{
    if (event->type() != QEvent::ToolTip)
        return QWidget::event(event);
    const auto* help = static_cast<QHelpEvent*>(event);
    const int index = TabAt(help->pos());
    const bool isCut = index >= 0 && tabs[size_t(index)].Text != tabs[size_t(index)].Name;
    // An empty text hides a hint that still shows from another tab.
    QToolTip::showText(help->globalPos(), isCut ? tabs[size_t(index)].Name : QString(), this);
    return true;
}
