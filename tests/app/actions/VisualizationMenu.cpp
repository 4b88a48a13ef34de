#include "tests/app/actions/Actions.h"

#include "audio/visual/BarsAndScope.h"
#include "audio/visual/VisualizerManager.h"
#include "engine/visual/Visualization.h"
#include "platform/gpu/Screen.h"
#include "platform/graph/FilterTable.h"

namespace {

// Looks at the lower half, where no message stands.
template <class Test> TDemand Shows(int percent, Test test)
{
    return Becomes([=](TTrial& trial) {
        const QImage picture = trial.Picture();
        int count = 0;
        for (int y = picture.height() / 2; y < picture.height(); y++) {
            for (int x = 0; x < picture.width(); x++)
                count += test(picture.pixelColor(x, y));
        }
        return count * 200 > percent * picture.width() * picture.height();
    });
}

bool IsBar(QColor color) { return color.green() > 60 && color.blue() > 60; }
bool IsWave(QColor color) { return color.blue() > 120 && color.green() < 20; }
bool IsRed(QColor color) { return color.red() > 150 && color.green() < 100; }

TPreparation Showing(const QString& rows, TDemand first)
{
    return [=](TTrial& trial) {
        trial.Fire(rows);
        EXPECT_TRUE(Until(first(trial)));
    };
}

struct TRedEffect : Filter, TBarsAndScope {
    using TBarsAndScope::TBarsAndScope;
    std::vector<Pin*> Pins() override { return {}; }
    Result GetPresetTitle(int, QString& title) override { return title = "Red", S_OK; }
    Result Render(const TimedLevel&, TPixels& target, const QRect& place) override
    {
        target.FillRectColor(place.x(), place.y(), place.width(), place.height(), qRgb(255, 0, 0));
        return S_OK;
    }
};

void RegisterRedEffect(TTrial& trial)
{
    RegisteredFilter row;
    row.classId = NewGuid();
    row.category = CLSID_VisualEffectCategory;
    row.create = [] { return std::make_shared<TRedEffect>(1, 1); };
    FilterTable::Machine().Register(row);
    trial.Fire("N129");
    FilterTable::Machine().Unregister(row.classId);
}

void WithAlbum(TTrial& trial, const QString& rows)
{
    Media("album/cover.png", "-f lavfi -i color=red:s=64x48 -frames 1");
    trial.Open(Media("album/song.mp3", "-f lavfi -i sine=d=60 -metadata title=Title"));
    trial.Fire(rows);
}

// The album's text is white, on red.
bool HasText(TTrial& trial)
{
    const QImage picture = trial.Picture().convertToFormat(QImage::Format_RGB32);
    const auto* pixels = reinterpret_cast<const QRgb*>(picture.constBits());
    return std::count_if(pixels, pixels + picture.width() * picture.height(), [](QRgb one) { return qBlue(one) > 200; })
        > 50;
}

TCheck StandsStill(TTrial& trial)
{
    const auto shown = [&trial] { return trial.Player.Renderers->PictureScreen->GetStats().shown; };
    return [shown] { return !Until([&, before = shown()] { return shown() != before; }, 1500); };
}

} // namespace

static const TActions actions("VisualizationMenu", [] {
    const TDemand bars = Shows(1, IsBar), black = Shows(99, [](QColor color) { return color.value() < 5; });
    const TDemand preset = Changes([](TTrial& trial) { return trial.Player.Visuals->VisualizerManager().Current(); });
    const auto withText = [](TTrial& trial) {
        WithAlbum(trial, "N464 N129");
        EXPECT_TRUE(Until([&] { return HasText(trial); }));
    };
    return TActions::TTable {
        { "N129 ScreenVisOn", Music, Both(bars, WindowChanges()) },
        { "N206", Music, StandsStill, Showing("N129", bars) },
        { "N131", Music, bars, After("N90 N129") },
        { "N133", Music, Shows(5, IsRed), Showing("N129", bars) },
        { "N90", Music, black, Showing("N129", bars) },
        { "N464", Idle, Shows(50, IsRed), [](TTrial& trial) { WithAlbum(trial, "N129"); } },
        { "N171 N172", Music, Both(preset, Shows(1, IsWave)), Showing("N129", bars) },
        { "VisualizationMenu/Red", Music, Shows(50, IsRed), RegisterRedEffect },
        { "VisualAutoSelect", Music, OpensWindow("AutoVisForm"), Showing("N129", bars) },
        { "VisualOnOffText", Idle, Becomes(std::not_fn(HasText)), withText },
    };
});
