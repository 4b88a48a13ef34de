#include "app/desktop/Sleep.h"

#include "engine/Playback.h"
#include "platform/threads/Background.h"

#include <QAction>
#include <QDBusConnection>

TSleepWatch::TSleepWatch(TPlayer& player)
    : TPlayerListener(player.Listeners)
    , player(player)
{
}

// https://www.freedesktop.org/software/systemd/man/latest/org.freedesktop.login1.html
void TSleepWatch::ItemOpened()
{
    if (sleeps)
        return;
    // The bus only calls slots, and an action has one for a truth.
    sleeps.reset(new QAction, [](QAction* action) { action->deleteLater(); });
    sleeps->setCheckable(true);
    connect(sleeps.get(), &QAction::toggled, this, [this](bool fallsAsleep) {
        if (fallsAsleep && player.Now.IsRunning)
            player.Playback->PausePlayback();
    });
    RunInBackground([receiver = sleeps] {
        QDBusConnection::systemBus().connect("org.freedesktop.login1", "/org/freedesktop/login1",
            "org.freedesktop.login1.Manager", "PrepareForSleep", receiver.get(), SLOT(setChecked(bool)));
    });
}
