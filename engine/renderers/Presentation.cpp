/*
 * Keeps the open item's presenter in step with the stored options. Take picks the presenter out of
 * a wired graph and, if it differs from the one held, gives it colours, drawing options and
 * shaders; the callbacks set up in the constructor repeat the matching part when an option
 * changes. The steps ask ShownPresenter afresh and leave things alone when there is none. Shader
 * files are read on a worker, and a load number drops the result once a later load or Forget has
 * overtaken it.
 */
#include "engine/renderers/Presentation.h"

#include "engine/EngineHost.h"
#include "engine/Player.h"
#include "engine/renderers/RendererSetup.h"
#include "filterbase/graph/GraphTools.h"
#include "platform/text/Files.h"
#include "platform/threads/Background.h"
#include "video/VideoOptions.h"
#include "video/presenters/MixedBitmap.h"
#include "video/presenters/PresenterOptions.h"

namespace {

// Stands for an empty compiler message, so LoadPixelShaders can tell success from a complaint by
// comparing the text.
constexpr auto compiled = u"OK!";

struct TShaderFile {
    QString Name, Source, Profile;
};

// A first line that ends in "=ps_3_0" names the profile, also for the files that follow.
std::vector<TShaderFile> ReadShaderFiles(const QStringList& names)
{
    constexpr int64_t largest = 1 << 20;
    std::vector<TShaderFile> files;
    QString profile = "ps_2_0";
    for (const QString& name : names) {
        const QString path = FindShipped(QString::fromUtf16(TPresentation::shaderFolder) + '/' + name.trimmed());
        const QString source = QString::fromUtf8(ReadFile(path, largest).value_or(QByteArray()));
        // A missing or empty file takes no place in the list, so the files after it move up one
        // slot.
        if (source.isEmpty())
            continue;
        // From "// x=ps_3_0" the part after the equals sign is kept, and trimming drops a carriage
        // return. A file listed before that one still gets ps_2_0.
        const QString firstLine = source.section('\n', 0, 0);
        if (const qsizetype at = firstLine.indexOf(u"=ps"); at >= 0)
            profile = firstLine.sliced(at + 1).trimmed();
        files.push_back({ name.trimmed(), source, profile });
    }
    return files;
}

// With the control switched off, default Colors replace what was set before. Otherwise a stored
// brightness of 750 becomes 0 and 1500 becomes 100, contrast 10000 becomes 1.0, and gamma 1
// becomes 1.0 while 251 becomes 2.0.
Screen::Colors ColorsOf(const TOverlayColorOptions& options)
{
    if (!options.OverlayControlUse)
        return {};
    return { (options.OverlayBrightness - 750) / 7.5, options.OverlayContrast / 10000.0,
        options.OverlaySaturation / 10000.0, double(options.OverlayHUE), 1 + (options.OverlayGamma - 1) / 250.0 };
}

} // namespace

TPresentation::TPresentation(TPlayer& player, TSettingsStore& settings)
    : player(player)
    , settings(settings)
{
    TOptionGroups& groups = settings.Options();
    groups.Get<TOverlayColorOptions>().OnChange(this, [this](const TOptionRow&) { ApplyOverlayColorControls(); });
    auto& drawing = groups.Get<TPresenterOptions>();
    // Rows are told apart by address. A new replacement kind needs rewiring only while a
    // replacement is what shows the film.
    drawing.OnChange(this, [this, &drawing](const TOptionRow& row) {
        if (&row == &drawing.ReplaceOverlayMixerRen && isReplaced)
            this->player.Renderers->SetUpAgain();
        ApplyDrawingOptions();
    });
    auto& video = groups.Get<TVideoOptions>();
    video.OnChange(this, [this, &video](const TOptionRow& row) {
        const QString chosen = video.CurrentPixelShader;
        if (&row == &video.VMR9ResizerMode)
            ApplyDrawingOptions();
        else if (&row == &video.CurrentPixelShader
            || (&row == &video.CombinePixelShader && chosen == shaderCombination))
            LoadPixelShaders(chosen);
    });
}

std::shared_ptr<TPresenter> TPresentation::ShownPresenter() const
{
    // The copy shares ownership, so a caller on another thread can go on using the presenter while
    // Take or Forget changes the member.
    std::lock_guard hold(lock);
    return presenter;
}

void TPresentation::Take(const FilterGraph& graph)
{
    const auto found = TPicturePath::PresenterOf(graph);
    // The lock lasts only as long as this if statement. It must be gone before the calls below,
    // since ShownPresenter takes the same mutex, which can't be locked twice by one thread.
    if (std::lock_guard hold(lock); std::exchange(presenter, found) == found)
        return;
    PrepareVMRMixer(graph);
    ApplyOverlayColorControls();
    ApplyDrawingOptions();
    if (const QString chosen = settings.Options().Get<TVideoOptions>().CurrentPixelShader; !chosen.isEmpty())
        LoadPixelShaders(chosen);
}

// Runs after the presenter was exchanged, because the bitmap is made for the one ShownPresenter
// returns now.
void TPresentation::PrepareVMRMixer(const FilterGraph& graph)
{
    const auto renderer = FindVideoRenderer(graph);
    const bool isWindowed = renderer && renderer->Name().contains(u"(Windowed)");
    mixerBitmap = isWindowed ? std::make_shared<TMixedBitmap>(ShownPresenter()) : nullptr;
}

void TPresentation::RendererWasReplaced()
{
    const bool asks = AskForReplacement && !settings.Options().Get<TPresenterOptions>().DontShowReplaceOverlayMixerDlg;
    // The exchange stands first so that the flag is set even when nobody is asked; the option
    // callback relies on it.
    if (!std::exchange(isReplaced, true) && asks)
        AskForReplacement();
}

void TPresentation::Forget()
{
    // A shader read still under way now finds another number and is dropped, instead of being
    // compiled for the next item.
    lastLoad++;
    isReplaced = false;
    mixerBitmap.reset();
    std::lock_guard hold(lock);
    presenter.reset();
}

void TPresentation::ApplyOverlayColorControls()
{
    if (const auto shown = ShownPresenter())
        shown->SetColors(ColorsOf(settings.Options().Get<TOverlayColorOptions>()));
}

void TPresentation::ApplyDrawingOptions()
{
    const auto shown = ShownPresenter();
    if (!shown)
        return;
    const auto& options = settings.Options().Get<TPresenterOptions>();
    shown->SetResizerMode(settings.Options().Get<TVideoOptions>().VMR9ResizerMode);
    shown->SetSmoothLayers(options.CaptionVMRBiLiner2);
    const bool hasOwnColor = options.ColorKeyUseMarginColor && !options.DefaultOverlayColorKey;
    shown->put_BorderColor(hasOwnColor ? uint32_t(int(options.OverlayColorKey_2)) : 0);
}

void TPresentation::LoadPixelShaders(const QString& names)
{
    // Counted before the presenter is checked, so even a request that ends here makes an earlier
    // read obsolete.
    const int load = ++lastLoad;
    if (const auto shown = ShownPresenter(); !shown || !shown->HasShaders())
        return;
    const QString lines =
        names == shaderCombination ? settings.Options().Get<TVideoOptions>().CombinePixelShader : names;
    RunInBackground(
        this, [lines] { return ReadShaderFiles(lines.split('\n', Qt::SkipEmptyParts)); },
        [this, load](const std::vector<TShaderFile>& files) {
            if (load != lastLoad)
                return;
            // Clearing the chosen shader also ends up here: an empty name gives no lines and so no
            // files.
            if (files.empty())
                CompilePixelShader(0, {}, {});
            // Slots count the files that were read, not the names: of a, b and c with b missing, a
            // gets 0 and c gets 1.
            int slot = 0;
            for (const TShaderFile& file : files) {
                if (const QString answer = CompilePixelShader(slot++, file.Source, file.Profile); answer != compiled)
                    player.Host->ShowMessage(file.Name + ": " + answer);
            }
        });
}

QString TPresentation::CompilePixelShader(int slot, const QString& source, const QString& profile)
{
    // Asked again, because the presenter may have changed while the files were being read.
    const auto shown = ShownPresenter();
    if (!shown || !shown->HasShaders())
        return QStringLiteral("Not in the VMR9 Renderless/3D Texture mode!!");
    QString message;
    (void)shown->CompilePixelShader(slot, source, message, profile);
    return message.isEmpty() ? QString::fromUtf16(compiled) : message;
}
