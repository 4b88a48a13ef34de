// The player on the user's bus, where desktops look for who plays: media keys, the lock screen and playerctl work it,
// and see what plays. "UseMultimediaKeyBoard" lets them, "ShowMsnNowPlaying" adds the title, with artist, album and
// cover. With the first and the last off, or without a bus, there is nothing.
// https://specifications.freedesktop.org/mpris-spec/latest/
#pragma once

#include "engine/Player.h"

#include <QDBusConnection>
#include <QDBusVirtualObject>
#include <QElapsedTimer>

class QTemporaryFile;

class TDesktopPlayer : public QDBusVirtualObject, TPlayerListener {
public:
    explicit TDesktopPlayer(TPlayer& player); // joins the bus once the start is over
    ~TDesktopPlayer() override;

private:
    void ItemOpened() override;
    void Seeks(Time position) override;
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
    void Tell(const QString& interface, const QString& signal, const QVariantList& arguments);
    void TellPlace(Time position);
    void CorrectClocks();
    void FindCover();

    bool IsControlled() const;
    bool HasTitle() const;
    bool CanSeek() const;
    QString ItemPath() const;
    QVariantMap Metadata() const;
    QVariantMap Properties(const QString& interface) const;
    bool Run(const QString& method);
    void Seek(Time by);
    void SetPosition(const QString& item, Time position);
    void OpenAddress(const QString& address);
    bool Set(const QString& property, const QVariant& value);

    TPlayer& player;
    bool isStarted = false;
    std::optional<QDBusConnection> bus; // none: not joined
    QVariantMap told;                   // what the bus knows
    std::shared_ptr<int> life;          // of what was asked of the bus

    Time shown = 0; // by programs that count on from where it was told to be
    QElapsedTimer sinceShown;
    bool wasOff = false;

    int item = 0;         // counts them
    bool isAsked = false; // somebody looks at what it says
    bool soughtCover = false;
    std::shared_ptr<QTemporaryFile> cover;
};
