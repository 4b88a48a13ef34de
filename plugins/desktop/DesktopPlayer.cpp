#include "plugins/desktop/DesktopPlayer.h"

#include "commands/CommandOptions.h"
#include "commands/Dispatcher.h"
#include "commands/MessageOptions.h"
#include "commands/QueryCodes.h"
#include "engine/EngineHost.h"
#include "engine/Errand.h"
#include "engine/OpenQueue.h"
#include "engine/Playback.h"
#include "engine/PlaybackOptions.h"
#include "engine/TagTitle.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"
#include "platform/threads/Background.h"
#include "platform/threads/Post.h"
#include "plugins/PlugIns.h"
#include "plugins/messages/PlugInMessages.h"
#include "tags/ContainerTags.h"

#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
#include <QDBusPendingReply>
#include <QFileInfo>
#include <QTemporaryFile>
#include <QTimer>
#include <QUrl>

#include <unistd.h>

namespace {

constexpr std::chrono::seconds startIsOverAfter(1);
constexpr Time unitsOfMicrosecond = 10, nanosecondsOfUnit = 100;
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

constexpr auto commonTypes = "audio/aac audio/flac audio/mp4 audio/mpeg audio/ogg audio/x-wav application/ogg "
                             "video/mp4 video/mpeg video/ogg video/quicktime video/webm video/x-matroska "
                             "video/x-msvideo";

constexpr TPlayback::TSeeking exactly { .ToKeyFrames = false }; // as it was asked for

QVariant ItemIn(const QVariantMap& properties) { return properties.value("Metadata").toMap().value("mpris:trackid"); }

QString LoopStatus(const TPlayback& playback)
{
    return playback.GetDirPlayMode() == TPlayback::RepeatItem   ? "Track"
        : playback.GetAlbumPlayMode() == TPlayback::RepeatAlbum ? "Playlist"
                                                                : "None";
}

// What else follows a song or the list stays as it was.
void SetShuffle(TPlayback& playback, bool isWanted)
{
    if (isWanted != (playback.GetDirPlayMode() == TPlayback::PlayRandom))
        playback.SetDirPlayMode(isWanted ? TPlayback::PlayRandom : TPlayback::PlayDown);
}

void SetLoopStatus(TPlayback& playback, const QString& wanted)
{
    const bool repeatsItem = wanted == u"Track", repeatsList = wanted == u"Playlist";
    if (repeatsItem != (playback.GetDirPlayMode() == TPlayback::RepeatItem))
        playback.SetDirPlayMode(repeatsItem ? TPlayback::RepeatItem : TPlayback::PlayDown);
    if (!repeatsItem && repeatsList != (playback.GetAlbumPlayMode() == TPlayback::RepeatAlbum))
        playback.SetAlbumPlayMode(repeatsList ? TPlayback::RepeatAlbum : TPlayback::StopAtEnd);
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
        shown = player.Playback->GetMediaPosition();
        sinceShown.start();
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
    if (!isSlow || !bus || told.isEmpty() || player.Now.IsOpening)
        return;
    TellChanges();
    CorrectClocks();
}

void TDesktopPlayer::TellChanges()
{
    if (!bus || told.isEmpty() || player.Now.IsOpening) // what is on its way has no title yet
        return;
    FindCover();
    const QVariantMap now = Properties(playerInterface);
    QVariantMap changed;
    for (auto each = now.begin(); each != now.end(); ++each) {
        if (each.key() != u"Position" && told.value(each.key()) != each.value()) // nobody is told that time goes by
            changed.insert(each.key(), each.value());
    }
    if (changed.isEmpty())
        return;
    const bool isOther = ItemIn(now) != ItemIn(std::exchange(told, now));
    Tell(propertiesInterface, "PropertiesChanged", { playerInterface, changed, QStringList() });
    if (isOther) // else it would be taken to play from its start
        TellPlace(player.Playback->GetMediaPosition());
}

// A disc's own program leaps to chapters and out of menus, and a slow server lets a film wait. While a seek is under
// way, the place before it may still be named for a moment.
void TDesktopPlayer::CorrectClocks()
{
    if (player.Now.IsRunning)
        shown += sinceShown.nsecsElapsed() / nanosecondsOfUnit * player.Now.Rate / 1000;
    sinceShown.start();
    const Time position = player.Playback->GetMediaPosition();
    const bool isOff = std::abs(position - shown) > second;
    if (std::exchange(wasOff, isOff) && isOff)
        TellPlace(position);
}

void TDesktopPlayer::TellPlace(Time position)
{
    shown = position;
    sinceShown.start();
    wasOff = false;
    Tell(playerInterface, "Seeked", { qlonglong(position / unitsOfMicrosecond) });
}

void TDesktopPlayer::Tell(const QString& interface, const QString& signal, const QVariantList& arguments)
{
    QDBusMessage news = QDBusMessage::createSignal(path, interface, signal);
    news.setArguments(arguments);
    bus->send(news);
}

void TDesktopPlayer::ItemOpened()
{
    item++;
    soughtCover = false;
    cover.reset();
}

void TDesktopPlayer::Seeks(Time position)
{
    if (bus && !told.isEmpty())
        TellPlace(position - player.Playback->RangeStart());
}

// Programs are told where its file is. For one that nobody asks about it isn't looked for.
void TDesktopPlayer::FindCover()
{
    if (!isAsked || !HasTitle() || !player.Now.ShowsCover || std::exchange(soughtCover, true))
        return;
    const auto unpack = [name = player.Now.FileName] {
        QFile song;
        const QByteArray picture = OpenFile(song, name, QIODevice::ReadOnly) ? ReadCover(song) : QByteArray();
        const auto file = std::make_shared<QTemporaryFile>();
        const bool isThere =
            !picture.isEmpty() && file->open() && file->write(picture) == picture.size() && file->flush();
        return isThere ? file : nullptr;
    };
    RunInBackground(this, unpack, [this, of = item](const std::shared_ptr<QTemporaryFile>& found) {
        if (of != item)
            return;
        cover = found;
        TellChanges();
    });
}

// ---- what it shows and does -----------------------------------------------------------------------

bool TDesktopPlayer::IsControlled() const { return player.Options<TCommandOptions>().UseMultimediaKeyBoard; }

bool TDesktopPlayer::HasTitle() const { return player.Options<TMessageOptions>().ShowMsnNowPlaying; }

bool TDesktopPlayer::CanSeek() const { return IsControlled() && player.Now.CanSeek; }

// Another part of the same file is another item.
QString TDesktopPlayer::ItemPath() const
{
    return QStringLiteral("/vantorel/item%1/%2").arg(item).arg(player.Playback->RangeStart());
}

QVariantMap TDesktopPlayer::Metadata() const
{
    const TNowPlaying& now = player.Now;
    if (now.FileName.isEmpty())
        return {};
    QVariantMap facts { { "mpris:trackid", QVariant::fromValue(QDBusObjectPath(ItemPath())) } };
    if (const Time length = player.Playback->GetMediaDuration(); length > 0)
        facts.insert("mpris:length", qlonglong(length / unitsOfMicrosecond));
    if (!HasTitle())
        return facts;
    const TMediaTags tags = now.Tags.value_or(TMediaTags());
    QString title = WithoutNumber(now.Title);
    const bool isPart = player.Playback->HasRange(); // of an album, whose title is in the tags
    if (isPart || title.contains(tags.Title)) {      // else it was given by a station, a list or a person
        const QString start = tags.Artist + " - ";
        if (!isPart && !tags.Title.isEmpty())
            title = tags.Title;
        else if (!tags.Artist.isEmpty() && title.startsWith(start))
            title.remove(0, start.size());
        if (!tags.Artist.isEmpty())
            facts.insert("xesam:artist", QStringList(tags.Artist));
        if (!tags.Album.isEmpty())
            facts.insert("xesam:album", tags.Album);
    }
    facts.insert("xesam:title", title);
    if (cover)
        facts.insert("mpris:artUrl", QUrl::fromLocalFile(cover->fileName()).toString(QUrl::FullyEncoded));
    return facts;
}

QVariantMap TDesktopPlayer::Properties(const QString& interface) const
{
    if (interface == root)
        return { { "Identity", "The Vantorel" }, { "DesktopEntry", "vantorel" }, { "CanQuit", false },
            { "CanRaise", true }, { "HasTrackList", false },
            { "SupportedUriSchemes", QStringList { "file", "http", "https", "rtsp", "mms" } },
            { "SupportedMimeTypes", QString(commonTypes).split(u' ') } };

    const TNowPlaying& now = player.Now;
    const bool isControlled = IsControlled();
    const double rate = now.Rate / 1000.0;
    QVariantMap all {
        { "PlaybackStatus",
            now.IsRunning      ? "Playing"
                : now.IsPaused ? "Paused"
                               : "Stopped" },
        { "Rate", rate },
        { "MinimumRate", rate },
        { "MaximumRate", rate },
        { "Shuffle", player.Playback->GetDirPlayMode() == TPlayback::PlayRandom },
        { "LoopStatus", LoopStatus(*player.Playback) },
        { "Metadata", Metadata() },
        { "Position", qlonglong(player.Playback->GetMediaPosition() / unitsOfMicrosecond) },
        { "CanSeek", CanSeek() },
        { "CanControl", isControlled },
        { "Volume", player.Playback->Options.VolumeLevel / 100.0 },
    };
    for (const char* name : { "CanGoNext", "CanGoPrevious", "CanPlay", "CanPause" })
        all.insert(name, isControlled);
    return all;
}

// Presses the buttons that plug-ins press too. One of them plays and pauses.
bool TDesktopPlayer::Run(const QString& method)
{
    enum { Previous = 40044, PlayPause = 40046, Stop = 40047, Next = 40048 };
    const TNowPlaying& now = player.Now;
    const struct {
        const char* Method;
        int Button;
        bool IsSo; // already
    } methods[] = {
        { "Play", PlayPause, now.IsRunning }, { "Pause", PlayPause, !now.IsRunning }, { "PlayPause", PlayPause, false },
        { "Stop", Stop, false }, // an opening ends too
        { "Next", Next, false }, { "Previous", Previous, false },
        { "Quit", {}, true }, // it says that it can't, so this is no error
    };
    for (const auto& each : methods) {
        if (method != QLatin1String(each.Method))
            continue;
        if (!each.IsSo && IsControlled())
            TErrand::Run([&] { player.PlugIns->Messages->Send(VTL_COMMAND, each.Button, 0); }, [](const QString&) {});
        return true;
    }
    return false;
}

void TDesktopPlayer::Seek(Time by)
{
    if (!CanSeek())
        return;
    TPlayback& playback = *player.Playback;
    const Time to = playback.GetMediaPosition() + by, length = playback.GetMediaDuration();
    if (length > 0 && to > length)
        Run("Next");
    else
        playback.SeekBy(by, exactly);
}

// A position that was meant for the item before comes too late.
void TDesktopPlayer::SetPosition(const QString& of, Time position)
{
    const Time length = player.Playback->GetMediaDuration();
    if (CanSeek() && of == ItemPath() && position >= 0 && (length == 0 || position <= length))
        player.Playback->SeekTo(position, exactly);
}

void TDesktopPlayer::OpenAddress(const QString& address)
{
    if (IsControlled())
        player.Queue->Open({ { NameFromElsewhere(address, "/") } });
}

bool TDesktopPlayer::Set(const QString& property, const QVariant& value)
{
    if (property == u"Volume" && IsControlled())
        player.Commands->Answer(VolumeQuery, qRound(std::clamp(value.toDouble(), 0.0, 1.0) * 100));
    else if (property == u"Shuffle" && IsControlled())
        SetShuffle(*player.Playback, value.toBool());
    else if (property == u"LoopStatus" && IsControlled())
        SetLoopStatus(*player.Playback, value.toString());
    else
        return false;
    TellChanges();
    return true;
}

// Nothing lasts longer, and sums of such times fit.
static Time FromMicroseconds(const QVariant& value)
{
    constexpr qlonglong most = std::numeric_limits<Time>::max() / unitsOfMicrosecond / 4;
    return std::clamp(value.toLongLong(), -most, most) * unitsOfMicrosecond;
}

bool TDesktopPlayer::handleMessage(const QDBusMessage& message, const QDBusConnection& connection)
{
    const QVariantList arguments = message.arguments();
    const QString of = arguments.value(0).toString(), name = arguments.value(1).toString(), method = message.member();
    isAsked = true;
    if (message.interface() != propertiesInterface) {
        if (method == u"Seek")
            Seek(FromMicroseconds(arguments.value(0)));
        else if (method == u"SetPosition")
            SetPosition(arguments.value(0).value<QDBusObjectPath>().path(), FromMicroseconds(arguments.value(1)));
        else if (method == u"Raise")
            player.Host->ShowWindow();
        else if (method == u"OpenUri")
            OpenAddress(arguments.value(0).toString());
        else if (!Run(method))
            return false;
        connection.send(message.createReply());
    } else if (method == u"GetAll") {
        connection.send(message.createReply(Properties(of)));
    } else if (method == u"Get") {
        const QVariantMap all = Properties(of);
        if (!all.contains(name))
            return false;
        connection.send(message.createReply(QVariant::fromValue(QDBusVariant(all.value(name)))));
    } else if (method == u"Set" && Set(name, arguments.value(2).value<QDBusVariant>().variant())) {
        connection.send(message.createReply());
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
<method name="Stop"/><method name="Seek"><arg name="Offset" type="x" direction="in"/></method>
<method name="SetPosition"><arg name="TrackId" type="o" direction="in"/><arg name="Position" type="x" direction="in"/></method>
<method name="OpenUri"><arg name="Uri" type="s" direction="in"/></method>
<signal name="Seeked"><arg name="Position" type="x"/></signal>
<property name="PlaybackStatus" type="s" access="read"/><property name="Metadata" type="a{sv}" access="read"/>
<property name="Rate" type="d" access="read"/><property name="MinimumRate" type="d" access="read"/>
<property name="MaximumRate" type="d" access="read"/><property name="Shuffle" type="b" access="readwrite"/>
<property name="LoopStatus" type="s" access="readwrite"/>
<property name="Volume" type="d" access="readwrite"/><property name="Position" type="x" access="read"/>
<property name="CanControl" type="b" access="read"/><property name="CanSeek" type="b" access="read"/>
<property name="CanPlay" type="b" access="read"/><property name="CanPause" type="b" access="read"/>
<property name="CanGoNext" type="b" access="read"/><property name="CanGoPrevious" type="b" access="read"/>
</interface>)";
}
