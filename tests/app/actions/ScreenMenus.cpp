#include "platform/window/SizeMove.h"
#include "skin/layout/SkinLayout.h"
#include "skin/window/GeometryOptions.h"
#include "skin/window/PanScanPresets.h"
#include "skin/window/StayOnTop.h"
#include "tests/app/actions/Actions.h"
#include "video/transform/TransformOptions.h"

#include <QApplication>
#include <QDialog>
#include <QKeyEvent>
#include <QPushButton>
#include <QScreen>
#include <QSpinBox>

namespace {

QRect Picture(TTrial& t) { return t.Player.Layout->GetVideoRect().value_or(QRect()); }

TDemand PictureIs(QRect place)
{
    return Becomes([place](TTrial& t) { return Picture(t) == place; });
}

TDemand StageIsHigh(int height)
{
    return Becomes(
        [height](TTrial& t) { return t.Player.Frame->IsNormal() && t.Player.Layout->StageSize().height() == height; });
}

TDemand FillsScreen(std::function<bool(QRect picture, QRect screen)> holds)
{
    return Becomes([holds](TTrial& t) { return t.Window.isFullScreen() && holds(Picture(t), t.Window.rect()); });
}

TDemand MovesBy(QPoint step)
{
    return [step](TTrial& t) -> TCheck { return [&t, to = t.Window.pos() + step] { return t.Window.pos() == to; }; };
}

// In halves of the free room: 0 at the near edge, 2 at the far one.
TDemand StandsAt(int across, int down)
{
    return Becomes([=](TTrial& t) {
        const QSize free = t.Window.screen()->availableSize() - t.Window.size();
        return t.Window.pos() == QPoint(free.width() * across / 2, free.height() * down / 2);
    });
}

// A stage of 600 x 400 around the film's 320 x 240, and then these rows.
TPreparation OnStage(const QString& names = {})
{
    return [names](TTrial& t) {
        t.Player.Frame->ResizeForVideo({ 600, 400 });
        t.Player.Frame->SetPlace({ { 33, 44 }, t.Window.size() });
        t.Fire(names);
    };
}

TPreparation Answer(std::vector<std::pair<const char*, int>> numbers, const char* button = nullptr)
{
    return [=](TTrial& t) {
        const QWidget& dialog = *t.Shown({});
        if (button)
            dialog.findChild<QPushButton*>(button)->click();
        for (const auto& [name, value] : numbers)
            dialog.findChild<QSpinBox*>(name)->setValue(value);
        dialog.findChild<QPushButton*>("OkButton")->click();
    };
}

// The row chooses for the next film.
TDemand NextFilm(TDemand demand)
{
    return [demand](TTrial& t) -> TCheck {
        const auto& size = t.Player.Options<TWindowOptions>().PlayScreenSize;
        const auto& onDesktop = t.Player.Layout->Options.StartDesktopMode;
        const auto chosen = [&] { return std::pair(int(TWindowOptions::TPlayScreenSize(size)), bool(onDesktop)); };
        return [&t, chosen, was = chosen(), check = demand(t), isOpened = false]() mutable {
            if (chosen() != was && !std::exchange(isOpened, true))
                t.Open(Media("wide.mkv", "-f lavfi -i testsrc=s=360x200:r=5:d=60 -aspect 2:1 -preset ultrafast"));
            return isOpened && t.Player.Now.ShownSize == QSize(400, 200) && check();
        };
    };
}

// The keys lead the window once the row has begun it.
TDemand ByKeys(std::function<QRect(QRect)> wanted)
{
    return [wanted](TTrial& t) -> TCheck {
        return [&t, to = wanted(t.Window.geometry())] {
            if (t.Player.Skin->Layout().Mover.IsActive()) {
                for (const int key : { Qt::Key_Right, Qt::Key_Down, Qt::Key_Return }) {
                    QKeyEvent press(QEvent::KeyPress, key, {});
                    QApplication::sendEvent(&t.Window, &press);
                }
            }
            return t.Window.geometry() == to;
        };
    };
}

const QRect fitted(33, 0, 533, 400);
const auto fits = [](QRect picture, QRect screen) { return screen.contains(picture) && picture != screen; };
const auto stretches = [](QRect picture, QRect screen) { return picture == screen; };
const auto cuts = [](QRect picture, QRect screen) { return picture.contains(screen) && picture != screen; };
const auto isOnDesktop = [](TTrial& t) { return !t.Window.isVisible() && t.Shown("DesktopGround"); };
const auto isMaximised = [](TTrial& t) { return t.Window.isMaximized(); };

TActions::TTable Sizes()
{
    const auto userPlaces = [](TTrial& t) {
        for (int i = 0; i < 5; i++)
            t.Player.Options<TWindowOptions>().UserDefPosLeft[i].Set(10 + i);
        OnStage()(t);
    };
    const auto isAtUserPlace = [](TTrial& t) { return t.Window.pos() == QPoint(9 + t.Name.back().digitValue(), 44); };
    return {
        { "N71 N185", Film, StageIsHigh(120) },
        { "N72 N186", Film, StageIsHigh(240), After("N74") },
        { "N15X2 N15X1", Film, StageIsHigh(360) },
        { "N73 N187", Film, StageIsHigh(480) },
        { "N74 N188 N8 MaxCmd", Film, FillsScreen(fits) },
        { "N75 N189", Film, FillsScreen(stretches), After("N74") },
        { "N316 N317", Film, FillsScreen(cuts) },
        { "N426 N359", Film, Becomes(isMaximised) },
        { "DesktopMenu N190", Film, Becomes(isOnDesktop) },
        { "ScreenMinSizeMenu", Film, StageIsHigh(400), OnStage("ScreenMinSizeMenu") },
        { "SmallerWindowMenu", Film, Falls([](TTrial& t) { return t.Window.width(); }), OnStage() },
        { "LargerWindowMenu", Film, Rises([](TTrial& t) { return t.Window.width(); }) },

        { "N1210", Film, NextFilm(StageIsHigh(100)) },
        { "PlaySourceSizeMenu", Film, NextFilm(StageIsHigh(200)) },
        { "PlayFinalSizeMenu", Film, NextFilm(StageIsHigh(200)), After("N1210") },
        { "PlayGivenSizeMenu", Film, NextFilm(StageIsHigh(480)) },
        { "PlayCurrentSizeMenu", Film, NextFilm(StageIsHigh(240)) },
        { "PlayOneAndHalfSizeMenu", Film, NextFilm(StageIsHigh(300)) },
        { "PlayDoubleSizeMenu", Film, NextFilm(StageIsHigh(400)) },
        { "PlayFullScreenMenu", Film, NextFilm(FillsScreen(fits)) },
        { "PlayStretchedScreenMenu", Film, NextFilm(FillsScreen(stretches)) },
        { "PlayCutScreenMenu", Film, NextFilm(FillsScreen(cuts)) },
        { "N152", Film, NextFilm(Becomes(isMaximised)) },
        { "N411", Film, NextFilm(Becomes(isOnDesktop)) },

        { "N496", Idle, MovesBy({ -5, 0 }), OnStage() },
        { "N497", Idle, MovesBy({ 5, 0 }), OnStage() },
        { "N498", Idle, MovesBy({ 0, -5 }), OnStage() },
        { "N499", Idle, MovesBy({ 0, 5 }), OnStage() },
        { "N56", Idle, StandsAt(0, 0), OnStage() },
        { "N57", Idle, StandsAt(1, 0), OnStage() },
        { "N58", Idle, StandsAt(2, 0), OnStage() },
        { "N59", Idle, StandsAt(0, 1), OnStage() },
        { "N60", Idle, StandsAt(1, 1), OnStage() },
        { "N61", Idle, StandsAt(2, 1), OnStage() },
        { "N62", Idle, StandsAt(0, 2), OnStage() },
        { "N63", Idle, StandsAt(1, 2), OnStage() },
        { "N64", Idle, StandsAt(2, 2), OnStage() },
        { "N1101 N1102 N1103 N1104 N1105", Idle, Becomes(isAtUserPlace), userPlaces },

        { "MenuItem1", Film, StageIsHigh(400), OnStage("N74") },
        { "MenuItem2", Idle, ByKeys([](QRect was) { return was.translated(10, 10); }), OnStage() },
        { "MenuItem3", Idle, ByKeys([](QRect was) { return was.adjusted(0, 0, 10, 10); }), OnStage() },
        { "MenuItem4", Idle, Becomes([](TTrial& t) { return t.Window.isMinimized(); }) },
        { "N10 MainWindowVisible", Idle, Becomes([](TTrial& t) { return !t.Window.isVisible(); }) },
    };
}

TActions::TTable Ratios()
{
    const auto staysOnTop = [](TTrial& t) { return t.Player.Frame->OnTop().IsStayOnTopActive(); };
    const auto pictureChanges = Changes(Picture);
    return {
        { "N428", Film, PictureIs({ 0, 0, 600, 400 }), OnStage("N54") },
        { "N466 N54 N43TV1 N324 N65", Film, PictureIs(fitted), OnStage("N428") },
        { "N169WideTV1", Film, PictureIs({ 0, 31, 600, 338 }), OnStage() },
        { "N18511", Film, PictureIs({ 0, 38, 600, 324 }), OnStage() },
        { "N23511", Film, PictureIs({ 0, 72, 600, 255 }), OnStage() },
        { "N255", Film, Then(Answer({ { "SpinEdit1", 3 }, { "SpinEdit2", 1 } }), PictureIs({ 0, 100, 600, 200 })),
            OnStage() },
        { "N361", Film, PictureIs({ 0, 0, 600, 450 }), OnStage("N54") },
        { "N430", Film, PictureIs({ 0, -25, 600, 450 }), OnStage("N54") },
        { "N325", Film, PictureIs(fitted), OnStage("N54 N23512") },
        { "N433 N1691 N18512 N23512", Film, pictureChanges, OnStage("N54") },
        { "N434", Film, pictureChanges, OnStage("N54 N23512") },
        { "N435", Film, Then(Answer({ { "SpinEdit1", 3 }, { "SpinEdit2", 1 } }), pictureChanges), OnStage("N54") },

        { "NextFrameSizeMenu HalfFrameSizeMenu", Film, PictureIs({ 220, 140, 160, 120 }), OnStage() },
        { "SingleFrameSizeMenu", Film, PictureIs({ 140, 80, 320, 240 }), OnStage() },
        { "OneAndHalfFrameSizeMenu", Film, PictureIs({ 60, 20, 480, 360 }), OnStage() },
        { "N2X1", Film, PictureIs({ -20, -40, 640, 480 }), OnStage() },
        { "FitFrameSizeMenu", Film, PictureIs(fitted), OnStage("N54 N2X1") },

        { "N66 N307", Film, Becomes(staysOnTop), After("N68") },
        { "N67", Still, Becomes(staysOnTop), After("N68") },
        { "N68", Still, Changes(staysOnTop) },
        { "N69", Idle, Stores("PreventScrSave") },
        { "N70", Idle, Stores("HideMouse") },
        { "_Alpha1Menu_1 _Alpha1Menu_2 _Alpha1Menu_3 _Alpha1Menu_4 _Alpha1Menu_5 _Alpha1Menu_6 _Alpha1Menu_7 "
          "_Alpha1Menu_8 _Alpha1Menu_9",
            Idle,
            Becomes([](TTrial& t) { return qRound(t.Window.windowOpacity() * 10) == t.Name.back().digitValue(); }) },
        { "_Alpha1Menu_10", Idle, Rises([](TTrial& t) { return t.Window.windowOpacity(); }), After("_Alpha1Menu_5") },
    };
}

TActions::TTable PanAndScan()
{
    const auto hasNewPreset = [](TTrial& t) {
        const auto presets = ReadPanScanPresets(*t.Player.Settings);
        return presets.size() == 7 && presets.back().Margins == TPanScan { 0, 0, 20, 0 };
    };
    const auto withShapes = [](TTrial& t) {
        auto& options = t.Player.Options<TTransformOptions>();
        const double sides[] = { 2, 1 };
        options.ImageExtXScale.Set({ reinterpret_cast<const char*>(&sides[0]), sizeof(double) });
        options.ImageExtYScale.Set({ reinterpret_cast<const char*>(&sides[1]), sizeof(double) });
    };
    const auto afterCut = [withShapes](TTrial& t) {
        withShapes(t);
        t.Fire("PanScanMenu/_VideoCropMenu0");
        Until([&] { return StageIsHigh(160)(t)(); });
    };
    return {
        { "N259", Film, PictureIs({ 6, 4, 588, 392 }), OnStage("N428") },
        { "N260", Film, PictureIs({ -6, -4, 612, 408 }), OnStage("N428") },
        { "N271", Film, PictureIs({ 6, 0, 588, 400 }), OnStage("N428") },
        { "N272", Film, PictureIs({ -6, 0, 612, 400 }), OnStage("N428") },
        { "N273", Film, PictureIs({ 0, 4, 600, 392 }), OnStage("N428") },
        { "N274", Film, PictureIs({ 0, -4, 600, 408 }), OnStage("N428") },
        { "N275", Film, PictureIs({ -6, 0, 600, 400 }), OnStage("N428") },
        { "N276", Film, PictureIs({ 6, 0, 600, 400 }), OnStage("N428") },
        { "N277", Film, PictureIs({ 0, -4, 600, 400 }), OnStage("N428") },
        { "N278", Film, Both(PictureIs({ 0, 4, 600, 400 }), PictureChanges()), OnStage("N428") },
        { "N269", Film, PictureIs({ 0, 0, 600, 400 }), OnStage("N428 N260 N275") },
        { "PanScanPresetMenu/_PanScanMenu5", Film, PictureIs({ -222, -148, 1044, 696 }), OnStage("N428") },
        { "N467", Film, PictureIs({ 0, -68, 600, 536 }), OnStage("N428 N467") },
        { "N31", Idle, Then(Answer({ { "Width", 20 } }, "AddButton"), Becomes(hasNewPreset)) },
        { "PanScanMenu/_VideoCropMenu0", Film, StageIsHigh(160), withShapes },
        { "N333", Film, StageIsHigh(240), afterCut },
        { "AdvVideoOffsetMenu", Film, Then(Answer({ { "TopSpacePix", -40 } }), StageIsHigh(200)),
            [](TTrial& t) { t.Player.Options<TTransformOptions>().NoMarginCaption.Set(false); } },
    };
}

const TActions sizes("WindowSizes", Sizes), ratios("ScreenRatios", Ratios), panAndScan("PanScanMenu", PanAndScan);

} // namespace
