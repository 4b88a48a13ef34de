/*
 * Takes a picture through deinterlacing and then the chosen deblockers, with libpostproc or the
 * player's own filters. PostProcessPicture first drops the history of filters that are not in use,
 * then deinterlaces, then fills the quantiser tables that the deblockers after it read. Filters
 * that cannot work in place write into `work`, and the planes are exchanged afterwards, so `frame`
 * holds the newest result between steps. The motion deinterlacer and the noise reducers depend on
 * earlier pictures, which is why Forget clears them.
 */
#include "video/filters/PostProcessPass.h"

#include "filterbase/graph/DecoderLink.h"
#include "video/transform/VideoFilterSettings.h"

namespace {

// Indexed by the deinterlacing mode. Motion compensation and cubic blending are dealt with before
// the look-up.
constexpr const char* libraryDeinterlacers[] = { nullptr, "li", "lb", "ci", nullptr, "md", "fd", nullptr };

// Each chroma bit is its luma bit shifted left by four. DeblockAsChosen relies on this.
enum : unsigned {
    LumaVertical = 0x1,
    LumaHorizontal = 0x2,
    LumaDering = 0x4,
    ChromaVertical = 0x10,
    ChromaHorizontal = 0x20,
    ChromaDering = 0x40,
};

// In mode 1 the preset decides, in the others the single switches do. Preset 3 is 0x23: luma in
// both directions, chroma only horizontally. A negative preset becomes a huge unsigned number and
// so gives 0, like one past the end.
unsigned ModeWord(const TVideoFilterSettings& settings)
{
    constexpr unsigned presets[] = { 0x0, 0x2, 0x3, 0x23, 0x33, 0x37, 0x77 };
    if (const auto preset = unsigned(settings.PPPreset); settings.PostProcessMode == 1)
        return preset < std::size(presets) ? presets[preset] : 0;
    return settings.LumVertLock * LumaVertical | settings.LumHoriLock * LumaHorizontal | settings.LumDering * LumaDering
        | settings.ChromVertLock * ChromaVertical | settings.ChromHoriLock * ChromaHorizontal
        | settings.ChromDering * ChromaDering;
}

// Builds libpostproc's filter list, where `:c` means luma and chroma, `:y` luma alone and `:c:n`
// chroma alone. The word 0x23 without precise deblocking gives `hb:32:39:c/vb:32:39:y`, if no
// levels are to be fixed. With nothing chosen the list is empty, and the caller then leaves the
// library out.
std::string LibraryMode(const TVideoFilterSettings& settings)
{
    std::string mode;
    const auto add = [&mode](const char* filter, bool luma, bool chroma) {
        if (luma || chroma)
            mode += (mode.empty() ? "" : "/") + std::string(filter) + (chroma ? ":c" : ":y") + (luma ? "" : ":n");
    };
    const unsigned word = ModeWord(settings);
    add(settings.PostProcAccDeBlk ? "ha:128:7" : "hb:32:39", word & LumaHorizontal, word & ChromaHorizontal);
    add(settings.PostProcAccDeBlk ? "va:128:7" : "vb:32:39", word & LumaVertical, word & ChromaVertical);
    add("dr", word & LumaDering, word & ChromaDering);
    add(settings.FullYRange ? "al:f" : "al", settings.LumLevelFix, settings.ChromLevelFix);
    return mode;
}

std::string Limited(int value, int least, int most) { return std::to_string(std::clamp(value, least, most)); }

void Exchange(TPlanarImage& work, TPlanarImage& frame) { SwapYV12ImagePlanes(work, frame, true, true, true); }

} // namespace

bool TPostProcessPass::Deinterlaces(const TVideoFilterSettings& settings)
{
    return settings.DeInterlace >= 1 && settings.DeInterlace <= MotionCompensation;
}

bool TPostProcessPass::HasWork(const TVideoFilterSettings& settings)
{
    return Deinterlaces(settings) || settings.PostProcessMode >= 1;
}

void TPostProcessPass::PostProcessPicture(
    TPlanarImage& work, TPlanarImage& frame, const TVideoFilterSettings& settings, const TDecoderQuantisers& decoded)
{
    // A filter that sits out some pictures must not come back and compare with one from long
    // before. So its history goes as soon as a picture passes without it.
    if (settings.DeInterlace != MotionCompensation)
        motionDeinterlacer.Forget();
    if (settings.PostProcessMode < 1 || !settings.PostProcMPlayer || !settings.TempDeNoise)
        ForgetNoise();
    if (Deinterlaces(settings))
        Deinterlace(work, frame, settings);
    if (settings.PostProcessMode < 1)
        return;

    // Done for every picture and before the first deblocker, since both the strength and the
    // decoder's values may change in between.
    FillQuantisers(frame, settings.DeBlockStrenth_1, decoded);
    // `NicFirst` only moves this deblocker before or after the next one; it runs once either way.
    if (settings.PostProcNic && settings.NicFirst)
        ApplyNicDeblocker(frame, settings);
    if (settings.PostProcMPlayer)
        ApplyPpPostprocess(work, frame, settings);
    if (settings.PostProcNic && !settings.NicFirst)
        ApplyNicDeblocker(frame, settings);
    if (settings.XVIDPostProcess)
        ApplyMpeg4Deblocker(frame, settings);
    ApplyTransformDeblockers(frame, settings, !decoded.Values.empty());
}

void TPostProcessPass::Forget()
{
    motionDeinterlacer.Forget();
    ForgetNoise();
}

void TPostProcessPass::ForgetNoise()
{
    libraryNoiseReducer = {};
    noiseReducer = {};
}

void TPostProcessPass::Deinterlace(TPlanarImage& work, TPlanarImage& frame, const TVideoFilterSettings& settings)
{
    const int mode = settings.DeInterlace;
    if (mode == MotionCompensation) {
        motionDeinterlacer.Process(frame, work, settings.TomsMoSearchF, settings.TomsMoVertF);
    } else if (mode == CubicBlending || !UsesLibrary()) {
        for (const size_t i : { LumaPlane, BluePlane, RedPlane }) {
            const TPixelPlane from = PlanesOf(frame)[i], to = PlanesOf(work)[i];
            mode == CubicBlending ? CubicBlend(from, to) : DeinterlacePlane(mode, from, to);
        }
    } else if (!libraryDeinterlacer.Process(libraryDeinterlacers[mode], frame, work, nullptr)) {
        // Without a result in `work` there must be no exchange, or the picture would be lost.
        return;
    }
    Exchange(work, frame);
}

void TPostProcessPass::FillQuantisers(const TPlanarImage& frame, int strength, const TDecoderQuantisers& decoded)
{
    const auto scaled = [strength](int quantiser, bool inHalves) {
        // A strength of 256 changes nothing: a quantiser of 12 stays 12, or becomes 6 if it counts
        // in halves. The product is taken in 64 bits so that it cannot overflow before it is
        // limited.
        return int8_t(std::clamp<int64_t>(int64_t(quantiser) * strength >> (inHalves ? 9 : 8), 1, 31));
    };
    constexpr int usual = 5;
    const int columns = (frame.Width + 15) / 16, rows = frame.Height / 16 + 1;
    const auto fill = [=](TQuantiserTable& table, int value) {
        table.Columns = columns;
        table.Rows = rows;
        table.Values.assign(size_t(columns * (rows + 1)), int8_t(value)); // libpostproc looks a block ahead
    };
    // These hold wherever the decoder gives no value. At a strength of 256 they are 5 for luma and
    // 2 for chroma.
    fill(lumaQuantisers, scaled(usual, false));
    fill(chromaQuantisers, scaled(usual, false) / 2);

    // The decoder's table may be wider or higher than this one, so each entry is placed by column
    // and row and the surplus is dropped. With 46 decoded columns and 45 here, entry 45 is left
    // out and entry 47 goes to index 46. The check for columns also guards the division.
    for (size_t i = 0; decoded.Columns > 0 && i < decoded.Values.size(); i++) {
        const int column = int(i) % decoded.Columns, row = int(i) / decoded.Columns;
        if (const auto at = size_t(row * columns + column); column < columns && row < rows)
            lumaQuantisers.Values[at] = chromaQuantisers.Values[at] = scaled(decoded.Values[i], decoded.InHalves);
    }
}

void TPostProcessPass::ApplyPpPostprocess(TPlanarImage& work, TPlanarImage& frame, const TVideoFilterSettings& settings)
{
    if (!UsesLibrary())
        return ApplyItsStandIn(frame, settings);
    if (const std::string mode = LibraryMode(settings);
        !mode.empty() && libraryDeblocker.Process(mode, frame, work, &lumaQuantisers))
        Exchange(work, frame);
    // Runs apart from the deblocking, on its result, and even where that had nothing to do or
    // failed. It has a TPostProcessor of its own, so ForgetNoise can reset it without touching the
    // deblocker. The mode reads like `tn:64:128:256`.
    if (!settings.TempDeNoise)
        return;
    std::string mode = "tn";
    for (const int threshold : { int(settings.MaxTmpNoise1), int(settings.MaxTmpNoise2), int(settings.MaxTmpNoise3) })
        mode += ':' + Limited(threshold, 0, 1 << 24);
    if (libraryNoiseReducer.Process(mode, frame, work, nullptr))
        Exchange(work, frame);
}

// For systems without libpostproc. Precise deblocking gives its very pixels, the rest looks the same.
void TPostProcessPass::ApplyItsStandIn(TPlanarImage& frame, const TVideoFilterSettings& settings)
{
    if (settings.LumLevelFix)
        levelStretch.StretchLuma(LumaOf(frame), settings.FullYRange);
    const int flat = settings.PostProcAccDeBlk ? 8 : 6;
    // Both directions get the same count here, unlike in ApplyNicDeblocker.
    DeblockAsChosen(frame, settings, flat, flat, settings.PostProcAccDeBlk);
    if (settings.TempDeNoise)
        noiseReducer.Process(frame, { settings.MaxTmpNoise1, settings.MaxTmpNoise2, settings.MaxTmpNoise3 });
}

void TPostProcessPass::ApplyNicDeblocker(TPlanarImage& frame, const TVideoFilterSettings& settings)
{
    // The thresholds count small steps among 28 and among 56.
    const int inRow = std::clamp<int>(settings.NicXThr, 0, 255) * 9 / 28;
    // Scales both settings to the counts that the deblocker takes. A horizontal 20 gives 180 / 28
    // = 6 and a vertical 40 gives 360 / 56 = 6, the same as plain deblocking in ApplyItsStandIn.
    const int inColumn = std::clamp<int>(settings.NicYThr, 0, 255) * 9 / 56;
    DeblockAsChosen(frame, settings, inRow, inColumn, false);
}

void TPostProcessPass::DeblockAsChosen(
    TPlanarImage& frame, const TVideoFilterSettings& settings, int flatInRow, int flatInColumn, bool stepsByQuantiser)
{
    const auto job = [=](unsigned word) {
        return TDeblocker::TJob { bool(word & LumaHorizontal), bool(word & LumaVertical), bool(word & LumaDering),
            flatInRow, flatInColumn, stepsByQuantiser };
    };
    // The shift brings the chroma bits to where the luma bits were, so one function reads both.
    Deblock(frame, job(ModeWord(settings)), job(ModeWord(settings) >> 4));
}

void TPostProcessPass::ApplyMpeg4Deblocker(TPlanarImage& frame, const TVideoFilterSettings& settings)
{
    // Goes by its own switches and not by the mode word. One switch covers both directions, and
    // the remaining fields are left to TJob.
    Deblock(frame, { settings.XVIDPPDeblockY, settings.XVIDPPDeblockY, settings.XVIDPPDeringY },
        { settings.XVIDPPDeblockUV, settings.XVIDPPDeblockUV, settings.XVIDPPDeringUV });
}

void TPostProcessPass::Deblock(TPlanarImage& frame, const TDeblocker::TJob& luma, const TDeblocker::TJob& chroma)
{
    const auto planes = PlanesOf(frame);
    // A table entry covers 16 luma pixels across, which are 8 in the half-sized chroma planes. So
    // one table serves all three.
    deblocker.Process(planes[LumaPlane], lumaQuantisers, 16, luma);
    deblocker.Process(planes[BluePlane], lumaQuantisers, 8, chroma);
    deblocker.Process(planes[RedPlane], lumaQuantisers, 8, chroma);
}

void TPostProcessPass::ApplyTransformDeblockers(
    TPlanarImage& frame, const TVideoFilterSettings& settings, bool hasDecoded)
{
    const auto apply = [&](TLibraryFilter& filter, const std::string& options, int quantiser, bool isForced,
                           const TQuantiserTable& table) {
        // The table is used if no fixed quantiser is set, or if the decoder gave values and the
        // setting does not insist on its own. A quantiser of 10 without decoded values gives
        // `qp=10` and no table; with them and unforced it gives `qp=0` and the table.
        const bool usesTable = quantiser <= 0 || (hasDecoded && !isForced);
        filter.Process(
            options + ":qp=" + Limited(usesTable ? 0 : quantiser, 0, 63), frame, usesTable ? &table : nullptr);
    };
    const auto mode = [](bool isSoft) { return std::string(isSoft ? "mode=soft" : "mode=hard"); };
    // The three work in place one after the other, so each gets the picture as the one before left
    // it.
    if (settings.FastSppDeblocker) {
        apply(fastSpp,
            "quality=" + Limited(settings.FastSPPQuality, 4, 5)
                + ":strength=" + Limited(settings.FastSPPStrenth, -15, 32),
            settings.FastSPPQuantization, settings.SastSPPForceQuant, chromaQuantisers);
    }
    if (settings.SPPDeblocker) {
        apply(spp, mode(settings.SPPSoftMode) + ":quality=" + Limited(settings.SPPQuality, 0, 6),
            settings.SPPQuantization, settings.SPPForceQuant, lumaQuantisers);
    }
    if (settings.PP7Deblocker)
        apply(pp7, mode(settings.PP7SoftMode), settings.PP7Quantization, settings.PP7ForceQuant, chromaQuantisers);
}
