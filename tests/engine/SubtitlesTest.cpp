#include "core/texts/SharedTexts.h"
#include "engine/renderers/TransformSetup.h"
#include "engine/subtitles/SubtitleDiscovery.h"
#include "subtitles/CaptionOptions.h"
#include "tests/PictureSubtitles.h"
#include "tests/RarFile.h"
#include "tests/engine/Bench.h"

#include <QDir>

namespace {

const QByteArray subRip = "1\n00:00:01,000 --> 00:00:02,000\nfirst\n\n2\n00:00:03,000 --> 00:00:11,000\n<i>long</i>\n";

// Black, with a key frame every second.
QString DarkFilm(const QString& name, const QString& more = {})
{
    return Media(name, "-f lavfi -i color=black:s=320x180:r=25:d=14 " + more + " -g 25 -c:v libx264 -preset ultrafast");
}

bool ShowsLetters(Bench& bench)
{
    const QImage picture = bench.Renderers->PictureScreen->Grab().convertToFormat(QImage::Format_Grayscale8);
    return std::count_if(picture.bits(), picture.bits() + picture.sizeInBytes(), [](uchar grey) { return grey > 200; })
        > 20;
}

bool PauseAt(Bench& bench, Time position, bool withLetters)
{
    bench.Playback->PausePlayback();
    bench.Playback->SeekTo(position, { true, false });
    bench.Playback->Graph()->Settle();
    return bench.Until([&] {
        bench.Player.Listeners.Tell(&TPlayerListener::Heartbeat, false);
        return ShowsLetters(bench) == withLetters;
    });
}

} // namespace

TEST(Subtitles, AreFoundInTheirOrderAndNoneTwice)
{
    const struct {
        QString Film, Files, Found;
        bool FoldersFirst = false;
        int PlayListIndex = -1;
    } cases[] = {
        { "film.mkv", "film.srt film.SMI film.eng.srt film.kor.srt film.KRCC.srt film2.srt Subs/film.srt",
            "film.SMI film.srt film.KRCC.srt film.kor.srt film.eng.srt" },
        { "film.mkv", "Subs/film.srt other.srt", "Subs/film.srt" },
        { "film.mkv", "film.smi Subs/film.srt", "Subs/film.srt", true },
        { "f[1]*.mkv", "f1x.kor.srt f[1]*.kor.srt", "f[1]*.kor.srt" },
        { "FilmPart1.avi", "Film-Part_1.smi filmpart-1.smi", "Film-Part_1.smi" },
        { "film.nsv", "film.srt", "" },
        { "film.mkv", "film.de.srt film.ko.forced.srt film.KOR.sdh.srt film.hi.srt film.Korean.vtt film.ko-KR.srt",
            "film.Korean.vtt film.ko-KR.srt film.KOR.sdh.srt film.ko.forced.srt film.de.srt film.hi.srt" },
        { "part2.mkv", "1.srt 2.srt 10.srt", "2.srt", false, 1 },
    };
    for (const auto& [film, files, found, foldersFirst, index] : cases) {
        const QTemporaryDir folder;
        QDir(folder.path()).mkdir("Subs");
        for (const QString& name : files.split(' ')) {
            QFile file(folder.filePath(name));
            ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(subRip) > 0);
        }
        TSettingsStore settings(folder.filePath("settings.ini"));
        settings.OpenIdentity().Open("CaptionFolderList").WriteString("subs", {});
        settings.OpenIdentity().Open("CaptionFolderList").WriteString("..\\nowhere", {});
        settings.OpenArea().WriteBool("CaptionCheckFolder", foldersFirst);
        settings.OpenArea().WriteBool("AutoLoadingCaption", true);
        QStringList names;
        for (const auto& track : DiscoverSubtitles(settings, { folder.filePath(film), {}, index }).Tracks)
            names << track->FileName.mid(folder.path().size() + 1);
        EXPECT_EQ(names.join(' ').toStdString(), found.toStdString());
    }
}

// Of these files beside a film, by who has chosen that language before.
static std::string ShownOf(const QString& files, const QString& chosen)
{
    const QTemporaryDir folder;
    for (const QString& name : files.split(' ')) {
        QFile file(folder.filePath(name));
        EXPECT_TRUE(file.open(QIODevice::WriteOnly) && file.write(subRip) > 0);
    }
    TSettingsStore settings(folder.filePath("settings.ini"));
    TSubtitleSet set = DiscoverSubtitles(settings, { folder.filePath("film.mkv") });
    if (!chosen.isEmpty())
        set.ShowLanguage(chosen, 0);
    return set.Current().FileName.mid(folder.path().size() + 1).toStdString();
}

TEST(Subtitles, StayTraditionalOrSimplifiedHoweverTheyAreNamed)
{
    EXPECT_EQ(ShownOf("film.chs.srt film.cht.srt", "ZH-TW"), "film.cht.srt");
    EXPECT_EQ(ShownOf("film.zh-Hans.srt film.zh-Hant.srt film.en.srt", "CHS"), "film.zh-Hans.srt");
    EXPECT_EQ(ShownOf("film.zh_CN.srt film.zh_TW.srt", "chi(Traditional)"), "film.zh_TW.srt");
    EXPECT_EQ(ShownOf("film.en.srt film.简体.srt film.繁體.srt", "CHT&ENG"), "film.繁體.srt");
    EXPECT_EQ(ShownOf("film.chs&eng.srt film.cht&eng.srt", "繁體"), "film.cht&eng.srt");
    EXPECT_EQ(ShownOf("film.en.srt film.chs.srt", "CHT"), "film.chs.srt"); // better than none
}

TEST(Subtitles, AreFoundByTheCountryOfTheirLanguage)
{
    EXPECT_EQ(ShownOf("film.en.srt film.gr.srt", "EL"), "film.gr.srt");
    EXPECT_EQ(ShownOf("film.cs.srt film.en.srt", "CZ"), "film.cs.srt");
}

TEST(Subtitles, AreInTheDesktopsLanguageWhereNoneIsPreferred)
{
    const QLocale before;
    QLocale::setDefault(QLocale("fr_FR"));
    EXPECT_EQ(ShownOf("film.de.srt film.fr.srt film.fr.forced.srt", {}), "film.fr.srt");
    EXPECT_EQ(ShownOf("film.fr.srt film.ko.srt", {}), "film.ko.srt");
    QLocale::setDefault(QLocale("zh_TW"));
    EXPECT_EQ(ShownOf("film.chs.srt film.cht.srt", {}), "film.cht.srt");
    QLocale::setDefault(before);
}

TEST(Subtitles, AreInALanguagePreferredSinceTheLastChoice)
{
    const QString film = DarkFilm("preferred/film.mkv"), korean = Text("preferred/film.ko.srt", subRip);
    Text("preferred/film.en.srt", subRip);
    Bench bench([](TSettingsKey area) { area.WriteString("CaptionDefLang2", "EN"); });
    bench.Opening->PlayEntry(film);
    ASSERT_TRUE(bench.Plays(film));
    bench.Subtitles->RememberLanguage();
    bench.Player.Options<TCaptionOptions>().DefLang2.Set("KO");
    bench.Opening->ReopenMedia();
    ASSERT_TRUE(bench.Until([&] { return bench.Opened.size() == 2; }));
    EXPECT_EQ(bench.Subtitles->GetSubtitleTrack()->FileName, korean);
}

TEST(Subtitles, OfADiscTakeNoMoreThanTheirRoomTogether)
{
    const QTemporaryDir folder;
    TSettingsStore settings(folder.filePath("settings.ini"));
    for (const QString name : { "film", "film.de", "film.en" }) {
        ASSERT_TRUE(
            WriteFile(folder.filePath(name + ".idx"), "id: en, index: 0\ntimestamp: 00:00:01:000, filepos: 0\n"));
        ASSERT_TRUE(WriteFile(folder.filePath(name + ".sub"), "")
            && QFile::resize(folder.filePath(name + ".sub"), TSubtitleLoading::AllPictures / 2)); // a hole
    }
    EXPECT_EQ(DiscoverSubtitles(settings, { folder.filePath("film.avi") }).Tracks.size(), 2u);
}

TEST(Subtitles, LyricsOfAWmaFileAreShownAsTheyStand)
{
    const QTemporaryDir folder;
    TSettingsStore settings(folder.filePath("settings.ini"));
    const QString song = Media("lyrics.wma", "-f lavfi -i sine=d=1 -metadata WM/Lyrics='I <3 you, a <b and more'");
    const TSubtitleSet found = DiscoverSubtitles(settings, { song });
    ASSERT_EQ(found.Tracks[0]->GetClassCount(), 1);
    EXPECT_EQ(found.Tracks[0]->Classes[0].Lines[0].Text, "I <3 you, a <b and more");
}

TEST(Subtitles, LyricsShowAtTheTimesThatTheirLinesHave)
{
    Bench bench;
    for (const char* name : { "timed.flac", "timed.ogg", "timed.opus", "timed.m4a", "timed.wma" }) {
        const QString key = QString(name).endsWith("wma") ? "WM/Lyrics" : "LYRICS";
        const QString last(300, 'x');
        const QString song = Media(name,
            "-f lavfi -i sine=d=2 -metadata " + key + "='[ti:Song]\n[00:00.50]one <3\n[00:01]two\n[00:09.00]" + last
                + "'");
        bench.Opening->PlayEntry(song);
        ASSERT_TRUE(bench.Plays(song));
        const TSubtitleTrack& lyrics = *bench.Subtitles->GetSubtitleTrack();
        ASSERT_EQ(lyrics.GetClassCount(), 1) << name;
        ASSERT_EQ(lyrics.Classes[0].Lines.size(), 3u) << name;
        EXPECT_EQ(lyrics.Classes[0].Lines[0].Start, 500) << name;
        EXPECT_EQ(lyrics.Classes[0].Lines[0].Text, "one <3") << name;
        EXPECT_EQ(lyrics.Classes[0].Lines[2].Text, last) << name;
    }
}

TEST(Subtitles, OfOneAmongSeveralFilesStayWithIt)
{
    const QString first = Song("several/a.wav", 2), second = Song("several/b.wav", 2);
    const QString own = Text("several/b.KOR.srt", subRip), other = Text("several/other.srt", subRip);
    Bench bench;
    bench.Opening->OpenFileList({ second, other, own, first });
    ASSERT_TRUE(bench.Plays(first));
    EXPECT_EQ(bench.Subtitles->GetSubtitleTrack()->FileName, "");
    bench.Opening->OpenFileList({ first, second, other });
    EXPECT_TRUE(bench.Until([&] { return bench.Subtitles->GetSubtitleTrack()->FileName == other; }));
}

TEST(Subtitles, OfASleepingDiskShowInBothLanguagesToo)
{
    const QString film = DarkFilm("late/film.mkv");
    Text("late/film.kor.srt", subRip);
    Text("late/film.eng.srt", subRip);
    Bench bench([](TSettingsKey area) { area.WriteBool("CaptionSecAutoSelect", true); });
    bench.Opening->PlayEntry(film);
    ASSERT_TRUE(bench.Plays(film));
    std::promise<TSubtitleSet> disk;
    TFoundSubtitles found;
    found.Late = disk.get_future();
    bench.Subtitles->Take(std::move(found));
    disk.set_value(DiscoverSubtitles(bench.Settings, { film }));
    bench.Player.Listeners.Tell(&TPlayerListener::Heartbeat, false);
    ASSERT_EQ(bench.Subtitles->Set().Tracks.size(), 2u);
    EXPECT_EQ(bench.Subtitles->Set().Slots[1].Source, 1);
    bench.Subtitles->Change([](TSubtitleSet& set) {
        set.Slots[0].Source = 1;
        set.SelectSecondSubtitle();
    });
    EXPECT_EQ(bench.Subtitles->Set().Slots[1].Source, 0) << "the other way round";
}

TEST(Subtitles, OfAnArchiveJoinTheFilm)
{
    const QString film = DarkFilm("archives/film.mkv"), zip = Folder() + "/archives/all.zip";
    Text("archives/1.srt", subRip);
    Text("archives/2.vtt", "WEBVTT\n\n00:01.000 --> 00:02.000\nsecond\n");
    Text("archives/film.idx", "id: en, index: 0\ntimestamp: 00:00:01:000, filepos: 000000000\n");
    Text("archives/film.sub", QByteArray(2048, 'x'));
    Shell("cd " + Folder() + "/archives && zip -qm all.zip 1.srt 2.vtt && zip -qm film.zip film.sub");
    const QString rar = Text("archives/one.rar", TRarFile().Add("in\\a.srt", subRip).Ended());

    Bench bench;
    bench.Opening->PlayEntry(film);
    ASSERT_TRUE(bench.Plays(film));
    bench.Playback->PausePlayback();
    const auto has = [&](const char* name) {
        return bench.Until([&] { return bench.Subtitles->GetSubtitleTrack()->FileName == name; });
    };
    EXPECT_TRUE(has((Folder() + "/archives/film.idx").toUtf8())) << "its pictures lie in an archive";
    QStringList offered;
    bench.Subtitles->ChooseInArchive = [&](const QStringList& names, const auto& then) {
        offered = names;
        then(names.last());
    };
    TOption<bool>& isVisible = bench.Player.Options<TCaptionOptions>().Visible;
    isVisible.Set(false); // for another film
    bench.Opening->OpenFileList({ zip });
    EXPECT_TRUE(has("2.vtt") && isVisible);
    EXPECT_EQ(offered, QStringList({ "1.srt", "2.vtt" }));
    bench.Opening->OpenFileList({ rar });
    EXPECT_TRUE(has("a.srt"));
    EXPECT_EQ(bench.Opened.size(), 1);
    EXPECT_TRUE(bench.Player.Now.FileName == film && bench.Problems.isEmpty() && bench.Reports.isEmpty());
}

TEST(Subtitles, InArchivesArentPlayedAsFilms)
{
    const QString first = Song("beside/episode1.wav", 5), second = Song("beside/episode2.wav", 5);
    const QString folder = Folder() + "/beside";
    Text("beside/of all.srt", subRip);
    Shell("cd '" + folder + "' && zip -q 'all.zip' *.srt && zip -qm episode2.zip *.srt");
    const QString all = folder + "/all.zip", own = folder + "/episode2.zip";
    struct {
        QStringList Chosen;
        QString Plays;
        const char* Subtitles;
    } const cases[] = {
        { { folder }, first, "" },
        { { all, first, own, second }, first, "" },
        { { second, own, Song("later/episode3.wav", 5) }, second, "of all.srt" },
        { { second, all }, second, "of all.srt" },
    };
    for (const auto& tried : cases) {
        Bench bench;
        bench.Opening->OpenFileList(tried.Chosen);
        ASSERT_TRUE(bench.Plays(tried.Plays)) << tried.Chosen.join(' ').toStdString();
        EXPECT_TRUE(bench.Until([&] { return bench.Subtitles->GetSubtitleTrack()->FileName == tried.Subtitles; }));
        EXPECT_EQ(bench.List.Count(), 2);
    }
}

TEST(Subtitles, ShowOnAPausedPictureByBothPaths)
{
    const QString film = DarkFilm("paths/film.mkv");
    Text("paths/film.srt", subRip);
    for (const int mode : { TCaptionOptions::InPicture, TCaptionOptions::ByRenderer }) {
        Bench bench([&](TSettingsKey area) { area.WriteInteger("CaptionDrawMode", mode); });
        bench.Renderers->MakeVideoTransform = TTransformSetup::TransformMaker(nullptr);
        bench.Opening->PlayEntry(film);
        ASSERT_TRUE(bench.Plays(film));
        ASSERT_TRUE(GetVideoTransform(bench.Player));
        EXPECT_TRUE(PauseAt(bench, 1000 * millisecond, true)) << mode;
        EXPECT_TRUE(PauseAt(bench, 2040 * millisecond, false)) << mode;
        bench.Subtitles->Change([](TSubtitleSet& set) { set.SyncOffset = 500; });
        EXPECT_TRUE(bench.Until([&] { return ShowsLetters(bench); })) << mode;
        EXPECT_EQ(bench.Subtitles->LineTimes(1).value().first, 3500 * millisecond);
        bench.Player.Options<TCaptionOptions>().Visible.Set(false);
        EXPECT_TRUE(bench.Until([&] { return !ShowsLetters(bench); })) << mode;
    }
}

TEST(Subtitles, ALineIsHeardALittleLongerButNotIntoTheNext)
{
    const QString film = DarkFilm("lines/film.mkv");
    Text("lines/film.srt",
        "1\n00:00:01,000 --> 00:00:02,000\na\n\n2\n00:00:02,000 --> 00:00:03,000\nb\n\n"
        "3\n00:00:03,100 --> 00:00:04,000\nc\n\n4\n00:00:05,000 --> 00:00:07,000\nd\n\n"
        "5\n00:00:06,500 --> 00:00:09,000\nwhile d shows\n\n6\n00:00:07,500 --> 00:00:08,000\nwithin it\n\n"
        "7\n00:00:10,000 --> 00:00:12,000\nf\n\n8\n00:00:10,200 --> 00:00:13,000\nwith f\n\n"
        "9\n00:00:14,000 --> 00:00:16,000\ntwo at once\n\n10\n00:00:14,000 --> 00:00:15,000\nand one is brief\n");
    Bench bench;
    bench.Opening->PlayEntry(film);
    ASSERT_TRUE(bench.Plays(film));
    bench.Playback->PausePlayback();
    bench.Playback->SeekTo(500 * millisecond, { true, false });
    for (const auto& [step, end] :
        { std::pair(1, 2000), { 2, 3100 }, { 3, 4200 }, { 4, 6500 }, { 5, 9200 }, { 7, 13200 }, { 9, 16200 } })
        EXPECT_EQ(bench.Subtitles->LineTimes(step).value().second, end * millisecond) << step;
}

TEST(Subtitles, WhoJumpedToABriefLineGoesOnBackFromIt)
{
    const QString film = DarkFilm("brief/film.mkv");
    Text("brief/film.srt",
        "1\n00:00:01,000 --> 00:00:02,000\na\n\n2\n00:00:04,000 --> 00:00:04,100\nbrief\n\n"
        "3\n00:00:04,200 --> 00:00:05,000\nnext\n");
    Bench bench;
    bench.Opening->PlayEntry(film);
    ASSERT_TRUE(bench.Plays(film));
    bench.Playback->SeekTo(4 * second, { true, false });
    ASSERT_TRUE(bench.Until([&] { return bench.Playback->GetMediaPosition() > 4250 * millisecond; }));
    EXPECT_EQ(bench.Subtitles->LineTimes(-1).value().first, 1 * second);
}

TEST(Subtitles, ASeekIntoALineOfAStreamShowsItOnce)
{
    Film("streams/folder.mkv", 1);
    const QString input = "-i '" + Text("streams/lines.srt", subRip) + "' -map 0 -map 1 -map 1 ";
    const QString languages = " -metadata:s:s:0 language=eng -metadata:s:s:1 language=kor";
    for (const auto& [name, codec] :
        { std::pair("a.mkv", "srt"), { "b.mkv", "ass" }, { "c.mp4", "mov_text" }, { "d.mkv", "webvtt" } }) {
        SCOPED_TRACE(codec);
        const QString film = DarkFilm(QString("streams/") + name, input + "-c:s " + codec + languages);
        Bench bench([](TSettingsKey area) { area.WriteBool("CaptionUseExternalExt", true); });
        bench.Opening->PlayEntry(film, 9 * second);
        ASSERT_TRUE(bench.Plays(film));
        ASSERT_EQ(bench.Subtitles->Set().Tracks.size(), 3u);
        EXPECT_EQ(bench.Subtitles->GetSubtitleTrack()->FileName.left(3), "kor");
        EXPECT_EQ(bool(bench.Subtitles->GetSubtitleTrack()->Script), codec == QString("ass"));
        EXPECT_TRUE(PauseAt(bench, 9 * second, true));
        EXPECT_TRUE(PauseAt(bench, 2500 * millisecond, false));
        EXPECT_TRUE(PauseAt(bench, 7 * second, true));
        for (const int number : { 1, 2 })
            EXPECT_TRUE(bench.Until(
                [&] { return bench.Subtitles->GetSubtitleTrack(number)->GetCaptionsAt(7 * second).Text == "long"; }));
    }
}

TEST(Subtitles, PicturesOfAStreamShowFromTheirStartToTheNextOne)
{
    const QString input = // ffmpeg lets them begin at 0
        "-fix_sub_duration -i '" + PictureSubtitles("boxes.sup", { { 1000, 2000 }, { 3000, 11000 } }) + "' -c:s ";
    for (const auto& [name, codec] : { std::pair("pictures/a.mkv", "copy"), { "pictures/b.m2ts", "copy" },
             { "pictures/c.ts", "dvbsub" }, { "pictures/d.mkv", "dvdsub" }, { "pictures/e.mp4", "dvdsub" } }) {
        SCOPED_TRACE(name);
        const QString film = DarkFilm(name, input + codec);
        Bench bench;
        bench.Opening->PlayEntry(film, 9 * second);
        ASSERT_TRUE(bench.Plays(film));
        EXPECT_TRUE(PauseAt(bench, 9 * second, true));
        EXPECT_TRUE(PauseAt(bench, 12 * second, false));
        EXPECT_TRUE(PauseAt(bench, 500 * millisecond, true));
        EXPECT_TRUE(PauseAt(bench, 13 * second, false));
        EXPECT_TRUE(PauseAt(bench, 1500 * millisecond, false));
    }
}

TEST(Subtitles, ClosedCaptionsOfATrackShowBeforeTheyHaveEnded)
{
    const QByteArray captions = "Scenarist_SCC V1.0\n\n00:00:01:00\t9420 9420 942e 942e 9470 9470 c8e9 942f 942f\n\n"
                                "00:00:13:00\t942c 942c\n\n";
    const QString film =
        DarkFilm("captions.mov", "-i '" + Text("captions.scc", captions) + "' -map 0 -map 1 -c:s copy");
    Bench bench;
    bench.Opening->PlayEntry(film);
    ASSERT_TRUE(bench.Plays(film));
    EXPECT_TRUE(PauseAt(bench, 2 * second, true));
    EXPECT_EQ(bench.Subtitles->GetSubtitleTrack()->GetCaptionsAt(2 * second).Text, "Hi");
}

TEST(Subtitles, AStreamThatNothingDecodesIsOnlyNamed)
{
    const QString film = DarkFilm("unreadable.mkv",
        "-i '" + Text("unreadable.srt", subRip)
            + "' -map 0 -map 1 -map 1 -c:s:0 srt -c:s:1 webvtt -metadata:s:s:0 language=fre");
    Shell(
        "sed -i 's,S_TEXT/UTF8,S_TEXT/NEWS,; s,D_WEBVTT/SUBTITLES,S_TEXT/WEBVTT\\x0\\x0\\x0\\x0\\x0,' '" + film + "'");
    Bench bench;
    bench.Opening->PlayEntry(film);
    ASSERT_TRUE(bench.Plays(film));
    EXPECT_EQ(bench.Subtitles->UnreadableStreams(), QStringList("fre"));
    EXPECT_EQ(bench.Subtitles->Set().Tracks.size(), 2u);
    EXPECT_TRUE(PauseAt(bench, 7 * second, true)) << "what merging programs call WebVTT";
}

TEST(Subtitles, AFileThatFailsChangesNothingAndOneThatIsAppendedIsNoSource)
{
    const QString film = DarkFilm("loads/film.mkv"), own = Text("loads/film.kor.srt", subRip);
    Bench bench;
    bench.Opening->PlayEntry(film);
    ASSERT_TRUE(bench.Plays(film));
    const auto load = [&](const QString& name, TCurrentSubtitles::TLoadMode mode) {
        bench.Messages.clear();
        bench.Subtitles->LoadSubtitleFile(name, mode);
        return bench.Until([&] { return !bench.Messages.isEmpty(); })
            && bench.Messages[0].endsWith(Texts::LoadCaptionFile.Text());
    };
    EXPECT_FALSE(load(Text("loads/empty.srt", "nothing"), TCurrentSubtitles::ReplaceMain));
    EXPECT_EQ(bench.Subtitles->GetSubtitleTrack()->FileName, own);

    ASSERT_TRUE(load(own, TCurrentSubtitles::Reload));
    EXPECT_EQ(bench.Subtitles->GetSubtitleTrack()->GetClassName(0), "KOR"); // as its name says

    ASSERT_TRUE(load(own, TCurrentSubtitles::Append));
    const TSubtitleTrack& track = *bench.Subtitles->GetSubtitleTrack();
    EXPECT_EQ(track.GetCaptionsAt(1500 * millisecond).Text, "first");
    EXPECT_EQ(track.GetCaptionsAt(12500 * millisecond).Text, "first");
    EXPECT_TRUE(track.Source.isEmpty());
}

TEST(Subtitles, AFileThatJoinsAStyledOneHidesNoneOfItsLines)
{
    const QString film = DarkFilm("joins/film.mkv");
    Text("joins/film.ass",
        "[Script Info]\nScriptType: v4.00+\n[V4+ Styles]\nFormat: Name, Fontname\nStyle: Default,Sans\n[Events]\n"
        "Format: Layer, Start, End, Style, Name, MarginL, MarginR, MarginV, Effect, Text\n"
        "Dialogue: 0,0:00:01.00,0:00:02.00,Default,,0,0,0,,styled\n");
    Bench bench([](TSettingsKey area) { area.WriteBool("CaptionUseExternalExt", true); });
    bench.Opening->PlayEntry(film);
    ASSERT_TRUE(bench.Plays(film));
    const TSubtitleTrack styled = *bench.Subtitles->GetSubtitleTrack();
    ASSERT_TRUE(styled.Script);
    for (const QString& name : { styled.FileName, QString("film.ass") }) { // one from an archive has no path
        bench.Subtitles->Change([&](TSubtitleSet& set) {
            set.Tracks[0] = std::make_shared<TSubtitleTrack>(styled);
            set.Current().FileName = name;
        });
        bench.Subtitles->LoadSubtitleFile(Text("joins/other.srt", subRip), TCurrentSubtitles::OverlayClasses);
        EXPECT_TRUE(bench.Until([&] {
            const QString shown = bench.Subtitles->GetSubtitleTrack()->GetCaptionsAt(1500 * millisecond).Text;
            return shown.contains("first") && shown.contains("styled");
        }));
    }
}

TEST(Subtitles, LinesOfAStreamAreReadWhenTheyShowEarlier)
{
    const QString lines = Text("early.srt", "1\n00:00:12,000 --> 00:00:13,000\nlater\n\n");
    const QString film = DarkFilm("early.mkv", "-i '" + lines + "' -map 0 -map 1 -c:s srt");
    Bench bench;
    bench.Opening->PlayEntry(film, 5 * second);
    ASSERT_TRUE(bench.Plays(film));
    bench.Subtitles->Change([](TSubtitleSet& set) { set.SyncOffset = -7500; });
    EXPECT_TRUE(PauseAt(bench, 5 * second, true));
}

TEST(Subtitles, LinesOfAStreamAreFoundFarFromAPlaceThatWasSought)
{
    const QString lines = "-i '"
        + Text("far.srt",
            "1\n00:00:01,000 --> 00:00:02,000\nbefore\n\n2\n00:00:04,000 --> 00:00:05,000\nlast\n\n"
            "3\n00:00:42,000 --> 00:00:43,000\nnext\n\n4\n00:00:46,000 --> 00:00:47,000\nbehind\n")
        + "' -map 0 -map 1 -c:s ";
    const QString pictures = "-fix_sub_duration -i '"
        + PictureSubtitles(
            "far.sup", { { 0, 500 }, { 1000, 2000 }, { 4000, 5000 }, { 42000, 43000 }, { 46000, 47000 } })
        + "' -map 0 -map 1 -c:s dvbsub";
    for (const auto& [name, more] :
        { std::pair("far/a.mkv", lines + "srt"), { "far/b.mp4", lines + "mov_text" }, { "far/c.ts", pictures } }) {
        SCOPED_TRACE(name);
        const QString film = Media(name, "-f lavfi -i color=black:s=320x180:r=5:d=50 " + more + " -g 25 -c:v libx264");
        Bench bench;
        bench.Opening->PlayEntry(film, 30 * second);
        ASSERT_TRUE(bench.Plays(film));
        bench.Playback->PausePlayback();
        for (const auto& [step, start] : { std::pair(1, 42 * second), { -1, 4 * second } }) {
            Time found = 0;
            bench.Subtitles->FindLine(step, [&] { found = bench.Subtitles->LineTimes(step).value().first; });
            EXPECT_TRUE(bench.Until([&] {
                bench.Player.Listeners.Tell(&TPlayerListener::Heartbeat, false);
                return std::abs(found - start) < second / 10;
            })) << found / millisecond;
        }
    }
}
