#include "commands/CommandOptions.h"
#include "commands/MenuTree.h"
#include "commands/Shortcuts.h"
#include "plugins/remote/RemoteControls.h"
#include "tests/FreshMachine.h"
#include "tests/plugins/LocalServer.h"

namespace {

// Stands in for the server of a remote control, on a local socket.
class TRemoteServer {
public:
    explicit TRemoteServer(const QString& path)
        : listener(ListenAt(path))
    {
    }
    ~TRemoteServer()
    {
        Close();
        close(listener);
    }
    void Accept() { client = accept(listener, nullptr, nullptr); }
    void Say(QByteArrayView text) const { EXPECT_EQ(write(client, text.data(), size_t(text.size())), text.size()); }
    void Close()
    {
        if (client >= 0)
            close(std::exchange(client, -1));
    }

private:
    int listener, client = -1;
};

class Remote : public FreshMachine {
protected:
    Remote()
    {
        Player.Settings = &Settings;
        Player.Menus = &Menus;
        Player.Shortcuts = &Shortcuts;
        Menus.MakeRoot = [this] {
            const auto row = [this](const char* name) {
                return Item(name, name, {}, [this, name] { Clicked += QString(name) + ' '; });
            };
            return Menu("MainMenu", {}, { row("Play"), row("Louder") });
        };
        Ship("VTLKey.ini", "[VTLRemoteKey]\nGone=KEY_PLAY\nPlay=KEY_PLAY\nLouder=KEY_UP\n");
        TCommandOptions& options = Player.Options<TCommandOptions>();
        options.WinLIRCUrl.Set(Socket);
        options.UseWinLIRC.Set(true);
    }
    void Start() { Player.Listeners.Tell(&TPlayerListener::Heartbeat, true); }

    const QTemporaryDir Folder;
    const QString Socket = Folder.path() + "/lircd";
    TPlayer Player;
    TMenuTree Menus { Player };
    TShortcuts Shortcuts { Player };
    QString Clicked;
};

} // namespace

TEST(RemoteLines, AreReadAsTheyCome)
{
    using TPresses = std::vector<TRemotePress>;
    const struct {
        TRemoteProtocol Protocol;
        QByteArrayList Pieces;
        TPresses Presses;
    } cases[] = {
        { TRemoteProtocol::WinLIRC, { "0000000000001 00 play mine\n0000000000001 0a play mine\n" },
            { { "play", 0 }, { "play", 10 } } },
        { TRemoteProtocol::WinLIRC, { "0001 0", "0 pl", "ay mine\r", "\n" }, { { "play", 0 } } },
        { TRemoteProtocol::WinLIRC, { "BEGIN\nSIGHUP\nEND\n0001 00 \"play it\" mine\n" }, { { "play it", 0 } } },
        { TRemoteProtocol::WinLIRC, { "0001 00\n\n", QByteArray(1'000'000, 'x'), "\n1 0 a b\n" }, { { "a", 0 } } },
        { TRemoteProtocol::UICE, { "VolUp|5\nVol Down|0\nnothing\n" }, { { "VolUp", 5 }, { "Vol Down", 0 } } },
    };
    for (const auto& each : cases) {
        TRemoteLines lines(each.Protocol);
        TPresses presses;
        for (const QByteArray& piece : each.Pieces)
            std::ranges::copy(lines.Take(piece), std::back_inserter(presses));
        EXPECT_EQ(presses, each.Presses) << each.Pieces.join('~').left(100).toStdString();
    }
}

TEST_F(Remote, ButtonsClickRowsUntilTheServerEnds)
{
    TRemoteServer server(Socket);
    TRemoteControls remotes(Player);
    Start();
    server.Accept();
    const auto hears = [&](const char* lines, const QString& clicked) {
        Clicked.clear();
        server.Say(lines);
        EXPECT_TRUE(Until([&] { return Clicked == clicked; })) << Clicked.toStdString();
    };
    hears("1 00 KEY_PLAY r\n1 00 KEY_PLAY r\n", "Play Play ");
    hears("1 01 KEY_PLAY r\n1 04 KEY_PLAY r\n1 05 KEY_PLAY r\n1 00 KEY_X r\n2 00 KEY_UP r\n", "Play Louder ");

    QString learnt;
    remotes.Learner = [&](const QString& button) {
        learnt = button;
        return true;
    };
    server.Say("1 00 KEY_UP r\n");
    EXPECT_TRUE(Until([&] { return learnt == "KEY_UP"; }));
    EXPECT_EQ(Clicked, "Play Louder ");

    server.Close();
    EXPECT_TRUE(Until([&] { return remotes.HasLost(); }));
    remotes.ConnectAgain();
    server.Accept();
    remotes.Learner = {};
    hears("2 00 KEY_UP r\n", "Louder ");
}

TEST_F(Remote, AServerThatIsntThereIsNamed)
{
    TRemoteControls remotes(Player);
    Start();
    EXPECT_TRUE(Until([&] { return remotes.HasLost(); }));
    EXPECT_TRUE(remotes.State(TRemoteProtocol::WinLIRC).contains(Socket));
}
