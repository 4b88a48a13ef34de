// Which of a film's tracks play first, whoever takes it apart.
#include "engine/OpeningOptions.h"
#include "engine/SoundTracks.h"
#include "engine/StreamChoice.h"
#include "platform/text/FileName.h"
#include "subtitles/CaptionOptions.h"
#include "tests/engine/Bench.h"

namespace {

// Sound in Japanese, a commentary, and English; subtitles for signs in English, for all in English, and in Korean.
QString ManyTracks(const QString& name, const QString& subtitles, const QString& more = {})
{
    const QString lines = " -i '" + Text("choice-lines.srt", "1\n00:00:00,000 --> 00:00:09,000\nline\n") + '\'';
    return Media("choice/" + name,
        "-f lavfi -i testsrc=s=64x36:r=10:d=2 -f lavfi -i sine=d=2" + lines
            + " -map 0 -map 1 -map 1 -map 1 -map 2 -map 2 -map 2 -c:v libx264 -c:s " + subtitles
            + " -metadata:s:a:0 language=jpn -metadata:s:a:1 language=eng -metadata:s:a:2 language=eng"
              " -metadata:s:s:0 language=eng -metadata:s:s:1 language=eng -metadata:s:s:2 language=kor"
              " -disposition:a:0 0 -disposition:a:1 comment -disposition:a:2 default"
              " -disposition:s:0 forced -disposition:s:1 default -disposition:s:2 0 "
            + more);
}

int ChosenSound(const Bench& bench)
{
    const auto tracks = bench.Playback->SoundTracks();
    return int(std::ranges::find_if(tracks, &TSoundTrack::IsChosen) - tracks.begin());
}

} // namespace

TEST(TrackChoice, FollowsTheFilmUnlessAPersonWantsAnother)
{
    const QString cover = Media("choice/cover.jpg", "-f lavfi -i color=s=16x16 -frames:v 1");
    const QString other = Song("choice/other.mp3", 2);
    for (const QString& film : { ManyTracks("film.mp4", "mov_text"), ManyTracks("film.mkv", "srt"),
             ManyTracks("cover.mkv", "srt", "-attach '" + cover + "' -metadata:s:t mimetype=image/jpeg") }) {
        SCOPED_TRACE(film.toStdString());
        Bench bench([](TSettingsKey area) { area.WriteString("CaptionDefLang2", "ENCC ENG EN"); });
        for (const QString& item : { film, other, film }) {
            bench.Opening->PlayEntry(item);
            ASSERT_TRUE(bench.Plays(item));
        }
        EXPECT_EQ(ChosenSound(bench), 2);
        EXPECT_EQ(bench.Subtitles->Set().CurrentNumber(), 2);

        bench.Player.Options<TCaptionOptions>().DefLang2.Set("KO");
        bench.Opening->Options.AudioStreamUsingLang.Set(true);
        for (const auto& [language, chosen] : { std::pair("JPN", 0), { "KOR,ENG", 2 } }) {
            bench.Opening->Options.AudioStreamLang.Set(language);
            bench.Opening->PlayEntry(other);
            ASSERT_TRUE(bench.Plays(other));
            bench.Opening->PlayEntry(film);
            ASSERT_TRUE(bench.Plays(film));
            EXPECT_TRUE(bench.Until([&, chosen = chosen] { return ChosenSound(bench) == chosen; })) << language;
        }
        EXPECT_EQ(bench.Subtitles->Set().CurrentNumber(), 3);
    }
}

TEST(TrackChoice, NamesAreInThePersonsLanguageAndOfOneEdition)
{
    const QString chapters = Text("editions.xml", R"(<?xml version="1.0"?><Chapters>
        <EditionEntry><ChapterAtom><ChapterTimeStart>00:00:00.5</ChapterTimeStart>
            <ChapterDisplay><ChapterString>Elsewhere</ChapterString></ChapterDisplay></ChapterAtom></EditionEntry>
        <EditionEntry><EditionFlagDefault>1</EditionFlagDefault>
            <ChapterAtom><ChapterTimeStart>00:00:00</ChapterTimeStart>
                <ChapterDisplay><ChapterString>Anfang</ChapterString><ChapterLanguage>ger</ChapterLanguage></ChapterDisplay>
                <ChapterDisplay><ChapterString>시작</ChapterString><ChapterLanguage>kor</ChapterLanguage></ChapterDisplay>
                <ChapterDisplay><ChapterString>Début</ChapterString><ChapterLanguage>fre</ChapterLanguage></ChapterDisplay>
            </ChapterAtom>
            <ChapterAtom><ChapterTimeStart>00:00:01</ChapterTimeStart>
                <ChapterDisplay><ChapterString>Ende</ChapterString><ChapterLanguage>ger</ChapterLanguage></ChapterDisplay>
                <ChapterDisplay><ChapterString>Fin</ChapterString><ChapterLanguage>fre</ChapterLanguage></ChapterDisplay>
            </ChapterAtom></EditionEntry></Chapters>)");
    const QString cover = Media("cover.png", "-f lavfi -i color=s=16x16 -frames:v 1");
    const QLocale before;
    QLocale::setDefault(QLocale::Korean);
    for (const QString& attached : { QString(), " --attach-file " + cover }) { // the machine's splitter gets the second
        SCOPED_TRACE(attached.toStdString());
        const QString film = Folder() + (attached.isEmpty() ? "/named.mkv" : "/named-cover.mkv");
        Shell("LC_ALL=C.UTF-8 mkvmerge -q -o " + film + " --chapters " + chapters
            + " --language 1:pt-BR --language 2:fr --language 4:zh-Hant " + ManyTracks("film.mkv", "srt") + attached);
        Bench bench;
        bench.Opening->PlayEntry(film);
        ASSERT_TRUE(bench.Plays(film));
        QStringList names;
        for (const Chapter& chapter : bench.Player.Now.Chapters)
            names += QString::number(chapter.start / second) + ' ' + chapter.name;
        EXPECT_EQ(names.join(", ").toStdString(), "0 시작, 1 Ende");
        const auto tracks = bench.Playback->SoundTracks();
        ASSERT_EQ(tracks.size(), 3u);
        EXPECT_EQ((tracks[0].Language + ' ' + tracks[1].Language).toStdString(), "pt-BR fre");
        EXPECT_EQ(bench.Subtitles->Set().Track(1)->FileName.toStdString(), "zh-Hant");
    }
    QLocale::setDefault(before);
}

TEST(TrackChoice, AChosenLanguageHoldsForLaterFilms)
{
    const QString film = ManyTracks("film.mkv", "srt"), next = ManyTracks("film.mp4", "mov_text");
    Bench bench([](TSettingsKey area) { area.WriteString("CaptionDefLang2", "ENCC ENG EN"); });
    const auto shown = [&](const QString& item) {
        bench.Opening->PlayEntry(item);
        return bench.Plays(item) ? bench.Subtitles->GetSubtitleTrack()->FileName.left(3) : QString();
    };
    ASSERT_EQ(shown(film), "eng");
    bench.Subtitles->Change([](TSubtitleSet& set) { set.Slots[0].Source = 3; });
    EXPECT_EQ(shown(next), "eng") << "no person has chosen it";
    bench.Subtitles->Change([](TSubtitleSet& set) { set.Slots[0].Source = 3; });
    bench.Subtitles->RememberLanguage();
    EXPECT_EQ(shown(film), "kor");

    EXPECT_EQ(ChosenSound(bench), 2);
    bench.Opening->Options.AudioChosenLang.Set("jpn"); // in an earlier run
    EXPECT_EQ(shown(next), "kor");
    EXPECT_TRUE(bench.Until([&] { return ChosenSound(bench) == 0; }));

    const QString commented = Media("choice/commented.mkv",
        "-f lavfi -i testsrc=s=64x36:r=10:d=2 -f lavfi -i sine=d=2 -map 0 -map 1 -map 1 -metadata:s:a language=eng");
    bench.Opening->Options.AudioChosenLang.Set("eng");
    bench.Playback->RememberedSoundTrack = 1; // behind one in another language
    bench.Opening->PlayEntry(commented);
    ASSERT_TRUE(bench.Plays(commented));
    EXPECT_EQ(ChosenSound(bench), 0);
}

TEST(TrackChoice, AFilmWithoutLanguagesLeavesTheChosenOne)
{
    const QString film = ManyTracks("film.mkv", "srt");
    const QString silentAboutIt =
        Media("choice/old.avi", "-f lavfi -i testsrc=s=64x36:r=10:d=2 -f lavfi -i sine=d=2 -map 0 -map 1 -map 1");
    Bench bench;
    bench.Opening->PlayEntry(film);
    ASSERT_TRUE(bench.Plays(film));
    RememberSoundTrack(bench.Player, 0);
    bench.Subtitles->Change([](TSubtitleSet& set) { set.Slots[0].Source = 3; });
    bench.Subtitles->RememberLanguage();
    ASSERT_TRUE(WriteFile(WithExtension(silentAboutIt, u".srt"), "1\n00:00:00,000 --> 00:00:09,000\nline\n"));
    bench.Opening->PlayEntry(silentAboutIt);
    ASSERT_TRUE(bench.Plays(silentAboutIt));
    RememberSoundTrack(bench.Player, 1);
    bench.Subtitles->RememberLanguage();
    EXPECT_EQ(bench.Opening->Options.AudioChosenLang.Value(), "jpn");
    EXPECT_EQ(bench.Player.Options<TCaptionOptions>().ChosenLang.Value(), "kor");
    bench.Opening->PlayEntry(silentAboutIt);
    EXPECT_TRUE(bench.Plays(silentAboutIt));
    EXPECT_TRUE(bench.Until([&] { return ChosenSound(bench) == 1; })) << "there its number holds";

    bench.Opening->Options.AudioChosenLang.Set("rus");
    bench.Opening->PlayEntry(film);
    ASSERT_TRUE(bench.Plays(film));
    EXPECT_EQ(ChosenSound(bench), 2) << "the film's own choice, not any language of that number";
}

// Many recordings begin before their film, and only that has a second sound track.
TEST(TrackChoice, ARecordingBeginsWithSoundThatIsThere)
{
    const QString what = "-f lavfi -i testsrc=s=64x36:r=25:d=3 -f lavfi -i sine=d=3 -c:v mpeg2video -c:a mp2 -map 0 ";
    const QString before = Media("choice/before.ts", what + "-map 1"),
                  both = Media("choice/both.ts", what + "-map 1 -map 1 -c:a:1 eac3 -output_ts_offset 3");
    const QString recording = Folder() + "/recording.ts";
    Shell("cat " + before + ' ' + both + " > " + recording);
    Bench bench;
    bench.Opening->PlayEntry(both);
    ASSERT_TRUE(bench.Plays(both));
    RememberSoundTrack(bench.Player, 1);
    bench.Opening->PlayEntry(recording);
    ASSERT_TRUE(bench.Plays(recording));
    ASSERT_TRUE(bench.IsAtLeast(second));
    ASSERT_EQ(bench.Playback->SoundTracks().size(), 2u);
    EXPECT_EQ(ChosenSound(bench), 0);
    ASSERT_TRUE(bench.IsAtLeast(3 * second + second / 2));
    bench.Playback->PlaySoundTrack(1); // it's there now
    ASSERT_TRUE(bench.IsAtLeast(5 * second));
    EXPECT_EQ(ChosenSound(bench), 1);
    EXPECT_TRUE(bench.Messages.isEmpty());
    bench.Opening->PlayEntry(both);
    ASSERT_TRUE(bench.Plays(both));
    EXPECT_TRUE(bench.Until([&] { return ChosenSound(bench) == 1; }));
}

// So much is read of a film before it begins that the second track may not have come by then.
TEST(TrackChoice, ALargeFilmPlaysTheChosenLanguage)
{
    const QString film = Media("choice/large.ts",
        "-f lavfi -i testsrc=s=64x36:r=25:d=1 -f lavfi -i sine=d=1 -map 0 -map 1 -map 1 -c:v libx264 -b:v 200M"
        " -minrate 200M -maxrate 200M -bufsize 12M -x264-params nal-hrd=cbr -c:a mp2 -b:a:1 64k"
        " -metadata:s:a:0 language=eng -metadata:s:a:1 language=kor");
    Bench bench;
    bench.Opening->Options.AudioChosenLang.Set("kor");
    bench.Opening->PlayEntry(film);
    ASSERT_TRUE(bench.Plays(film));
    EXPECT_TRUE(bench.Until([&] { return ChosenSound(bench) == 1; }));
}

TEST(TrackChoice, ALanguageThatIsOnlyAnnouncedLeavesTheFilmItsSound)
{
    const QString film = Media("choice/announced.ts",
        "-f lavfi -i testsrc=s=64x36:r=25:d=2 -f lavfi -i sine=d=2 -map 0 -map 1 -map 1 -c:v mpeg2video -c:a eac3"
        " -filter:a:1 atrim=start=9 -metadata:s:a:0 language=eng -metadata:s:a:1 language=kor");
    Bench bench;
    bench.Opening->Options.AudioChosenLang.Set("kor");
    bench.Opening->PlayEntry(film);
    ASSERT_TRUE(bench.Plays(film));
    ASSERT_TRUE(bench.IsAtLeast(second));
    ASSERT_EQ(bench.Playback->SoundTracks().size(), 2u);
    EXPECT_EQ(ChosenSound(bench), 0);
}

// Its channels are unknown by then.
TEST(TrackChoice, AFilmsOnlySoundMayBeginLate)
{
    const QString film = Media("choice/late.ts",
        "-f lavfi -i testsrc=s=64x36:r=25:d=2 -itsoffset 1 -f lavfi -i sine=d=1 -map 0 -map 1 -c:v libx264 -b:v 100M"
        " -minrate 100M -maxrate 100M -bufsize 6M -x264-params nal-hrd=cbr -c:a eac3");
    Bench bench;
    bench.Opening->PlayEntry(film);
    ASSERT_TRUE(bench.Plays(film));
    EXPECT_EQ(bench.Playback->SoundTracks().size(), 1u);
    EXPECT_TRUE(bench.Reports.isEmpty());
}
