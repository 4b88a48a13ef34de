// Snapshots, sheets, recorders and copies, on the real engine.
#include "audio/SoundOutlets.h"
#include "capture/CaptureFiles.h"
#include "capture/SourceCopy.h"
#include "capture/recording/Recorders.h"
#include "capture/snapshots/SnapshotSheet.h"
#include "capture/snapshots/Snapshots.h"
#include "capture/snapshots/Wallpaper.h"
#include "core/texts/SharedTexts.h"
#include "engine/discs/DvdOpening.h"
#include "engine/renderers/RendererOptions.h"
#include "engine/renderers/TransformSetup.h"
#include "engine/visual/Visualization.h"
#include "platform/disc/DvdNavigator.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"
#include "tests/capture/Probes.h"
#include "tests/disc/Discs.h"
#include "tests/engine/Bench.h"
#include "tests/sources/network/SmallServer.h"
#include "video/transform/VideoFilterSettings.h"

#include <QProcess>

#include <csignal>

#include <sys/resource.h>

namespace {

struct CaptureBench : Bench {
    CaptureBench()
    {
        Renderers->MakeAudioTransform = Renderers->Effects.TransformMaker();
        Options.CaptureFolder.Set(Out);
    }

    void Open(const QString& name)
    {
        TOpenRequest request;
        request.FileName = name;
        Opening->Open(request);
        ASSERT_TRUE(Plays(name));
    }
    void PauseAt(const QString& name, Time position)
    {
        Open(name);
        Playback->PausePlayback();
        Playback->SeekTo(position, { true, false });
        ASSERT_TRUE(Playback->Graph()->Settle());
    }
    bool Says(const QString& part)
    {
        return Until([&] { return Messages.join('\n').contains(part) || !Problems.isEmpty(); }) && Problems.isEmpty();
    }

    TCaptureOptions& Options = Player.Options<TCaptureOptions>();
    const QString Out = NewFolder();
};

// Black but for the pictures from 2 s on, which are white; a tone begins with them.
QString FlashAndBeep()
{
    return Media("flash.mkv",
        "-f lavfi -i \"color=black:s=160x120:r=25:d=3,geq=lum='16+219*gte(N,50)':cb=128:cr=128\" "
        "-f lavfi -i \"aevalsrc='0.5*sin(6283*t)*gte(t,2)':d=3\" -c:v libx264 -preset ultrafast -c:a pcm_s16le");
}

QString Counting()
{
    return Media("counting.mkv",
        "-f lavfi -i \"color=s=160x120:r=25:d=8,geq=lum='16+N':cb=128:cr=128\" -c:v libx264 -qp 1 -preset ultrafast");
}
auto Under(const QString& name) // what a person answers
{
    return [name](const TSnapshots::TSave& save) { save(name); };
}
int NumberOf(QRgb pixel) { return qRound(qGreen(pixel) * 219 / 255.0); }

} // namespace

TEST(Snapshots, ThePausedPictureIsSavedInEachFormat)
{
    CaptureBench bench;
    TSnapshots snapshots(bench.Player);
    bench.PauseAt(Counting(), 4 * second);
    for (const auto& [format, start] :
        { std::pair(BmpFormat, "BM"), { JpegFormat, "\xFF\xD8" }, { PngFormat, "\x89PNG" } }) {
        bench.Options.DirectCaptureFormat.Set(format);
        snapshots.SaveAtOnce(false);
        ASSERT_TRUE(bench.Says("]." + snapshots.Extension()));
        const QString name = FilesIn(bench.Out).filter(snapshots.Extension()).value(0);
        EXPECT_TRUE(name.startsWith("counting[(000100)")) << name.toStdString();
        EXPECT_TRUE(ReadFile(bench.Out + name)->startsWith(start));
        EXPECT_EQ(NumberOf(QImage::fromData(*ReadFile(bench.Out + name)).pixel(80, 60)), 100);
    }
    snapshots.SaveAs(false, Under("/proc/none/a.png"));
    EXPECT_TRUE(bench.Until([&] { return bench.Problems.join(' ').contains("/proc/none/a.png"); }));
}

TEST(Snapshots, NamesNumberTheSavedPictureWhileAPersonStepsThroughAFastFilm)
{
    const QString film = Media(
        "fast.mkv", "-f lavfi -i \"color=s=160x120:r=1000:d=0.2,geq=lum='16+N':cb=128:cr=128\" -c:v libx264 -qp 1");
    CaptureBench bench;
    TSnapshots snapshots(bench.Player);
    bench.PauseAt(film, 150 * millisecond);
    for (int saved = 1; saved <= 8; saved++) {
        bench.Playback->StepFrames(-1);
        snapshots.SaveAtOnce(false);
        ASSERT_TRUE(bench.Until([&] { return bench.Messages.filter(snapshots.Extension()).size() == saved; }));
    }
    for (const QString& name : FilesIn(bench.Out)) {
        const int number = NumberOf(QImage(bench.Out + name).pixel(80, 60));
        EXPECT_TRUE(name.startsWith(QString("fast[(000%1)").arg(number))) << name.toStdString() << " shows " << number;
    }
}

TEST(Snapshots, TheOneThatWasSeenIsSavedHoweverLongItsNameTakes)
{
    CaptureBench bench;
    TSnapshots snapshots(bench.Player);
    bench.PauseAt(Counting(), 4 * second);
    std::optional<TSnapshots::TSave> save;
    snapshots.SaveAs(false, [&](const TSnapshots::TSave& answer) { save = answer; });
    ASSERT_TRUE(bench.Until([&] { return save.has_value(); }));
    bench.PauseAt(Counting(), 6 * second);
    (*save)(bench.Out + "Trip 12.05");
    ASSERT_TRUE(bench.Says("Trip 12.05.JPG"));
    EXPECT_EQ(NumberOf(QImage(bench.Out + "Trip 12.05.JPG").pixel(80, 60)), 100);
}

TEST(Snapshots, ColoursGoByThePicturesOwnMatrixAndRange)
{
    for (const QString colours : { "bt470bg -color_range tv", "bt709 -color_range tv", "bt709 -color_range pc" }) {
        CaptureBench bench;
        TSnapshots snapshots(bench.Player);
        const QString film = Media(QString(colours).remove(' ') + ".mkv",
            "-f lavfi -i pal75bars=s=320x240:d=20 -pix_fmt yuv420p -preset ultrafast -qp 1 -colorspace " + colours);
        bench.PauseAt(film, 0);
        const QImage wanted =
            QImage::fromData(Decoded(film, "-frames 1 -sws_flags accurate_rnd -c:v png -f image2pipe"));
        for (const QString name : { "a.jpg.png", "b.jpeg" }) {
            snapshots.SaveAs(false, Under(bench.Out + name));
            ASSERT_TRUE(bench.Says(name));
            const QImage saved(bench.Out + name);
            for (int x = 20; x < 320; x += 40) {
                for (const int shift : { 0, 8, 16 })
                    EXPECT_NEAR(saved.pixel(x, 100) >> shift & 255, wanted.pixel(x, 100) >> shift & 255, 4)
                        << qPrintable(colours + name);
            }
        }
    }
}

TEST(Snapshots, HdrIsSavedInTheColoursOfOrdinaryScreens)
{
    CaptureBench bench;
    TSnapshots snapshots(bench.Player);
    const QString film = Media("hdr.mkv",
        "-f lavfi -i color=0x7b563d:s=320x240:d=20 "
        "-vf format=gbrp,scale=out_color_matrix=bt2020,setparams=color_trc=smpte2084 "
        "-pix_fmt yuv420p -preset ultrafast -qp 1 -colorspace bt2020nc -color_trc smpte2084");
    bench.PauseAt(film, 0);
    snapshots.SaveAs(false, Under(bench.Out + "a.png"));
    ASSERT_TRUE(bench.Says("a.png"));
    const QRgb saved = QImage(bench.Out + "a.png").pixel(100, 100);
    EXPECT_NEAR(qRed(saved), 200, 9);
    EXPECT_NEAR(qGreen(saved), 60, 9);
    EXPECT_NEAR(qBlue(saved), 30, 9);
}

// Colours that change from one column to the next, as in text.
TEST(Snapshots, FineColoursOfRecordedScreensAreKept)
{
    for (const QString pixels : { "bgr0", "yuv444p", "yuvj444p" }) {
        CaptureBench bench;
        TSnapshots snapshots(bench.Player);
        const QString film = Media("fine-" + pixels + ".mkv",
            "-f lavfi -i color=s=320x240:r=5:d=20 -vf \"format=gbrp,geq=r='200*mod(X,2)':g=60:b='200*mod(X+1,2)'\" "
            "-pix_fmt "
                + pixels + (pixels == "bgr0" ? " -c:v ffv1" : " -preset ultrafast -qp 1"));
        bench.PauseAt(film, 0);
        snapshots.SaveAs(false, Under(bench.Out + "a.png"));
        ASSERT_TRUE(bench.Says("a.png"));
        const QImage saved(bench.Out + "a.png");
        for (const int x : { 100, 101 }) {
            const QRgb colour = saved.pixel(x, 100);
            EXPECT_NEAR(qRed(colour), x % 2 ? 200 : 0, 8) << qPrintable(pixels);
            EXPECT_NEAR(qGreen(colour), 60, 8) << qPrintable(pixels);
            EXPECT_NEAR(qBlue(colour), x % 2 ? 0 : 200, 8) << qPrintable(pixels);
        }
    }
}

TEST(Snapshots, PixelsThatArentSquareBecomeSo)
{
    for (const auto& [stored, pixel, saved] : { std::tuple("720x576", "64/45", QSize(1024, 576)),
             { "720x480", "8/9", QSize(720, 540) }, { "720x576", "1", QSize(720, 576) } }) {
        CaptureBench bench;
        TSnapshots snapshots(bench.Player);
        const QString film = Media(QString("pixels%1.mkv").arg(saved.width() + saved.height()),
            QString("-f lavfi -i testsrc2=s=%1:d=20 -vf setsar=%2 -preset ultrafast").arg(stored, pixel));
        bench.PauseAt(film, 0);
        snapshots.SaveAs(false, Under(bench.Out + "a.png"));
        ASSERT_TRUE(bench.Says("a.png"));
        EXPECT_EQ(QImage(bench.Out + "a.png").size(), saved) << stored << ' ' << pixel;
    }
}

TEST(CaptureFiles, NamesAreSafeAndNeverOverwrite)
{
    EXPECT_EQ(TitleOfMedia("/films/a.b.mkv"), "a.b");
    EXPECT_EQ(TitleOfMedia("zip:///home/me/a.b.zip,3"), "a.b");
    EXPECT_EQ(TitleOfMedia("/films/a.b/VIDEO_TS/VIDEO_TS.IFO"), "a.b");
    EXPECT_EQ(TitleOfMedia("http://me:secret@host/a/b.mkv").remove("me@"), "host a b");
    EXPECT_EQ(TitleOfMedia("http://home:8096/videos/b.mkv"), "home videos b");
    EXPECT_EQ(TitleOfMedia("http://me:secret@host/VIDEO_TS/VIDEO_TS.IFO").remove("me@"), "host VIDEO_TS VIDEO_TS");
    EXPECT_EQ(TitleOfMedia("http://home/%EB%B0%94%EB%8B%A4%3A%20b.mkv"), "home 바다_ b");
    EXPECT_EQ(TitleOfMedia(NameFromNative("/films/\xC3\xDF\xBE\xEF.mkv")), "추억"); // new names are UTF-8
    EXPECT_EQ(SafeFileName("../../AC/DC\n"), "AC DC");
    EXPECT_EQ(SafeFileName(".."), "Capture");
    EXPECT_EQ(SafeFileName("Who? Part 1: the end"), "Who_ Part 1_ the end"); // or no FAT or NTFS disk takes it
    const QString wanted = NewFolder() + SafeFileName(QString(300, u'가')) + ".wav";
    QFile first, second;
    EXPECT_EQ(CreateNewFile(first, wanted), wanted);
    EXPECT_EQ(CreateNewFile(second, wanted), wanted.chopped(4) + " (2).wav");
}

TEST(CaptureFiles, AnEmptiedFolderIsTheUsualOne)
{
    CaptureBench bench;
    bench.Options.CaptureFolder.Set({});
    EXPECT_EQ(CaptureFolderOf(bench.Player), GetUserDataFolder() + "Capture/");
}

// As on a disk that is full, where a part of it still finds room.
TEST(CaptureFiles, AFullDiskIsNamed)
{
    rlimit before {};
    getrlimit(RLIMIT_FSIZE, &before);
    std::signal(SIGXFSZ, SIG_IGN);
    QFile file;
    const QString name = CreateNewFile(file, Folder() + "/full.bin");
    const rlimit most { 1000, before.rlim_max };
    setrlimit(RLIMIT_FSIZE, &most);
    const bool isWritten = WriteAll(file, QByteArray(2000, 'x'));
    setrlimit(RLIMIT_FSIZE, &before);
    EXPECT_FALSE(isWritten);
    EXPECT_EQ(file.errorString(), qt_error_string(EFBIG));
}

TEST(SnapshotSheet, CellsShowTheirTimesWhateverIsRepeatedAndTheFilmIsAsBefore)
{
    CaptureBench bench;
    bench.PauseAt(Counting(), second);
    bench.Playback->ABRepeatCommand(TPlayback::SetRepeatStart, second);
    bench.Playback->ABRepeatCommand(TPlayback::SetRepeatEnd, 2 * second);
    bench.Playback->ABRepeatCommand(TPlayback::ToggleRepeat);
    const TSheetWishes wishes { bench.Out + "sheet.png" };
    std::optional<TSnapshotSheet> sheet(bench.Player);
    const TSheetLayout layout = sheet->Layout(wishes);
    sheet->Make(wishes);
    ASSERT_TRUE(bench.Says("sheet.png"));
    sheet.reset();

    // The message would go with the window, which closes at the end.
    sheet.emplace(bench.Player);
    bool isFirst = false;
    sheet->Ended = [&] { isFirst = bench.Problems.isEmpty(); };
    sheet->Make({ "/proc/none/sheet.png" });
    EXPECT_TRUE(bench.Until([&] { return bench.Problems.join(' ').contains("/proc/none/sheet.png"); }));
    EXPECT_TRUE(isFirst);
    sheet.reset();

    const QImage picture(wishes.FileName);
    EXPECT_EQ(layout.Cell(5).x(), 259);
    EXPECT_EQ(layout.Cell(5).width(), 249);
    for (int k = 1; k <= 16; k++)
        EXPECT_NEAR(NumberOf(picture.pixel(layout.Cell(k - 1).center())), 200 * k / 17, 1) << k;
    EXPECT_EQ(bench.Playback->GetMediaPosition(), second);
    EXPECT_TRUE(bench.Player.Now.IsPaused && bench.Player.Now.IsRepeating);

    EXPECT_TRUE(
        TSheetLayout({ .FileName = {}, .Percent = 100, .Columns = 100, .Rows = 1 }, { 1920, 1080 }).IsTooLarge());
    EXPECT_TRUE(TSheetLayout({ .FileName = {}, .Width = 300, .Columns = 100 }, { 1920, 1080 }).HasEmptyCells());
}

TEST(SnapshotSheet, CellsAreTurnedOverAsTheFilmIs)
{
    CaptureBench bench;
    bench.Player.Options<TVideoFilterSettings>().ScreenReverse.Set(true);
    bench.PauseAt(
        Media("white-above.mkv", "-f lavfi -i color=s=160x120:r=10:d=3,drawbox=h=60:color=white:t=fill"), second);
    const TSheetWishes wishes { bench.Out + "sheet.png" };
    TSnapshotSheet sheet(bench.Player);
    const QRect cell = sheet.Layout(wishes).Cell(0);
    sheet.Make(wishes);
    ASSERT_TRUE(bench.Says("sheet.png"));
    EXPECT_LT(qGray(QImage(wishes.FileName).pixel(cell.center() - QPoint(0, cell.height() / 4))), 50);
}

TEST(Recorders, AClipBegunWhilePausedHasEveryPictureToTheEndInStepWithItsSound)
{
    for (const bool isAfter : { false, true }) {
        CaptureBench bench;
        TClipRecorder recorder(bench.Player);
        bench.Options.ClipAfterProcessing.Set(isAfter);
        bench.PauseAt(FlashAndBeep(), second + 10 * millisecond);
        ASSERT_TRUE(recorder.Start(bench.Out + "a.mkv"));
        bench.Playback->ResumePlayback();
        ASSERT_TRUE(bench.IsAtLeast(1300 * millisecond));
        bench.Playback->PausePlayback();
        bench.Playback->StepFrames(3);
        bench.Until([] { return false; }, 200);
        bench.Playback->ResumePlayback();
        ASSERT_TRUE(bench.Says("a.mkv"));
        EXPECT_EQ(Probe(bench.Out + "a.mkv", "nb_read_frames"), "50");
        EXPECT_NEAR(FlashIn(bench.Out + "a.mkv"), BeepIn(bench.Out + "a.mkv"), 0.02);
    }
}

TEST(Recorders, AClipOfSlidesBeginsWithTheOneThatIsShown)
{
    CaptureBench bench;
    TClipRecorder recorder(bench.Player);
    bench.Open(Media("slides.mkv",
        "-f lavfi -i color=s=160x120:r=1/20:d=60 -f lavfi -i sine=d=60 -preset ultrafast -c:a pcm_s16le"));
    ASSERT_TRUE(bench.IsAtLeast(second));
    ASSERT_TRUE(recorder.Start(bench.Out + "a.mkv"));
    ASSERT_TRUE(bench.IsAtLeast(3 * second));
    recorder.StopCapture();
    ASSERT_TRUE(bench.Says("a.mkv"));
    EXPECT_EQ(Probe(bench.Out + "a.mkv", "nb_read_frames"), "1");
    EXPECT_NEAR(double(Decoded(bench.Out + "a.mkv", "-ac 1 -ar 48000 -f s16le").size()) / 2 / 48000, 2, 0.6);
}

// Others are on their way to the screen then.
TEST(Recorders, AClipEndsWithThePictureThatWasSeenLast)
{
    for (const int encoder : { 1, int(NotEncoded) }) {
        CaptureBench bench;
        TClipRecorder recorder(bench.Player);
        bench.Options.ClipEncoder.Set(encoder);
        bench.Open(Counting());
        ASSERT_TRUE(recorder.Start(bench.Out + "a.mkv"));
        ASSERT_TRUE(bench.IsAtLeast(2 * second));
        bench.Playback->PausePlayback();
        ASSERT_TRUE(bench.Playback->Graph()->Settle());
        const Time seen = PositionOnScreen(bench.Player);
        recorder.StopCapture();
        ASSERT_TRUE(bench.Says("a.mkv"));
        const QByteArray pictures = Planes(bench.Out + "a.mkv");
        EXPECT_EQ(uint8_t(pictures.last(160 * 120 * 3 / 2)[0]) - 16, seen * 25 / second) << encoder;
    }
}

TEST(Recorders, AClipBegunWhileTheFilmRunsHasSoundFromItsFirstPicture)
{
    const QString film = Media("tone.mkv",
        "-f lavfi -i color=s=160x120:r=25:d=60 -f lavfi -i \"aevalsrc='0.5*sin(6283*t)':d=60\" -preset ultrafast "
        "-c:a pcm_s16le");
    for (const bool isAfter : { false, true }) {
        CaptureBench bench;
        TClipRecorder recorder(bench.Player);
        bench.Options.ClipAfterProcessing.Set(isAfter);
        bench.Options.ClipSoundCodec.Set(WavSound);
        bench.Open(film);
        ASSERT_TRUE(bench.IsAtLeast(1500 * millisecond));
        ASSERT_TRUE(recorder.Start(bench.Out + "a.mkv"));
        ASSERT_TRUE(bench.Until([&] { return recorder.Progress().Pictures > 15; }));
        recorder.StopCapture();
        ASSERT_TRUE(bench.Says("a.mkv"));
        EXPECT_GT(Decoded(bench.Out + "a.mkv", "-ac 1 -ar 8000 -f u8").size(), 4000);
        EXPECT_LT(BeepIn(bench.Out + "a.mkv"), 0.04);
    }
}

TEST(Recorders, AClipSaysWhichFieldOfItsPicturesComesFirst)
{
    const struct {
        const char *Coding, *Order;
        int Encoder; // MPEG-4, H.264 and MPEG-2
    } cases[] = { { "-vf setfield=tff -flags +ildct", "tt", 0 }, { "-vf setfield=bff -flags +ildct", "bb", 1 },
        { "-vf setfield=tff -flags +ildct", "tt", 4 }, { "", "progressive", 1 } };
    for (const auto& [coding, order, encoder] : cases) {
        const QString film = Media(
            QString(order) + ".mpg", "-f lavfi -i testsrc2=s=160x128:r=25:d=1.5 -c:v mpeg2video " + QString(coding));
        CaptureBench bench;
        TClipRecorder recorder(bench.Player);
        bench.Options.ClipEncoder.Set(encoder);
        bench.PauseAt(film, second);
        ASSERT_TRUE(recorder.Start(bench.Out + "a.mkv"));
        bench.Playback->ResumePlayback();
        ASSERT_TRUE(bench.Says("a.mkv"));
        const QByteArray said =
            Shell("ffprobe -v error -show_entries stream=field_order -of default=nw=1:nk=1 '" + bench.Out + "a.mkv'");
        EXPECT_EQ(said.trimmed().toStdString(), order) << encoder;
    }
}

TEST(Recorders, AClipThatIsNotEncodedBeginsWithTheKeyFrameBefore)
{
    // AVI doesn't say when pictures are shown; H.265 is decoded by the machine's decoder.
    for (const auto& [name, encoder, isOnWeb] :
        { std::tuple("film.mp4", "libx264", false), { "film.mp4", "libx264", true }, { "film.avi", "mpeg4", false },
            { "film.ts", "libx264", false }, { "film.mkv", "libx265 -x265-params log-level=error", false } }) {
        SCOPED_TRACE(std::string(name) + (isOnWeb ? " on the web" : ""));
        const QString film = Media(name,
            "-f lavfi -i \"testsrc2=s=160x120:r=25:d=5,drawbox=c=white:t=fill:enable='gte(t,0.6)'\" "
            "-f lavfi -i \"aevalsrc='0.5*sin(6283*t)*gte(t,0.6)':d=5\" -g 75 -sc_threshold 0 -bf 2 -c:v "
                + QString(encoder) + " -c:a libmp3lame");
        CaptureBench bench;
        TClipRecorder recorder(bench.Player);
        bench.Options.ClipEncoder.Set(NotEncoded);
        SmallServer server(WebServer(*ReadFile(film)));
        bench.Open(isOnWeb ? server.Address("http", "/film.mp4") : film);
        ASSERT_TRUE(bench.IsAtLeast(1200 * millisecond));
        ASSERT_TRUE(recorder.Start(bench.Out + "a.mkv"));
        ASSERT_TRUE(bench.Says("a.mkv"));
        const QByteArray pictures = Planes(bench.Out + "a.mkv");
        EXPECT_GT(pictures.size() / (160 * 120 * 3 / 2), 25 * (5 - 1.2));
        EXPECT_TRUE(Planes(film).endsWith(pictures));
        EXPECT_NEAR(FlashIn(bench.Out + "a.mkv"), BeepIn(bench.Out + "a.mkv"), 0.03);
    }
}

TEST(Recorders, AClipThatIsNotEncodedHasTheSoundOfAnAddedFileFromItsStart)
{
    const QString film = Media("silent.mp4",
                      "-f lavfi -i \"color=black:s=160x120:r=25:d=5,drawbox=c=white:t=fill:enable='gte(t,0.6)'\" "
                      "-f lavfi -i anullsrc=d=5 -g 75 -sc_threshold 0 -c:v libx264 -c:a aac"),
                  sound = Media("beep.mp3", "-f lavfi -i \"aevalsrc='0.5*sin(6283*t)*gte(t,0.6)':d=5\"");
    CaptureBench bench;
    TClipRecorder recorder(bench.Player);
    bench.Options.ClipEncoder.Set(NotEncoded);
    bench.Opening->ExternalAudioFiles = { sound };
    bench.Open(film);
    ASSERT_TRUE(bench.IsAtLeast(1200 * millisecond));
    ASSERT_TRUE(recorder.Start(bench.Out + "a.mkv"));
    ASSERT_TRUE(bench.Says("a.mkv"));
    EXPECT_NEAR(FlashIn(bench.Out + "a.mkv"), BeepIn(bench.Out + "a.mkv"), 0.05);
}

// The film goes back to a key picture then, and what follows comes again.
TEST(Recorders, AClipThatIsNotEncodedGoesOnWithAnotherSoundTrack)
{
    for (const auto& [name, encoder] : { std::pair("tracks.mkv", "libx264"), { "tracks.avi", "mpeg4 -bf 2" } }) {
        SCOPED_TRACE(name);
        const QString film = Media(name,
            "-f lavfi -i testsrc2=s=160x120:r=25:d=5 -f lavfi -i sine=d=5 -f lavfi -i sine=880:d=5 -map 0 -map 1 "
            "-map 2 -g 125 -sc_threshold 0 -c:a mp2 -c:v "
                + QString(encoder));
        CaptureBench bench;
        TClipRecorder recorder(bench.Player);
        bench.Options.ClipEncoder.Set(NotEncoded);
        bench.Open(film);
        ASSERT_TRUE(recorder.Start(bench.Out + "a.mkv"));
        ASSERT_TRUE(bench.Until([&] { return recorder.Progress().Pictures > 25; }));
        bench.Playback->PlaySoundTrack(1);
        ASSERT_TRUE(bench.Says("a.mkv"));
        EXPECT_TRUE(Planes(bench.Out + "a.mkv") == Planes(film));
    }
}

TEST(Recorders, AClipThatIsNotEncodedStandsUprightAsItsFilm)
{
    // As phones do, the film says that its pictures lie on their side, and at dusk they come further apart.
    for (const auto& [encoder, name] :
        { std::pair("libx264", "avc1"), { "libx265 -x265-params log-level=error", "hvc1" } }) {
        SCOPED_TRACE(name);
        QByteArray bytes = *ReadFile(Media(QString(name) + ".mp4",
            "-f lavfi -i testsrc2=s=160x120:r=25:d=4 -vf \"select='lt(n,50)+not(mod(n,3))'\" -fps_mode vfr -c:v "
                + QString(encoder)));
        const QByteArray quarterTurn = QByteArray::fromHex("0000000000010000 00000000ffff0000 00000000");
        bytes.replace(bytes.indexOf("tkhd") + 44, quarterTurn.size(), quarterTurn);
        CaptureBench bench;
        TClipRecorder recorder(bench.Player);
        bench.Options.ClipEncoder.Set(NotEncoded);
        bench.Open(Text("phone.mp4", bytes));
        ASSERT_TRUE(recorder.Start(bench.Out + "a.mkv"));
        ASSERT_TRUE(bench.Says("a.mp4"));
        EXPECT_EQ(
            Probe(bench.Out + "a.mp4", "codec_tag_string,nb_read_frames").section(',', 0, 1), QString(name) + ",67");
        const QByteArray first = Decoded(bench.Out + "a.mp4", "-frames 1 -c:v png -f image2pipe");
        EXPECT_EQ(QImage::fromData(first).size(), QSize(120, 160));
    }
}

TEST(Recorders, MusicsPictureGoesWithTheSoundThatIsHeard)
{
    const QString song = Media("tone.wav", "-f lavfi -i \"aevalsrc='0.5*sin(6283*t)':d=60\"");
    for (const bool beginsPaused : { false, true }) {
        CaptureBench bench;
        for (const char* side : { "WindowWidth", "WindowHeight" })
            bench.Settings.OpenArea().WriteInteger(side, 160); // the encoder gives way to all others
        TVisualization visuals(bench.Player);
        TClipRecorder recorder(bench.Player);
        bench.PauseAt(song, 10 * second);
        visuals.StartVisualization();
        ASSERT_TRUE(bench.Until([&] { return GetVideoTransform(bench.Player); }));
        if (!beginsPaused) {
            bench.Playback->ResumePlayback();
            ASSERT_TRUE(bench.IsAtLeast(10'500 * millisecond));
        }
        ASSERT_TRUE(recorder.Start(bench.Out + "a.mkv"));
        bench.Playback->ResumePlayback();
        EXPECT_TRUE(bench.IsAtLeast(12 * second)); // the encoder may still be behind
        bench.Opening->EnterIdleState();
        ASSERT_TRUE(bench.Says("a.mkv"));
        EXPECT_GT(Decoded(bench.Out + "a.mkv", "-ac 1 -ar 8000 -f u8").size(), 7000);
        EXPECT_LT(BeepIn(bench.Out + "a.mkv"), 0.1);
    }
}

TEST(Recorders, AClipOfASongHasItsCover)
{
    CaptureBench bench;
    TClipRecorder recorder(bench.Player);
    bench.Open(Media("cover.m4a",
        "-f lavfi -i color=white:s=64x64:d=0.04 -f lavfi -i \"aevalsrc='0.5*sin(6283*t)':d=60\" "
        "-map 0 -map 1 -c:v mjpeg -disposition:v attached_pic"));
    ASSERT_TRUE(bench.IsAtLeast(second));
    ASSERT_TRUE(recorder.Start(bench.Out + "a.mkv"));
    ASSERT_TRUE(bench.IsAtLeast(5 * second));
    recorder.StopCapture();
    ASSERT_TRUE(bench.Says("a.mkv"));
    EXPECT_GT(Decoded(bench.Out + "a.mkv", "-ac 1 -ar 8000 -f u8").size(), 3 * 8000);
    EXPECT_LT(BeepIn(bench.Out + "a.mkv"), 0.1);
}

TEST(Recorders, WhatEndsAClipLeavesACompleteFile)
{
    const std::function<void(Bench&, std::optional<TClipRecorder>&)> endings[] = {
        [](Bench& bench, auto&) { bench.Playback->SeekTo(5 * second); },
        [](Bench& bench, auto&) { bench.Opening->CloseMedia(); },
        [](Bench& bench, auto&) {
            bench.Playback->ChangePlaybackRate(500);
            bench.Player.Listeners.Tell(&TPlayerListener::Heartbeat, false);
        },
        [](Bench&, auto& recorder) { recorder.reset(); },
    };
    for (const auto& end : endings) {
        CaptureBench bench;
        std::optional<TClipRecorder> recorder(bench.Player);
        bench.Open(Film("minute.mp4", 60));
        bench.Playback->ChangePlaybackRate(1000);
        ASSERT_TRUE(recorder->Start(bench.Out + "a.mkv"));
        EXPECT_EQ(bench.Player.Now.Rate, 1000);
        ASSERT_TRUE(bench.Until([&] { return recorder->Progress().Pictures > 10; }));
        end(bench, recorder);
        EXPECT_TRUE(!recorder || bench.Says("a.mkv"));
        EXPECT_EQ(Complaints(bench.Out + "a.mkv"), "");
        EXPECT_GT(
            Shell("ffprobe -v error -of csv=p=0 -show_entries format=duration " + bench.Out + "a.mkv").toDouble(), 0.4);
    }
}

TEST(Recorders, AClipOutlastsNewRenderersButNotTheLossOfTheTransform)
{
    CaptureBench bench;
    TClipRecorder recorder(bench.Player);
    const auto beatsUntil = [&](const std::function<bool()>& isSo) {
        return bench.Until([&] {
            bench.Player.Listeners.Tell(&TPlayerListener::Heartbeat, false);
            return isSo();
        });
    };
    bench.Open(Film("minute.mp4", 60));
    ASSERT_TRUE(recorder.Start(bench.Out + "a.mkv"));
    ASSERT_TRUE(beatsUntil([&] { return recorder.Progress().Pictures > 5; }));
    bench.Renderers->SetUpAgain();
    ASSERT_TRUE(beatsUntil([&] { return recorder.Progress().Pictures > 40; }));

    bench.Renderers->Options.VideoTransType.Set(TRendererOptions::Never);
    bench.Renderers->SetUpAgain();
    ASSERT_TRUE(beatsUntil([&] { return !recorder.IsRecording(); }));
    EXPECT_EQ(std::exchange(bench.Problems, {}), QStringList { Texts::CaptureErrorMessage.Text() });
    ASSERT_TRUE(bench.Says("a.mkv"));
    EXPECT_EQ(Complaints(bench.Out + "a.mkv"), "");
}

TEST(Recorders, AFolderWithoutRightsEndsItAndTheFilmGoesOn)
{
    CaptureBench bench;
    TClipRecorder recorder(bench.Player);
    bench.Open(Film("minute.mp4", 60));
    recorder.Start("/proc/a.mkv");
    ASSERT_TRUE(bench.Until([&] { return !recorder.IsRecording(); }));
    EXPECT_TRUE(bench.Problems.join(' ').contains("/proc/a.mkv"));
    EXPECT_TRUE(bench.IsAtLeast(bench.Playback->GetMediaPosition() + second / 5));
}

TEST(Recorders, SoundTakenBeforeProcessingEqualsTheSong)
{
    const QString song = Media("noise.wav", "-f lavfi -i anoisesrc=d=1:r=44100 -ac 2");
    CaptureBench bench;
    struct TStarter : TPlayerListener {
        using TPlayerListener::TPlayerListener;
        void ItemOpened() override { Start(); }
        std::function<void()> Start;
    } starter(bench.Player.Listeners);
    TSoundRecorder recorder(bench.Player);
    starter.Start = [&] { recorder.Start(bench.Out + "a.wav"); };
    bench.Open(song);
    ASSERT_TRUE(bench.Says("소리 녹음을 마쳤습니다."));
    EXPECT_TRUE(Decoded(bench.Out + "a.wav", "-f s16le") == Decoded(song, "-f s16le"));
}

TEST(Recorders, SoundIsRecordedOnceAndOnlyIfItWasHeard)
{
    constexpr int rate = 44100;
    const QString song = Media("slope.wav", "-f lavfi -i \"aevalsrc='t/16|t/16':s=44100:d=10\"");
    const auto placeOf = [](int16_t sample) { return sample / 2048.0; };
    CaptureBench bench;
    TSoundRecorder recorder(bench.Player);
    std::atomic<Time> passed = 0;
    const auto tap = std::make_shared<TSoundTap>(
        TSoundTap { TSoundTap::BeforeProcess, [&](const TSoundBlock&, Time position) { passed = position; } });
    bench.Renderers->Effects.Outlets().AddTap(tap);
    const auto listenTo = [&](Time position) { // and to all that the clock has passed, however late it comes
        bench.Playback->ResumePlayback();
        EXPECT_TRUE(bench.IsAtLeast(position));
        bench.Playback->PausePlayback();
        EXPECT_TRUE(bench.Playback->Graph()->Settle());
        EXPECT_TRUE(bench.Until([&] { return passed > bench.Playback->GetMediaPosition(); }));
        return double(bench.Playback->GetMediaPosition()) / second;
    };

    bench.PauseAt(song, 2 * second);
    ASSERT_TRUE(recorder.Start(bench.Out + "a.wav"));
    listenTo(2300 * millisecond);
    bench.Playback->ChangePlaybackRate(1000);
    const double heard = listenTo(3 * second);
    for (const Time place : { 5 * second, 4 * second, 8 * second }) { // nobody hears the first two
        bench.Playback->SeekTo(place, { true, false });
        ASSERT_TRUE(bench.Playback->Graph()->Settle());
    }
    bench.Playback->ResumePlayback();
    ASSERT_TRUE(bench.Says("소리 녹음을 마쳤습니다."));

    const QByteArray bytes = Decoded(bench.Out + "a.wav", "-ac 1 -f s16le");
    const std::span samples(reinterpret_cast<const int16_t*>(bytes.data()), size_t(bytes.size()) / 2);
    constexpr double block = 0.03;
    std::vector<double> ends;
    for (size_t i = 0; i < samples.size(); i++) {
        if (i == 0 || std::abs(placeOf(samples[i]) - placeOf(samples[i - 1])) > block)
            ends.insert(ends.end(), { placeOf(samples[i ? i - 1 : 0]), placeOf(samples[i]) });
    }
    ASSERT_EQ(ends.size(), 4u) << testing::PrintToString(ends);
    EXPECT_NEAR(ends[1], 2, block);
    EXPECT_NEAR(ends[2], heard, block);
    EXPECT_NEAR(ends[3], 8, block);
    EXPECT_NEAR(double(samples.size()) / rate, (heard - 2) + (10 - 8), 3 * block);
}

// The next pass is asked for before this one has been heard.
TEST(Recorders, EachPassOfARepeatedPartIsRecordedWhole)
{
    const QString song = Media("slope.wav", "-f lavfi -i \"aevalsrc='t/16|t/16':s=44100:d=10\"");
    for (const int slower : { 0, -300 }) {
        CaptureBench bench;
        TSoundRecorder recorder(bench.Player);
        bench.PauseAt(song, 2 * second);
        bench.Playback->ChangePlaybackRate(slower);
        bench.Playback->ABRepeatCommand(TPlayback::SetRepeatStart, 2 * second);
        bench.Playback->ABRepeatCommand(TPlayback::SetRepeatEnd, 3 * second);
        bench.Playback->RepeatCount = 100;
        bench.Playback->ABRepeatCommand(TPlayback::ToggleRepeat, 0);
        ASSERT_TRUE(recorder.Start(bench.Out + "a.wav"));
        bench.Playback->ResumePlayback();
        ASSERT_TRUE(bench.Until([&] { return bench.Playback->RepeatPasses == 4; }));
        recorder.StopCapture();
        ASSERT_TRUE(bench.Says("소리 녹음을 마쳤습니다."));

        const QByteArray bytes = Decoded(bench.Out + "a.wav", "-ac 1 -f s16le");
        const std::span samples(reinterpret_cast<const int16_t*>(bytes.data()), size_t(bytes.size()) / 2);
        int passes = 0;
        for (size_t i = 1, start = 0; i < samples.size(); i++) {
            if (samples[i] >= samples[i - 1])
                continue;
            EXPECT_NEAR(double(i - std::exchange(start, i)), 44100, 2);
            passes++;
        }
        EXPECT_GE(passes, 3);
    }
}

TEST(Recorders, ARepeatedPartOfADvdIsRecordedWhole)
{
    CaptureBench bench;
    bench.Opening->AddOpener(MakeDvdJob);
    TSoundRecorder recorder(bench.Player);
    bench.Opening->OpenFileList({ SmallDvd() });
    ASSERT_TRUE(bench.Until([&] { return bench.Player.Now.IsRunning; }));
    FindDvd(bench.Player)->PlayTitle(1, 1);
    ASSERT_TRUE(bench.IsAtLeast(2 * second)); // the graph runs on from the disc's start
    bench.Playback->ABRepeatCommand(TPlayback::SetRepeatStart, second);
    bench.Playback->ABRepeatCommand(TPlayback::SetRepeatEnd, 2 * second);
    bench.Playback->RepeatCount = 100;
    bench.Playback->ABRepeatCommand(TPlayback::ToggleRepeat, 0);
    ASSERT_TRUE(bench.Until([&] { return bench.Playback->RepeatPasses == 1; }));
    ASSERT_TRUE(recorder.Start(bench.Out + "a.wav"));
    ASSERT_TRUE(bench.Until([&] { return bench.Playback->RepeatPasses == 4; }));
    recorder.StopCapture();
    ASSERT_TRUE(bench.Says("소리 녹음을 마쳤습니다."));
    EXPECT_NEAR(double(Decoded(bench.Out + "a.wav", "-ac 1 -ar 48000 -f s16le").size()) / 2 / 48000, 3, 0.3);
}

TEST(Recorders, ASeriesHasEveryPictureOnceOrOneForEachInterval)
{
    for (const auto& [interval, step] : { std::pair(0, 1), { 400, 10 } }) {
        CaptureBench bench;
        TSeriesRecorder recorder(bench.Player);
        bench.Options.SeriesFormat.Set(PngFormat);
        bench.Options.SeriesHasInterval.Set(interval > 0);
        bench.Options.SeriesInterval.Set(interval);
        bench.PauseAt(Counting(), 6 * second);
        ASSERT_TRUE(recorder.Start(bench.Out));
        bench.Playback->ResumePlayback();
        ASSERT_TRUE(bench.IsAtLeast(6500 * millisecond));
        bench.Playback->PausePlayback();
        bench.Playback->StepFrames(3);
        bench.Until([] { return false; }, 200);
        bench.Playback->ResumePlayback();
        ASSERT_TRUE(bench.Until([&] { return !bench.Player.Now.IsRunning; }));
        recorder.StopCapture();
        ASSERT_TRUE(bench.Says(QString::number(50 / step) + "장을 캡처했습니다."));
        for (int number = 150; const QString& name : FilesIn(bench.Out))
            EXPECT_EQ(NumberOf(QImage(bench.Out + name).pixel(9, 9)), std::exchange(number, number + step));
    }
}

TEST(Recorders, ASeriesCountsOnlyWhatWasSaved)
{
    CaptureBench bench;
    TSeriesRecorder recorder(bench.Player);
    bench.PauseAt(Counting(), 6 * second);
    ASSERT_TRUE(recorder.Start("/proc/"));
    bench.Playback->ResumePlayback();
    ASSERT_TRUE(bench.Until([&] { return !bench.Problems.isEmpty(); }));
    EXPECT_EQ(recorder.Progress().Pictures, 0);
}

TEST(Recorders, OfASongItIsSaidThatThereIsNoPicture)
{
    CaptureBench bench;
    TClipRecorder recorder(bench.Player);
    bench.Open(Song("only.wav", 60));
    EXPECT_FALSE(recorder.Start(bench.Out + "a.mkv"));
    EXPECT_EQ(bench.Problems, QStringList("캡처할 영상이 없습니다."));
}

TEST(SourceCopy, GivesAnEqualFileOrLeavesAllAsItWas)
{
    CaptureBench bench;
    const QString film = Film("minute.mkv", 60), copy = bench.Out + "copy.mkv";
    std::stop_source stop;
    const auto save = [&](const QString& source, const QString& target) {
        TCopyProgress progress;
        return CopySource(source, target, { .Settings = &bench.Settings, .Stop = stop.get_token() }, progress);
    };
    const QByteArray bytes = *ReadFile(film);
    for (const bool takesRanges : { false, true }) { // without them, the connection must hold
        SmallServer server(WebServer(bytes, takesRanges ? bytes.size() / 3 + 1 : bytes.size(), takesRanges));
        EXPECT_TRUE(save(server.Address("http", "/minute.mkv"), copy));
        EXPECT_TRUE(ReadFile(copy) == bytes) << takesRanges;
    }
    EXPECT_TRUE(save(film, copy));
    Shell("ln -s copy.mkv " + bench.Out + "link.mkv");
    EXPECT_THROW(save(bench.Out + "link.mkv", copy), ECaptureFailure);
    EXPECT_THROW(save("http://127.0.0.1:1/a.mkv", copy), ECaptureFailure);
    stop.request_stop();
    EXPECT_FALSE(save(Counting(), copy));
    EXPECT_TRUE(ReadFile(copy) == ReadFile(film));
    EXPECT_EQ(FilesIn(bench.Out), QStringList({ "copy.mkv", "link.mkv" }));
}

TEST(Wallpaper, EachDesktopsOwnComesBackAfterSeveralOfOurs)
{
    const QTemporaryDir config;
    qputenv("XDG_CONFIG_HOME", config.path().toUtf8());
    qputenv("GSETTINGS_BACKEND", "keyfile");
    QProcess bus;
    bus.start("dbus-daemon", { "--session", "--nofork", "--print-address" });
    ASSERT_TRUE(bus.waitForReadyRead());
    qputenv("DBUS_SESSION_BUS_ADDRESS", bus.readLine().trimmed());

    const struct {
        const char *Desktop, *SetOwn, *Show, *Stretched;
    } desktops[] = {
        { "ubuntu:GNOME", "gsettings set org.gnome.desktop.background picture-uri \"file:///it's mine.png\"",
            "gsettings list-recursively org.gnome.desktop.background", "'stretched'" },
        { "X-Cinnamon", "gsettings set org.cinnamon.desktop.background picture-uri \"file:///it's mine.png\"",
            "gsettings list-recursively org.cinnamon.desktop.background", "'stretched'" },
        { "MATE", "gsettings set org.mate.background picture-filename \"/it's mine.png\"",
            "gsettings list-recursively org.mate.background", "'stretched'" },
        { "XFCE",
            "xfconf-query -c xfce4-desktop -p /backdrop/screen0/monitor0/workspace0/last-image -n -t string"
            " -s \"/it's mine.png\"",
            "xfconf-query -c xfce4-desktop -lv", "image-style  3" },
    };
    for (const auto& each : desktops) {
        SCOPED_TRACE(each.Desktop);
        CaptureBench bench;
        qputenv("XDG_CURRENT_DESKTOP", each.Desktop);
        const auto settings = [&] { return Shell(each.Show); };
        Shell(each.SetOwn);
        const QByteArray before = settings();
        EXPECT_TRUE(before.contains("mine.png"));
        RestoreWallpaper(bench.Options);
        EXPECT_EQ(settings(), before);

        SetWallpaper(TPixels(8, 8), BackgroundStyle::Tiled, {}, bench.Options);
        SetWallpaper(TPixels(8, 8), BackgroundStyle::Stretched, {}, bench.Options);
        const QByteArray ours = settings();
        EXPECT_TRUE(ours.contains("VTLBitmap.bmp") && ours.contains(each.Stretched)) << ours.toStdString();
        EXPECT_FALSE(ours.contains("mine.png"));
        RestoreWallpaper(bench.Options);
        EXPECT_EQ(settings(), before);
    }
    for (const char* name : { "XDG_CURRENT_DESKTOP", "XDG_CONFIG_HOME", "DBUS_SESSION_BUS_ADDRESS" })
        qunsetenv(name);
    bus.kill();
    bus.waitForFinished();
}
