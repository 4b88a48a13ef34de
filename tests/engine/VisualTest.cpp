#include "Bench.h"

#include "audio/VisualOptions.h"
#include "audio/visual/VisualizerManager.h"
#include "engine/renderers/RendererOptions.h"
#include "engine/renderers/TransformSetup.h"
#include "engine/visual/Visualization.h"
#include "video/VideoOptions.h"
#include "video/transform/TransformOptions.h"
#include "video/transform/VideoTransform.h"

#include <QDir>

#include <random>

namespace {

struct VisualBench : Bench {
    VisualBench()
    {
        Renderers->MakeAudioTransform = Renderers->Effects.TransformMaker();
        Visuals.Stage = [this] { return Stage; };
        Player.Options<TVideoOptions>().SVSelectEffect.Use(0);
    }
    ~VisualBench() override { Opening->EnterIdleState(); }

    bool Open(const QString& name)
    {
        Opening->PlayEntry(name);
        return Until([&] { return !Opening->IsUnderWay() && Player.Now.IsRunning && Player.Now.FileName == name; });
    }
    template <class Ready> bool Beats(Ready ready, int ms = 15000)
    {
        return Until(
            [&] {
                Player.Listeners.Tell(&TPlayerListener::Heartbeat, true);
                return ready();
            },
            ms);
    }
    int Shown() const { return Renderers->PictureScreen->GetStats().shown; }
    bool Draws()
    {
        return Beats([&, before = Shown()] { return Shown() > before + 3; });
    }
    bool Rests()
    {
        return Beats([&] { return !Beats([&, before = Shown()] { return Shown() != before; }, 300); }, 3000);
    }
    // Which of red, green and blue are strong in the middle of the stage.
    std::string Colour() const
    {
        const QImage picture = Renderers->PictureScreen->Grab();
        const QRgb seen = picture.isNull() ? 0 : picture.pixel(picture.rect().center());
        const int parts[] = { qRed(seen), qGreen(seen), qBlue(seen) };
        std::string strong;
        for (int i = 0; i < 3; i++)
            strong.append(parts[i] > 230, "rgb"[i]);
        return strong;
    }
    bool Shows(const std::string& colour)
    {
        return Beats([&] { return Colour() == colour; });
    }

    TStageFacts Stage;
    TVisualization Visuals { Player };
    TVisualOptions& Options = Player.Options<TVisualOptions>();
};

QString Coloured(const QString& name, const QString& colour, const QString& how = "-frames 1")
{
    return Media(name, "-f lavfi -i color=" + colour + ":s=64x48:d=30 " + how);
}

qsizetype Threads() { return QDir("/proc/self/task").entryList(QDir::Dirs | QDir::NoDotAndDotDot).size(); }

TEST(Visual, StartsWithASongWhereTheOptionsSay)
{
    const QString song = Song("visual/song.mp3", 30), sung = Song("visual/sung.mp3", 30);
    Text("visual/sung.srt", "1\n00:00:01,000 --> 00:00:02,000\nla\n");
    const struct {
        int Rule;
        TStageFacts Stage;
        QString Name;
        bool Starts;
    } cases[] = {
        { 3, {}, song, false },
        { 3, {}, sung, true },
        { 3, { .IsLarge = true }, song, true },
        { 3, { .HasOnlyPictureControls = true }, song, true },
        { 0, {}, song, true },
        { 0, { .SkinWantsNoVisual = true }, song, false },
        { 1, { .IsMinimised = true }, song, false },
        { 2, { .IsInFront = false }, song, false },
        { 0, {}, Film("visual/film.mkv", 10), false },
    };
    for (int row = 0; const auto& each : cases) {
        VisualBench bench;
        bench.Options.NotUseVisOnTray.Use(each.Rule);
        bench.Stage = each.Stage;
        ASSERT_TRUE(bench.Open(each.Name));
        EXPECT_EQ(bench.Visuals.IsRunning(), each.Starts) << "row " << row++;
    }
}

TEST(Visual, DrawsOnlyWhatIsSeenAndGoesOnWithTheNextSong)
{
    VisualBench bench;
    ASSERT_TRUE(bench.Open(Song("visual/song.mp3", 30)));
    bench.Visuals.StartVisualization();
    EXPECT_TRUE(bench.Draws());
    EXPECT_TRUE(bench.Player.Now.HasPicture && !bench.Player.Now.IsFilm);
    bench.Stage.IsMinimised = true;
    EXPECT_TRUE(bench.Rests());
    bench.Stage.IsMinimised = false;
    EXPECT_TRUE(bench.Draws());
    bench.Visuals.TogglePause();
    EXPECT_TRUE(bench.Rests());
    bench.Visuals.TogglePause();
    bench.Renderers->ChooseKind(6);
    EXPECT_FALSE(bench.Rests());

    ASSERT_TRUE(bench.Open(Song("visual/next.flac", 30)));
    EXPECT_TRUE(bench.Draws());
    bench.Stage.IsMinimumSize = true;
    ASSERT_TRUE(bench.Open(Song("visual/song.mp3", 30)));
    EXPECT_FALSE(bench.Visuals.IsRunning() || bench.Player.Now.HasPicture);
}

TEST(Visual, MovesToTheMusicWhateverIsDoneToTheSound)
{
    for (const int work : { TRendererOptions::Copying, TRendererOptions::InPlace, TRendererOptions::None }) {
        VisualBench bench;
        bench.Renderers->Options.AudioTransType.Use(work);
        ASSERT_TRUE(bench.Open(Song("visual/song.mp3", 30)));
        bench.Visuals.StartVisualization();
        EXPECT_TRUE(bench.Beats([&] {
            const QImage seen = bench.Renderers->PictureScreen->Grab().convertToFormat(QImage::Format_RGB32);
            const auto* pixels = reinterpret_cast<const QRgb*>(seen.constBits());
            return std::any_of(pixels, pixels + seen.sizeInBytes() / 4, [](QRgb one) { return qGray(one) > 60; });
        })) << work;
    }
}

// What a person wishes for films leaves them as they are, and they keep the transform, which draws the controls.
TEST(Visual, PicturesOfThePlayersOwnAreNoFilms)
{
    VisualBench bench;
    auto& films = bench.Player.Options<TTransformOptions>();
    films.DoubleSampling.Use(TTransformOptions::ResizeAlways);
    films.MpKeepOrgRate.Use(false);
    films.BottomSpace.Use(40);
    films.NoMarginCaption.Use(false);
    QImage idle(300, 200, QImage::Format_RGB32);
    idle.fill(Qt::yellow);
    for (const auto use : { TRendererOptions::Always, TRendererOptions::ByRules, TRendererOptions::Never }) {
        bench.Renderers->Options.VideoTransType.Use(use);
        bench.Visuals.ShowIdlePicture(idle);
        ASSERT_TRUE(bench.Shows("rg"));
        ASSERT_TRUE(GetVideoTransform(bench.Player));
        EXPECT_EQ(GetVideoTransform(bench.Player)->Facts().OutputSize, idle.size());
    }
}

TEST(Visual, ChangesByItselfAsTheOptionsSay)
{
    const struct {
        TVisualOptions::TChange Mode;
        TVisualOptions::TOrder Order;
        std::string Presets; // every three seconds
    } cases[] = {
        { TVisualOptions::Never, TVisualOptions::Forward, "0000000" },
        { TVisualOptions::AmongAll, TVisualOptions::Forward, "0011220" },
        { TVisualOptions::AmongAll, TVisualOptions::Backward, "0022110" },
        { TVisualOptions::AmongListed, TVisualOptions::Forward, "0022112" },
    };
    for (const auto& each : cases) {
        VisualBench bench;
        WriteAutoVisList(bench.Settings.OpenIdentity(), { { 0, 1 }, { 0, 2 } });
        bench.Options.VisUseMode.Use(each.Mode);
        bench.Options.VisSelMode.Use(each.Order);
        bench.Options.VisTimeMode.Use(1);
        TAutoVisualChange change;
        std::string seen;
        for (int step = 1; step <= 7; step++) {
            SetTestTime(step * 3 * second);
            change.Check(bench.Visuals.VisualizerManager(), bench.Settings);
            seen += char('0' + bench.Visuals.VisualizerManager().Current().Preset);
        }
        EndTestTime();
        EXPECT_EQ(seen, each.Presets);
    }
}

TEST(Visual, AnIntervalHoldsFromTheMomentItIsChosen)
{
    VisualBench bench;
    bench.Options.VisSelMode.Use(TVisualOptions::Forward);
    TAutoVisualChange change;
    const auto presetAt = [&](int seconds) {
        SetTestTime(seconds * second);
        change.Check(bench.Visuals.VisualizerManager(), bench.Settings);
        return bench.Visuals.VisualizerManager().Current().Preset;
    };
    const int first = presetAt(1);
    bench.Options.VisTimeMode.Use(1);
    EXPECT_NE(presetAt(7), first); // half a minute at least was to pass
    EndTestTime();
}

TEST(Visual, PhotosRunAsASlideShowFromTheOpenedOne)
{
    const QStringList photos { Coloured("photos/a.png", "red"), Coloured("photos/b.jpg", "lime"),
        Text("photos/c.jpg", "damaged"), Coloured("photos/d.bmp", "blue") };
    VisualBench bench;
    bench.Player.Options<TVideoOptions>().SVPersistTime.Use(1000);
    bench.Opening->OpenList({ photos, photos[1] });
    EXPECT_TRUE(bench.Shows("g"));
    bench.Visuals.Step(true);
    EXPECT_TRUE(bench.Shows("b"));
    EXPECT_TRUE(bench.Beats([&] { return bench.Player.Now.FileName == photos[3]; })); // which a person may delete now
    EXPECT_EQ(bench.Player.Now.Title, "[4/4] d.bmp");
    EXPECT_EQ(bench.Player.PlayList->GetCurrentIndex(), 3);
    EXPECT_EQ(bench.Player.PlayList->Focused(), 3);
    bench.Visuals.Step(false);
    bench.Visuals.Step(false);
    EXPECT_TRUE(bench.Shows("r"));
    ASSERT_TRUE(bench.Open(photos[2]));
    EXPECT_TRUE(bench.Shows("b"));
    EXPECT_TRUE(bench.Beats([&] { return bench.Player.Now.FileName == photos[3]; }));
    bench.Player.PlayList->PlayNextBackward(true, true); // past the damaged one
    EXPECT_TRUE(bench.Shows("g"));
    EXPECT_TRUE(bench.Beats([&] { return bench.Player.Now.FileName == photos[1]; }));
    bench.Opening->FileWasRenamed(photos[1], Folder() + "/photos/new.jpg");
    EXPECT_FALSE(bench.Beats([&] { return bench.Player.Now.FileName == photos[1]; }, 300));

    bench.Opening->OpenFileList({ Text("damaged.jpg", "damaged") });
    EXPECT_TRUE(bench.Until([&] { return bench.Reports.size() == 1; }));
}

TEST(Visual, AmongFilmsPhotosGiveWay)
{
    const QString before = Coloured("among/a.png", "red"), damaged = Text("among/b.png", "damaged"),
                  next = Coloured("among/c.png", "lime"), film = Film("among/d.mkv", 10),
                  moving = Media("among/cc.gif", "-f lavfi -i testsrc=s=40x20:r=5:d=1"),
                  last = Coloured("among/e.png", "blue");
    VisualBench bench;
    bench.Player.Options<TVideoOptions>().SVPersistTime.Use(1);
    bench.Opening->OpenList({ { before, damaged, next, moving, film, last }, before });
    EXPECT_TRUE(bench.Shows("r"));
    bench.Playback->PausePlayback();
    EXPECT_FALSE(bench.Beats([&] { return bench.Player.Now.FileName != before; }, 1500));
    bench.Playback->ResumePlayback();
    const auto graph = bench.Playback->Graph();
    EXPECT_TRUE(bench.Shows("g"));
    EXPECT_EQ(bench.Playback->Graph(), graph); // so there is a transition
    EXPECT_TRUE(bench.Beats([&] { return bench.Player.Now.IsRunning && bench.Player.Now.FileName == moving; }));
    EXPECT_TRUE(bench.Beats([&] { return bench.Player.Now.IsRunning && bench.Player.Now.FileName == film; }));

    ASSERT_TRUE(bench.Open(last));
    EXPECT_TRUE(bench.Beats([&] { return bench.Player.Now.IsPaused; })); // as a film's last picture
    EXPECT_TRUE(bench.Shows("b"));
}

TEST(Visual, ALonePhotoKeepsItsPixelsAndHasNeighbours)
{
    Media("lone/a.png", "-f lavfi -i color=red:s=2400x1600 -frames 1");
    const QString opened = Media("lone/b.png", "-f lavfi -i color=lime:s=1200x1800 -frames 1");
    Coloured("lone/c.bmp", "blue");
    VisualBench bench;
    bench.Options.SVPhotosOwnSize.Use(true);
    bench.Player.Options<TVideoOptions>().SVPersistTime.Use(0);
    bench.Player.Options<TVideoOptions>().SVSelectEffect.Use(1);
    const auto rests = [&](const char* colour, QSize size) {
        return bench.Shows(colour) && bench.Beats([&] { return bench.Player.Now.PictureSize == size; }) && bench.Rests()
            && bench.Colour() == colour;
    };
    bench.Opening->OpenFileList({ opened });
    EXPECT_TRUE(rests("g", { 1200, 1800 }));
    bench.Visuals.Step(false);
    EXPECT_TRUE(rests("r", { 2400, 1600 }));

    const int shown = bench.Shown();
    GetVideoTransform(bench.Player)->RedrawFrame(); // as for a message
    EXPECT_TRUE(bench.Beats([&] { return bench.Shown() > shown; }));
    bench.Player.PlayList->PlayNextForward(true, true);
    EXPECT_TRUE(bench.Shows("b"));
    EXPECT_FALSE(bench.Beats([&] { return bench.Player.Now.FileName == opened; }, 500)); // the two are no slide show
}

// What was looked at before, and came along into the list, is no slide show, whatever its format.
TEST(Visual, LeafingThroughAPhonesFolderPassesWhatNobodyDecodes)
{
    const QString first = Coloured("leafed/1.png", "red"), third = Coloured("leafed/3.png", "lime");
    Text("leafed/2.heic", "sizeftypheic0000mif1heic");
    Text("leafed/4.heic", "sizeftypheic0000mif1heic");
    VisualBench bench;
    bench.Player.Options<TVideoOptions>().SVPersistTime.Use(0);
    bench.Opening->OpenFileList({ first });
    EXPECT_TRUE(bench.Shows("r"));
    bench.Player.PlayList->PlayNextForward(true, true);
    EXPECT_TRUE(bench.Shows("g"));
    bench.Player.PlayList->PlayNextBackward(true, true);
    EXPECT_TRUE(bench.Shows("r"));
    EXPECT_FALSE(bench.Beats([&] { return bench.Player.Now.FileName != first; }, 700));

    ASSERT_TRUE(bench.Open(third));
    EXPECT_EQ(bench.Reports, QStringList());
    bench.Player.PlayList->PlayNextForward(true, true);
    EXPECT_TRUE(bench.Until([&] { return bench.Reports.size() == 1; })); // else nothing plays, and nobody knows why
}

TEST(Visual, WhatIsAddedToASlideShowGetsItsTurn)
{
    const QString first = Coloured("added/a.png", "red"), second = Coloured("added/b.png", "lime"),
                  film = Film("added/c.mkv", 10);
    VisualBench bench;
    bench.Player.Options<TVideoOptions>().SVPersistTime.Use(1);
    bench.Opening->OpenList({ { first, second }, first });
    EXPECT_TRUE(bench.Shows("r"));
    bench.Player.PlayList->AddEntry({ film });
    EXPECT_TRUE(bench.Shows("g"));
    EXPECT_TRUE(bench.Beats([&] { return bench.Player.Now.IsRunning && bench.Player.Now.FileName == film; }));
}

TEST(Visual, TheAlbumTakesFurtherFoldersAndTheTagsOfAnyFormat)
{
    const QString folder = Coloured("further/cover.png", "blue").section(u'/', 0, -2);
    for (const QString name : { "tagged/a.flac", "tagged/b.m4a", "tagged/c.opus", "tagged/d.mka" }) {
        const QString song = Media(name, "-f lavfi -i sine=d=30 -metadata title=Été -metadata artist=Tom");
        VisualBench bench;
        bench.Settings.OpenIdentity().Open("SVAddFolderList").WriteString(folder, {});
        bench.Options.NotUseVisOnTray.Use(0);
        bench.Options.AudioVisScreen.Use(3);
        ASSERT_TRUE(bench.Open(song));
        const TMediaTags tags = bench.Player.Now.Tags.value_or(TMediaTags());
        EXPECT_EQ(tags.Artist + " - " + tags.Title, "Tom - Été") << name.toStdString();
        EXPECT_TRUE(bench.Shows("b"));
        EXPECT_TRUE(bench.Beats([&] { // the text is white
            const QImage seen = bench.Renderers->PictureScreen->Grab().convertToFormat(QImage::Format_RGB32);
            const auto* pixels = reinterpret_cast<const QRgb*>(seen.constBits());
            return std::any_of(pixels, pixels + seen.sizeInBytes() / 4, [](QRgb one) { return qRed(one) > 150; });
        })) << name.toStdString();
    }
}

TEST(Visual, OfSeveralCoversTheFrontShows)
{
    const QString covers = "-f lavfi -i sine=d=30 -i " + Coloured("back.png", "red") + " -i "
        + Coloured("front.png", "blue")
        + " -map 0 -map 1 -map 2 -c:v copy -disposition:v attached_pic -metadata:s:v:0 comment='Cover (back)'"
          " -metadata:s:v:1 comment='Cover (front)'";
    VisualBench bench;
    for (const QString& song : { Media("covers/a.mp3", covers), Media("covers/b.flac", covers) }) {
        ASSERT_TRUE(bench.Open(song));
        EXPECT_TRUE(bench.Shows("b")) << song.toStdString();
    }
}

TEST(Visual, PhotosWaitWithTheirMusic)
{
    Coloured("waiting/a.png", "red");
    Coloured("waiting/b.png", "blue");
    VisualBench bench;
    bench.Options.NotUseVisOnTray.Use(0);
    bench.Options.AudioVisScreen.Use(3);
    bench.Player.Options<TVideoOptions>().SVPersistTime.Use(1);
    bench.Player.Options<TVideoOptions>().SVRandomSelect.Use(false);
    ASSERT_TRUE(bench.Open(Media("waiting/song.flac", "-f lavfi -i sine=d=30")));
    EXPECT_TRUE(bench.Shows("b"));
    bench.Player.Playback->PausePlayback();
    EXPECT_TRUE(bench.Beats([&] { return !bench.Player.Now.IsRunning; }));
    std::string colour = bench.Colour();
    int changes = 0;
    const auto changesTwice = [&] { // one may be under way
        const std::string now = bench.Colour();
        changes += std::exchange(colour, now) != now;
        return changes > 1;
    };
    EXPECT_FALSE(bench.Beats(changesTwice, 3500));
    bench.Player.Playback->ResumePlayback();
    EXPECT_TRUE(bench.Beats(changesTwice));
}

TEST(Visual, NamesTheSongOfAnAlbumInOneFile)
{
    Coloured("album/a.png", "red");
    VisualBench bench;
    bench.Options.NotUseVisOnTray.Use(0);
    bench.Options.AudioVisScreen.Use(3);
    const QString song = "<1,20>" + Media("album/all.flac", "-f lavfi -i sine=d=30");
    bench.List.AddEntry({ song, "Second" });
    bench.Opening->PlayEntry(song);
    EXPECT_TRUE(bench.Beats([&] {
        const QImage seen = bench.Renderers->PictureScreen->Grab().convertToFormat(QImage::Format_RGB32);
        const auto* const pixels = reinterpret_cast<const QRgb*>(seen.constBits());
        return std::any_of(pixels, pixels + seen.sizeInBytes() / 4, [](QRgb one) { return qBlue(one) > 150; });
    }));
}

// Each comes and goes without the other, and a song whose lyrics are shown leaves nothing to the next one.
TEST(Visual, TakesThePlaceOfACoverForAsLongAsAPersonWants)
{
    const QString cover = "-f lavfi -i sine=d=30 -i " + Coloured("cover.png", "red")
        + " -map 0 -map 1 -c:v copy -disposition:v attached_pic";
    const QString covered = Media("covered/a.mp3", cover), next = Media("covered/b.flac", cover);
    const QString sung = Song("covered/sung.mp3", 30), plain = Song("covered/plain.mp3", 30);
    Text("covered/sung.srt", "1\n00:00:01,000 --> 00:00:02,000\nla\n");
    VisualBench bench;
    bench.Stage.IsLarge = true; // where a song without a picture gets one
    ASSERT_TRUE(bench.Open(covered));
    EXPECT_TRUE(bench.Shows("r"));
    EXPECT_TRUE(bench.Playback->IsSound() && !bench.Visuals.IsRunning());
    const QSize size = bench.Player.Now.PictureSize;
    bench.Visuals.StartVisualization();
    EXPECT_TRUE(bench.Draws());
    EXPECT_NE(bench.Colour(), "r");
    ASSERT_TRUE(bench.Open(next));
    EXPECT_TRUE(bench.Draws());
    bench.Visuals.StopPictureSource();
    EXPECT_TRUE(bench.Shows("r"));
    EXPECT_EQ(bench.Player.Now.PictureSize, size);

    bench.Stage.IsLarge = false;
    ASSERT_TRUE(bench.Open(sung));
    EXPECT_TRUE(bench.Visuals.IsRunning());
    ASSERT_TRUE(bench.Open(plain));
    EXPECT_FALSE(bench.Visuals.IsRunning());
}

TEST(Visual, MovingPicturesStayFilms)
{
    for (const QString& name : { Media("moving/a.gif", "-f lavfi -i testsrc=s=64x48:d=20"),
             Media("moving/b.png", "-f lavfi -i testsrc=s=64x48:d=20 -f apng") }) {
        VisualBench bench;
        ASSERT_TRUE(bench.Open(name));
        EXPECT_TRUE(bench.Player.Now.IsFilm && !bench.Visuals.IsSlideShow()) << name.toStdString();
    }
}

// Each kind has a colour of its own. Once the next has opened, that of the one before may not be seen.
TEST(Visual, TwoHundredChangesLeaveNothingBehind)
{
    const struct {
        QString Name; // empty: nothing is open
        std::string Colour;
    } kinds[] = {
        { Song("changes/song/song.mp3", 30), "g" },
        { Coloured("changes/film.mkv", "cyan", "-c:v libx264 -preset ultrafast"), "gb" },
        { Coloured("changes/photo.jpg", "magenta"), "rb" },
        { {}, "rg" },
    };
    Coloured("changes/song/cover.png", "lime");
    QImage idle(300, 200, QImage::Format_RGB32);
    idle.fill(Qt::yellow);
    std::mt19937 random(200);

    qsizetype threads = 0;
    for (const int changes : { 12, 200 }) { // the first round starts what the libraries keep
        VisualBench bench;
        bench.Options.NotUseVisOnTray.Use(0);
        bench.Player.Options<TVideoOptions>().SVChangeVisRes.Use(false);
        for (size_t change = 0, kind = 0; change < size_t(changes); change++) {
            const size_t before = std::exchange(kind, (kind + 1 + random() % 3) % 4);
            const bool isSong = kind == 0, showsEffects = isSong && random() % 2;
            bench.Options.AudioVisScreen.Use(showsEffects ? 0 : 3);
            if (kinds[kind].Name.isEmpty()) {
                bench.Opening->EnterIdleState();
                bench.Visuals.ShowIdlePicture(idle);
            } else {
                ASSERT_TRUE(bench.Open(kinds[kind].Name));
            }
            if (random() % 4 == 0) // the next comes while this one is still being wired
                continue;
            const bool mayLinger = (kind == 1 || kind == 2) && (before == 1 || before == 2); // as between any two films
            ASSERT_TRUE(bench.Beats([&] {
                bench.Visuals.VisualizerManager().StepPreset(random() % 2);
                const std::string seen = bench.Colour();
                EXPECT_TRUE(mayLinger || seen != kinds[before].Colour) << "change " << change << " shows " << seen;
                return showsEffects ? bench.Shown() > 2 : seen == kinds[kind].Colour;
            })) << "change "
                << change;
        }
        bench.Opening->EnterIdleState();
        EXPECT_TRUE(TOpening::AllGone(60 * second));
        if (threads == 0)
            threads = Threads();
        EXPECT_TRUE(bench.Until([&] { return Threads() <= threads; }));
    }
}

} // namespace
