#include "skin/window/FilmView.h"

#include "platform/gpu/Screen.h"
#include "skin/controls/SkinPanel.h"

#include <QCoreApplication>
#include <QResizeEvent>

TFilmView::TFilmView(TSkinPanel& stage)
    : stage(stage)
{
    stage.winId();
    film = std::make_unique<QWindow>(stage.windowHandle());
    film->setFlag(Qt::WindowTransparentForInput);
    film->setGeometry(stage.rect());
    screen = std::make_shared<Screen>(film.get());
}

TFilmView::~TFilmView() { screen.reset(); }

void TFilmView::Show(bool on)
{
    film->setVisible(on);
    film->lower();
}

void TFilmView::MoveTo(QWindow* ground)
{
    film->setParent(ground ? ground : stage.windowHandle());
    FollowStage();
    film->lower();
}

// The window system reports the new size later. Until then the picture would be drawn at its new place, and cut to the
// old size.
void TFilmView::FollowStage()
{
    QResizeEvent resized(stage.size(), film->size());
    film->setGeometry(stage.rect());
    QCoreApplication::sendEvent(film.get(), &resized);
}
