// The open item's presenter, and what a person has chosen for it: colours, border, resizer and shaders. They follow
// their options by themselves, from item to item.
#pragma once

#include <QObject>

#include <functional>
#include <memory>
#include <mutex>

class FilterGraph;
class TPresenter;
class TSettingsStore;
class TMixedBitmap;
struct TPlayer;

class TPresentation : QObject {
public:
    TPresentation(TPlayer& player, TSettingsStore& settings);

    // From any thread. Null: no picture is shown. It is another one, without layers, after every change of renderer or
    // device, so ask each time.
    std::shared_ptr<TPresenter> ShownPresenter() const;

    void ApplyOverlayColorControls();

    static constexpr auto shaderCombination = u"_*ShaderCombine*_"; // stands for the lines of "CombinePixelShader"
    static constexpr auto shaderFolder = u"Shader";
    // A new chain of the files of these lines that exist. They are read by a worker; a complaint is shown.
    void LoadPixelShaders(const QString& names);
    // The compiler's complaint, "OK!", or why there is no compiler.
    QString CompilePixelShader(int slot, const QString& source, const QString& profile);

    // The windowed mixing renderers have one, on the interface thread; else null.
    const std::shared_ptr<TMixedBitmap>& VMRBitmap() const { return mixerBitmap; }

    // Lets a person choose "ReplaceOverlayMixerRen", once for an item; the stored one shows the film meanwhile.
    std::function<void()> AskForReplacement;

    // For TRendererSetup.
    void Take(const FilterGraph& graph);
    void Forget();
    void RendererWasReplaced();

private:
    void PrepareVMRMixer(const FilterGraph& graph);
    void ApplyDrawingOptions();

    TPlayer& player;
    TSettingsStore& settings;
    int lastLoad = 0; // counts them, so that a slow one gives way
    bool isReplaced = false;
    std::shared_ptr<TMixedBitmap> mixerBitmap;

    mutable std::mutex lock;
    std::shared_ptr<TPresenter> presenter; // guarded by lock
};
