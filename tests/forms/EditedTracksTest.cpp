#include "forms/subtitles/EditedTracks.h"

#include "core/AppPaths.h"
#include "core/texts/MessageTable.h"
#include "forms/subtitles/DirectSubtitleForm.h"
#include "forms/subtitles/TrackSaving.h"
#include "forms/tools/FileDialog.h"
#include "platform/text/FileName.h"
#include "subtitles/LineHistory.h"
#include "tests/FreshMachine.h"
#include "tests/engine/Bench.h"

#include <QApplication>
#include <QDir>
#include <QPushButton>
#include <QRegularExpression>

namespace {

QPushButton* ButtonOfQuestion(const QString& caption)
{
    for (QWidget* window : QApplication::topLevelWidgets()) {
        for (auto* button : window->findChildren<QPushButton*>()) {
            if (window->isVisible() && button->text() == caption)
                return button;
        }
    }
    return nullptr;
}

// The player ends and starts anew, with the draft as version 1.1.0 wrote it.
void ComeBackFromVersion110(Bench& bench, std::optional<TEditedTracks>& edited, const QString& film)
{
    bench.Opening->CloseMedia();
    ASSERT_TRUE(TOpening::AllGone(60 * second));
    edited.reset();
    const QDir drafts(UserFolder() + "EditedSubtitles");
    const QString draft = drafts.filePath(drafts.entryList(QDir::Files).value(0)), lines = ReadFile(draft).value_or("");
    ASSERT_TRUE(lines.contains(" Caption="));
    ASSERT_TRUE(WriteFile(draft, QString(lines).remove(QRegularExpression(" Caption=\\d+")).toUtf8()));
    edited.emplace(bench.Player);
    bench.Opening->PlayEntry(film);
    ASSERT_TRUE(bench.Plays(film));
}

// With a film whose subtitles say "old".
struct TFilmBench : Bench {
    const QString Name = Film("edited/film.mkv", 30);
    TEditedTracks Edited { Player };

    TFilmBench() { Text("edited/film.srt", "1\n00:00:01,000 --> 00:00:05,000\nold\n"); }
    bool Opens(const QString& name)
    {
        Opening->PlayEntry(name);
        return Plays(name);
    }
};

} // namespace

class EditedTracks : public FreshMachine { };

TEST_F(EditedTracks, ComeBackWithTheirFilmUntilTheyAreSaved)
{
    const QString film = Film("edited/film.mkv", 30), other = Film("edited/other.mkv", 30),
                  file = Text("edited/film.srt", "1\n00:00:01,000 --> 00:00:05,000 X1:5\nold\n");
    Bench bench;
    std::optional<TEditedTracks> edited { bench.Player };
    const auto says = [&](const QString& text) {
        return bench.Subtitles->GetSubtitleTrack()->GetCaptionsAt(4 * second).Text == text;
    };
    const auto opens = [&](const QString& name) {
        bench.Opening->PlayEntry(name);
        return bench.Plays(name);
    };
    ASSERT_TRUE(opens(film) && says("old"));
    bench.Subtitles->Change([](TSubtitleSet& set) {
        SetLineMarkup(set.Current(), { 0, 0 }, "<i>new</i>", true);
        set.SyncOffset = 500;
    });

    // The player ends without a word, and starts again.
    bench.Opening->CloseMedia();
    ASSERT_TRUE(TOpening::AllGone(60 * second));
    edited.reset();
    edited.emplace(bench.Player);
    ASSERT_TRUE(opens(film));
    EXPECT_TRUE(bench.Until([&] { return says("new"); }));
    const TCaptionClassList& lines = bench.Subtitles->GetSubtitleTrack()->Classes[0];
    EXPECT_EQ(lines.Lines[0].Start + lines.Offset, 1500);

    // The next film plays while the question stands there.
    EXPECT_FALSE(ButtonOfQuestion("&Yes"));
    ASSERT_TRUE(opens(other));
    ASSERT_TRUE(ButtonOfQuestion("&Yes"));
    ButtonOfQuestion("&Yes")->click();
    EXPECT_TRUE(bench.Until(
        [&] { return ReadFile(file) == QByteArray("1\n00:00:01,500 --> 00:00:05,500 X1:5\n<i>new</i>\n"); }));
    EXPECT_TRUE(bench.Until([&] { return bench.Settings.OpenRoot().Open("EditedSubtitles").GetKeyNames().isEmpty(); }));
    ASSERT_TRUE(opens(film) && says("new"));
    ASSERT_TRUE(opens(other));
    EXPECT_FALSE(ButtonOfQuestion("&Yes"));
}

TEST_F(EditedTracks, ShowInPlaceOfTheLyricsInASongsTag)
{
    const QString song = Media("tagged.flac", "-f lavfi -i sine=d=30 -metadata LYRICS='[00:01.00]old\n[00:09.00]end'");
    Bench bench;
    std::optional<TEditedTracks> edited { bench.Player };
    const auto says = [&](const QString& text) {
        return bench.Subtitles->GetSubtitleTrack()->GetCaptionsAt(4 * second).Text == text;
    };
    bench.Opening->PlayEntry(song);
    ASSERT_TRUE(bench.Plays(song) && says("old"));
    bench.Subtitles->Change([](TSubtitleSet& set) { SetLineMarkup(set.Current(), { 0, 0 }, "new", true); });
    for (const bool isNewStart : { false, true }) {
        bench.Opening->CloseMedia();
        ASSERT_TRUE(TOpening::AllGone(60 * second));
        if (isNewStart) {
            edited.reset();
            edited.emplace(bench.Player);
        }
        bench.Opening->PlayEntry(song);
        ASSERT_TRUE(bench.Plays(song));
        EXPECT_TRUE(bench.Until([&] { return says("new"); }));
        EXPECT_EQ(bench.Subtitles->Set().Tracks.size(), 1u);
    }
}

TEST_F(EditedTracks, CountPicturesAsBeforeWhenTheyComeBack)
{
    const QByteArray text = "{10}{50}{y:i}old\n{100}{150}b\n";
    const QString film = Film("counted/film.mkv", 30), file = Text("counted/film.sub", text);
    Bench bench;
    std::optional<TEditedTracks> edited { bench.Player };
    const auto says = [&](const QString& words) {
        return bench.Subtitles->GetSubtitleTrack()->GetCaptionsAt(4 * second).Text == words;
    };
    bench.Opening->PlayEntry(film);
    ASSERT_TRUE(bench.Plays(film));
    SubtitleFrameRate = 10; // as if the film didn't say its own
    bench.Subtitles->LoadSubtitleFile(file);
    ASSERT_TRUE(bench.Until([&] { return says("old"); }));
    bench.Subtitles->Change([](TSubtitleSet& set) { SetLineMarkup(set.Current(), { 0, 0 }, "<i>new</i>", true); });
    ASSERT_NO_FATAL_FAILURE(ComeBackFromVersion110(bench, edited, film));
    ASSERT_TRUE(bench.Until([&] { return says("new"); }));
    TTrackSaving(bench.Player).IntoItsFile();
    EXPECT_TRUE(bench.Until([&] { return ReadFile(file) == QByteArray(text).replace("old", "new"); }));
}

TEST_F(EditedTracks, OfVersion110KeepWhatElseTheirFileSays)
{
    const std::pair<const char*, QByteArray> files[] = {
        { "srt/film.ko.srt", "4\n00:00:01,000 --> 00:00:05,000 X1:5\nold\n\n7\n00:00:06,000 --> 00:00:07,000\n{x}b\n" },
        { "vtt/film.en.sdh.vtt",
            "WEBVTT\n\nname\n00:01.000 --> 00:05.000 align:left\n<v Ann>old\n\n00:06.000 --> 00:07.000\n<v Ann>b\n" },
        { "smi/film.kor.smi",
            "<SAMI>\n<SYNC Start=1000><P Class=KRCC><odd>old<P Class=ENCC>a\n<SYNC Start=6000><P Class=KRCC>b\n" },
    };
    for (const auto& [name, text] : files) {
        SCOPED_TRACE(name);
        const QString film = Film(QString(name).section('/', 0, 0) + "/film.mkv", 30), file = Text(name, text);
        Bench bench;
        std::optional<TEditedTracks> edited { bench.Player };
        const auto says = [&](const QString& words) {
            return bench.Subtitles->GetSubtitleTrack()->GetCaptionsAt(4 * second).Text.contains(words);
        };
        bench.Opening->PlayEntry(film);
        ASSERT_TRUE(bench.Plays(film) && says("old"));
        bench.Subtitles->Change([](TSubtitleSet& set) {
            const auto& lines = set.Current().Classes[0].Lines;
            const auto place = [&](const char* text) {
                return TLinePlace { 0, int(std::ranges::find(lines, text, &TCaptionLine::Text) - lines.begin()) };
            };
            SetLineMarkup(set.Current(), place("old"), "new", true);
            MoveLine(set.Current(), place("b"), 6500);
        });
        ASSERT_NO_FATAL_FAILURE(ComeBackFromVersion110(bench, edited, film));
        ASSERT_TRUE(bench.Until([&] { return says("new"); }));
        TTrackSaving(bench.Player).IntoItsFile();
        EXPECT_TRUE(bench.Until([&] { return !bench.Subtitles->GetSubtitleTrack()->IsChanged(); }));
        QByteArray saved = text;
        for (const auto& [from, to] : { std::pair("old", "new"), { "06,0", "06,5" }, { "07,0", "07,5" },
                 { "06.0", "06.5" }, { "07.0", "07.5" }, { "=60", "=65" } })
            saved.replace(from, to);
        EXPECT_EQ(ReadFile(file).value_or("").toStdString(), saved.toStdString());
    }
}

TEST_F(EditedTracks, AreKeptWhileAPersonTypesWithoutAPause)
{
    const QString film = Film("edited/film.mkv", 30);
    Text("edited/film.srt", "1\n00:00:01,000 --> 00:00:05,000\nold\n");
    Bench bench;
    const TEditedTracks edited { bench.Player };
    bench.Opening->PlayEntry(film);
    ASSERT_TRUE(bench.Plays(film));
    for (int halfSecond = 0; halfSecond < 19; halfSecond++) {
        bench.Subtitles->Change([](TSubtitleSet& set) { SetLineMarkup(set.Current(), { 0, 0 }, "new", true); });
        bench.Player.Listeners.Tell(&TPlayerListener::Heartbeat, true);
    }
    EXPECT_FALSE(bench.Settings.OpenRoot().Open("EditedSubtitles").GetKeyNames().isEmpty());
}

TEST_F(EditedTracks, AreAskedAboutOnceWhereTheFilmClosesBeforeThePlayer)
{
    TFilmBench bench;
    ASSERT_TRUE(bench.Opens(bench.Name));
    bench.Subtitles->Change([](TSubtitleSet& set) { SetLineMarkup(set.Current(), { 0, 0 }, "new", true); });
    bench.Opening->EnterIdleState();
    ASSERT_TRUE(bench.Edited.AsksBeforeEnd());
    ButtonOfQuestion("Cancel")->click();
    bench.Player.Listeners.Tell(&TPlayerListener::Heartbeat, true);
    EXPECT_FALSE(ButtonOfQuestion("&Yes"));
}

TEST_F(EditedTracks, AreAskedAboutAtTheEndWhereTheirFilmIsOpenAgain)
{
    const QString other = Film("edited/other.mkv", 30);
    TFilmBench bench;
    ASSERT_TRUE(bench.Opens(bench.Name));
    bench.Subtitles->Change([](TSubtitleSet& set) { SetLineMarkup(set.Current(), { 0, 0 }, "new", true); });
    ASSERT_TRUE(bench.Opens(other) && ButtonOfQuestion("Cancel"));
    ButtonOfQuestion("Cancel")->click();
    EXPECT_FALSE(bench.Edited.AsksBeforeEnd());
    ASSERT_TRUE(bench.Opens(bench.Name));
    EXPECT_TRUE(bench.Edited.AsksBeforeEnd());
    ButtonOfQuestion("Cancel")->click();
}

TEST_F(EditedTracks, AreAskedAboutWhereAPersonTakesBackWhatIsSaved)
{
    TFilmBench bench;
    ASSERT_TRUE(bench.Opens(bench.Name));
    const auto track = bench.Subtitles->Set().Tracks[0];
    TLineHistory history;
    bench.Subtitles->Change([&](TSubtitleSet&) {
        history.Type(track, { 0, 0 }, "new", true);
        track->SavedState = track->State;
    });
    EXPECT_FALSE(bench.Edited.AsksBeforeEnd());
    bench.Subtitles->Change([&](TSubtitleSet&) { history.Undo(track); });
    EXPECT_TRUE(bench.Edited.AsksBeforeEnd());
    ButtonOfQuestion("Cancel")->click();
}

TEST_F(EditedTracks, AreOfferedWhereABetterFileHasComeMeanwhile)
{
    const QString film = Film("edited/film.mkv", 30),
                  file = Text("edited/film.srt", "1\n00:00:01,000 --> 00:00:05,000\nold\n");
    Bench bench;
    std::optional<TEditedTracks> edited { bench.Player };
    const auto says = [&](const QString& text) {
        return bench.Subtitles->GetSubtitleTrack()->GetCaptionsAt(4 * second).Text == text;
    };
    bench.Opening->PlayEntry(film);
    ASSERT_TRUE(bench.Plays(film) && says("old"));
    bench.Subtitles->Change([](TSubtitleSet& set) { SetLineMarkup(set.Current(), { 0, 0 }, "new", true); });
    bench.Opening->CloseMedia();
    ASSERT_TRUE(TOpening::AllGone(60 * second));
    edited.reset();
    edited.emplace(bench.Player);
    ASSERT_TRUE(WriteFile(file, "1\n00:00:01,000 --> 00:00:05,000\nbetter\n"));

    bench.Opening->PlayEntry(film);
    ASSERT_TRUE(bench.Plays(film) && bench.Until([&] { return ButtonOfQuestion("&Yes"); }));
    EXPECT_TRUE(says("better"));
    ButtonOfQuestion("&Yes")->click();
    EXPECT_TRUE(bench.Until([&] { return says("new"); }));
}

TEST_F(EditedTracks, AreThereWhenAnotherFileGivesWayToTheirsAgain)
{
    const QString film = Film("edited/film.mkv", 30);
    const QByteArray text = "1\n00:00:01,000 --> 00:00:05,000\n";
    const QString file = Text("edited/film.srt", text + "old\n"), other = Text("other.srt", text + "other\n");
    Bench bench;
    const TEditedTracks edited { bench.Player };
    const auto says = [&](const QString& words) {
        return bench.Subtitles->GetSubtitleTrack()->GetCaptionsAt(4 * second).Text == words;
    };
    bench.Opening->PlayEntry(film);
    ASSERT_TRUE(bench.Plays(film) && says("old"));
    bench.Subtitles->Change([](TSubtitleSet& set) { SetLineMarkup(set.Current(), { 0, 0 }, "new", true); });
    bench.Subtitles->LoadSubtitleFile(other);
    ASSERT_TRUE(bench.Until([&] { return says("other"); }));
    bench.Subtitles->LoadSubtitleFile(file);
    EXPECT_TRUE(bench.Until([&] { return says("new"); }));
}

TEST_F(EditedTracks, MayBeTypedWhileTheFilmPlaysAndGoOnWhenTheyAreSaved)
{
    const QString film = Film("typed/film.mkv", 30), file = WithExtension(film, u".smi");
    Bench bench;
    const TEditedTracks edited { bench.Player };
    bench.Opening->PlayEntry(film);
    ASSERT_TRUE(bench.Plays(film));
    const auto type = [&](const QString& text, int start) {
        bench.Subtitles->Change([&](TSubtitleSet& set) { set.SyncOffset = -start; });
        SendDirectSubtitle(bench.Player, text);
        bench.Subtitles->Change([&](TSubtitleSet& set) { set.SyncOffset = 0; });
    };
    type("only for the moment", 1000);
    EXPECT_FALSE(bench.Subtitles->GetSubtitleTrack()->IsChanged());
    for (const int start : { 2000, 3000, 4000 })
        type("work", start);
    EXPECT_TRUE(bench.Subtitles->GetSubtitleTrack()->IsChanged());

    TTrackSaving(bench.Player).UnderFilmsName(TSubtitleText::AsRead);
    ASSERT_TRUE(bench.Until([&] { return bench.Subtitles->GetSubtitleTrack()->FileName == file; }));
    type("more", 9000);
    TTrackSaving(bench.Player).IntoItsFile();
    EXPECT_TRUE(bench.Until([&] { return ReadFile(file).value_or("").contains("more"); }));
    EXPECT_EQ(ReadFile(file).value_or("").count("work"), 3);
}

TEST_F(EditedTracks, AreSaidToBeSavedByAReadableName)
{
    const QString film = Folder() + '/' + NameFromNative("\xC7\xD1.mkv");
    ASSERT_TRUE(WriteFile(film, ReadFile(Film("typed/film.mkv", 30)).value_or("")));
    Bench bench;
    bench.Opening->PlayEntry(film);
    ASSERT_TRUE(bench.Plays(film));
    SendDirectSubtitle(bench.Player, "typed");
    TTrackSaving(bench.Player).UnderFilmsName(TSubtitleText::AsRead);
    EXPECT_TRUE(bench.Until([&] { return bench.Messages.join(' ').contains("한.smi"); }));
}

TEST_F(EditedTracks, TypedBesideAFileOfTheFilmsNameLeaveItAlone)
{
    TFilmBench bench;
    ASSERT_TRUE(bench.Opens(bench.Name));
    const QString file = WithExtension(bench.Name, u".srt"), copy = FolderOfFile(file) + "Copy (2) of film.srt";
    const auto type = [&](const QString& text) {
        SendDirectSubtitle(bench.Player, text);
        TTrackSaving(bench.Player).IntoItsFile();
    };
    type("typed");
    TFileDialog* dialog = nullptr;
    ASSERT_TRUE(bench.Until([&] { return (dialog = dynamic_cast<TFileDialog*>(QApplication::activeModalWidget())); }));
    dialog->accept();
    ASSERT_TRUE(bench.Until([&] { return bench.Subtitles->GetSubtitleTrack()->FileName == copy; }));
    type("more");
    EXPECT_TRUE(bench.Until([&] { return ReadFile(copy).value_or("").contains("more"); }));
    EXPECT_TRUE(ReadFile(file).value_or("").contains("old"));
}

TEST_F(EditedTracks, ShowAtOnceWhatIsTypedOverAPausedPicture)
{
    const QString film = Film("typed/film.mkv", 30);
    for (const auto& [drawMode, transformUse] : { std::pair(1, 0), { 2, 0 }, { 2, 2 } }) { // in, over, and without one
        Bench bench([&](TSettingsKey area) {
            area.WriteInteger("CaptionDrawMode", drawMode);
            area.WriteInteger("VideoTransType", transformUse);
        });
        bench.Opening->PlayEntry(film);
        ASSERT_TRUE(bench.Plays(film));
        SendDirectSubtitle(bench.Player, "before");
        ASSERT_TRUE(bench.IsAtLeast(second));
        bench.Playback->PausePlayback();
        bench.Playback->Graph()->Settle();
        for (const char* text : { "typed", "and typed again" }) {
            const QImage before = bench.Renderers->PictureScreen->Grab();
            const auto isOther = [&] { return bench.Renderers->PictureScreen->Grab() != before; };
            SendDirectSubtitle(bench.Player, text);
            EXPECT_TRUE(bench.Until(isOther, 5000)) << text << ", " << drawMode << ", " << transformUse;
        }
        EXPECT_EQ(bench.Subtitles->GetSubtitleTrack()->Classes[0].Lines.size(), 2u);
    }
}

TEST_F(EditedTracks, KeepWhatWasTypedBeforeOverTheSameSlide)
{
    const QString slides = Media("typed/slides.mkv", "-f lavfi -i testsrc=s=160x120:r=0.1:d=30 -f lavfi -i sine=d=30");
    Bench bench;
    bench.Opening->PlayEntry(slides);
    ASSERT_TRUE(bench.Plays(slides));
    for (const int at : { 1, 2 }) {
        bench.Playback->ResumePlayback();
        ASSERT_TRUE(bench.IsAtLeast(at * second));
        bench.Playback->PausePlayback();
        SendDirectSubtitle(bench.Player, QString::number(at));
        const TSubtitleTrack& track = *bench.Subtitles->GetSubtitleTrack();
        EXPECT_EQ(track.GetCaptionsAt(bench.Playback->GetMediaPosition()).Text, QString::number(at));
        EXPECT_EQ(track.Classes[0].Lines.size(), size_t(at));
    }
}

TEST_F(EditedTracks, AreAllKeptWhereTwoHaveTheSameName)
{
    const QString film = Film("twins/film.mkv", 30);
    Bench bench;
    std::optional<TEditedTracks> edited { bench.Player };
    bench.Opening->PlayEntry(film);
    ASSERT_TRUE(bench.Plays(film));
    const auto add = [&](const QString& text) {
        const auto track = NewSubtitleDocument(*bench.Player.Settings);
        track->FileName = "Track 1";
        track->EnsureClass();
        SetLineMarkup(*track, InsertLine(*track, 0, { .Start = 1000 }), text, true);
        bench.Subtitles->Change([&](TSubtitleSet& set) { set.Add(track); });
    };
    add("yesterday's");
    add("today's");
    bench.Opening->CloseMedia();
    ASSERT_TRUE(TOpening::AllGone(60 * second));
    edited.reset();
    edited.emplace(bench.Player);
    bench.Opening->PlayEntry(film);
    ASSERT_TRUE(bench.Plays(film));
    EXPECT_TRUE(bench.Until([&] { return bench.Subtitles->Set().Tracks.size() == 2; }));
}

TEST_F(EditedTracks, OfTwoWindowsAreBothKeptAndSavedOneByOne)
{
    const QString film = Film("windows/film.mkv", 30), other = Film("edited/other.mkv", 30),
                  third = Film("edited/third.mkv", 30),
                  file = Text("windows/film.srt", "1\n00:00:01,000 --> 00:00:05,000\nold\n");
    Bench bench;
    const auto opens = [&](const QString& name) {
        bench.Opening->PlayEntry(name);
        return bench.Plays(name);
    };
    const auto drafts = [] { return QDir(UserFolder() + "EditedSubtitles").entryList(QDir::Files).size(); };
    std::optional<TEditedTracks> edited;
    for (const int window : { 1, 2 }) {
        edited.reset();
        ASSERT_TRUE(opens(film));
        edited.emplace(bench.Player); // the film was open before the other window changed anything
        bench.Subtitles->Change([&](TSubtitleSet& set) {
            SetLineMarkup(set.Current(), { 0, 0 }, QString::number(window), true);
        });
        bench.Opening->CloseMedia();
        ASSERT_TRUE(TOpening::AllGone(60 * second));
        ASSERT_TRUE(bench.Until([&] { return drafts() == window; }));
    }
    const auto shows = [&](const char* words) {
        return bench.Subtitles->GetSubtitleTrack()->GetCaptionsAt(4 * second).Text == words;
    };
    ASSERT_TRUE(opens(film) && bench.Until([&] { return shows("1"); }));
    ASSERT_TRUE(opens(other) && ButtonOfQuestion("&Yes"));
    ButtonOfQuestion("&Yes")->click();
    const QByteArray saved = "1\n00:00:01,000 --> 00:00:05,000\n2\n";
    EXPECT_TRUE(bench.Until([&] { return drafts() == 1 && ReadFile(file) == saved; }));
    ASSERT_TRUE(opens(third) && ButtonOfQuestion("&Yes"));
    ButtonOfQuestion("&Yes")->click();
    ASSERT_TRUE(bench.Until([] { return ButtonOfQuestion("&Yes"); })); // whether it may replace that
    ButtonOfQuestion("&No")->click();
    EXPECT_EQ(ReadFile(file), saved);
    EXPECT_EQ(drafts(), 1);
}

TEST_F(EditedTracks, OfPicturesAreNeverSavedAsText)
{
    const QString film = Film("edited/film.mkv", 30), other = Film("edited/other.mkv", 30);
    Bench bench;
    const TEditedTracks edited { bench.Player };
    const auto opens = [&](const QString& name) {
        bench.Opening->PlayEntry(name);
        return bench.Plays(name);
    };
    ASSERT_TRUE(opens(film));
    const auto track = NewSubtitleDocument(*bench.Player.Settings);
    track->FileName = "film.idx";
    track->InitPictureTrack("KRCC");
    track->Classes[0].Lines = { { .Text = "$00000800", .Start = 1000 } };
    ShiftLines(*track, { { 0, 0 } }, 500);
    bench.Subtitles->Change([&](TSubtitleSet& set) { set.Add(track); });
    ASSERT_TRUE(opens(other));
    EXPECT_FALSE(ButtonOfQuestion("&Yes"));
    EXPECT_TRUE(bench.Settings.OpenRoot().Open("EditedSubtitles").GetKeyNames().isEmpty());
    ASSERT_TRUE(opens(film));
    EXPECT_EQ(std::ranges::count(bench.Subtitles->Set().Tracks, track), 1);
}

TEST_F(EditedTracks, OfAFilmsOwnStreamStandBesideItAsAPart)
{
    const QString lines = Text("lines.srt", "1\n00:00:01,000 --> 00:00:05,000\nold\n"),
                  other = Film("edited/other.mkv", 30),
                  film = Media("stream/film.mkv", "-i '" + other + "' -i '" + lines + "' -c copy");
    Bench bench;
    std::optional<TEditedTracks> edited { bench.Player };
    const auto opens = [&](const QString& name) {
        bench.Opening->PlayEntry(name);
        return bench.Plays(name);
    };
    const auto isBack = [&] { return bench.Subtitles->Set().Tracks.size() == 3; };
    ASSERT_TRUE(opens(film));
    ASSERT_TRUE(bench.Until([&] { return !bench.Subtitles->GetSubtitleTrack()->Classes[0].Lines.empty(); }));
    bench.Subtitles->Change([](TSubtitleSet& set) { SetLineMarkup(set.Current(), { 0, 0 }, "new", true); });

    bench.Opening->CloseMedia();
    ASSERT_TRUE(TOpening::AllGone(60 * second));
    edited.reset();
    edited.emplace(bench.Player);
    ASSERT_TRUE(opens(film) && bench.Until(isBack));
    const TSubtitleTrack& track = *bench.Subtitles->Set().Tracks.back();
    EXPECT_TRUE(track.IsPart && !track.IsStream && FileOfTrack(track).isEmpty());

    ASSERT_TRUE(opens(other) && ButtonOfQuestion("&No"));
    ASSERT_TRUE(opens(film) && isBack());
    ButtonOfQuestion("&No")->click();
    EXPECT_EQ(bench.Subtitles->Set().Tracks.size(), 2u);
    SendDirectSubtitle(bench.Player, "typed");
    EXPECT_TRUE(bench.Subtitles->Set().Tracks[1]->IsStream);
    const auto typed = bench.Subtitles->Set().Tracks[0];
    bench.Subtitles->Change([](TSubtitleSet& set) { set.Slots[0].Source = 1; });
    SendDirectSubtitle(bench.Player, "typed on");
    EXPECT_EQ(bench.Subtitles->Set().Tracks[0], typed);
    EXPECT_EQ(bench.Subtitles->Set().CurrentNumber(), 0);
}

TEST_F(EditedTracks, ReplaceWhatAnotherProgramWroteOnlyWhenAPersonWantsIt)
{
    const QString film = Film("edited/film.mkv", 30),
                  file = Text("edited/film.srt", "1\n00:00:01,000 --> 00:00:05,000\nold\n");
    const QByteArray others = "1\n00:00:01,000 --> 00:00:05,000\nby another\n";
    Bench bench;
    bench.Opening->PlayEntry(film);
    ASSERT_TRUE(bench.Plays(film));
    bench.Subtitles->Change([](TSubtitleSet& set) { set.SyncOffset = 500; });
    ASSERT_TRUE(WriteFile(file, others));
    for (const auto& [button, written] :
        { std::pair("&No", others), std::pair("&Yes", QByteArray("1\n00:00:01,500 --> 00:00:05,500\nold\n")) }) {
        TTrackSaving(bench.Player).IntoItsFile();
        ASSERT_TRUE(bench.Until([&] { return ButtonOfQuestion(button); }));
        EXPECT_EQ(ReadFile(file), others);
        ButtonOfQuestion(button)->click();
        EXPECT_TRUE(bench.Until([&] { return ReadFile(file) == written; }));
    }
}

TEST_F(EditedTracks, AreSavedInNeitherFileWhereAnotherWasAppended)
{
    TFilmBench bench;
    const QString file = FolderOfFile(bench.Name) + "film.srt",
                  other = Text("other.srt", "1\n00:00:01,000 --> 00:00:05,000\nother\n");
    ASSERT_TRUE(bench.Opens(bench.Name));
    const auto correctAndSave = [&](const QString& words) {
        bench.Subtitles->Change([&](TSubtitleSet& set) { SetLineMarkup(set.Current(), { 0, 0 }, words, true); });
        TTrackSaving(bench.Player).IntoItsFile();
    };
    correctAndSave("new");
    ASSERT_TRUE(bench.Until([&] { return !bench.Subtitles->GetSubtitleTrack()->IsChanged(); }));
    const auto saved = ReadFile(file);
    bench.Subtitles->LoadSubtitleFile(other, TCurrentSubtitles::Append);
    ASSERT_TRUE(bench.Until([&] {
        return std::ranges::count(bench.Subtitles->GetSubtitleTrack()->Classes[0].Lines, "other", &TCaptionLine::Text);
    }));
    correctAndSave("newer");
    const auto asksForName = [] {
        return std::ranges::any_of(QApplication::topLevelWidgets(),
            [](QWidget* window) { return window->isVisible() && dynamic_cast<TFileDialog*>(window); });
    };
    EXPECT_TRUE(bench.Until([&] { return ButtonOfQuestion("&Yes") || asksForName(); }) && asksForName());
    EXPECT_EQ(ReadFile(file), saved);
}
