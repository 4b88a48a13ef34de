#include "tests/app/actions/Steps.h"

#include "capture/CaptureOptions.h"
#include "forms/capture/Captures.h"
#include "forms/capture/RecordingForm.h"
#include "forms/tools/FileDialog.h"
#include "video/transform/VideoTransform.h"

#include <QApplication>
#include <QCheckBox>
#include <QClipboard>
#include <QDir>
#include <QMimeData>

static QString Out(const TTrial& trial) { return Folder() + "/captured-" + trial.Name + '/'; }

static void InOwnFolder(TTrial& trial)
{
    QDir(Out(trial)).removeRecursively();
    trial.Player.Options<TCaptureOptions>().CaptureFolder.Set(Out(trial));
    if (trial.Player.Now.IsPaused) { // the scene has just sought, and until its picture comes there is none to take
        const auto transform = Query<TVideoTransform>(trial.Player.Renderers->Transforms().Video);
        EXPECT_TRUE(Until([&] { return transform->ShownPosition().value_or(0) > 19 * second; }));
    }
}

static TDemand Leaves(const QString& pattern, int count = 1)
{
    return Becomes([=](TTrial& trial) {
        const QFileInfoList files = QDir(Out(trial)).entryInfoList({ pattern });
        return files.size() == count && std::ranges::all_of(files, [](const auto& file) { return file.size() > 0; });
    });
}

static bool IsWide(TTrial& trial, const QImage& picture, bool isScaled)
{
    const int onScreen = trial.Player.Layout->GetVideoRect().value_or(QRect()).width();
    return picture.width() == (isScaled ? onScreen + onScreen % 2 : 320);
}

static TDemand SavesPicture(bool isScaled)
{
    return Becomes([=](TTrial& trial) {
        return IsWide(trial, QImage(Out(trial) + QDir(Out(trial)).entryList({ "*.JPG" }).value(0)), isScaled);
    });
}

static TDemand CopiesPicture(bool isScaled)
{
    return Becomes([=](TTrial& trial) {
        const QMimeData* copied = QApplication::clipboard()->mimeData();
        return copied && IsWide(trial, QApplication::clipboard()->image(), isScaled)
            && IsWide(trial, QImage::fromData(copied->data("image/png")), isScaled); // others don't wait for it
    });
}

static void InLargerWindow(TTrial& trial)
{
    InOwnFolder(trial);
    QApplication::clipboard()->clear();
    trial.Window.resize(801, 701);
    Until([&] { return trial.Player.Layout->GetVideoRect().value_or(QRect()).width() > 400; });
}

static void TakesProposal(TTrial& trial)
{
    Until([&] { return OpenForm<TFileDialog>(trial.Window) != nullptr; });
    OpenForm<TFileDialog>(trial.Window)->accept();
}

static TPreparation StopsAfterAWhile(const char* button)
{
    return [button](TTrial& trial) {
        Until([&trial, from = Position(trial)] { return Position(trial) > from + 0.5; });
        Press(trial, button);
    };
}

static void OnOwnDesktop(TTrial& trial)
{
    InOwnFolder(trial);
    qputenv("XDG_CURRENT_DESKTOP", "GNOME");
    qputenv("GSETTINGS_BACKEND", "keyfile");
    qputenv("XDG_CONFIG_HOME", qgetenv("HOME") + "/.config");
    Shell("gsettings set org.gnome.desktop.background picture-options zoom");
    Shell("gsettings set org.gnome.desktop.background picture-uri file:///old.png");
}

static TDemand WallpaperIs(const QByteArray& style, const QByteArray& picture = "VTLBitmap.bmp")
{
    return Becomes([=](TTrial&) {
        const QByteArray settings = Shell("gsettings list-recursively org.gnome.desktop.background");
        return settings.contains('\'' + style + '\'') && settings.contains(picture);
    });
}

static const TActions actions("CaptureSetMenu", [] {
    const auto withOurWallpaper = [](TTrial& trial) {
        OnOwnDesktop(trial);
        const TCheck isSet = WallpaperIs("centered")(trial);
        trial.Fire("N123");
        Until(isSet);
    };
    const auto choosesFolder = [](TTrial& trial) {
        Until([&] { return OpenForm<TFileDialog>(trial.Window) != nullptr; });
        ChoosesFile(Folder)(trial);
    };
    const auto playsThreeSongs = [](TTrial& trial) {
        ControlOf<QCheckBox>(trial, "StartsWithItem").click();
        for (const char* song : { "song 1.wav", "song 2.wav", "song 3.wav" }) {
            trial.Open(Beep(song));
            Until([&] { return Position(trial) > 0.1; });
        }
        Press(trial, "Button3");
    };
    const auto hasRecorderBeside = [](TTrial& trial) {
        const QWidget* form = trial.Shown("ClipCaptureForm");
        return form && !form->geometry().intersects(trial.Window.geometry());
    };
    const auto opensPackedSong = [](TTrial& trial) {
        InOwnFolder(trial);
        Beep("packed.wav");
        Shell("cd '" + Folder() + "' && zip -q songs.zip packed.wav");
        trial.Player.Opening->OpenFileList({ Folder() + "/songs.zip" });
        Until([&] { return trial.Player.Now.IsRunning && trial.Player.Now.FileName.startsWith(u"zip:"); });
        trial.Player.PlayList->Clear(); // only the archive knows the song's name then
    };
    return TActions::TTable {
        { "N159", Film, SavesPicture(false), InLargerWindow },
        { "N389", Film, SavesPicture(true), InLargerWindow },
        { "N158", Film, Then(TakesProposal, SavesPicture(false)), InLargerWindow },
        { "N388", Film, Then(TakesProposal, SavesPicture(true)), InLargerWindow },
        { "N160", Film, CopiesPicture(false), InLargerWindow },
        { "N390", Film, CopiesPicture(true), InLargerWindow },
        { "N508", Film, Then([](TTrial& trial) { Press(trial, "Button1"); }, Leaves("*.JPG")), InOwnFolder },
        { "N181", Idle, OpensWindow("PicGraberForm") },
        { "AVI1", Film, Becomes(hasRecorderBeside), [](TTrial& trial) { trial.Window.move(0, 0); } },
        { "N323", Idle, Then(playsThreeSongs, Leaves("song ?.wav", 3)), InOwnFolder },
        { "N156", Still, Then(StopsAfterAWhile("Button1"), Leaves("*_000005.JPG")), InOwnFolder },
        { "AVI4", Still, Then(StopsAfterAWhile("TntButton1"), Leaves("*.mkv")), InOwnFolder },
        { "N471", Music, Then(StopsAfterAWhile("Button3"), Leaves("*.wav")), InOwnFolder },
        { "N300", Music, Then(TakesProposal, Both(Leaves("*.???"), Says())), InOwnFolder },
        { "N300", Music, Then(TakesProposal, Leaves("packed.wav")), opensPackedSong },
        { "N123", Film, WallpaperIs("centered"), OnOwnDesktop },
        { "N182", Film, WallpaperIs("wallpaper"), OnOwnDesktop },
        { "N127", Film, WallpaperIs("stretched"), OnOwnDesktop },
        { "N395", Film, WallpaperIs("zoom", "old.png"), withOurWallpaper },
        { "N162", Idle, Then(choosesFolder, Stores("CaptureFolder")), InOwnFolder },
        { "N266", Idle, CallsOutside("captured-"), InOwnFolder },
    };
});
