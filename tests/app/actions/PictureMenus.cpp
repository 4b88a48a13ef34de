/*
 * Fires the rows that turn, scale, brighten or colour the picture and those that choose a
 * renderer, and measures the film's picture before and after. Many rows only undo or reverse
 * something, so their preparation first fires the rows that alter the picture; Settled also waits
 * until that has taken effect. Shaders, a logo module and a wide film are made or loaded only for
 * the rows that need them.
 */
#include "platform/gpu/Screen.h"
#include "plugins/PlugIns.h"
#include "plugins/dsp/DspPlugIns.h"
#include "skin/window/VideoLayout.h"
#include "tests/app/actions/Actions.h"
#include "tests/plugins/Modules.h"
#include "video/VideoOptions.h"

// Adds up one pixel in 4 across and down but divides by the whole area, so the result is about a
// sixteenth of the mean grey: an even grey of 160 gives about 10. It is good for comparing
// pictures of one size, not as a brightness in itself.
static double Brightness(TTrial& trial)
{
    const QImage picture = trial.Picture();
    double sum = 0;
    for (int y = 0; y < picture.height(); y += 4) {
        for (int x = 0; x < picture.width(); x += 4)
            sum += qGray(picture.pixel(x, y));
    }
    return sum / (picture.width() * picture.height());
}

// Asks for a changed picture as well as a higher figure; Darkens does the same the other way.
static TDemand Brightens() { return Both(PictureChanges(), Rises(Brightness)); }
static TDemand Darkens() { return Both(PictureChanges(), Falls(Brightness)); }

// Given as double to suit Rises and Falls. The size is that of the picture now playing, so a
// quarter turn swaps width and height.
static double Width(TTrial& trial) { return trial.Player.Now.PictureSize.width(); }
static double Height(TTrial& trial) { return trial.Player.Now.PictureSize.height(); }
static bool HasTransform(TTrial& trial) { return trial.Player.Renderers->Transforms().Video != nullptr; }

static TPreparation Settled(const QString& names)
{
    return [names](TTrial& trial) {
        trial.Fire(names);
        trial.Player.Playback->Graph()->Settle();
        // The question is never true, so this simply waits out its limit of 200 and lets the new
        // picture size arrive before the demand takes its first measure.
        Until([] { return false; }, 200);
    };
}

// Gives the picture a large place, so that it has to be scaled and the resizers can differ.
static void Enlarge(TTrial& trial) { trial.Player.Renderers->PictureScreen->SetPlace({ 0, 0, 1000, 700 }); }

// Serves two rows: the file is what VMR9PixelShaderMenu/invert picks by name, and the option makes
// it the stored combination.
static void WriteShader(TTrial& trial)
{
    MakeFolders(UserFolder() + "Shader");
    WriteFile(UserFolder() + "Shader/invert.txt",
        "sampler s0 : register(s0); float4 main(float2 at : TEXCOORD0) : COLOR { return 1 - tex2D(s0, at); }");
    trial.Player.Options<TVideoOptions>().CombinePixelShader.Set("invert.txt");
}

static void AddLogo(TTrial& trial)
{
    trial.Player.PlugIns->Dsp->Video().EnableDspModule(Example("dsp_logo"), 0, true);
    // Without the wait the picture could be taken before the logo is in it, and N12 would have
    // nothing to change.
    Until([] { return false; }, 500); // it is drawn
}

// N115 starts from a film turned by N902, so it must make the picture wide again. N116 starts from
// one darkened twice by N235.
static const TActions effects("VideoControlMenu", [] {
    return TActions::TTable {
        { "N121", Film, Darkens() },
        { "N120", Film, Brightens() },
        { "N113 N118", Film, PictureChanges() },
        { "N902 N1801 N2701 N3601", Film, Becomes([](TTrial& t) { return Height(t) > Width(t); }) },
        { "N115", Film, Rises(Width), Settled("N902") },
        { "N116", Film, PictureChanges(), After("N235 N235") },
        { "N12", Film, PictureChanges(), AddLogo },
    };
});

// The second halves of these rows need a picture already altered: N240, N441 and N304 can only
// brighten after N227 has darkened it twice.
static const TActions hardware("AdvVideoHWMenu", [] {
    return TActions::TTable {
        { "N226 N244 N482", Film, Brightens() },
        { "N227 N242", Film, Darkens() },
        { "N228 N229 N478 N480", Film, PictureChanges() },
        { "N240 N441 N304", Film, Brightens(), After("N227 N227") },
        { "N241 N231 N479 N483 N484", Film, PictureChanges(), After("N229 N242 N478 N482") },
    };
});

static const TActions software("AdvVideoSWMenu", [] {
    return TActions::TTable {
        { "N234", Film, Brightens() },
        { "N235", Film, Darkens() },
        { "N236 N237 N238 N247 N486 N487 N490 N492", Film, PictureChanges() },
        { "N245 N246 N239 N488 N491 N443", Film, PictureChanges(), After("N235 N237 N247 N486 N490") },
    };
});

static const TActions advanced("AdvVideoMenu", [] {
    // The number is an index into Kinds(), whose GraphName is looked up in the running graph, so
    // the renderer must really be in use and not just chosen.
    const auto hasRenderer = [](int kind) {
        return Becomes([kind](TTrial& t) {
            return t.Player.Playback->Graph()->FindByName(TPicturePath::Kinds()[size_t(kind)].GraphName) != nullptr;
        });
    };
    TActions::TTable table {
        { "VideoRenderer3", Film, hasRenderer(3), Settled("VideoRenderer1") },
        { "VMR9Resizer0 VMR9Resizer3 VMR9Resizer4 VMR9Resizer5", Film, PictureChanges(), Enlarge },
        { "VMR9Resizer1 VMR9Resizer2", Film, PictureChanges(),
            [](TTrial& t) {
                // Starts from resizer 0, so that 1 and 2 are compared with its picture and not
                // with the one the film begins with.
                t.Fire("VMR9Resizer0");
                Enlarge(t);
            } },
        { "VMR9PixelShaderMenu/invert VMR9PixelShaderMenu/_ShaderListMenu1", Film, PictureChanges(), WriteShader },
        { "N165", Film, Rises(Width) },
        { "N164 N166", Film, Falls(Width), Settled("N165") },
        { "N421 N76 N169", Film, Becomes(std::not_fn(HasTransform)) },
        { "N178", Film, Becomes(HasTransform), Settled("N169") },
        { "N208", Film, hasRenderer(5) },
    };
    for (const auto& [kind, text] : TPicturePath::OfferedKinds()) {
        // Kind 3 has its own row above, which moves to VideoRenderer1 first so that there is a
        // switch to see.
        if (kind != 3)
            table.push_back({ "VideoRenderer" + QString::number(kind), Film, hasRenderer(kind) });
    }
    return table;
});

static const TActions automatic("AutoPanScan", [] {
    const auto openWideFilm = [](TTrial& t) {
        // At 600 by 240 the film is 2.5 times as wide as high, a shape for which N500 must widen
        // the margins.
        t.Open(Media("wide/wide.mkv", "-f lavfi -i testsrc=s=600x240:r=5:d=60 -c:v libx264 -preset ultrafast"));
    };
    return TActions::TTable { { "N500", Idle, Rises([](TTrial& t) { return t.Player.Layout->Margins().Width; }),
        openWideFilm } };
});
