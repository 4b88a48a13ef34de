#include "skin/window/FilmView.h"

#include "platform/gpu/Screen.h"
#include "skin/controls/SkinPanel.h"

#include <QEvent>

TFilmView::TFilmView(TSkinPanel& stage)
    : stage(stage)
{
    stage.winId();
    film = std::make_unique<QWindow>(stage.windowHandle());
    film->setFlag(Qt::WindowTransparentForInput);
    film->setGeometry(stage.rect());
    screen = std::make_shared<Screen>(film.get());
    stage.installEventFilter(this);
}

TFilmView::~TFilmView()
{
    stage.removeEventFilter(this);
    screen.reset();
}

void TFilmView::Show(bool on)
{
    film->setVisible(on);
    film->lower();
}

void TFilmView::MoveTo(QWindow* ground)
{
    film->setParent(ground ? ground : stage.windowHandle());
    film->setGeometry(stage.rect());
    film->lower();
}

bool TFilmView::eventFilter(QObject* watched, QEvent* event)
{
    if (event->type() == QEvent::Resize)
        film->setGeometry(stage.rect());
    return QObject::eventFilter(watched, event);
}
