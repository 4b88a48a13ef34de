#include "skin/window/FilmView.h"

#include "engine/Player.h"
#include "platform/gpu/Screen.h"
#include "skin/controls/SkinPanel.h"

#include <QEvent>

constexpr int messageStays = 2000; // ms
constexpr QPoint messagePlace(10, 10);

TFilmView::TFilmView(TSkinPanel& stage)
    : stage(stage)
    , message(&stage)
{
    stage.winId();
    film = std::make_unique<QWindow>(stage.windowHandle());
    film->setFlag(Qt::WindowTransparentForInput);
    film->setGeometry(stage.rect());
    screen = std::make_shared<Screen>(film.get());
    stage.installEventFilter(this);

    message.setAttribute(Qt::WA_NativeWindow); // above the film, which is one too
    message.setAttribute(Qt::WA_TransparentForMouseEvents);
    message.SetTransparent(true);
    message.hide();
}

TFilmView::~TFilmView()
{
    stage.removeEventFilter(this);
    screen.reset();
}

void TFilmView::ShowFilm(const TNowPlaying& now)
{
    if (!now.HasPicture) {
        HideFilm();
        return;
    }
    shape = now.ShownSize;
    Place();
    film->show();
    film->lower();
}

void TFilmView::HideFilm() { film->hide(); }

void TFilmView::Place()
{
    film->setGeometry(stage.rect());
    QRect place(QPoint(), shape.isEmpty() ? stage.size() : shape.scaled(stage.size(), Qt::KeepAspectRatio));
    place.moveCenter(stage.rect().center());
    screen->SetPlace(place);
}

bool TFilmView::eventFilter(QObject* watched, QEvent* event)
{
    if (event->type() == QEvent::Resize)
        Place();
    return QObject::eventFilter(watched, event);
}

void TFilmView::ShowMessage(const QString& text)
{
    message.SetCaption(QString(text).replace('\n', "  "));
    message.resize(message.fontMetrics().horizontalAdvance(text) + 20, message.fontMetrics().height() + 6);
    message.move(messagePlace);
    message.show();
    message.raise();
    sinceMessage.start();
}

void TFilmView::HideOldMessage()
{
    if (message.isVisible() && sinceMessage.hasExpired(messageStays))
        message.hide();
}
