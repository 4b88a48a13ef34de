// Which filters are tried for which file, and in which order.
#include "platform/text/Files.h"
#include "tests/builder/Tools.h"

namespace {

// One file, the options set for it, and the names expected on the way to the machine's own
// filters. Both expected strings end in a comma and a space, as Joined produces them.
struct Case {
    const char* title;
    QString file;
    // Option names with their values; an empty map leaves the defaults in force.
    std::map<QString, int> choices;
    QString sources;   // before the machine's reader takes the file
    QString splitters; // before the machine's splitter does
};

// What several cases have in common, as it stands in the order.
const QString always = "VTL NSV Source, VTL AMR Source, VTL RA Source, ";
// The pieces are glued together in the order in which filters are tried, and each closes with ", "
// so that it can be followed by another. Later pieces use earlier ones, so their definitions must
// keep this sequence.
const QString unknownFirst = always + "VTL RealMedia Reader, VTL Matroska Reader, VTL OGG/OGM Reader, ";
const QString files = "VTL CDXA Reader, VTL FLC/FLI Source, VTL AC3/DTS Source, VTL Wave AC3/DTS Source, ";
// Ends with files, as unknownLast begins with late. A case therefore takes one piece of each pair,
// since using both would list the same names twice.
const QString mayBeImage = "VTL CD-Image CDXA Reader, VTL CD-Image Reader, " + files;
const QString late = "VTL FLV Source, VTL MOV/MP4 Source, Morvin DSM Source, ";
const QString unknownLast = late + "Morvin RadGt Source, Morvin Roq Source, Morvin Nut Source, ";

const QString ownCodecs = "VTL Audio Codec, VTL Video Codec, ";
const QString topSplitters = "VTL FLV Splitter, Morvin DSM Splitter, Morvin Nut Splitter, Morvin Roq Audio Decoder, "
                             "Morvin Roq Video Decoder, Morvin Roq Splitter, Morvin RadGt Splitter, "
                             "VTL RealMedia Splitter, VTL MKV Splitter, ";
const QString wave = "VTL Wave AC3/DTS Parser, ";
const QString oggBehind = "VTL OGG Splitter(BASS), VTL OGG/OGM Splitter, ";
const QString mpegBehind = "VTL MPEG2(TS) Splitter, VTL MPEG2(PS) Splitter, ";
const QString spares = "VTL AAC Splitter, VTL AAC Splitter(low merit), VTL MP3 Splitter(low merit), "
                       "VTL Real Splitter(low merit), VTL MKV Splitter(low merit), VTL OGG/OGM Splitter(low merit), "
                       "VTL MP4/MOV Splitter(low merit), VTL ASF Splitter(low merit), ";
const QString last = "Morvin Dirac Video Decoder, Morvin Dirac Splitter, VTL Audio Codec(low merit), "
                     "VTL Video Codec(low merit), ";
const QString captions = "VTL Null Caption Renderer, ";

// The index of such an AVI stands behind the pictures and sound, so dropping the last quarter
// takes it away while the header at the front stays intact.
QString Damaged(const QString& file)
{
    const QString name = Folder() + "/damaged.avi";
    EXPECT_TRUE(QFile::exists(name) || QFile::copy(file, name));
    QFile copy(name);
    EXPECT_TRUE(copy.open(QIODevice::ReadWrite) && copy.resize(copy.size() * 3 / 4));
    return name;
}

// The closing separator makes the result comparable with the pieces above. No names give an empty
// string rather than a lone separator.
QString Joined(const QStringList& names) { return names.isEmpty() ? QString() : names.join(", ") + ", "; }

} // namespace

TEST(Order, FollowsContainerAndChoices)
{
    const QString avi = Film("film.avi", "-c:v mpeg4 -c:a mp3"), mp4 = Film("film.mp4"), mkv = Film("film.mkv"),
                  ts = Film("film.ts"), mpg = Film("film.mpg"), mp3 = Song("song.mp3"), ogg = Song("song.ogg"),
                  wav = Song("song.wav");
    // The own codecs are left out at the front, so that the case with UseCodecMode 0 can share
    // this string. There they turn up solely in last, with low merit.
    const QString mp4Splitters = "VTL MP3 Splitter(BASS), " + topSplitters
        + "VTL MOV/MP4 Splitter, VTL MPEG1 Splitter, " + wave + oggBehind + mpegBehind + spares + last + captions;
    // The pairs of cases show what a single condition changes. A whole AVI reaches the machine's
    // splitter after three of the names compared here, while the cut one passes the long row of
    // other splitters first. For MP3, the option swaps the BASS source and splitter for the plain
    // ones and leaves their places as they were.
    const Case cases[] = {
        { "AVI", avi, {}, always + files + late, ownCodecs + "VTL MP3 Splitter(BASS), " },
        { "AVI without its index", Damaged(avi), {}, always + "VTL AVI Source Filter, " + files + late,
            ownCodecs + "VTL MP3 Splitter(BASS), " + topSplitters + "VTL MPEG1 Splitter, Morvin AVI Splitter, " + wave
                + oggBehind + "VTL MOV/MP4 Splitter, " + mpegBehind + spares + "Morvin AVI Splitter(low merit), " + last
                + captions },
        { "AVI, by the player's own reader", avi, { { "sAVISplitter", 3 } }, always + "VTL AVI Reader, " + files + late,
            ownCodecs + "VTL MP3 Splitter(BASS), " + topSplitters + "VTL MPEG1 Splitter, Morvin AVI Splitter, " + wave
                + oggBehind + "VTL MOV/MP4 Splitter, " + mpegBehind + spares + "Morvin AVI Splitter(low merit), " + last
                + captions },
        { "MP4", mp4, {}, always + files + late, ownCodecs + mp4Splitters },
        { "MP4, own codecs last", mp4, { { "UseCodecMode", 0 } }, always + files + late, mp4Splitters },
        { "MP4, own reader", mp4, { { "UseVTLAsyncFilter", 1 } },
            always + files + late + "VTL Async Reader(film.mp4), ", ownCodecs + mp4Splitters },
        { "Matroska", mkv, {}, always + "VTL Matroska Reader, " + files + late,
            ownCodecs + "VTL MP3 Splitter(BASS), " + topSplitters + "VTL MPEG1 Splitter, " + wave + oggBehind
                + "VTL MOV/MP4 Splitter, " + mpegBehind + spares + last + captions },
        // What is exactly of its type goes first, though others have the same merit.
        { "transport stream", ts, {}, always + mayBeImage + late,
            ownCodecs + "VTL MP3 Splitter(BASS), VTL MPEG2(TS) Splitter, " + topSplitters
                + "VTL MPEG1 Splitter, VTL MPEG2(PS) Splitter, " + oggBehind + "VTL MOV/MP4 Splitter, " + spares
                + last },
        { "MPEG-1, by the machine's splitter", mpg, { { "MPEG1SeekFix", 1 } }, always + mayBeImage + late,
            ownCodecs + "VTL MP3 Splitter(BASS), " + topSplitters },
        { "MP3", mp3, {}, unknownFirst + mayBeImage + "VTL MP3 Source(BASS), " + unknownLast,
            ownCodecs + "VTL OGG Splitter(BASS), VTL MP3 Splitter(BASS), " },
        { "MP3, by the parser", mp3, { { "ExtMP3Splitter", 1 } },
            unknownFirst + mayBeImage + "VTL MP3 Source, " + unknownLast,
            ownCodecs + "VTL OGG Splitter(BASS), VTL MP3 Splitter, " },
        { "Ogg", ogg, {}, always + "VTL OGG Source(BASS), VTL OGG/OGM Reader, " + files + late,
            ownCodecs + "VTL OGG Splitter(BASS), VTL MP3 Splitter(BASS), VTL OGG/OGM Splitter, " + topSplitters
                + "VTL MPEG1 Splitter, VTL MOV/MP4 Splitter, " + mpegBehind + spares + last },
        { "WAVE", wav, {}, unknownFirst + mayBeImage + unknownLast,
            ownCodecs + "VTL OGG Splitter(BASS), VTL MP3 Splitter(BASS), " },
    };
    for (const Case& one : cases) {
        SCOPED_TRACE(one.title);
        // Made anew for each case, so that no option carries over into the next one.
        Choices choices(one.choices);
        LeaveFilesToTheMachine(); // so that the whole order is seen
        FilterGraph graph;
        auto built = BuildGraph(graph, { one.file }, { &choices.registry });
        EXPECT_EQ(built.Outcome, S_OK);
        // These names must go before the two positions below are looked up, or the positions would
        // no longer fit the shortened list.
        for (const TParserKind& parser : AllParsers()) // those without a turn of their own
            built.Tried.removeAll(parser.Name);
        // The machine's reader is listed under the bare file name: a path ending in "/film.mp4"
        // gives "film.mp4". A whole entry has to match, so "VTL Async Reader(film.mp4)" is not
        // mistaken for it.
        const qsizetype reader = built.Tried.indexOf(one.file.section('/', -1));
        const qsizetype splitter = built.Tried.indexOf("FFmpeg Splitter");
        // A name that is not found gives -1, which would make the slices below meaningless, so the
        // test stops here and prints the list.
        ASSERT_TRUE(reader > 0 && splitter > reader) << built.Tried.join(", ").toStdString();
        EXPECT_EQ(Joined(built.Tried.first(reader)).toStdString(), one.sources.toStdString());
        // Takes what lies strictly between the two. With the reader at 10 and the splitter at 14,
        // these are the 3 names at 11 to 13.
        EXPECT_EQ(
            Joined(built.Tried.mid(reader + 1, splitter - reader - 1)).toStdString(), one.splitters.toStdString());
    }
}

TEST(Order, TheMachinesSplitterServesWhoChoseIt)
{
    // The last number is the value with which the option hands the file to the machine's splitter.
    // It differs from option to option, so a new row needs its own.
    const std::tuple<QString, const char*, int> cases[] = { { Film("film.mp4"), "MPEG4Splitter", 3 },
        { Film("film.mkv"), "ExtMKVSplitter", 1 }, { Film("film.mpg"), "MPEG1SeekFix", 3 },
        { Film("film.vob"), "MPEG2SeekFix", 3 },
        { Media("film.ogv", "-f lavfi -i testsrc=s=160x120:d=1 -c:v libtheora"), "ExtOGGSplitter", 2 } };
    for (const auto& [file, option, machine] : cases) {
        // Every file is built both ways. LeaveFilesToTheMachine is not called here, so at 0
        // another filter may take the file and the machine's splitter must not even be tried.
        for (const int chosen : { 0, machine }) {
            Choices choices(std::map<QString, int> { { option, chosen } });
            FilterGraph graph;
            const auto built = BuildGraph(graph, { file }, { &choices.registry });
            EXPECT_EQ(built.Outcome, S_OK);
            EXPECT_EQ(built.Tried.contains("FFmpeg Splitter"), chosen == machine) << option << '=' << chosen;
        }
    }
}

TEST(Order, OfDecodersAndRenderers)
{
    // Sound alone, so the list after the splitter describes a single chain from decoder to sound
    // device.
    const QString file = Song("song.mka", "-c:a ac3");
    const QString toDevice = "VTL Audio Codec, VTL Video Codec, Default Sound Device";
    // In the second case another AC3 decoder takes the first one's place and the stream switcher
    // is gone. In the third the own codecs are missing altogether and the sound goes to the
    // DirectSound renderer. Names may appear twice, since a filter can be tried again further down
    // the chain.
    const struct {
        std::map<QString, int> choices;
        QString tried;
    } cases[] = {
        { {},
            ownCodecs
                + "AC3 Filter for AC3, VTL AVI<->AC3/DTS Transform, VTL Audio Codec(low merit), "
                  "VTL Video Codec(low merit), FFmpeg Audio Decoder, VTL Stream Switcher(Copy Transform), "
                + toDevice },
        { { { "ExtCodecAC3", 1 }, { "AudioStreamSelector", 4 } },
            ownCodecs
                + "Morvin Audio Decoder for AC3, VTL AVI<->AC3/DTS Transform, VTL Audio Codec(low merit), "
                  "VTL Video Codec(low merit), FFmpeg Audio Decoder, "
                + toDevice },
        { { { "UseCodecMode", 0 }, { "UseSmartConnect", 0 }, { "AudioUseSelfRender", 1 },
              { "AudioStreamSelector", 1 } },
            "FFmpeg Audio Decoder, Morvin Stream Switcher, "
            "VTL Stream Switcher(Copy Transform), Morvin Stream Switcher, VTL DirectSound Renderer" },
    };
    for (const auto& one : cases) {
        Choices choices(one.choices);
        LeaveFilesToTheMachine();
        FilterGraph graph;
        const auto built = BuildGraph(graph, { file }, { &choices.registry });
        // Compares everything tried after the splitter. Had the splitter been missing, -1 + 1 = 0
        // would yield the whole list, and the failed comparison would show it.
        EXPECT_EQ(built.Tried.mid(built.Tried.indexOf("FFmpeg Splitter") + 1).join(", ").toStdString(),
            one.tried.toStdString());
    }
}

TEST(Order, TheMachinesDecodersServeWhoPutsOthersFirst)
{
    for (const bool ownFirst : { true, false }) {
        // The bool becomes the option's value, 1 or 0.
        Choices choices({ { "UseCodecMode", ownFirst } });
        FilterGraph graph;
        EXPECT_EQ(BuildGraph(graph, { Film("film.mp4") }, { &choices.registry }).Outcome, S_OK);
        // FindByName gives null for a filter that is not in the graph. With the own codecs first,
        // both of the machine's decoders must be absent; otherwise both must be there.
        EXPECT_EQ(graph.FindByName("FFmpeg Video Decoder") == nullptr, ownFirst);
        EXPECT_EQ(graph.FindByName("FFmpeg Audio Decoder") == nullptr, ownFirst);
    }
}

TEST(Order, OfAFileThatIsNone)
{
    QFile file(Folder() + "/zeros.dat");
    // Growing an empty file fills it with zero bytes, so there is no signature by which a
    // container could be recognised.
    ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.resize(100000));
    Choices choices;
    FilterGraph graph;
    const auto built = BuildGraph(graph, { file.fileName() }, { &choices.registry });
    EXPECT_EQ(built.Outcome, VFW_E_INVALID_FILE_FORMAT);
    EXPECT_EQ(built.Container, "");
    EXPECT_EQ(built.Tried.count("FFmpeg Splitter"), 2); // for AVI, and as the last of all
    EXPECT_TRUE(built.Unrendered.empty());
    // A failed build must leave no filters behind, and the same graph is then used for the next
    // attempt.
    EXPECT_TRUE(graph.Filters().empty());

    // A file that does not exist is told apart from one that cannot be understood, whatever its
    // extension promises.
    EXPECT_EQ(BuildGraph(graph, { Folder() + "/nothing.avi" }, { &choices.registry }).Outcome, VFW_E_NOT_FOUND);
}

TEST(Order, IsWrittenDownWhenAskedFor)
{
    Choices choices({ { "FilterDebugMode", 3 } });
    // Has to come before the graph is built, so that the log is written to this test's own folder
    // and can be read from there.
    SetFoldersForTests(choices.folder.path(), choices.folder.path());
    LeaveFilesToTheMachine();
    FilterGraph graph;
    (void)BuildGraph(graph, { Song("song.mp3") }, { &choices.registry });
    // A log that cannot be read counts as empty, so the expectations below fail instead of the
    // test breaking off.
    const QByteArray trace = ReadFile(choices.folder.path() + "/vtl_log.txt").value_or("");
    // The leading "]\n" is the end of the entry before, which shows that this one starts on a line
    // of its own.
    EXPECT_TRUE(trace.contains("]\nCreate Filter: VTL Audio Codec[{E1E7653A-BB1F-4ABE-8CCF-1393AB093E49}]\n"));
    // The sound device is the end of the chain, so nothing may be written after its connection.
    EXPECT_TRUE(trace.endsWith("Connected Filter: Default Sound Device[{79376820-07D0-11CF-A24D-0020AFD79767}]\n"));
}
