#include "forms/capture/Captures.h"

#include "capture/CaptureOptions.h"
#include "forms/capture/RecordingForm.h"
#include "tests/engine/Bench.h"

#include <QComboBox>
#include <QLineEdit>
#include <QPushButton>

TEST(Captures, SoundIsRecordedWithEveryItemThoughNobodyHasOpenedTheWindow)
{
    Bench bench;
    QWidget window;
    bench.Player.Window = &window;
    bench.Renderers->MakeAudioTransform = bench.Renderers->Effects.TransformMaker();
    TCaptureOptions& options = bench.Player.Options<TCaptureOptions>();
    options.CaptureFolder.Set(Folder() + "/recorded/");
    options.SoundStartsWithItem.Set(true);
    const QString album = Song("album.wav", 4), songs[] = { "<0,2>" + album, "<2,0>" + album };
    bench.List.AddEntry({ songs[0], "One" });
    bench.List.AddEntry({ songs[1], "Two" });
    {
        TCaptures captures(bench.Player);
        TOpenRequest request;
        request.FileName = Song("song.mp3", 2);
        bench.Opening->Open(request);
        ASSERT_TRUE(bench.IsAtLeast(second));
        bench.Opening->PlayEntry(songs[0]);
        ASSERT_TRUE(bench.Until([&] { return bench.Opening->EntryName() == songs[1]; }));
        ASSERT_TRUE(bench.IsAtLeast(second));
    }
    for (const char* name : { "song", "One", "Two" })
        EXPECT_GT(QFileInfo(Folder() + "/recorded/" + name + ".wav").size(), 48'000) << name;
    EXPECT_EQ(QDir(Folder() + "/recorded").entryList(QDir::Files).size(), 3);
}

TEST(Captures, ATypedNameStaysForTheNextSongOfTheFile)
{
    Bench bench;
    QWidget window;
    bench.Player.Window = &window;
    const QString album = Song("album.wav", 20), songs[] = { "<0,10>" + album, "<10,0>" + album };
    for (const QString& song : songs)
        bench.List.AddEntry({ song, "A song" });
    TCaptures captures(bench.Player);
    TRecordingForm& form = captures.AudioCodecForm();
    auto* const target = form.findChild<QLineEdit*>("Target");
    const auto plays = [&](const QString& song) {
        bench.Opening->PlayEntry(song);
        return bench.Until([&] { return bench.Opening->EntryName() == song && !bench.Player.Now.IsOpening; });
    };
    ASSERT_TRUE(plays(songs[0]));
    target->selectAll();
    target->insert("mine");
    form.findChild<QComboBox*>("Codec")->setCurrentIndex(Mp3Sound);
    ASSERT_TRUE(plays(songs[1]));
    EXPECT_EQ(target->text(), "mine.mp3");

    bench.Player.Options<TCaptureOptions>().SoundStartsWithItem.Set(true); // for what begins from now on
    bench.Player.Listeners.Tell(&TPlayerListener::StatesChanged);
    EXPECT_EQ(target->text(), "mine.mp3"); // else this song would be recorded from its middle on
}

TEST(Captures, EnterStartsARecordingAlsoInAWindowThatWasClosed)
{
    Bench bench;
    QWidget window;
    bench.Player.Window = &window;
    TCaptures captures(bench.Player);
    TRecordingForm& form = captures.ClipCaptureForm();
    for (int opened = 0; opened < 2; opened++) {
        form.Show();
        EXPECT_EQ(form.focusWidget(), form.findChild<QPushButton*>("TntButton1"));
        auto* closes = form.findChild<QPushButton*>("CloseButton");
        closes->setFocus();
        closes->click();
        EXPECT_FALSE(form.isVisible());
    }
}

TEST(Captures, AClipOfJoinedFilmsIsNamedAfterTheFirst)
{
    Bench bench;
    QWidget window;
    bench.Player.Window = &window;
    const QString first = "/films/trip CD1.avi";
    bench.List.AddEntry({ first, "(+2) trip CD1.avi" });
    bench.Player.Now.FileName = first;
    bench.Player.Now.Parts = { { .FileName = first }, { .FileName = "/films/trip CD2.avi" } };
    TCaptures captures(bench.Player);
    const auto* target = captures.ClipCaptureForm().findChild<QLineEdit*>("Target");
    EXPECT_TRUE(target && target->text().endsWith("/trip CD1.mkv"));
    bench.Player.Now = {};
}

TEST(Captures, SpaceLetsAPausedSongGoOnWhileItIsRecorded)
{
    Bench bench;
    QWidget window;
    bench.Player.Window = &window;
    bench.Renderers->MakeAudioTransform = bench.Renderers->Effects.TransformMaker();
    bench.Player.Options<TCaptureOptions>().CaptureFolder.Set(Folder() + "/recorded/");
    bench.Opening->PlayEntry(Song("song.mp3", 2));
    ASSERT_TRUE(bench.IsAtLeast(second / 2));
    bench.Playback->PausePlayback();
    TCaptures captures(bench.Player);
    TRecordingForm& form = captures.AudioCodecForm();
    form.ShowBeside();
    window.showMinimized();
    form.activateWindow();
    ASSERT_TRUE(bench.Until([&] { return form.isActiveWindow(); }));
    form.findChild<QPushButton*>("Button3")->click();
    EXPECT_TRUE(form.IsRecording());
    EXPECT_FALSE(window.isMinimized()); // it was brought to the front, where the keys are the film's
}
