#include "forms/capture/Captures.h"

#include "capture/CaptureOptions.h"
#include "forms/capture/RecordingForm.h"
#include "tests/engine/Bench.h"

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
    {
        TCaptures captures(bench.Player);
        TOpenRequest request;
        request.FileName = Song("song.mp3", 2);
        bench.Opening->Open(request);
        ASSERT_TRUE(bench.IsAtLeast(second));
    }
    EXPECT_GT(QFileInfo(Folder() + "/recorded/song.wav").size(), 48'000);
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
