#include "skin/controls/SkinTabControl.h"

#include <QPainter>
#include <QSignalBlocker>
#include <QTabBar>

class TSkinTabControl::TBar : public QTabBar {
public:
    using QTabBar::QTabBar;
    TColors Colors { Qt::black, Qt::white, Qt::gray, Qt::white };

protected:
    static constexpr int padding = 12, thickness = 32, litLine = 2;

    QSize tabSizeHint(int index) const override
    {
        return { fontMetrics().horizontalAdvance(tabText(index)) + 2 * padding, thickness };
    }

    void paintEvent(QPaintEvent*) override
    {
        QPainter painter(this);
        painter.fillRect(rect(), Colors.Back);
        for (int i = 0; i < count(); ++i) {
            const QRect tab = tabRect(i).adjusted(padding, 0, -padding, 0);
            painter.setPen(i == currentIndex() ? Colors.Text : Colors.Quiet);
            painter.drawText(tab, Qt::AlignVCenter | Qt::TextSingleLine, tabText(i));
            if (i == currentIndex())
                painter.fillRect(tab.left(), tab.bottom() - 2 * litLine + 1, tab.width(), litLine, Colors.Lit);
        }
    }
};

TSkinTabControl::TSkinTabControl(QWidget& parent)
    : QWidget(&parent)
    , bar(*new TBar(this))
{
    bar.setDrawBase(false);
    bar.setExpanding(false);
    bar.setElideMode(Qt::ElideNone);
    QObject::connect(&bar, &QTabBar::currentChanged, this, [this](int index) {
        if (OnChange && index >= 0)
            OnChange(index);
    });
}

void TSkinTabControl::SetColors(const TColors& colors)
{
    bar.Colors = colors;
    bar.update();
}

void TSkinTabControl::SetTabs(const QStringList& names, int selected)
{
    constexpr int longest = 15;
    const QSignalBlocker quiet(bar);
    while (bar.count() > 0)
        bar.removeTab(0);
    for (const QString& name : names) {
        const int index = bar.addTab(name.size() > longest ? name.left(longest) + "..." : name);
        if (name.size() > longest)
            bar.setTabToolTip(index, name);
    }
    bar.setCurrentIndex(selected);
}

void TSkinTabControl::SetPage(QWidget* newPage)
{
    page = newPage;
    if (page) {
        page->setParent(this);
        page->show();
    }
    resizeEvent(nullptr);
}

void TSkinTabControl::SetTabSide(Qt::Edge newSide)
{
    side = newSide;
    const bool isUpright = side == Qt::LeftEdge || side == Qt::RightEdge;
    bar.setShape(isUpright ? QTabBar::RoundedWest : QTabBar::RoundedNorth);
    resizeEvent(nullptr);
}

void TSkinTabControl::resizeEvent(QResizeEvent*)
{
    const auto place = [this](TAlign align) {
        std::vector<TDocked> docked { { align, bar.sizeHint(), {} } };
        const QRect rest = Dock(docked, rect());
        bar.setGeometry(docked[0].Place);
        if (page)
            page->setGeometry(rest);
    };
    place(side == Qt::BottomEdge    ? TAlign::Bottom
            : side == Qt::LeftEdge  ? TAlign::Left
            : side == Qt::RightEdge ? TAlign::Right
                                    : TAlign::Top);
}
