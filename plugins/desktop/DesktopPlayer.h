// plugins/desktop/DesktopPlayer.h
// The player on the user's bus, where desktops look for who plays: media keys, the lock screen and playerctl work it,
// and see its title. "UseMultimediaKeyBoard" lets them, "UseMultimediaKeyVolume" adds the volume, "ShowMsnNowPlaying"
// the title. With the first and the last off, or without a bus, there is nothing.
// https://specifications.freedesktop.org/mpris-spec/latest/
#pragma once

#include "engine/Player.h"

#include <QDBusConnection>
#include <QDBusVirtualObject>

class TDesktopPlayer : public QDBusVirtualObject, TPlayerListener {
public:
    explicit TDesktopPlayer(TPlayer& player); // joins the bus once the start is over
    ~TDesktopPlayer() override;

private:
    void StatesChanged() override { TellChanges(); }
    void BecameIdle(bool) override { TellChanges(); }
    void Heartbeat(bool isSlow) override; // a station's title changes by itself
    void SettingsReplaced() override { FollowOptions(); }

    QString introspect(const QString& path) const override;
    bool handleMessage(const QDBusMessage& message, const QDBusConnection& connection) override;

    void FollowOptions();
    void Join();
    void TakeName(const QString& name);
    void Leave();
    void TellChanges();

    bool IsControlled() const;
    bool HasVolume() const;
    bool HasTitle() const;
    QVariantMap Properties(const QString& interface) const;
    bool Run(const QString& method);

    TPlayer& player;
    bool isStarted = false;
    std::optional<QDBusConnection> bus; // none: not joined
    QVariantMap told;                   // what the bus knows
    std::shared_ptr<int> life;          // of what was asked of the bus
};
