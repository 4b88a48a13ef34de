// From the picture's decoder to the screen: the renderer of the chosen kind, and the player's transform before it.
#pragma once

#include "engine/renderers/Wiring.h"

#include <array>
#include <span>
#include <stop_token>

class Screen;
class TPresenter;
struct TPlayer;

struct TRendererKind {
    enum TFrames {
        AsDecoded,
        Yuv, // this and the next: the transform's own output, which takes one layout
        Rgb,
        Unseen
    };

    int Offered; // the kind that stands for this one wherever a person chooses: here both show the same
    const char* GraphName;
    TFrames Frames;
};

struct TOfferedKind {
    int Kind;
    const char* Text;
};

// What was chosen for one graph, so that it can be wired on another thread.
struct TPicturePath {
    static const std::array<TRendererKind, 19>& Kinds(); // the index is what "VideoRenderDevice" stores
    static constexpr int NoPicture = 18;                 // of them; its stream isn't even decoded
    static std::span<const TOfferedKind> OfferedKinds();
    static TPicturePath Choose(const TPlayer& player, TMakeTransform make);

    // On a stopped graph, as often as wanted. Answers with the transform; null: there is none.
    std::shared_ptr<Filter> CreateVideoRenderer(FilterGraph& graph, const TFilterContext& context) const;
    static void GiveScreen(FilterGraph& graph, const std::shared_ptr<Screen>& screen); // once it is the item's
    static std::shared_ptr<TPresenter> PresenterOf(const FilterGraph& graph);          // null: it shows no pictures

    int Kind = 0;
    TMakeTransform MakeTransform; // unset: none
    bool ForceRGB = false;
    int Replacement = 0;                                          // "ReplaceOverlayMixerRen"
    std::function<void(const std::stop_token&)> NeedsReplacement; // the chosen kind can't show the film
};
