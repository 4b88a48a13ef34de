// The player's own decoder of pictures, by itself between a splitter and a renderer that notes what comes.
#include "codecs/filters/FFVideoCodec.h"
#include "codecs/filters/VideoCodecOptions.h"
#include "platform/filters/PictureRenderer.h"
#include "tests/GraphEvents.h"
#include "tests/filters/Probed.h"

namespace {

class Watcher : public RendererFilter {
public:
    struct Picture {
        Time Start = 0;
        QSize Size;
        QByteArray Bytes; // as ffmpeg writes raw video
    };
    std::vector<Picture> Pictures;
    AVPixelFormat Pixels = AV_PIX_FMT_NONE;
    std::function<void()> OnPicture = [] {};

protected:
    bool AcceptsInput(const MediaType& type) const override { return PixelsOf(type) != AV_PIX_FMT_NONE; }
    Result Receive(SampleRef sample) override
    {
        const Frame frame = FrameOf(sample);
        const int width = frame.size.width(), height = frame.size.height();
        Pixels = frame.format;
        QByteArray bytes(av_image_get_buffer_size(Pixels, width, height, 1), Qt::Uninitialized);
        av_image_copy_to_buffer(reinterpret_cast<uint8_t*>(bytes.data()), int(bytes.size()), frame.plane, frame.pitch,
            Pixels, width, height, 1);
        Pictures.push_back({ sample->start.value_or(-1), frame.size, bytes });
        OnPicture();
        SetReady();
        return S_OK;
    }
    void Reset() override { Pictures.clear(); }
};

struct Rig {
    explicit Rig(const std::map<QString, int>& choices = {})
    {
        RegisterMachineFilters();
        Settings.OpenArea().WriteInteger("CodecMPEG1", 1);
        Settings.OpenArea().WriteInteger("CodecMPEG2", 1);
        for (const auto& [name, number] : choices)
            Settings.OpenArea().WriteInteger(name, number);
        Codec = std::make_shared<TFFVideoCodec>(TBuiltInRequest { CLSID_FFVideoCodec, { &Settings }, true });
        (void)Graph.Add(Seen, "Pictures");
        (void)Graph.Add(Codec, "Codec");
    }

    void Play(const QString& file)
    {
        ASSERT_TRUE(Succeeded(RenderFile(Graph, file)));
        ASSERT_TRUE(Codec->Output().IsConnected());
        EXPECT_TRUE(PlayToEnd(Graph)); // then nothing flows, and what was seen can be read
    }

    QTemporaryDir Folder;
    TSettingsStore Settings { Folder.path() + "/settings.ini" };
    std::shared_ptr<TFFVideoCodec> Codec;
    std::shared_ptr<Watcher> Seen = std::make_shared<Watcher>();
    FilterGraph Graph;
};

// In decibels of the largest value.
double Likeness(const QByteArray& a, const QByteArray& b)
{
    double squares = 0;
    for (qsizetype i = 0; i < a.size(); i++)
        squares += (uint8_t(a[i]) - uint8_t(b[i])) * (uint8_t(a[i]) - uint8_t(b[i]));
    return squares > 0 ? 10 * std::log10(255.0 * 255 * double(a.size()) / squares) : 200;
}

const QString picture = "-f lavfi -i testsrc2=s=350x254:r=25:d=2 -pix_fmt yuv420p ";

struct Case {
    const char* Name;
    const char* Library;
    QString Codecs;
    std::map<QString, int> Choices = {};
    double Least = 200; // decibels; 200: equal
};
void PrintTo(const Case& one, std::ostream* to) { *to << one.Name; }

class Wrapper : public testing::TestWithParam<Case> { };

} // namespace

TEST_P(Wrapper, GivesThePicturesAndTimesOfFfmpeg)
{
    const Case& one = GetParam();
    const QString file = Media(one.Name, picture + one.Codecs);
    Rig rig(one.Choices);
    rig.Play(file);
    EXPECT_EQ(rig.Codec->DecoderFacts().Wrapper, one.Library);

    const Probed probed = Probe(file);
    const auto& seen = rig.Seen->Pictures;
    ASSERT_EQ(seen.size(), probed.pictures.size());
    const QByteArray expected = Shell("ffmpeg -v error -i '" + file + "' -fps_mode passthrough -pix_fmt "
        + av_get_pix_fmt_name(rig.Seen->Pixels) + " -f rawvideo -");
    const auto size = seen[0].Bytes.size();
    ASSERT_EQ(expected.size(), size * qsizetype(seen.size()));
    for (size_t i = 0; i < seen.size(); i++) {
        EXPECT_GE(Likeness(seen[i].Bytes, expected.mid(size * qsizetype(i), size)), one.Least) << "picture " << i;
        EXPECT_NEAR(double(seen[i].Start), double(probed.pictures[i].value_or(seen[i].Start)), 10) << "picture " << i;
    }

    const int64_t all = rig.Codec->DecoderFacts().Bytes;
    const auto due = seen[seen.size() / 2];
    (void)rig.Graph.Pause();
    (void)rig.Graph.Seek(due.Start + 10 * millisecond);
    ASSERT_TRUE(rig.Graph.Settle());
    ASSERT_FALSE(seen.empty());
    EXPECT_EQ(seen.front().Bytes, due.Bytes) << "after a seek, " << seen.front().Start;
    EXPECT_LT(rig.Codec->DecoderFacts().Bytes, all / 2) << "what lies before the place counts";
}

INSTANTIATE_TEST_SUITE_P(Libraries, Wrapper,
    testing::Values(Case { "h264.mkv", "libavcodec", "-c:v libx264 -bf 3" },
        Case { "mpeg4.mp4", "libavcodec", "-c:v mpeg4 -bf 2" },
        Case { "mpeg2.mkv", "libavcodec", "-c:v mpeg2video -bf 2", { { "CodecMPEG2DLL", 0 } } },
        Case { "mpeg2-spare.ts", "libavcodec", "-c:v mpeg2video -bf 2", { { "CodecMPEG2", 0 } } },
        Case { "mpeg2-own.ts", "libmpeg2", "-c:v mpeg2video -bf 2 -q:v 3", {}, 40 },
        Case { "mpeg2-own.avi", "libmpeg2", "-c:v mpeg2video -bf 2 -q:v 3", {}, 40 },
        Case { "mpeg2-422.mkv", "libmpeg2", "-pix_fmt yuv422p -c:v mpeg2video -bf 2 -q:v 3", {}, 40 },
        Case { "mpeg1-own.mpg", "libmpeg2", "-c:v mpeg1video -bf 2 -q:v 3", {}, 40 },
        Case { "xvid.avi", "xvidcore", "-c:v mpeg4 -tag:v XVID", { { "CodecXVIDDLL", 1 } }, 40 },
        Case { "xvid.mp4", "xvidcore", "-c:v mpeg4 -bf 2", { { "CodecDivX4DLL", 1 } }, 40 },
        Case { "theora.ogv", "libtheora", "-c:v libtheora -q:v 8", {}, 40 },
        Case { "theora.mkv", "libtheora", "-pix_fmt yuv444p -c:v libtheora -q:v 8", {}, 40 }),
    [](const auto& info) { return QString(info.param.Name).replace('.', '_').replace('-', '_').toStdString(); });

// The first second of one film, then one of another size and shape.
TEST(VideoCodec, FollowsTheStreamsSizeAndShape)
{
    for (const QString codec : { "libx264 -g 10", "mpeg2video" }) {
        const QString name = codec.left(7);
        const auto part = [&](const QString& number, const QString& size, const QString& pixel) {
            return Media(name + number + ".ts",
                "-f lavfi -i testsrc2=s=" + size + ":r=25:d=1,setsar=" + pixel + " -pix_fmt yuv420p -c:v " + codec);
        };
        const QString joined = Folder() + "/" + name + ".ts";
        Shell("cat '" + part("1", "352x288", "12/11") + "' '" + part("2", "320x180", "1") + "' >'" + joined + "'");
        Rig rig;
        std::set<std::tuple<int, int, double>> shapes;
        rig.Seen->OnPicture = [&] {
            const MediaType type = rig.Seen->Input().Type();
            const QSize size = PictureSizeOf(type), aspect = AspectOf(type);
            shapes.emplace(size.width(), size.height(), std::round(100.0 * aspect.width() / aspect.height()));
        };
        rig.Play(joined);
        EXPECT_EQ(rig.Seen->Pictures.size(), 50u);
        EXPECT_EQ(shapes, (std::set<std::tuple<int, int, double>> { { 352, 288, 133 }, { 320, 180, 178 } }))
            << name.toStdString();
    }
}

// Says of each MPEG-2 picture in the file that both its fields show the same moment.
QString Progressive(const QString& film)
{
    QFile from(film), to(Folder() + "/progressive.mpg");
    EXPECT_TRUE(from.open(QIODevice::ReadOnly) && to.open(QIODevice::WriteOnly));
    QByteArray bytes = from.readAll();
    const QByteArray extension("\0\0\1\xB5", 4);
    for (qsizetype at = 0; (at = bytes.indexOf(extension, at)) >= 0; at += 9) {
        if (uint8_t(bytes[at + 4]) >> 4 == 8)
            bytes[at + 8] = char(bytes[at + 8] | 0x80);
    }
    to.write(bytes);
    return to.fileName();
}

// Combed pictures: the field of every other row is half a second older.
TEST(VideoCodec, MakesInterlacedPicturesWholeAsChosen)
{
    const QString film = Media("combed.mpg",
        "-f lavfi -i \"color=black:s=64x64:r=25:d=1,geq=lum='if(mod(Y,2),200,50)':cb=128:cr=128\" -c:v mpeg2video "
        "-vf setfield=tff -flags +ildct+ilme -q:v 2");
    const struct {
        QString Film;
        int Mode;
        std::vector<int> Rows; // of the second and third
    } modes[] = { { film, 0, { 125, 125 } }, { film, 1, { 200, 50 } }, { film, 2, { 125, 125 } },
        { film, 3, { 50, 50 } }, { Progressive(film), 0, { 200, 50 } } };
    for (const auto& mode : modes) {
        Rig rig;
        rig.Play(mode.Film);
        const auto choice = Query<IAMStreamSelect>(std::static_pointer_cast<Filter>(rig.Codec));
        ASSERT_TRUE(choice && choice->Count() == 4);
        ASSERT_EQ(choice->Enable(mode.Mode), S_OK);
        (void)rig.Graph.Stop();
        (void)rig.Graph.Seek(0);
        EXPECT_TRUE(PlayToEnd(rig.Graph));
        ASSERT_FALSE(rig.Seen->Pictures.empty());
        const QByteArray& shown = rig.Seen->Pictures.front().Bytes;
        EXPECT_NEAR(uint8_t(shown[64 * 31 + 30]), mode.Rows[0], 4) << mode.Mode;
        EXPECT_NEAR(uint8_t(shown[64 * 32 + 30]), mode.Rows[1], 4) << mode.Mode;
    }
    Rig other({ { "CodecMPEG2DLL", 0 } });
    other.Play(film);
    EXPECT_FALSE(Query<IAMStreamSelect>(std::static_pointer_cast<Filter>(other.Codec)));
}

TEST(VideoCodec, TellsHowCoarselyBlocksWereCoded)
{
    Rig rig({ { "CodecMPEG2DLL", 0 } });
    TDecoderQuantisers found;
    rig.Seen->OnPicture = [&] { found = rig.Codec->Quantisers(); };
    rig.Play(Media("coarse.mkv", picture + "-c:v mpeg4 -qscale:v 7"));
    ASSERT_EQ(found.Columns, 22);
    ASSERT_EQ(found.Values.size(), 22u * 16);
    EXPECT_EQ(found.Values[100], found.InHalves ? 14 : 7);
}

TEST(VideoCodec, ShowsTheLastPictureAgain)
{
    Rig rig;
    rig.Play(Media("again.mkv", picture + "-c:v libx264"));
    const auto last = rig.Seen->Pictures.back();
    const size_t count = rig.Seen->Pictures.size();
    rig.Codec->RedeliverPicture();
    ASSERT_EQ(rig.Seen->Pictures.size(), count + 1);
    EXPECT_EQ(rig.Seen->Pictures.back().Bytes, last.Bytes);
    EXPECT_EQ(rig.Seen->Pictures.back().Start, last.Start);
}

// Captions of a disc stand behind the headers of groups. Whichever library decodes, they come with the same pictures.
TEST(VideoCodec, BringsCaptionsWithTheirPictures)
{
    class Listening : public TFFVideoCodec {
    public:
        using TFFVideoCodec::TFFVideoCodec;
        std::map<int, QByteArray> Captions; // by the number of the picture

    protected:
        void NoteDelivery(const AVFrame& frame, Time start, std::optional<Time> stop) override
        {
            if (const auto* side = av_frame_get_side_data(&frame, AV_FRAME_DATA_A53_CC))
                Captions[count] = QByteArray(reinterpret_cast<const char*>(side->data), qsizetype(side->size));
            count++;
            TFFVideoCodec::NoteDelivery(frame, start, stop);
        }

    private:
        int count = 0;
    };
    QFile plain(Media("plain.m2v", picture + "-c:v mpeg2video -bf 2 -g 12"));
    ASSERT_TRUE(plain.open(QIODevice::ReadOnly));
    QByteArray bytes = plain.readAll();
    const QByteArray group("\0\0\1\xB8", 4);
    const QByteArray block("\0\0\1\xB2"
                           "CC\1\xF8\x82\xFF\x94\x2C\xFE\x80\x80\xFF\x48\xE9\xFE\x80\x80",
        21);
    for (qsizetype at = 0; (at = bytes.indexOf(group, at)) >= 0; at += block.size())
        bytes.insert(at += 8, block);
    const QString path = Folder() + "/captions.m2v";
    QFile captioned(path);
    ASSERT_TRUE(captioned.open(QIODevice::WriteOnly) && captioned.write(bytes) == bytes.size());
    captioned.close();

    std::map<int, QByteArray> found[2];
    for (int own = 0; own < 2; own++) {
        Rig rig({ { "CodecMPEG2DLL", own } });
        (void)rig.Graph.Remove(rig.Codec);
        const auto codec = std::make_shared<Listening>(TBuiltInRequest { CLSID_FFVideoCodec, { &rig.Settings }, true });
        (void)rig.Graph.Add(rig.Codec = codec, "Codec");
        rig.Play(path);
        found[own] = codec->Captions;
    }
    EXPECT_GT(found[0].size(), 3u);
    EXPECT_EQ(found[0].begin()->second, QByteArray("\xFC\x94\x2C\xFD\x80\x80\xFC\x48\xE9\xFD\x80\x80", 12));
    EXPECT_EQ(found[0], found[1]);
}
