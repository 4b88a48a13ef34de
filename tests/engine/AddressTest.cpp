// What stands behind an address, asked of a small server.
#include "Bench.h"

#include "engine/GraphReport.h"
#include "engine/OpenJob.h"
#include "engine/OpenRoutes.h"
#include "engine/ServerCertificate.h"
#include "engine/UrlKind.h"
#include "platform/filters/AddressReader.h"
#include "platform/filters/Container.h"
#include "playlist/Albums.h"

// Answers "/radio" like a station of the old kind, and everything else with a file: "/film/..." from any place in it,
// "/stall/..." with its start, and then it keeps whoever asks waiting, as "/plain/..." does, which gives no parts.
// "/steady/..." gives none either, and takes three seconds. "/slow/..." sends 50 KB a second. "/live/..." sends 64 KB
// at once, as stations do, and then nothing. "/camera/..." sends two pictures twice a second. "/counted/..." refuses
// the second and third who ask, like a service that allows one connection and still counts the first.
// "/to/ADDRESS" leads there, and "/locked/FILE" wants a login. With a file's name it shows that certificate. It notes
// who logs in, and is also the proxy of "films.example".
static const char* const server = R"(
import gzip, http.server, itertools, os, re, ssl, sys, time
visits = itertools.count(1)
class Answer(http.server.SimpleHTTPRequestHandler):
    def log_message(self, *args): pass
    def do_GET(self):
        self.path = re.sub('^http://films.example(:80)?', '', self.path)
        open('requests', 'a').write('%s\n' % self.server.server_port)
        if 'Authorization' in self.headers:
            open('logins', 'a').write('%s\n' % self.server.server_port)
        if self.path.startswith('/to/'):
            self.send_response(302)
            self.send_header('Location', self.path[4:])
            self.end_headers()
        elif self.path.startswith('/locked/') and 'Authorization' not in self.headers:
            self.send_response(401)
            self.send_header('WWW-Authenticate', 'Basic realm="Films"')
            self.send_header('Content-Length', '0')
            self.end_headers()
        elif self.path == '/radio':
            self.wfile.write(b'ICY 200 OK\r\nicy-br:128\r\n\r\n' + bytes([255, 251, 0, 0]) * 1000)
            self.close_connection = True
        elif self.path in ('/asf', '/list'):
            self.send_response(200)
            self.send_header('Content-Type', 'video/x-ms-asf' if self.path == '/asf' else 'audio/x-scpls')
            self.end_headers()
            self.wfile.write(b'<ref href="http://host/film.wmv"/>')
        elif self.path.startswith('/counted/') and next(visits) in (2, 3):
            self.send_error(403)
        elif self.path.startswith(('/endless/', '/station/', '/counted/')): # nobody knows how long it is
            self.send_response(200)
            if self.path.startswith('/station/'):
                self.send_header('icy-name', 'Radio')
            if self.path.startswith('/endless/channel'):
                self.send_header('Accept-Ranges', 'bytes')
            self.end_headers()
            self.wfile.write(open(os.path.basename(self.path), 'rb').read())
            self.close_connection = True
        elif self.path.startswith('/camera/'):
            self.send_response(200)
            self.send_header('Content-Type', 'multipart/x-mixed-replace; boundary=next')
            self.end_headers()
            picture = open(os.path.basename(self.path), 'rb').read()
            while True:
                for pause in 0.01, 0.5:
                    self.wfile.write(b'--next\r\nContent-Type: image/jpeg\r\n\r\n' + picture + b'\r\n')
                    time.sleep(pause)
        elif self.path.startswith('/packed/'):
            packed = gzip.compress(open(os.path.basename(self.path), 'rb').read())
            self.send_response(200)
            self.send_header('Content-Encoding', 'gzip')
            self.send_header('Content-Length', str(len(packed)))
            self.end_headers()
            self.wfile.write(packed)
        elif self.path.startswith('/live/'):
            self.send_response(200)
            self.send_header('Content-Type', 'audio/mpeg')
            self.end_headers()
            self.wfile.write(open(os.path.basename(self.path), 'rb').read(65536))
            time.sleep(60)
        elif self.path.startswith(('/film/', '/stall/', '/plain/', '/steady/', '/slow/')):
            name = os.path.basename(self.path).split('?')[0]
            data = open(name, 'rb').read() if os.path.exists(name) else b''
            start = int((re.findall('bytes=([0-9]+)', self.headers.get('Range', '')) or [0])[0])
            if self.path.startswith(('/plain/', '/steady/')):
                start = 0
                self.send_response(200)
            else:
                self.send_response(206)
                self.send_header('Content-Range', 'bytes %d-%d/%d' % (start, len(data) - 1, len(data)))
            self.send_header('Content-Length', str(len(data) - start))
            self.end_headers()
            if self.path.startswith('/steady/'):
                for part in range(30):
                    self.wfile.write(data[len(data) * part // 30:len(data) * (part + 1) // 30])
                    time.sleep(0.1)
                return
            if self.path.startswith('/slow/'):
                for at in range(start, len(data), 5000):
                    self.wfile.write(data[at:at + 5000])
                    time.sleep(0.1)
                return
            stalls = not self.path.startswith('/film/')
            self.wfile.write(data[start:len(data) // 2 if stalls else None])
            time.sleep(60 if stalls else 0)
        else:
            super().do_GET()
http.server.ThreadingHTTPServer.allow_reuse_address = True
server = http.server.ThreadingHTTPServer(('127.0.0.1', int((sys.argv[2:] or [0])[0])), Answer)
if len(sys.argv) > 1:
    context = ssl.SSLContext(ssl.PROTOCOL_TLS_SERVER)
    context.load_cert_chain(sys.argv[1])
    server.socket = context.wrap_socket(server.socket, server_side=True)
print(server.server_port, flush=True)
server.serve_forever()
)";

class Address : public testing::Test {
protected:
    struct Server {
        explicit Server(const QString& certificate = {}, const QString& port = "0")
        {
            process.setWorkingDirectory(Folder());
            process.start("python3",
                QStringList { "-c", server }
                    + (certificate.isEmpty() ? QStringList() : QStringList { certificate, port }));
            EXPECT_TRUE(process.waitForReadyRead(20000));
            const char* const scheme = certificate.isEmpty() ? "http" : "https";
            Host = scheme + QString("://127.0.0.1:") + QString::fromLatin1(process.readLine().trimmed());
        }
        ~Server()
        {
            process.kill();
            process.waitForFinished();
        }

        QString Port() const { return Host.section(':', -1); }
        QString WithLogin() const { return QString(Host).replace("//", "//me:secret@"); }
        bool GotLogin() const { return IsIn("/logins"); }
        bool GotRequest() const { return IsIn("/requests"); }

        QString Host;

    private:
        bool IsIn(const char* name) const
        {
            QFile notes(Folder() + name);
            return notes.open(QIODevice::ReadOnly) && notes.readAll().contains(Port().toLatin1());
        }

        QProcess process;
    };

    static QString Certificate(const QString& name, const QString& subject = "/CN=home")
    {
        Shell(QStringLiteral("cd '%1' && openssl req -x509 -newkey ec -pkeyopt ec_paramgen_curve:prime256v1 -nodes "
                             "-keyout %2 -out %2.crt -subj %3 2>/dev/null && cat %2.crt >> %2")
                  .arg(Folder(), name, subject));
        return name;
    }

    // A certificate that ended in 2020.
    static QString OldCertificate(const QString& name)
    {
        Text("old.cnf",
            "[ca]\ndefault_ca=old\n[old]\ndatabase=old.txt\nnew_certs_dir=.\nrand_serial=yes\ndefault_md=sha256\n"
            "policy=names\n[names]\ncommonName=supplied\n");
        Text("old.txt", {});
        Shell(QStringLiteral("cd '%1' && openssl req -new -newkey ec -pkeyopt ec_paramgen_curve:prime256v1 -nodes "
                             "-keyout %2 -out old.csr -subj /CN=home 2>/dev/null && openssl ca -batch -selfsign "
                             "-config old.cnf -keyfile %2 -in old.csr -startdate 20200101000000Z -enddate "
                             "20210101000000Z -notext -out old.crt 2>/dev/null && cat old.crt >> %2")
                  .arg(Folder(), name));
        return name;
    }

    const Server plain;
    const QString host = plain.Host;
};

TEST_F(Address, IsKnownByItsFirstBytes)
{
    Text("my music.m3u", "song.mp3\n");
    Text("to-list.pls", (host + "/music.pls\n").toLatin1());
    Text("music.pls", "[playlist]\nFile1=song.mp3\n");
    Text("circle.pls", (host + "/circle.pls").toLatin1());
    Text("two-lines.pls", "http://host/a.pls\nhttp://host/b.pls");
    Text("local.pls", "file:///etc/passwd.pls");

    EXPECT_EQ(ExamineAddress(host + "/my music.m3u", ".M3U").Text, "song.mp3\n");
    const TUrlKind list = ExamineAddress(host + "/to-list.pls", ".PLS");
    EXPECT_EQ(list.Url, host + "/music.pls");
    EXPECT_TRUE(list.Text.startsWith("[playlist]"));
    EXPECT_EQ(ExamineAddress(host + "/circle.pls", ".PLS").Url, host + "/circle.pls"); // and it ends
    for (const char* name : { "/two-lines.pls", "/local.pls" })
        EXPECT_EQ(ExamineAddress(host + name, ".PLS").Url, host + name);
    EXPECT_EQ(ExamineAddress(host + "/asf", "").Extension, ".ASX");
    EXPECT_EQ(ExamineAddress(host + "/list", "").Extension, ".PLS");

    Text("texas.m3u", "asx-radio.mp3\n");
    EXPECT_EQ(ExamineAddress(host + "/texas.m3u", ".M3U").Extension, ".M3U");

    const TUrlKind packed = ExamineAddress(host + "/packed/texas.m3u", ".M3U"); // though nobody has asked for that
    EXPECT_EQ(packed.Text, "asx-radio.mp3\n");
    const TUrlKind radio = ExamineAddress(host + "/radio", "");
    EXPECT_TRUE(radio.UrlChecked && radio.UrlIcyResponse && radio.UrlIcyBitRate && radio.Text.isEmpty());
    EXPECT_EQ(radio.Server->BitRate, 128);
    const TUrlKind film = ExamineAddress(host + "/" + Film("short.avi", 2).section('/', -1), ".AVI");
    EXPECT_TRUE(film.UrlAviStream && film.UrlContentLength > 1000 && film.Text.isEmpty());
    EXPECT_FALSE(ExamineAddress(host + "/packed/short.avi", ".AVI").UrlAviStream); // nobody could seek there
    EXPECT_FALSE(ExamineAddress(host + "/gone", "").UrlChecked);
}

TEST_F(Address, OfAListBringsItsEntries)
{
    Text("web.m3u",
        "#EXTINF:1,Here\nhere.mp3\nfile:///etc/passwd\n" + QByteArray(600'000, '#') + "\nhttp://host/there.mp3\n");
    Bench bench;
    bench.Opening->OpenAddress(host + "/web.m3u");
    ASSERT_TRUE(bench.Until([&] { return bench.List.Count() == 2; }));
    EXPECT_EQ(bench.List.GetEntryFileName(0), host + "/here.mp3");
    EXPECT_EQ(bench.List.GetEntryTitle(0), "Here");
    EXPECT_EQ(bench.List.GetEntryFileName(1), "http://host/there.mp3");
}

// The address behind it may be another tomorrow.
TEST_F(Address, OfAStationStaysInItsList)
{
    const QString song = Media("song.ogg", "-f lavfi -i sine=d=60").section('/', -1), station = host + "/listen.pls";
    Text("listen.pls", "[playlist]\nFile1=" + song.toUtf8() + "\nTitle1=Server 7\n");
    Bench bench;
    TAlbums albums(bench.List, bench.Settings);
    bench.Player.Albums = &albums;
    albums.NewAlbum("Radio", {});
    bench.List.AddEntry({ station, "My station" });
    bench.Opening->PlayEntry(station);
    ASSERT_TRUE(bench.Plays(host + "/" + song));
    EXPECT_TRUE(bench.Title.contains("My station")) << bench.Title.toStdString();
    albums.SaveAlbum();
    EXPECT_EQ(TAlbumStore(bench.Settings).ReadEntries("Radio").at(0).FileName, station);
    albums.ReloadAlbum();
    EXPECT_EQ(bench.List.GetCurrentIndex(), 0);

    bench.Opening->CloseMedia();
    bench.List.SetEntries({ { station } }); // at the next start
    bench.List.RememberPlayedFile({});
    EXPECT_TRUE(PlayLastFile(bench.Player));
    EXPECT_TRUE(bench.Plays(host + "/" + song));
    EXPECT_EQ(albums.AlbumName(), "Radio");
}

// What a list names lies beside the place where redirects ended.
TEST_F(Address, OfAListMayLeadElsewhere)
{
    Shell("mkdir -p '" + Folder() + "/lists'");
    Text("lists/web.m3u", "here.mp3\nthere.mp3\n");
    Media("lists/film.mpd", "-f lavfi -i testsrc=s=64x48:r=25:d=4 -g 25 -c:v libx264 -f dash -seg_duration 2");
    Bench bench;
    bench.Opening->OpenAddress(host + "/to//lists/web.m3u");
    ASSERT_TRUE(bench.Until([&] { return bench.List.Count() == 2; }));
    EXPECT_EQ(bench.List.GetEntryFileName(0), host + "/lists/here.mp3");
    bench.Opening->PlayEntry(host + "/to//lists/film.mpd");
    EXPECT_TRUE(bench.Plays(host + "/to//lists/film.mpd")) << bench.Reports.join(' ').toStdString();
}

// Neither its name nor its type tells what it is, and its list begins with a long remark.
TEST_F(Address, OfAFilmInPiecesMayBeAnything)
{
    Media("pieces.m3u8", "-f lavfi -i testsrc=s=64x48:r=25:d=4 -c:v libx264 -f hls");
    Shell("cd '" + Folder() + "' && sed '1a #" + QString(3000, 'a') + "' pieces.m3u8 > watch");
    Bench bench;
    bench.Opening->PlayEntry(host + "/watch");
    EXPECT_TRUE(bench.Plays(host + "/watch")) << bench.Reports.join(' ').toStdString();
}

TEST_F(Address, KeepsItsLoginWhereItsServerLeadsOn)
{
    Shell("mkdir -p '" + Folder() + "/locked'");
    Media("locked/short.mkv", "-f lavfi -i testsrc=s=64x48:r=25:d=4 -c:v libx264");
    Media("locked/pieces.m3u8", "-f lavfi -i testsrc=s=64x48:r=25:d=4 -c:v libx264 -f hls");
    Bench bench;
    for (const char* name : { "short.mkv", "pieces.m3u8" }) {
        const QString film = QString(host).replace("//", "//me:secret@") + "/to/" + host + "/locked/" + name;
        bench.Opening->PlayEntry(film);
        EXPECT_TRUE(bench.Plays(film)) << name << bench.Reports.join(' ').toStdString();
    }
}

TEST_F(Address, OfAFilmPlaysAndSeeks)
{
    const QString film = host + "/film/" + Film("web.mkv", 60).section('/', -1);
    Bench bench;
    bench.Opening->OpenAddress(film);
    ASSERT_TRUE(bench.Plays(film));
    EXPECT_TRUE(bench.IsAtLeast(second / 2));
    bench.Playback->SeekTo(45 * second, { true, false });
    EXPECT_TRUE(bench.IsAtLeast(45 * second + second / 2));
    EXPECT_EQ(bench.Playback->GetMediaDuration() / second, 60);
}

TEST_F(Address, OfAWindowsMediaServerMayHaveAPlainFile)
{
    Film("web.wmv", 10);
    Shell("cd '" + Folder() + "' && mkdir -p locked && cp web.wmv locked");
    Bench bench;
    for (const QString& place : { host + "/film", plain.WithLogin() + "/locked" }) {
        const QString film = "mms" + place.sliced(4) + "/web.wmv";
        bench.Opening->OpenAddress(film);
        ASSERT_TRUE(bench.Plays(film)) << bench.Reports.join(' ').toStdString();
        EXPECT_TRUE(bench.IsAtLeast(second / 2));
    }
}

TEST_F(Address, MayNameTheProxyBefore)
{
    const QString name = Film("web.mkv", 60).section('/', -1);
    const QString film = "http_proxy" + host.sliced(4) + "/http://films.example/film/" + name;
    Bench bench;
    bench.Opening->PlayEntry(film);
    ASSERT_TRUE(bench.Plays(film)) << bench.Reports.join(' ').toStdString();
    bench.Playback->SeekTo(50 * second, { true, false });
    EXPECT_TRUE(bench.IsAtLeast(50 * second));
}

TEST_F(Address, OfASongWithoutALengthEndsWithIt)
{
    Media("short.ogg", "-f lavfi -i sine=d=2 -c:a flac");
    Bench bench;
    bench.Opening->PlayEntry(host + "/endless/short.ogg");
    ASSERT_TRUE(bench.Plays(host + "/endless/short.ogg"));
    EXPECT_TRUE(bench.Until([&] { return bench.Player.Now.FileName.isEmpty(); }));
    EXPECT_EQ(bench.Problems.join(' '), "");
}

TEST_F(Address, OfAChannelIsAskedForAgainWhileTheServiceCountsTheLook)
{
    Media("channel.ts", "-f lavfi -i testsrc=s=64x48:r=25:d=9 -c:v libx264");
    Bench bench;
    bench.Opening->PlayEntry(host + "/counted/channel.ts");
    EXPECT_TRUE(bench.Plays(host + "/counted/channel.ts")) << bench.Reports.join(' ').toStdString();
}

// It is joined at 54 seconds.
TEST_F(Address, OfAMatchOnTheAirLeadsBackBehindWhereItWasJoined)
{
    Media(
        "match.m3u8", "-f lavfi -i testsrc=s=64x48:r=25:d=60 -c:v libx264 -g 50 -hls_time 2 -hls_playlist_type event");
    Shell("sed -i /ENDLIST/d '" + Folder() + "/match.m3u8'");
    Bench bench;
    bench.Opening->PlayEntry(host + "/match.m3u8");
    ASSERT_TRUE(bench.Plays(host + "/match.m3u8") && bench.IsAtLeast(second / 2));
    bench.Playback->SeekBy(-30 * second, { true, false });
    EXPECT_TRUE(bench.IsAtLeast(10 * second));
    EXPECT_NEAR(double(bench.Playback->GetMediaPosition()) / second, 25, 4);
}

// From servers with and without parts of files, and from stations, whose entries aren't called after one song.
TEST_F(Address, OfASongIsCalledByItsTags)
{
    const QString song = "-f lavfi -i sine=d=9 -metadata title=Song -metadata artist=Band ";
    Media("tagged.mp3", song);
    Media("tagged.ogg", song + "-c:a libvorbis");
    Media("tagged.flac", song);
    Media("bare.ogg", "-f lavfi -i sine=d=9 -c:a libvorbis");
    Bench bench;
    for (const auto& [address, title] : {
             std::pair("/film/tagged.mp3", "Band - Song"),
             std::pair("/film/tagged.ogg", "Band - Song"),
             std::pair("/tagged.flac", "Band - Song"),
             std::pair("/station/tagged.ogg", "Band - Song"),
             std::pair("/station/bare.ogg", "Radio"),
         }) {
        bench.List.AddEntry({ host + address });
        bench.Opening->PlayEntry(host + address);
        ASSERT_TRUE(bench.Plays(host + address)) << address;
        EXPECT_TRUE(bench.Until([&] { return bench.Title.endsWith(title); })) << address << bench.Title.toStdString();
        const QString entry = bench.List.GetTitleOfFile(host + address);
        EXPECT_EQ(entry == title, !QString(address).startsWith("/station/")) << address << entry.toStdString();
    }
}

// One of them sends AAC under the same type.
TEST_F(Address, OfASecureStationPlaysWithWhatItSendsAtOnce)
{
    // It begins within a frame, and as XML does. The first 8 KB of this noise look like another format, too.
    Media("whole.mp3", "-f lavfi -i anoisesrc=d=9:seed=286 -b:a 128k -id3v2_version 0 -write_xing 0");
    Shell("cd '" + Folder() + "' && (printf '<'; tail -c +1001 whole.mp3) > within.mp3");
    Media("station.aac", "-f lavfi -i anoisesrc=d=9 -b:a 128k");
    const Server secure(Certificate("home.pem"));
    TServerCertificate::Prompt = [](const QString&, const std::function<void(bool)>& then) { then(true); };
    Bench bench;
    for (const char* name : { "/live/within.mp3", "/live/station.aac" }) {
        constexpr int patience = 15000; // after which a silent server is given up by who waits for more
        const auto plays = [&] {
            const TNowPlaying& now = bench.Player.Now;
            return now.IsRunning && now.FileName == secure.Host + name
                && bench.Playback->GetMediaPosition() >= second / 2;
        };
        bench.Opening->PlayEntry(secure.Host + name);
        EXPECT_TRUE(bench.Until(plays, patience)) << name << bench.Reports.join(' ').toStdString();
    }
    TServerCertificate::Prompt = {};
}

TEST_F(Address, OfAStationPlaysAtTheSpeedAtWhichItIsSent)
{
    Media("podcast.mp3", "-f lavfi -i sine=d=60");
    Bench bench;
    bench.Playback->ChangePlaybackRate(500);
    for (const auto& [address, rate] : { std::pair("/plain/podcast.mp3", 1500), std::pair("/station/podcast.mp3", 1000),
             std::pair("/film/podcast.mp3", 1500) }) {
        bench.Opening->PlayEntry(host + address);
        ASSERT_TRUE(bench.Plays(host + address)) << address;
        EXPECT_EQ(bench.Player.Now.Rate, rate) << address;
    }
}

TEST_F(Address, ThatStallsHoldsUpNobody)
{
    const QString local = Film("web.mkv", 60), film = host + "/stall/web.mkv";
    Bench bench;
    bench.Opening->PlayEntry(film);
    ASSERT_TRUE(bench.Plays(film));
    bench.Playback->SeekTo(50 * second, { true, false }); // what the server doesn't send
    EXPECT_TRUE(bench.Until([&] { return bench.Title.startsWith("Buffering"); }))
        << bench.Title.toStdString() << bench.Problems.join(' ').toStdString() << bench.Playback->GetMediaPosition();
    QElapsedTimer timer;
    timer.start();
    bench.Opening->PlayEntry(local);
    EXPECT_TRUE(bench.Plays(local) && bench.IsAtLeast(second / 2));
    EXPECT_LT(timer.elapsed(), 30'000);
}

// Half of it has come, and the message of the seek named a place in the other half.
TEST_F(Address, SaysWhereAnArrivingFilmGoesOn)
{
    Media("plain.mp4", "-i '" + Film("plain.mkv", 60) + "' -c copy -movflags faststart");
    for (const char* name : { "plain.mkv", "plain.mp4" }) {
        const QString film = host + "/plain/" + name;
        Bench bench;
        bench.Opening->PlayEntry(film);
        ASSERT_TRUE(bench.Plays(film));
        for (const auto& [target, isThere] : { std::pair(10, true), std::pair(27, true), std::pair(50, false) }) {
            bench.Messages.clear();
            bench.Playback->SeekTo(target * second, { true, false });
            EXPECT_TRUE(bench.Playback->PositionTitleText().contains(QString("00:00:%1").arg(target)));
            EXPECT_TRUE(bench.Playback->Graph()->Settle()) << name;
            bench.Playback->CheckPosition();
            EXPECT_EQ(bench.Messages.join(' ').contains("00:00:2"), !isThere) << bench.Messages.join(' ').toStdString();
        }
        EXPECT_GE(bench.Playback->GetMediaPosition(), 27 * second) << name; // a step forward doesn't lead back
    }
}

TEST_F(Address, IsSoughtWhereItComesToSoon)
{
    Media("steady.mp4", "-i '" + Film("steady.mkv", 60) + "' -c copy -movflags faststart");
    for (const char* name : { "steady.mkv", "steady.mp4" }) {
        const QString film = host + "/steady/" + name;
        Bench bench;
        bench.Opening->PlayEntry(film);
        ASSERT_TRUE(bench.Plays(film));
        bench.Playback->SeekTo(50 * second);
        EXPECT_TRUE(bench.Playback->Graph()->Settle()) << name;
        EXPECT_NEAR(double(bench.Playback->GetMediaPosition()) / second, 50, 1) << name;
    }
}

// Such a server can't be asked for the film's end, where its length would stand.
TEST_F(Address, OfAFilmWithoutALengthGoesOnWhereItWasLeft)
{
    Media("steady.ts", "-i '" + Film("steady.mkv", 60) + "' -c copy");
    const QString film = host + "/steady/steady.ts";
    Bench bench([](TSettingsKey area) { area.WriteBool("SaveFilePosition", true); });
    bench.Opening->PlayEntry(film);
    ASSERT_TRUE(bench.Plays(film) && bench.IsAtLeast(second / 2));
    bench.Playback->SeekTo(40 * second, { true, false });
    ASSERT_TRUE(bench.IsAtLeast(40 * second));
    bench.Opening->EnterIdleState();
    bench.Opening->PlayEntry(film);
    ASSERT_TRUE(bench.Plays(film));
    EXPECT_TRUE(bench.Playback->Graph()->Settle());
    EXPECT_GE(bench.Playback->GetMediaPosition(), 38 * second);
}

// Its frames don't say their times. The player's own parser has one of these, the machine's reader the others.
TEST_F(Address, OfALongSongIsSoughtWithoutAllThatComesBefore)
{
    Media("long.mp3", "-f lavfi -i sine=d=300 -b:a 320k");
    Media("plain.mp3", "-f lavfi -i sine=d=300 -b:a 64k -id3v2_version 0");
    const Server home(Certificate("home.pem"));
    TServerCertificate::Prompt = [](const QString&, const std::function<void(bool)>& then) { then(true); };
    for (const QString& song : { host + "/slow/long.mp3", host + "/slow/plain.mp3", home.Host + "/slow/long.mp3" }) {
        Bench bench;
        bench.Opening->PlayEntry(song);
        ASSERT_TRUE(bench.Plays(song));
        QElapsedTimer timer;
        timer.start();
        bench.Playback->SeekTo(250 * second);
        EXPECT_TRUE(bench.IsAtLeast(251 * second)) << song.toStdString();
        EXPECT_LT(timer.elapsed(), 20'000) << song.toStdString();
    }
    TServerCertificate::Prompt = {};
}

// Half of it has come.
TEST_F(Address, TellsTheRateOfTheWholeSong)
{
    const QString song = Media("noise.flac", "-f lavfi -i anoisesrc=d=30:r=44100:a=0.5"),
                  address = host + "/stall/noise.flac";
    Bench bench;
    bench.Opening->PlayEntry(address);
    ASSERT_TRUE(bench.Plays(address));
    EXPECT_NEAR(bench.Player.Now.Sound.BitRate, double(QFile(song).size()) * 8 / 30'000, 2);
}

TEST_F(Address, HasItsSubtitlesBesideIt)
{
    Film("subtitled.mkv", 9);
    Film("bare.mkv", 9);
    Text("subtitled.smi", "<SAMI><SYNC Start=1>beside");
    const QString chosen = Text("chosen.srt", "1\n00:00:01,000 --> 00:00:02,000\na\n");
    Bench bench;
    const auto shows = [&](const QString& film, const QString& subtitle) {
        bench.Opening->PlayEntry(film);
        return bench.Plays(film)
            && bench.Until([&] { return bench.Subtitles->GetSubtitleTrack()->FileName == subtitle; });
    };
    EXPECT_TRUE(shows(host + "/film/subtitled.mkv", host + "/film/subtitled.smi"));
    EXPECT_TRUE(shows(host + "/film/subtitled.mkv?key=1", host + "/film/subtitled.smi"));
    Film("other.mkv", 9);
    Text("other.srt", "1\n00:00:01,000 --> 00:00:02,000\na\n");
    EXPECT_TRUE(shows(host + "/film/other.mkv", host + "/film/other.srt"));
    Media("unmeasured.m1v", "-f lavfi -i testsrc=s=160x120:d=9"); // it doesn't say how long it is
    Text("unmeasured.srt", "1\n00:00:01,000 --> 00:00:02,000\na\n");
    const Server secure(Certificate("films.pem"));
    TServerCertificate::Prompt = [](const QString&, const std::function<void(bool)>& then) { then(true); };
    for (const QString& from : { host, secure.Host })
        EXPECT_TRUE(shows(from + "/film/unmeasured.m1v", from + "/film/unmeasured.srt")) << from.toStdString();
    TServerCertificate::Prompt = {};

    // A channel has none, and its server may end it when it is asked for one.
    const QString channel = host + "/endless/" + Film("channel.ts", 9).section('/', -1);
    Text("channel.srt", "1\n00:00:01,000 --> 00:00:02,000\na\n");
    bench.Opening->PlayEntry(channel);
    ASSERT_TRUE(bench.Plays(channel) && bench.IsAtLeast(second));
    EXPECT_EQ(bench.Subtitles->GetSubtitleTrack()->FileName, "");

    // What a person has chosen once.
    Shell("cd '" + Folder() + "' && zip -q films.zip bare.mkv");
    for (const QString& film : { host + "/film/bare.mkv", "zip://" + Folder() + "/films.zip,0" }) {
        bench.Settings.OpenRoot().Open("LastCaptionKey").WriteString(chosen, film);
        EXPECT_TRUE(shows(film, chosen)) << film.toStdString();
    }
}

TEST_F(Address, OfAHomeServerPlaysUnlessAPersonSaysNo)
{
    Certificate("home.pem");
    const QString name = "/film/" + Film("web.mkv", 60).section('/', -1);
    const Server liked("home.pem"), refused("home.pem");
    QStringList questions;
    TServerCertificate::Prompt = [&](const QString& question, const std::function<void(bool)>& then) {
        questions += question;
        then(question.contains(liked.Host.section('/', -1)));
    };
    Bench bench;
    for (int i = 0; i < 2; i++) {
        bench.Opening->PlayEntry(liked.Host + name);
        EXPECT_TRUE(bench.Plays(liked.Host + name) && bench.IsAtLeast(second / 2))
            << bench.Reports.join(' ').toStdString();
        bench.Opening->PlayEntry(refused.Host + name);
        EXPECT_TRUE(bench.Until([&] { return bench.Reports.size() == i + 1; }));
    }
    EXPECT_TRUE(bench.Reports.join(' ').contains("800b0109"));
    EXPECT_EQ(questions.size(), 2); // each is asked about once
    TServerCertificate::Prompt = {};
}

TEST_F(Address, OfAFilmAsksAlsoAboutTheServersOfItsPieces)
{
    Media("pieces.m3u8", "-f lavfi -i testsrc2=s=64x48:d=20 -c:v libx264 -f hls -hls_playlist_type vod");
    const Server lists(Certificate("lists.pem")), pieces(Certificate("pieces.pem"));
    QByteArray list = ReadFile(Folder() + "/pieces.m3u8").value_or("");
    Text("apart.m3u8", list.replace("\npieces", "\n" + pieces.Host.toLatin1() + "/pieces"));
    QStringList questions;
    TServerCertificate::Prompt = [&](const QString& question, const std::function<void(bool)>& then) {
        questions += question;
        then(true);
    };
    const QString film = lists.Host + "/apart.m3u8";
    Bench bench;
    bench.Opening->PlayEntry(film);
    EXPECT_TRUE(bench.Plays(film)) << bench.Reports.join(' ').toStdString();
    ASSERT_EQ(questions.size(), 2);
    EXPECT_TRUE(questions[1].contains(pieces.Port()));

    const Server refused(Certificate("refused.pem"));
    Text("refused.m3u8", list.replace(pieces.Port().toLatin1(), refused.Port().toLatin1()));
    TServerCertificate::Prompt = [](const QString&, const std::function<void(bool)>& then) { then(false); };
    bench.Opening->PlayEntry(lists.Host + "/refused.m3u8");
    EXPECT_TRUE(bench.Until([&] { return bench.Reports.size() == 1; }));
    EXPECT_TRUE(bench.Reports.join(' ').contains("800b0109"));
    EXPECT_FALSE(refused.GotRequest());
    TServerCertificate::Prompt = {};
}

TEST_F(Address, AsksNothingBeforeItsTurn)
{
    const Server stranger(Certificate("stranger.pem"));
    Media("turn.flac", "-f lavfi -i sine=d=2");
    const QString first = host + "/film/turn.flac", second = host + "/to/" + stranger.Host + "/film/turn.flac";
    Bench bench;
    QStringList playing;
    TServerCertificate::Prompt = [&](const QString&, const std::function<void(bool)>& then) {
        playing += bench.Player.Now.FileName;
        then(true);
    };
    bench.List.SetEntries({ { first }, { second } });
    bench.Opening->PlayEntry(first);
    EXPECT_TRUE(bench.Plays(first) && bench.Plays(second));
    EXPECT_EQ(playing, QStringList(second));
    TServerCertificate::Prompt = {};
}

TEST_F(Address, OfAHomeServerGetsNoLoginWhileNobodyAnswers)
{
    const Server stranger(Certificate("stranger.pem"));
    const QString film = stranger.WithLogin() + "/film/" + Film("web.mkv", 60).section('/', -1);
    std::function<void(bool)> answer;
    TServerCertificate::Prompt = [&](const QString&, const std::function<void(bool)>& then) { answer = then; };
    TServerCertificate::Patience = std::chrono::seconds(1);
    Bench bench;
    for (int i = 0; i < 2; i++) {
        bench.Opening->PlayEntry(film);
        EXPECT_TRUE(bench.Until([&] { return bench.Player.Now.FileName.isEmpty(); }));
    }
    EXPECT_FALSE(stranger.GotLogin());
    answer(true); // late, but nothing else has been opened since
    EXPECT_TRUE(bench.Plays(film));
    TServerCertificate::Patience = std::chrono::seconds(30);
    TServerCertificate::Prompt = {};
}

// The Yes is for one certificate of one server, whichever way led there.
TEST_F(Address, OfAHomeServerIsTrustedForNoOther)
{
    const QString name = "/film/" + Film("web.mkv", 60).section('/', -1);
    const Server other(Certificate("other.pem"));
    std::optional<Server> liked(Certificate("home.pem"));
    QString trusted = liked->Port();
    QStringList questions;
    TServerCertificate::Prompt = [&](const QString& question, const std::function<void(bool)>& then) {
        questions += question;
        then(!trusted.isEmpty() && question.contains(trusted));
    };
    Bench bench;
    const auto isRefused = [&](const QString& address) {
        const qsizetype before = bench.Reports.size();
        bench.Opening->PlayEntry(address);
        return bench.Until([&] { return bench.Reports.size() > before; });
    };
    for (const QString& from :
        { QString(), host + "/to/", liked->WithLogin() + "/to/", host + "/to/" + host + "/to/" }) {
        bench.Opening->PlayEntry(from + liked->Host + name);
        EXPECT_TRUE(bench.Plays(from + liked->Host + name) && bench.IsAtLeast(second / 2)) << from.toStdString();
    }
    EXPECT_EQ(questions.size(), 1);
    EXPECT_TRUE(isRefused(host + "/to/" + other.WithLogin() + name));
    EXPECT_TRUE(isRefused(liked->Host + "/to/" + other.WithLogin() + name));
    EXPECT_FALSE(other.GotLogin());

    const QString port = std::exchange(trusted, {});
    liked.reset();
    QFile::remove(Folder() + "/logins");
    const Server successor(Certificate("successor.pem"), port);
    EXPECT_TRUE(isRefused(successor.WithLogin() + name));
    EXPECT_FALSE(successor.GotLogin());
    TServerCertificate::Prompt = {};
}

TEST_F(Address, OfAnOutdatedCertificateStillMeansNoOther)
{
    const QString name = "/film/" + Media("long.wav", "-f lavfi -i anoisesrc=d=600").section('/', -1);
    TServerCertificate::Prompt = [](const QString&, const std::function<void(bool)>& then) { then(true); };
    std::optional<Server> liked(OldCertificate("outdated.pem"));
    const QString port = liked->Port(), song = liked->WithLogin() + name;
    Bench bench;
    bench.Opening->PlayEntry(song);
    ASSERT_TRUE(bench.Plays(song) && bench.IsAtLeast(second / 2));
    liked.reset();
    QFile::remove(Folder() + "/requests");
    const Server successor(Certificate("successor.pem"), port);
    bench.Playback->SeekTo(250 * second);
    (void)bench.Playback->Graph()->Settle();
    EXPECT_FALSE(successor.GotRequest()); // it would ask for the login
    TServerCertificate::Prompt = {};
}

TEST(Addresses, OfFilesAndDevicesAreNone)
{
    for (const char* name : { "file:///etc/passwd", "pipe://0", "concat://a", "/etc/passwd" })
        EXPECT_TRUE(Failed(AddressReader().Load(name))) << name;
}

// libavformat doesn't read the codes in what it asks an FTP server for.
TEST(Addresses, OfFtpServersNameTheFileItself)
{
    for (const auto& [written, asked] :
        { std::pair("ftp://me:a%40b@host/two%20words%20100%25.mkv", "ftp://me:a%40b@host/two words 100%.mkv"),
            std::pair("ftp://host/100% 한글.mkv", "ftp://host/100% 한글.mkv"),
            std::pair("ftp://host/a%0D%0ADELE%20b", "ftp://host/a%0D%0ADELE%20b"),
            std::pair("http://host/two%20words.mkv", "http://host/two%20words.mkv") }) {
        AddressReader reader;
        ASSERT_EQ(reader.Load(written), S_OK);
        EXPECT_EQ(dynamic_cast<IAddress*>(reader.Pins()[0])->Address(), asked);
    }
}

// It states no rate. Taken for 25 a second, the pictures would rush by, and then stand still until more have come.
TEST_F(Address, OfACameraPlaysAsFastAsItSends)
{
    Media("door.jpg", "-f lavfi -i testsrc=s=64x48 -frames:v 1");
    const auto reader = std::make_shared<AddressReader>();
    ASSERT_EQ(reader->Load(host + "/camera/door.jpg"), S_OK);
    Result result = S_OK;
    const auto camera = Container::Open(Query<IAsyncReader>(reader->Pins()[0]), {}, result);
    ASSERT_TRUE(camera);
    camera->Select({ 0 });
    Time last = -1;
    for (int pictures = 0; pictures < 7; pictures++) {
        const PacketPtr picture = camera->Read();
        ASSERT_TRUE(picture);
        EXPECT_GT(camera->TimeOf(*picture), last) << "it would be left out";
        last = camera->TimeOf(*picture);
    }
    EXPECT_GT(last, second);
}

// Speaks RTSP. Over the connection itself it sends two seconds of sound, from whose middle a minute is missing, and
// breaks off. What it would send beside the connection is lost. It says of a recording when that was made.
static const char* const doorCamera = R"(
import socketserver, ssl, struct, sys
class Camera(socketserver.StreamRequestHandler):
    def handle(self):
        while True:
            asked = self.rfile.readline().split()
            headers = dict(line.strip().lower().split(b': ', 1) for line in iter(self.rfile.readline, b'\r\n') if line)
            if not asked:
                return
            about = (b'v=0\r\no=- 0 0 IN IP4 0.0.0.0\r\ns=Door\r\nt=0 0\r\nm=audio 0 RTP/AVP 8\r\na=control:sound\r\n'
                + b''.join(b'a=range:clock=%s\r\n' % made.encode() for made in sys.argv[2:])
                if asked[0] == b'DESCRIBE' else b'')
            self.wfile.write(b'RTSP/1.0 200 OK\r\nCSeq: %s\r\nSession: 1\r\nContent-Type: application/sdp\r\n'
                b'Transport: %s;server_port=9-10\r\nContent-Length: %d\r\n\r\n%s'
                % (headers[b'cseq'], headers.get(b'transport', b''), len(about), about))
            if asked[0] == b'PLAY':
                for i in range(100):
                    time = 160 * i + (480000 if i > 50 else 0)
                    self.wfile.write(struct.pack('>cBHBBHII', b'$', 0, 172, 128, 8, i, time, 1) + b'\xd5' * 160)
                return
server = socketserver.TCPServer(('127.0.0.1', 0), Camera)
if sys.argv[1]:
    context = ssl.SSLContext(ssl.PROTOCOL_TLS_SERVER)
    context.load_cert_chain(sys.argv[1])
    server.socket = context.wrap_socket(server.socket, server_side=True)
print(server.server_address[1], flush=True)
server.serve_forever()
)";

// Null: it can't be opened.
static std::unique_ptr<Container> FilmOf(
    QProcess& camera, const QStringList& recorded = {}, const QString& certificate = {})
{
    camera.start("python3", QStringList { "-c", doorCamera, certificate } + recorded);
    const auto reader = std::make_shared<AddressReader>();
    const QString scheme = certificate.isEmpty() ? "rtsp" : "rtsps";
    if (!camera.waitForReadyRead(20000)
        || reader->Load(scheme + "://127.0.0.1:" + camera.readLine().trimmed() + "/door") != S_OK)
        return nullptr;
    Result result = S_OK;
    auto film = Container::Open(Query<IAsyncReader>(reader->Pins()[0]), {}, result);
    if (film)
        film->Select({ 0 });
    return film;
}

TEST(Addresses, OfACameraGoOnWhereItsNetFailedAndWhenItStartsAnew)
{
    QProcess camera;
    const auto film = FilmOf(camera);
    ASSERT_TRUE(film);
    for (Time next = 0; next < 3 * second; next += 20 * millisecond) {
        const PacketPtr sound = film->Read();
        ASSERT_TRUE(sound) << next;
        EXPECT_NEAR(double(film->TimeOf(*sound)), double(next), 100 * millisecond);
    }
    camera.kill();
    camera.waitForFinished();
}

TEST_F(Address, OfAnEncryptedCameraNeedsNobodyToVouchForIt)
{
    QProcess camera;
    const auto film = FilmOf(camera, {}, Folder() + "/" + Certificate("camera"));
    EXPECT_TRUE(film && film->Read());
    camera.kill();
    camera.waitForFinished();
}

TEST(Addresses, OfARecordingEndWithIt)
{
    QProcess recorder;
    const auto film = FilmOf(recorder, { "20260301T080000Z-20260301T080002Z" });
    ASSERT_TRUE(film);
    constexpr int sent = 100;
    int count = 0;
    while (count <= sent && film->Read())
        count++;
    EXPECT_EQ(count, sent);
    recorder.kill();
    recorder.waitForFinished();
}

// Lists keep a login without its password.
TEST(Addresses, ThatAreRefusedSayWhatTheyLack)
{
    for (const auto& [name, lacks] :
        { std::pair("http://host/radio", "로그인"), std::pair("http://me:x@host/", "로그인"),
            std::pair("http://me@host/", "비밀번호"), std::pair("/home/film.avi", "권한") }) {
        TFileJob job;
        job.Request.FileName = name;
        job.Built.Outcome = E_ACCESSDENIED;
        EXPECT_TRUE(ReportOf(job).ErrorText.contains(lacks)) << name;
    }
    TFileJob job; // on a train
    job.Request.FileName = "http://host/film.mp4";
    job.Built.Outcome = VFW_E_INVALID_FILE_FORMAT;
    const auto page = std::make_shared<TServerAnswer>();
    page->Type = "text/html";
    job.Context.Server = page;
    EXPECT_TRUE(ReportOf(job).ErrorText.contains("로그인"));
}

TEST(AddressNames, OfOneStreamAreEqual)
{
    const char* const cases[][2] = {
        { "http://h:80;stream.nsv", "http://h:80/;stream.nsv" },
        { "http://h:80;/Stream.NSV", "http://h:80/;Stream.NSV" },
        { "http://h:80/;stream.nsv", "http://h:80/;stream.nsv" },
        { ";stream.nsv", ";stream.nsv" },
    };
    for (const auto& [written, known] : cases)
        EXPECT_EQ(NormalizeNsvStreamUrl(written), known);
}
