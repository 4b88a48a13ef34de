#include "plugins/remote/RemoteControls.h"

#include "commands/CommandOptions.h"
#include "commands/MenuTree.h"
#include "commands/Shortcuts.h"
#include "platform/threads/Post.h"

namespace {

constexpr TMessage connecting { "RemoteConnectingMsg", "연결하는 중..." };
constexpr TMessage connected { "RemoteConnectedMsg", "연결되었습니다." };
constexpr TMessage notFound { "RemoteNotFoundMsg", "%s에 연결할 수 없습니다." };
constexpr TMessage ended { "RemoteEndedMsg", "%s와의 연결이 끊어졌습니다." };

} // namespace

TRemoteControls::TRemoteControls(TPlayer& player)
    : TPlayerListener(player.Listeners)
    , player(player)
    , options(player.Options<TCommandOptions>())
{
    options.OnChange(this, [this](const TOptionRow&) { Follow(); });
}

TRemoteControls::~TRemoteControls() = default;

// The window comes first.
void TRemoteControls::Heartbeat(bool isSlow)
{
    if (isSlow && !std::exchange(hasStarted, true))
        Follow();
}

void TRemoteControls::Follow()
{
    if (!hasStarted)
        return;
    const std::pair<bool, QString> wanted[] = {
        { options.UseWinLIRC, options.WinLIRCUrl },
        { options.UseuICE, options.UICEUrl },
    };
    for (const auto protocol : { TRemoteProtocol::WinLIRC, TRemoteProtocol::UICE }) {
        const auto& [isWanted, server] = wanted[size_t(protocol)];
        const QString now = isWanted ? server : QString();
        if (std::exchange(clients[size_t(protocol)].Server, now) != now)
            Connect(protocol);
    }
}

void TRemoteControls::ConnectAgain()
{
    for (const auto protocol : { TRemoteProtocol::WinLIRC, TRemoteProtocol::UICE }) {
        if (clients[size_t(protocol)].IsLost)
            Connect(protocol);
    }
}

void TRemoteControls::Connect(TRemoteProtocol protocol)
{
    TClient& client = clients[size_t(protocol)];
    client.Thread.reset();
    client.Life = std::make_unique<QObject>();
    if (client.Server.isEmpty())
        return SetState(protocol, {}, false);
    SetState(protocol, connecting, false);

    const auto post = [life = client.Life.get()](auto work) { Post(life, std::move(work)); };
    client.Thread = std::make_unique<TRemoteControlThread>(client.Server, protocol,
        TRemoteControlThread::TNews {
            .Connected = [=, this] { post([=, this] { SetState(protocol, connected, false); }); },
            .Pressed = [=, this](const TRemotePress& press) { post([=, this] { Press(press); }); },
            .Ended =
                [=, this](bool wasConnected) {
                    post([=, this] {
                        const QString& server = clients[size_t(protocol)].Server;
                        SetState(protocol, (wasConnected ? ended : notFound).With(server), true);
                    });
                },
        });
}

void TRemoteControls::SetState(TRemoteProtocol protocol, const QString& text, bool isLost)
{
    TClient& client = clients[size_t(protocol)];
    client.State = text;
    client.IsLost = isLost;
    player.Listeners.Tell(&TPlayerListener::StatesChanged);
}

// A button that is held counts once in a while.
void TRemoteControls::Press(const TRemotePress& press)
{
    constexpr int heldPerClick = 5;
    if ((Learner && Learner(press.Button)) || press.Repeat % heldPerClick != 0)
        return;
    for (const QString& name : player.Shortcuts->RowsOfButton(press.Button)) {
        if (const TMenuTree::TRow row = player.Menus->Find(name)) {
            player.Menus->Click(*row);
            return;
        }
    }
}
