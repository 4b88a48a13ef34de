// engine/RendererSetup.h
// Chooses what shows an item's pictures and what plays its sound, and puts the player's own transforms before them.
// Both can be changed while a film plays. The kinds of picture renderers are thin variants over one screen.
#pragma once

#include "engine/RendererOptions.h"
#include "platform/graph/FilterGraph.h"
#include "platform/sound/SoundStream.h"

#include <array>
#include <memory>

class IEngineHost;
class Screen;
class TTntRegistry;
struct TPlayer;

struct TRendererKind {
    enum TFrames { AsDecoded, Yuv, Rgb, Unseen };

    const char* MenuText;
    const char* GraphName;
    TFrames Frames; // what it takes
    bool HasShaders;
};

class TRendererSetup {
public:
    TRendererSetup(TPlayer& player, TTntRegistry& settings, IEngineHost& host);

    // Where pictures are shown; set before anything is opened.
    std::shared_ptr<Screen> PictureScreen;

    // The choices. They hold at once, also for what plays.
    static const std::array<TRendererKind, 19>& Kinds(); // the index is what "VideoRenderDevice" stores
    void ChooseKind(int kind);
    static std::vector<SoundDevice> Devices(); // the index is what "AudioOutDevice_1" stores; 0 is the machine's choice
    void ChooseDevice(int number);
    void SetUpAgain(); // after another option of these was changed

    // Make the player's own transforms; unset, or answering null: there is none.
    std::function<std::shared_ptr<Filter>()> MakeVideoTransform;
    std::function<std::shared_ptr<Filter>()> MakeAudioTransform;

    // On a stopped graph, as often as wanted: its renderers are then those that are chosen now.
    void SetUp(FilterGraph& graph) const;

    TRendererOptions Options;
    void LoadOptions();

private:
    struct TChoice;
    TChoice Choose() const;
    bool UsesVideoTransform() const;
    static void CreateVideoRenderer(FilterGraph& graph, const TChoice& choice);
    static void SetupAudioPath(FilterGraph& graph, const TChoice& choice);

    TPlayer& player;
    TTntRegistry& settings;
    IEngineHost& host;
};
