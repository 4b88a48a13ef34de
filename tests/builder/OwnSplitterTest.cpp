// Who takes which file apart, and that it makes no difference to what is seen and heard.
#include "demux/splitter/MultiSplitter.h"
#include "platform/filters/Orientation.h"
#include "platform/text/Files.h"
#include "tests/PictureSubtitles.h"
#include "tests/builder/Played.h"
#include "tests/filters/Probed.h"

namespace {

const char* const machine = "FFmpeg Splitter";
const char* const mp4 = "VTL MOV/MP4 Source";
const char* const matroska = "VTL Matroska Reader";
const char* const transport = "VTL MPEG2(TS) Splitter";

const QString picture = "-f lavfi -i testsrc=s=160x120:r=25:d=2 ", tone = "-f lavfi -i sine=440:r=44100:d=2 ";
const QString h264 = "-c:v libx264 -preset superfast -g 10 -bf 2 -pix_fmt yuv420p ";
const QString h265 = "-c:v libx265 -preset ultrafast -x265-params log-level=error -pix_fmt yuv420p ";
const QString film = picture + tone, usual = film + h264 + "-c:a aac ",
              twoTones = film + h264 + "-map 0 -map 1 -map 1 ";

// With these the player's own parsers read AVI and MP3 too, and nothing stands between a decoder and its recorder.
const std::map<QString, int> ownChoices { { "sAVISplitter", 3 }, { "sAVISplitterFix", 3 }, { "ExtMP3Splitter", 1 },
    { "AudioStreamSelector", 4 }, { "FilterDebugMode", 3 } };

struct Case {
    const char* file;
    const char* taker;
    QString made;        // by ffmpeg
    QString remade = {}; // from that, %1, to the file, %2
};

void PrintTo(const Case& one, std::ostream* to) { *to << one.file; }

QString Made(Case one)
{
    if (one.made.contains("SUP"))
        one.made.replace("SUP", PictureSubtitles("box.sup", { { 500, 1500 } }));
    if (one.remade.isEmpty())
        return Media(QString("table/") + one.file, one.made);
    const QString name = Folder() + "/table/" + one.file;
    Shell(one.remade.arg(Media(QString("table/raw-") + one.file, one.made), name));
    return name;
}

// clang-format off
const Case cases[] = {
    { "last.mp4",     mp4,       usual },
    { "first.mp4",    mp4,       usual + "-movflags faststart" },
    { "cut.mp4",      mp4,       usual, "ffmpeg -v error -ss 0.53 -i %1 -c copy %2" },
    { "six.mp4",      mp4,       usual + "-ac 6" },
    { "plain.mkv",    matroska,  usual },
    { "merged.mkv",   matroska,  usual, "mkvmerge -q -o %2 %1" },
    { "packed.mkv",   matroska,  usual, "mkvmerge -q -o %2 --compression -1:zlib %1" },
    { "vorbis.mkv",   matroska,  film + "-c:v mpeg4 -c:a libvorbis" },
    { "mp3.mkv",      matroska,  film + "-c:v mpeg4 -c:a libmp3lame" },
    { "h264.ts",      transport, usual },
    { "h264.m2ts",    transport, film + h264 + "-c:a ac3 -mpegts_m2ts_mode 1" },
    { "wraps.ts",     transport, usual + "-output_ts_offset 95441.5" },
    { "film.vob",     "VTL MPEG2(PS) Splitter", film + "-c:v mpeg2video -bf 2 -c:a ac3" },
    { "film.wmv",     "VTL ASF",                film + "-c:v wmv2 -c:a wmav2" },
    { "sorenson.flv", "VTL FLV Source",         film + "-c:v flv -c:a libmp3lame" },
    { "theora.ogv",   "VTL OGG/OGM Reader",     film + "-c:v libtheora -c:a libvorbis" },
    { "film.rm",      "VTL RealMedia Reader",   film + "-s 160x128 -c:v rv20 -c:a ac3" },
    { "film.amv",     "VTL AMV Reader",         film + "-s 160x128 -ar 22050 -block_size 882" },
    { "mpeg4.avi",    "VTL AVI Reader",         film + "-c:v mpeg4 -bf 2 -c:a libmp3lame" },
    { "song.aac",     "VTL AAC Source",         tone },
    { "voice.amr",    "VTL AMR Source",         tone + "-f wav", "test -f %1 && (echo '#!AMR'; for i in $(seq 100); do printf '<%-31s' $i; done) > %2" },
    { "song.mp3",     "VTL MP3 Source",         tone },

    { "h265.mp4",     machine, film + h265 },
    { "h265.mkv",     machine, film + h265 },
    { "h265.ts",      machine, film + h265 },
    { "av1.mp4",      machine, film + "-c:v libaom-av1 -cpu-used 8 -usage realtime" },
    { "vp9.webm",     machine, film + "-c:v libvpx-vp9 -deadline realtime -cpu-used 8" },
    { "opus.mp4",     machine, film + h264 + "-c:a libopus" },
    { "flac.mp4",     machine, film + h264 + "-c:a flac -strict -2" },
    { "eac3.mp4",     machine, film + h264 + "-c:a eac3" },
    { "second.mkv",   machine, twoTones + "-c:a:0 aac -c:a:1 libopus" },
    { "second.ts",    machine, twoTones + "-c:a:0 aac -c:a:1 eac3" },
    { "pgs.mkv",      machine, film + "-i SUP -map 0 -map 1 -map 2 " + h264 + "-c:a aac -c:s copy" },
    { "pgs.m2ts",     machine, film + "-i SUP -map 0 -map 1 -map 2 " + h264 + "-c:a ac3 -c:s copy -mpegts_m2ts_mode 1" },
    { "dvb.ts",       machine, film + "-i SUP -map 0 -map 1 -map 2 " + h264 + "-c:a aac -c:s dvbsub" },
    { "h264.flv",     machine, usual },
    { "pieces.mp4",   machine, usual + "-movflags frag_keyframe+empty_moov" },
    { "turned.mp4",   machine, usual, "perl -0777 -pe 's/tkhd.{40}\\K.{20}/pack \"N5\", 0, 1 << 16, 0, -1 << 16, 0/es' %1 > %2" },
    { "eyes.mp4",     machine, usual, "ffmpeg -v error -i %1 -c copy -metadata:s:v stereo_mode=left_right -f matroska - | ffmpeg -v error -i - -c copy -strict unofficial %2" },
    { "prores.mov",   machine, film + "-c:v prores -c:a pcm_s16le" },
    { "cover.m4a",    machine, tone + "-f lavfi -i color=s=32x32:d=0.04 -map 0 -map 1 -c:v png -disposition:v attached_pic" },
    { "film.mxf",     machine, film + "-ar 48000" },
    { "raw.avi",      machine, film + "-c:v rawvideo -pix_fmt bgr24 -c:a pcm_s16le" },
    { "raw.asf",      machine, film + "-c:v rawvideo -pix_fmt yuv420p -c:a wmav2" },
};
// clang-format on

class OwnSplitter : public testing::TestWithParam<Case> { };

struct Tracing : Choices {
    Tracing()
        : Choices(ownChoices)
    {
        SetFoldersForTests(folder.path(), folder.path());
    }
    QString Trace() const { return ReadFile(folder.path() + "/vtl_log.txt").value_or(""); }
};

} // namespace

TEST_P(OwnSplitter, TakesWhatItCanPlayWhole)
{
    const QString file = Made(GetParam());
    Tracing choices;
    Played played(choices, { file });
    ASSERT_EQ(played.built.Outcome, S_OK);
    ASSERT_TRUE(played.Taker().startsWith(GetParam().taker)) << choices.Trace().toStdString();
    EXPECT_TRUE(choices.Trace().contains("Connected Filter: " + played.Taker()));
    ASSERT_TRUE(played.ToEnd());
    if (GetParam().taker == machine) {
        EXPECT_EQ(choices.Trace().count("Handed Over: "), file.endsWith(".mxf") ? 0 : 1);
        return;
    }
    Probed probed = Probe(file);
    if (GetParam().taker == mp4) // the last frame sounds to its end, which only older versions of FFmpeg let it
        probed.soundSeconds += probed.paddingSeconds;
    ExpectAsProbed(*played.pictures, *played.sound, probed, millisecond);
    const auto pictures = played.pictures->Notes(), sound = played.sound->Notes();
    const Time end = std::max(pictures.empty() ? 0 : *pictures.back().stop, *sound.back().stop);
    EXPECT_NEAR(double(played.graph.Duration()), double(end), 0.1 * second);
}

INSTANTIATE_TEST_SUITE_P(All, OwnSplitter, testing::ValuesIn(cases),
    [](const auto& info) { return QString(info.param.file).replace('.', '_').toStdString(); });

// Each picture's brightness is its number.
TEST(OwnSplitting, SeeksShowThePictureOfThatTimeWithItsSound)
{
    const QString counting = "-f lavfi -i \"color=s=64x48:r=25:d=4,geq=lum=20+2*N:cb=128:cr=128\" "
                             "-f lavfi -i sine=r=44100:d=4.2 -g 30 -q:v 1 ";
    const QString avc = "-c:v libx264 -qp 4 -bf 2 -c:a aac";
    const std::pair<const char*, QString> films[] = { { "n.mp4", avc }, { "n.mkv", avc }, { "n.ts", avc },
        { "n.vob", "-c:v mpeg2video -bf 2 -c:a ac3" }, { "n.avi", "-c:v mpeg4 -c:a libmp3lame" },
        { "n.wmv", "-c:v wmv2 -c:a wmav2" }, { "n.flv", "-c:v flv -c:a libmp3lame" },
        { "n.ogv", "-c:v libtheora -q:v 10 -c:a libvorbis" }, { "n.rm", "-c:v rv20 -c:a ac3" } };
    for (const auto& [name, codecs] : films) {
        SCOPED_TRACE(name);
        Choices choices(ownChoices);
        Played played(choices, { Media(name, counting + codecs) });
        ASSERT_TRUE(played.Taker().startsWith("VTL") && played.ToEnd());
        played.ExpectExactSeeks(100); // each picture
    }
}

TEST(OwnSplitting, ShapeAndColoursThatOnlyTheContainerStatesArrive)
{
    const QString source = Media("unstated.mp4", picture + h264);
    for (const QString name : { "stated.mkv", "stated.mp4" }) {
        Choices choices;
        Played played(choices,
            { Media(name,
                "-i " + source
                    + " -c copy -aspect 16:9 -colorspace bt709 -color_range tv"
                      " -color_primaries bt709 -color_trc bt709") });
        ASSERT_TRUE(played.Taker().startsWith("VTL") && played.ToEnd());
        EXPECT_EQ(AspectOf(played.pictures->Input().Type()), QSize(16, 9)) << name.toStdString();
        EXPECT_EQ(ColourOf(played.pictures->Input().Type()).matrix, Colour::Matrix::Bt709) << name.toStdString();
    }
}

TEST(OwnSplitting, AFileThatIsBeingWrittenIsTheMachinesAndOneThatGrowsLaterGoesOn)
{
    const QByteArray whole =
        *ReadFile(Media("whole.flv", film + "-c:v flv -c:a libmp3lame -flvflags no_duration_filesize"));
    QFile file(Folder() + "/growing.flv");
    ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(whole.first(whole.size() / 2)) > 0 && file.flush());
    Tracing choices;
    EXPECT_EQ(Played(choices, { file.fileName() }).Taker(), machine);
    EXPECT_TRUE(choices.Trace().contains("another program is writing it"));

    file.close();
    Played played(choices, { file.fileName() });
    ASSERT_EQ(played.Taker(), "VTL FLV Source");
    ASSERT_TRUE(file.open(QIODevice::Append) && file.write(whole.sliced(whole.size() / 2)) > 0 && file.flush());
    ASSERT_TRUE(played.ToEnd());
    EXPECT_EQ(played.pictures->Count(), 50u);
}

TEST(OwnSplitting, PicturesOfAnUnknownCodeAreReportedWhileTheSoundPlays)
{
    const QString name = Folder() + "/unknown.avi";
    ASSERT_TRUE(
        WriteFile(name, ReadFile(Media("known.avi", film + "-c:v mpeg4 -c:a pcm_s16le"))->replace("FMP4", "QQQQ")));
    Choices choices(ownChoices);
    SetFoldersForTests(choices.folder.path(), choices.folder.path());
    const Played played(choices, { name });
    EXPECT_EQ(played.Taker(), machine);
    EXPECT_EQ(played.built.Outcome, VFW_S_PARTIAL_RENDER);
    ASSERT_EQ(played.built.Unrendered.size(), 1u);
}

TEST(OwnSplitting, ASubtitleWithoutAnEndMakesNoFilmLonger)
{
    const QString subtitles = "-i " + PictureSubtitles("unended.sup", { { 500, 1500 } }) + " -map 0 -map 1 -map 2 ";
    Choices choices;
    const Played played(choices, { Media("unended.mkv", film + subtitles + h264 + "-c:a aac -c:s dvdsub") });
    EXPECT_NEAR(double(played.graph.Duration()), 2.0 * second, 0.1 * second);
}

TEST(OwnSplitting, AnMp4BehindAnotherHeaderPlays)
{
    const QString name = Folder() + "/shifted.mp4";
    ASSERT_TRUE(WriteFile(name, QByteArray(181, 'x') + *ReadFile(Media("last.mp4", usual))));
    for (const int cached : { 0, 1 }) {
        Choices choices({ { "UseCacheNorFile", cached } });
        Played played(choices, { name });
        ASSERT_TRUE(played.Taker().startsWith("VTL MOV/MP4 Splitter") && played.ToEnd());
        EXPECT_EQ(played.pictures->Count(), 50u);
    }
}

TEST(OwnSplitting, PartsPlayAsOneWithoutAGap)
{
    const std::pair<QString, QString> kinds[] = { { "avi", "-c:v mpeg4 -c:a pcm_s16le" }, { "mkv", h264 + "-c:a flac" },
        { "mp4", h264 + "-c:a aac" }, { "new.mkv", h265 + "-c:a flac" } };
    for (const auto& [extension, codecs] : kinds) {
        SCOPED_TRACE(extension.toStdString());
        QStringList parts;
        for (const char* size : { "160x120", "160x120", "160x120", "80x60" }) // the last doesn't fit
            parts += Media(QString("movie%1.%2").arg(parts.size() + 1).arg(extension), film + codecs + " -s " + size);
        Choices choices({ { "SeamlessCondition", 1 }, { "AudioStreamSelector", 4 } });
        Played played(choices, { parts[0] });
        const auto joined = Query<ISeamlessControl>(played.splitter);
        ASSERT_TRUE(played.Taker().startsWith("VTL Seamless Reader for "));
        EXPECT_EQ(joined->GetFileList(), parts.first(3));
        EXPECT_NEAR(double(joined->GetFileStartTime(2)), 4.0 * second, 0.01 * second);
        EXPECT_EQ(joined->GetFileStartTime(3), played.graph.Duration());
        ASSERT_TRUE(played.ToEnd());
        const auto pictures = played.pictures->Notes();
        ASSERT_EQ(pictures.size(), 150u);
        for (size_t i = 0; i < pictures.size(); i++)
            ASSERT_NEAR(double(*pictures[i].start), double(i) * second / 25, 0.01 * second) << i;
        EXPECT_NEAR(SecondsOf(*played.sound), 6, 0.03);

        ASSERT_TRUE(played.Seek(3 * second) && played.ToEnd());
        EXPECT_NEAR(double(played.pictures->Count()), 75, 1);

        Choices forcing({ { "SeamlessCondition", 1 }, { "SeamlessForceTry", 1 } });
        Played forced(forcing, { parts[2] });
        ASSERT_TRUE(forced.ToEnd());
        ASSERT_EQ(forced.pictures->Count(), 100u);
        EXPECT_EQ(forced.pictures->Notes().back().size, QSize(80, 60));
    }
}

// The own parser leaves films of telephones to the machine's.
TEST(OwnSplitting, UprightPartsStayUpright)
{
    QByteArray film = *ReadFile(Media("lying.mp4", usual));
    const QByteArray quarterTurn = QByteArray::fromHex("0000000000010000 00000000ffff0000 00000000");
    film.replace(film.indexOf("tkhd") + 44, quarterTurn.size(), quarterTurn);
    for (const char* number : { "1", "2" })
        ASSERT_TRUE(WriteFile(Folder() + "/upright" + number + ".mp4", film));
    Choices choices({ { "SeamlessCondition", 1 } });
    Played played(choices, { Folder() + "/upright1.mp4" });
    EXPECT_EQ(played.Taker(), "VTL Seamless Reader for MOV/MP4");
    ASSERT_TRUE(played.ToEnd());
    EXPECT_EQ(played.pictures->Count(), 100u);
    const auto* turned = dynamic_cast<const IOrientedPictures*>(OutputsOf(*played.splitter).front());
    EXPECT_TRUE(turned && turned->PictureOrientation().transposed);
}

// What each part's last frame has too much must not put off the sound of the next. Such files don't state its length.
TEST(OwnSplitting, TheSoundOfLaterPartsIsNotLate)
{
    for (const QString codec : { "aac", "libmp3lame", "ac3" }) {
        QStringList parts;
        for (const QString number : { "1", "2", "3", "4" })
            parts += Media(codec + "-padded" + number + ".mkv", usual + "-c:a " + codec);
        Choices choices({ { "SeamlessCondition", 1 }, { "AudioStreamSelector", 4 } });
        Played played(choices, { parts[0] });
        ASSERT_TRUE(played.Taker().startsWith("VTL Seamless Reader for ") && played.ToEnd());
        const double length = double(played.graph.Duration()) / second;
        EXPECT_NEAR(SecondsOf(*played.sound), length, 0.035) << codec.toStdString(); // the last one's own
    }
}

// The second half states the encoder's delay again, though it lies in the first.
TEST(OwnSplitting, AFilmThatWasCutInTwoSoundsWhole)
{
    const QString whole = Media("whole.mkv", usual + "-c:a libmp3lame");
    Shell(QString("mkvmerge -q --split timestamps:1s -o '%1/half.mkv' '%2'").arg(Folder(), whole));
    double seconds[2] = {};
    for (const bool isJoined : { false, true }) {
        Choices choices({ { "SeamlessCondition", 1 }, { "AudioStreamSelector", 4 } });
        Played played(choices, { isJoined ? Folder() + "/half-001.mkv" : whole });
        EXPECT_EQ(played.Taker().startsWith("VTL Seamless Reader for "), isJoined);
        ASSERT_TRUE(played.ToEnd());
        seconds[isJoined] = SecondsOf(*played.sound);
    }
    EXPECT_NEAR(seconds[1], seconds[0], 0.002);
}

// These containers don't say where an encoder's delay ends, so a seam may be a frame of sound wide.
TEST(OwnSplitting, PartsOfStreamsAreJoinedToo)
{
    const std::pair<QString, QString> kinds[] = { { "ts", h264 + "-c:a aac" },
        { "vob", "-c:v mpeg2video -bf 2 -c:a ac3" }, { "wmv", "-c:v wmv2 -c:a wmav2" },
        { "rm", "-s 160x128 -c:v rv20 -c:a ac3" }, { "ogv", "-c:v libtheora -c:a libvorbis" } };
    for (const auto& [extension, codecs] : kinds) {
        SCOPED_TRACE(extension.toStdString());
        QStringList parts;
        for (const QString number : { "1", "2", "3" }) // their first frames of sound differ in size
            parts += Media("stream" + number + '.' + extension, film + codecs + " -af volume=" + number);
        Choices choices({ { "SeamlessCondition", 1 }, { "AudioStreamSelector", 4 } });
        Played played(choices, { parts[0] });
        ASSERT_TRUE(played.Taker().startsWith("VTL Seamless Reader for ") && played.ToEnd());
        const auto pictures = played.pictures->Notes();
        ASSERT_EQ(pictures.size(), 150u);
        for (size_t i = 1; i < pictures.size(); i++)
            EXPECT_NEAR(double(*pictures[i].start - *pictures[i - 1].start), 0.07 * second, 0.035 * second) << i;
        EXPECT_NEAR(SecondsOf(*played.sound), double(played.graph.Duration()) / second, 0.1);
        ASSERT_TRUE(played.Seek(*pictures[110].start + millisecond) && played.ToEnd());
        EXPECT_EQ(played.pictures->Count(), 40u);
    }
}

TEST(OwnSplitting, AnotherLanguageGoesOnButAnotherProgrammeBeginsAnew)
{
    const QString name = Media("programmes.ts",
        film
            + "-map 0 -map 1 -map 1 -map 0 -map 1 -c:v mpeg2video -c:a mp2 -c:a:2 ac3 -s:v:1 80x64"
              " -program st=0:st=1:st=2 -program st=3:st=4");
    enum { firstLanguage, secondLanguage, otherSound, firstPicture, otherPicture };
    const struct {
        int chosen;
        bool beginsAnew;
        int width;
    } steps[] = { { secondLanguage, false, 160 }, { otherSound, true, 80 }, { firstPicture, true, 160 } };
    Choices choices(ownChoices);
    Played played(choices, { name }, true); // the second half must not run out before the choice
    ASSERT_EQ(played.Taker(), transport);
    for (const auto& step : steps) {
        SCOPED_TRACE(step.chosen);
        ASSERT_TRUE(played.Seek(second));
        ASSERT_EQ(played.splitter->Enable(step.chosen), S_OK);
        ASSERT_TRUE(played.graph.Settle());
        EXPECT_EQ(played.graph.Position(), step.beginsAnew ? 0 : second);
        ASSERT_TRUE(played.Seek(played.graph.Position()) && played.ToEnd());
        EXPECT_EQ(played.pictures->Notes().back().size.width(), step.width);
        EXPECT_NEAR(SecondsOf(*played.sound), step.beginsAnew ? 2 : 1, 0.1);
    }
}

TEST(OwnSplitting, PartsAreJoinedOnlyAsTheOptionsSay)
{
    QStringList parts;
    for (const char* name : { "show1.mkv", "show2.mkv", "show3.mkv" })
        parts += Film(name, h264 + "-c:a ac3");
    const QString other = Film("other.mkv", h264 + "-c:a ac3");
    const struct {
        std::map<QString, int> choices;
        bool agrees;
        QStringList joined;
    } cases[] = {
        { {}, true, {} },
        { { { "SeamlessCondition", 0 } }, false, {} },
        { { { "SeamlessCondition", 0 } }, true, parts },
        { { { "SeamlessCondition", 1 }, { "SeamlessNum", 2 } }, false, parts.first(2) },
        { { { "SeamlessCondition", 2 }, { "SeamlessNum", 2 } }, false, {} },
        { { { "SeamlessCondition", 1 }, { "SeamlessMKV", 0 } }, false, {} },
        { { { "SeamlessCondition", 1 }, { "SeamlessUseSameFile", 0 } }, false, { parts[0], other } },
    };
    for (const auto& one : cases) {
        Choices choices(one.choices);
        const Played played(
            choices, { .FileName = parts[0], .LaterEntries = { other }, .PromptSeamless = [&] { return one.agrees; } });
        const auto joined = Query<ISeamlessControl>(played.splitter);
        ASSERT_TRUE(joined) << played.Taker().toStdString();
        EXPECT_EQ(joined->GetFileList(), one.joined) << &one - cases;
    }
}

// Where the first part is the player's own, a later one that isn't ends the film.
TEST(OwnSplitting, APartThatIsHandedOverCanBeTheFirst)
{
    const QString own = Film("own.mkv"), foreign = Film("foreign.mkv", "-c:a libopus");
    for (const auto& [first, second] : { std::pair(own, foreign), { foreign, own } }) {
        Choices choices({ { "SeamlessCondition", 1 }, { "SeamlessUseSameFile", 0 }, { "SeamlessForceTry", 1 } });
        Played played(choices, { .FileName = first, .LaterEntries = { second } });
        EXPECT_EQ(played.Taker(), first == own ? matroska : "VTL Seamless Reader for MKV");
        ASSERT_TRUE(played.ToEnd());
        EXPECT_EQ(played.pictures->Count(), first == own ? 25u : 50u);
    }
}

namespace {

// As other encoders write it: the header says nothing of the song's end, a tag does.
QString WithTaggedEnds(const QString& song, int delay, int padding, int length)
{
    const auto atom = [](const QByteArray& name, const QByteArray& value) {
        QByteArray size(4, 0);
        qToBigEndian(uint32_t(value.size() + 8), size.data());
        return size + name + value;
    };
    const QString numbers = QString(" 00000000 %1 %2 %3")
                                .arg(delay, 8, 16, QChar('0'))
                                .arg(padding, 8, 16, QChar('0'))
                                .arg(length, 16, 16, QChar('0'));
    const QByteArray tag = atom("----",
        atom("mean", QByteArray(4, 0) + "com.apple.iTunes") + atom("name", QByteArray(4, 0) + "iTunSMPB")
            + atom("data", QByteArray::fromHex("0000000100000000") + numbers.toLatin1()));
    QByteArray bytes = *ReadFile(song);
    for (const char* mark : { "moov", "udta", "meta", "ilst" }) { // each stands last in the one before
        const qsizetype size = bytes.lastIndexOf(mark) - 4;
        qToBigEndian(qFromBigEndian<uint32_t>(bytes.constData() + size) + uint32_t(tag.size()), bytes.data() + size);
    }
    const qsizetype lastLength = bytes.lastIndexOf("stts") + 20;
    qToBigEndian(1024u, bytes.data() + lastLength);
    bytes.replace("edts", "free");
    const QString name = QString(song).replace(".m4a", "-tagged.m4a");
    EXPECT_TRUE(WriteFile(name, bytes + tag));
    return name;
}

} // namespace

// What an encoder adds is silence between two songs of a concert.
TEST(OwnSplitting, SongsHaveNoMoreSamplesThanWereEncoded)
{
    constexpr int length = 142'641, delay = 1024, padding = 719;
    const QString sound = QString("-f lavfi -i sine=r=44100,atrim=end_sample=%1 ").arg(length),
                  cover = "-f lavfi -i color=s=32x32:d=0.04 -map 0 -map 1 -c:v png -disposition:v attached_pic ";
    const QString plain = Media("ends.m4a", sound), covered = Media("covered.m4a", sound + cover);
    const QString songs[] = { plain, covered, WithTaggedEnds(plain, delay, padding, length),
        WithTaggedEnds(covered, delay, padding, length), Media("ends.mov", sound + "-c:a aac"),
        Media("lossless.m4a", sound + "-c:a alac"), Media("ends.mp3", sound), Media("covered.mp3", sound + cover) };
    for (const QString& song : songs) {
        Choices choices;
        Played played(choices, { song });
        ASSERT_TRUE(played.ToEnd());
        EXPECT_EQ(std::llround(SecondsOf(*played.sound) * 44'100), length)
            << song.toStdString() << " by " << played.Taker().toStdString();
    }
}
