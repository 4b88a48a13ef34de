// engine/renderers/Presentation.h
// The open item's presenter, and what a person has chosen for it: colours, resizer and shaders. They follow their
// options by themselves, from item to item.
#pragma once

#include <QObject>

#include <functional>
#include <memory>
#include <mutex>
#include <optional>

class FilterGraph;
class TBaseAllocator;
class TTntRegistry;
struct TPlayer;

class TPresentation : QObject {
public:
    TPresentation(TPlayer& player, TTntRegistry& settings);

    // From any thread. Null: no picture is shown. It is another one, without layers, after every change of renderer or
    // device, so ask each time.
    std::shared_ptr<TBaseAllocator> GetAllocator() const;

    void ApplyOverlayColorControls();

    static constexpr auto shaderCombination = u"_*ShaderCombine*_"; // stands for the lines of "CombinePixelShader"
    static constexpr auto shaderFolder = u"Shader";
    // A new chain of the files of these lines that exist. They are read by a worker; a complaint is shown.
    void LoadPixelShaders(const QString& names);
    // The compiler's complaint, "OK!", or why there is no compiler.
    QString CompilePixelShader(int slot, const QString& source, const QString& profile);

    // When the chosen renderer can't show a film: the row of its replacement, or nothing. A later room sets it.
    std::function<std::optional<int>()> AskForReplacement;

    // For TRendererSetup.
    void Take(const FilterGraph& graph);
    void Forget();

private:
    void ApplyDrawingOptions();

    TPlayer& player;
    TTntRegistry& settings;
    int lastLoad = 0; // counts them, so that a slow one gives way

    mutable std::mutex lock;
    std::shared_ptr<TBaseAllocator> presenter; // guarded by lock
};
