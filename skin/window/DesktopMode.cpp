#include "skin/window/DesktopMode.h"

#include "core/CommandNames.h"
#include "core/texts/MessageTable.h"
#include "engine/EngineHost.h"
#include "engine/Player.h"
#include "platform/window/WindowManager.h"
#include "skin/SkinHost.h"
#include "skin/controls/SkinPanel.h"
#include "skin/window/FilmView.h"
#include "skin/window/GeometryOptions.h"
#include "skin/window/WindowFrame.h"
#include "skin/window/WindowMouse.h"

#include <QApplication>
#include <QMouseEvent>

constexpr TMessage viewDesktopOnMsg { "ViewDesktopOnMsg", "바탕 화면의 배경으로 재생합니다." };
constexpr TMessage viewDesktopOffMsg { "ViewDesktopOffMsg", "다시 창에서 재생합니다." };

TDesktopMode::TDesktopMode(TPlayer& player, TFilmView& film)
    : player(player)
    , film(film)
{
}

TDesktopMode::~TDesktopMode()
{
    if (isOn)
        film.MoveTo(nullptr);
}

void TDesktopMode::EnterDesktopMode()
{
    if (isOn || !player.Now.HasPicture)
        return;
    if (player.Frame->IsMinimumSize()) // a picture without a height would be seen nowhere
        player.Frame->ToggleMiniSize();
    if (!ground) {
        ground = std::make_unique<QWidget>(nullptr, Qt::FramelessWindowHint);
        ground->setObjectName("DesktopGround");
        ground->setAttribute(Qt::WA_NoSystemBackground);
        ground->setMouseTracking(true);
        ground->installEventFilter(this);
        player.Window->installEventFilter(this);

        // A click on the wallpaper raises it over the film, and nobody tells.
        constexpr int raisesEvery = 250; // ms
        connect(&raising, &QTimer::timeout, this, [this] { RaiseInLayer(*ground); });
        raising.setInterval(raisesEvery);
    }
    const QWidget& stage = player.Skin->MainPanel();
    // While the window appears, its handle may not know yet where it stands.
    ground->setGeometry({ player.Window->geometry().topLeft() + stage.mapTo(player.Window, QPoint()), stage.size() });
    MakePartOfDesktop(*ground);
    film.MoveTo(ground->windowHandle());
    player.Window->hide();
    BringToFront(*ground); // of the desktop's windows
    raising.start();
    player.Host->ShowMessage(viewDesktopOnMsg); // once it is on, no message is shown
    isOn = true;
    if (Changed)
        Changed();
}

void TDesktopMode::LeaveDesktopMode()
{
    if (isOn)
        BringToFront(*player.Window);
}

void TDesktopMode::TakeFilmBack()
{
    isOn = false;
    film.MoveTo(nullptr);
    raising.stop();
    ground->hide();
    player.Host->ShowMessage(viewDesktopOffMsg);
    if (Changed)
        Changed();
}

void TDesktopMode::ItemHasItsSize()
{
    if (!player.Now.HasPicture)
        LeaveDesktopMode();
    else if (std::exchange(isDue, false) || (player.Now.IsFilm && player.Options<TGeometryOptions>().StartDesktopMode))
        EnterDesktopMode();
}

bool TDesktopMode::eventFilter(QObject* watched, QEvent* event)
{
    if (watched == player.Window) {
        if (event->type() == QEvent::Show && isOn)
            TakeFilmBack();
        else if (event->type() == QEvent::Close)
            ground->hide(); // when it is closed itself, it brings the window back
        return false;
    }
    switch (event->type()) {
    case QEvent::KeyPress:
    case QEvent::Wheel:
        QApplication::sendEvent(player.Window, event);
        return true;
    case QEvent::MouseMove:
    case QEvent::MouseButtonPress: {
        const auto& mouse = *static_cast<QMouseEvent*>(event);
        if (mouse.button() == Qt::RightButton)
            player.Skin->RunCommand(CommandNumberByName(u"MainMenu"), {});
        else // a disc's menu has buttons in the picture, which lies as it did on the stage
            (void)std::ranges::any_of(player.Mouse->FirstSay, [&](const auto& takes) { return takes(mouse); });
        return true;
    }
    case QEvent::Close:
        event->ignore();
        LeaveDesktopMode();
        return true;
    default:
        return false;
    }
}
