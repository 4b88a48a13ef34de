// Remote controls, as the options name their servers. A button clicks the row that the key map gives it.
#pragma once

#include "engine/Player.h"
#include "plugins/remote/RemoteControlThread.h"

#include <QObject>

#include <array>

struct TCommandOptions;

class TRemoteControls : public QObject, TPlayerListener {
public:
    explicit TRemoteControls(TPlayer& player);
    ~TRemoteControls() override;

    // Asked first: a window that teaches buttons takes them all.
    std::function<bool(const QString& button)> Learner;

    // How it stands with a server, for people. Empty: nobody wants it.
    QString State(TRemoteProtocol protocol) const { return clients[size_t(protocol)].State; }
    bool HasLost() const { return std::ranges::any_of(clients, &TClient::IsLost); }
    void ConnectAgain(); // to those that were lost

private:
    struct TClient {
        QString Server; // empty: none is wanted
        QString State;
        bool IsLost = false;
        std::unique_ptr<QObject> Life; // of the connection: with it goes what was posted
        std::unique_ptr<TRemoteControlThread> Thread;
    };
    void SettingsReplaced() override { Follow(); }
    void Heartbeat(bool isSlow) override;

    void Follow();
    void Connect(TRemoteProtocol protocol);
    void SetState(TRemoteProtocol protocol, const QString& text, bool isLost);
    void Press(const TRemotePress& press);

    TPlayer& player;
    TCommandOptions& options;
    std::array<TClient, 2> clients;
    bool hasStarted = false;
};
