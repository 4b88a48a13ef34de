#include "plugins/desktop/DesktopPlayer.h"

#include "commands/CommandOptions.h"
#include "commands/Dispatcher.h"
#include "commands/MessageOptions.h"
#include "commands/QueryCodes.h"
#include "engine/Playback.h"
#include "engine/PlaybackOptions.h"
#include "engine/TagTitle.h"
#include "platform/threads/Background.h"
#include "platform/threads/Post.h"
#include "plugins/PlugIns.h"
#include "plugins/messages/PlugInMessages.h"

#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
#include <QDBusPendingReply>
#include <QFileInfo>
#include <QTimer>

#include <unistd.h>

namespace {

constexpr std::chrono::seconds startIsOverAfter(1);
constexpr Time unitsOfMicrosecond = 10;
const QString connectionName = QStringLiteral("desktop");
const QString path = QStringLiteral("/org/mpris/MediaPlayer2");
const QString root = QStringLiteral("org.mpris.MediaPlayer2");
const QString playerInterface = QStringLiteral("org.mpris.MediaPlayer2.Player");
const QString propertiesInterface = QStringLiteral("org.freedesktop.DBus.Properties");
const QString busName = QStringLiteral("org.mpris.MediaPlayer2.vantorel");

// Empty: there is none. The library itself would then start one.
QString BusAddress()
{
    const QString address = qEnvironmentVariable("DBUS_SESSION_BUS_ADDRESS"),
                  file = qEnvironmentVariable("XDG_RUNTIME_DIR") + "/bus";
    return address.isEmpty() && QFileInfo::exists(file) ? "unix:path=" + file : address;
}

} // namespace

TDesktopPlayer::TDesktopPlayer(TPlayer& player)
    : TPlayerListener(player.Listeners)
    , player(player)
{
    player.Options<TCommandOptions>().OnChange(this, [this](const TOptionRow&) { FollowOptions(); });
    player.Options<TMessageOptions>().OnChange(this, [this](const TOptionRow&) { FollowOptions(); });
    Post(this, [this] { // counted from when the window lives, however long the start took
        QTimer::singleShot(startIsOverAfter, this, [this] {
            isStarted = true;
            FollowOptions();
        });
    });
}

TDesktopPlayer::~TDesktopPlayer() { Leave(); }

// ---- the bus --------------------------------------------------------------------------------------

void TDesktopPlayer::FollowOptions()
{
    const bool isWanted = isStarted && (IsControlled() || HasTitle());
    if (isWanted && !life)
        Join();
    else if (!isWanted && life)
        Leave();
    else
        TellChanges();
}

// A bus that doesn't answer keeps nobody waiting.
void TDesktopPlayer::Join()
{
    const QString address = BusAddress();
    if (address.isEmpty())
        return;
    life = std::make_shared<int>();
    RunInBackground([address] { QDBusConnection::connectToBus(address, connectionName); },
        [this, alive = std::weak_ptr(life)] {
            if (alive.expired())
                return;
            bus.emplace(connectionName);
            if (bus->isConnected() && bus->registerVirtualObject(path, this))
                TakeName(busName);
        });
}

// Another window of the player may have the name already.
void TDesktopPlayer::TakeName(const QString& name)
{
    constexpr uint dontQueue = 4, isOwner = 1;
    QDBusMessage request = QDBusMessage::createMethodCall(
        "org.freedesktop.DBus", "/org/freedesktop/DBus", "org.freedesktop.DBus", "RequestName");
    request << name << dontQueue;
    auto* answer = new QDBusPendingCallWatcher(bus->asyncCall(request), this);
    QObject::connect(answer, &QDBusPendingCallWatcher::finished, this, [this, answer, name] {
        const QDBusPendingReply<uint> result = *answer;
        answer->deleteLater();
        if (!bus || result.isError())
            return;
        if (result.value() != isOwner && name == busName)
            TakeName(busName + ".instance" + QString::number(getpid()));
        told = Properties(playerInterface);
    });
}

void TDesktopPlayer::Leave()
{
    life.reset();
    if (!bus)
        return;
    bus->unregisterObject(path);
    bus.reset();
    told.clear();
    QDBusConnection::disconnectFromBus(connectionName);
}

void TDesktopPlayer::Heartbeat(bool isSlow)
{
    if (isSlow)
        TellChanges();
}

void TDesktopPlayer::TellChanges()
{
    if (!bus || told.isEmpty() || player.Now.IsOpening) // what is on its way has no title yet
        return;
    const QVariantMap now = Properties(playerInterface);
    QVariantMap changed;
    for (auto each = now.begin(); each != now.end(); ++each) {
        if (each.key() != u"Position" && told.value(each.key()) != each.value()) // nobody is told that time goes by
            changed.insert(each.key(), each.value());
    }
    if (changed.isEmpty())
        return;
    told = now;
    QDBusMessage news = QDBusMessage::createSignal(path, propertiesInterface, "PropertiesChanged");
    news << playerInterface << changed << QStringList();
    bus->send(news);
}

// ---- what it shows and does -----------------------------------------------------------------------

bool TDesktopPlayer::IsControlled() const { return player.Options<TCommandOptions>().UseMultimediaKeyBoard; }

bool TDesktopPlayer::HasVolume() const
{
    return IsControlled() && player.Options<TCommandOptions>().UseMultimediaKeyVolume;
}

bool TDesktopPlayer::HasTitle() const { return player.Options<TMessageOptions>().ShowMsnNowPlaying; }

QVariantMap TDesktopPlayer::Properties(const QString& interface) const
{
    if (interface == root)
        return { { "Identity", "The Vantorel" }, { "DesktopEntry", "vantorel" }, { "CanQuit", false },
            { "CanRaise", false }, { "HasTrackList", false }, { "SupportedUriSchemes", QStringList() },
            { "SupportedMimeTypes", QStringList() } };

    const TNowPlaying& now = player.Now;
    const bool isControlled = IsControlled();
    QVariantMap item;
    if (!now.FileName.isEmpty() && HasTitle())
        item = { { "mpris:trackid", QVariant::fromValue(QDBusObjectPath("/vantorel/item")) },
            { "xesam:title", WithoutNumber(now.Title) } };
    QVariantMap all {
        { "PlaybackStatus",
            now.IsRunning      ? "Playing"
                : now.IsPaused ? "Paused"
                               : "Stopped" },
        { "Rate", 1.0 },
        { "MinimumRate", 1.0 },
        { "MaximumRate", 1.0 },
        { "Metadata", item },
        { "Position", qlonglong(now.Position / unitsOfMicrosecond) },
        { "CanSeek", false },
        { "CanControl", isControlled },
    };
    for (const char* name : { "CanGoNext", "CanGoPrevious", "CanPlay", "CanPause" })
        all.insert(name, isControlled);
    if (HasVolume())
        all.insert("Volume", player.Playback->Options.VolumeLevel / 100.0);
    return all;
}

// By the buttons that plug-ins press too. One of them plays and pauses.
bool TDesktopPlayer::Run(const QString& method)
{
    enum { Previous = 40044, PlayPause = 40046, Stop = 40047, Next = 40048 };
    const TNowPlaying& now = player.Now;
    const struct {
        const char* Method;
        int Button;
        bool IsSo; // already
    } methods[] = {
        { "Play", PlayPause, now.IsRunning },
        { "Pause", PlayPause, !now.IsRunning },
        { "PlayPause", PlayPause, false },
        { "Stop", Stop, false }, // an opening ends too
        { "Next", Next, false },
        { "Previous", Previous, false },
        { "Raise", {}, true }, // it says that it can't, so this is no error
        { "Quit", {}, true },
    };
    for (const auto& each : methods) {
        if (method != QLatin1String(each.Method))
            continue;
        if (!each.IsSo && IsControlled())
            player.PlugIns->Messages->Send(VTL_COMMAND, each.Button, 0);
        return true;
    }
    return false;
}

bool TDesktopPlayer::handleMessage(const QDBusMessage& message, const QDBusConnection& connection)
{
    const QVariantList arguments = message.arguments();
    const QString of = arguments.value(0).toString(), name = arguments.value(1).toString(), method = message.member();
    if (message.interface() != propertiesInterface) {
        if (!Run(method))
            return false;
        connection.send(message.createReply());
    } else if (method == u"GetAll") {
        connection.send(message.createReply(Properties(of)));
    } else if (method == u"Get") {
        const QVariantMap all = Properties(of);
        if (!all.contains(name))
            return false;
        connection.send(message.createReply(QVariant::fromValue(QDBusVariant(all.value(name)))));
    } else if (method == u"Set" && name == u"Volume" && HasVolume()) {
        const double level = arguments.value(2).value<QDBusVariant>().variant().toDouble();
        player.Commands->Answer(VolumeQuery, qRound(std::clamp(level, 0.0, 1.0) * 100));
        connection.send(message.createReply());
        TellChanges();
    } else {
        return false;
    }
    return true;
}

QString TDesktopPlayer::introspect(const QString&) const
{
    return R"(<interface name="org.mpris.MediaPlayer2">
<method name="Raise"/><method name="Quit"/>
<property name="Identity" type="s" access="read"/><property name="DesktopEntry" type="s" access="read"/>
<property name="CanQuit" type="b" access="read"/>
<property name="CanRaise" type="b" access="read"/><property name="HasTrackList" type="b" access="read"/>
<property name="SupportedUriSchemes" type="as" access="read"/>
<property name="SupportedMimeTypes" type="as" access="read"/>
</interface>
<interface name="org.mpris.MediaPlayer2.Player">
<method name="Next"/><method name="Previous"/><method name="Play"/><method name="Pause"/><method name="PlayPause"/>
<method name="Stop"/>
<property name="PlaybackStatus" type="s" access="read"/><property name="Metadata" type="a{sv}" access="read"/>
<property name="Volume" type="d" access="readwrite"/><property name="Position" type="x" access="read"/>
<property name="CanControl" type="b" access="read"/><property name="CanSeek" type="b" access="read"/>
<property name="CanPlay" type="b" access="read"/><property name="CanPause" type="b" access="read"/>
<property name="CanGoNext" type="b" access="read"/><property name="CanGoPrevious" type="b" access="read"/>
</interface>)";
}
