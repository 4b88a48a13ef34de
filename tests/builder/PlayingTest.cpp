// What the machine's filters play by themselves, they play through the builder too, sample for sample.
#include "tests/builder/Tools.h"

#include "engine/builder/UserFilters.h"
#include "platform/filters/Splitter.h"

namespace {

struct Player {
    explicit Player(const QString& file, TSettingsStore* settings = nullptr) // without settings: the plain road
    {
        (void)graph.Add(pictures, "Pictures");
        (void)graph.Add(sound, "Sound");
        result = settings ? BuildGraph(graph, { file }, { settings }).Outcome : RenderFile(graph, file);
        hasEnded = PlayToEnd(graph);
    }
    QString Heard() const
    {
        QString text;
        for (const Recorder* recorder : { pictures.get(), sound.get() }) {
            for (const auto& note : recorder->Notes())
                text += QStringLiteral("%1 %2 %3;").arg(note.start.value_or(-1)).arg(note.length).arg(note.brightness);
            text += '\n';
        }
        return text;
    }

    FilterGraph graph;
    std::shared_ptr<Recorder> pictures = std::make_shared<Recorder>(MEDIATYPE_Video);
    std::shared_ptr<Recorder> sound = std::make_shared<Recorder>(MEDIATYPE_Audio);
    Result result = E_FAIL;
    bool hasEnded = false;
};

} // namespace

TEST(Playing, LikeThePlainRoad)
{
    const QString files[] = { Film("film.avi", "-c:v mpeg4 -c:a mp3"),
        Film("raw.avi", "-c:v rawvideo -pix_fmt yuv420p -c:a pcm_s16le"), Film("film.mp4"),
        Film("two.mkv", "-f lavfi -i sine=f=880:d=1 -map 0 -map 1 -map 2"), Film("film.ts"), Film("film.wmv"),
        Song("song.mp3"), Song("song.ogg"), Song("song.wav"), Song("float.wav", "-c:a pcm_f64le") };
    Choices choices;
    LeaveFilesToTheMachine(); // to the last digit; the own splitter has a table of its own
    for (const QString& file : files) {
        SCOPED_TRACE(file.toStdString());
        const Player plain(file), built(file, &choices.registry);
        EXPECT_EQ(built.result, plain.result);
        EXPECT_TRUE(built.hasEnded);
        EXPECT_GT(plain.Heard().size(), 100);
        EXPECT_EQ(built.Heard(), plain.Heard());
    }
}

TEST(Playing, SubtitlesThatNobodyShowsAreNoFault)
{
    QFile subtitles(Folder() + "/film.srt");
    ASSERT_TRUE(subtitles.open(QIODevice::WriteOnly));
    subtitles.write("1\n00:00:00,100 --> 00:00:00,500\nhello\n");
    subtitles.close();
    const QString file = Film("subtitles.mkv", "-i '" + subtitles.fileName() + "' -map 0 -map 1 -map 2 -map 2");
    Choices choices;
    const Player player(file, &choices.registry);
    EXPECT_EQ(player.result, S_OK);
    EXPECT_TRUE(player.hasEnded);
    EXPECT_TRUE(player.graph.FindByName("VTL Caption Renderer"));
}

TEST(Playing, WithSoundFromAnotherFile)
{
    const QString film = Media("cut.mp4", "-f lavfi -i testsrc=s=160x120:r=25:d=1");
    Song("cut.ac3");
    Song("cut2.ac3");
    Song("cut.kor.mp3");
    Choices choices({ { "AutoExternalAudio", 1 } });
    LeaveFilesToTheMachine(); // its readers are named after their files
    FilterGraph graph;
    EXPECT_EQ(BuildGraph(graph, { film }, { &choices.registry }, {}, { ".ac3", ".mp3" }).Outcome, S_OK);
    const QStringList names = NamesIn(graph);
    EXPECT_TRUE(names.contains("cut.ac3") && names.contains("cut.kor.mp3") && !names.contains("cut2.ac3"));
}

// The person's own list: the machine's splitter is kept out, or read before everyone else's.
TEST(Playing, ByThePersonsFilters)
{
    const QString file = Film("film.mp4");
    Choices choices;
    LeaveFilesToTheMachine();
    const auto entry = choices.registry.OpenIdentity().Open("UseFilterList").Open("one");
    entry.WriteString("name", "mine");
    entry.WriteString("clsid", GuidText(CLSID_MachineSplitter));

    entry.WriteInteger("LoadType", TUserFilter::Preferred);
    FilterGraph graph;
    const auto preferred = BuildGraph(graph, { file }, { &choices.registry });
    EXPECT_EQ(preferred.Tried.indexOf("FFmpeg Splitter"), preferred.Tried.indexOf("film.mp4") + 1);

    entry.WriteInteger("LoadType", TUserFilter::Unlikely);
    FilterGraph without;
    EXPECT_EQ(BuildGraph(without, { file }, { &choices.registry }).Outcome, VFW_E_INVALID_FILE_FORMAT);

    entry.WriteBool("Disabled", true);
    FilterGraph again;
    EXPECT_EQ(BuildGraph(again, { file }, { &choices.registry }).Outcome, S_OK);
}
