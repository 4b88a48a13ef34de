// Chooses what shows an item's pictures and what plays its sound, and puts the player's own transforms before them.
// The interface chooses, a worker wires. Both can be changed while a film plays.
#pragma once

#include "engine/renderers/PicturePath.h"
#include "engine/renderers/Presentation.h"
#include "engine/renderers/SoundEffects.h"
#include "engine/renderers/SoundPath.h"
#include "engine/renderers/TransformSetup.h"
#include "filterbase/FilterContext.h"

struct TRendererOptions;

struct TTransforms {
    std::shared_ptr<Filter> Video; // null: there is none
    std::vector<std::shared_ptr<Filter>> Audio;
};

struct TRendererChoice {
    TTransforms Wire(FilterGraph& graph, const TFilterContext& context) const; // a stopped graph, off the interface

    TPicturePath Picture;
    TSoundPath Sound;
};

class TRendererSetup {
public:
    TRendererSetup(TPlayer& player, TSettingsStore& settings);

    // Where pictures are shown; set before anything is opened.
    std::shared_ptr<Screen> PictureScreen;

    // The choices. They hold at once, also for what plays.
    void ChooseKind(int kind);     // of TPicturePath::Kinds; one that shows nothing ends with the item
    int OfferedKind() const;       // of TPicturePath::OfferedKinds, the one that holds
    bool HidesPicture() const;     // a person wants none for this item
    void ChooseDevice(int number); // of TSoundDeviceOptions
    void SetUpAgain();             // after another option of these was changed

    // Other people's modules that change pictures.
    const std::shared_ptr<TPicturePlugIns> PicturePlugIns = std::make_shared<TPicturePlugIns>();

    // Make the player's own transforms, on any thread; unset: there is none.
    TMakeTransform MakeVideoTransform = TTransformSetup::TransformMaker(PicturePlugIns);
    TMakeTransform MakeAudioTransform;
    const TTransforms& Transforms() const { return transforms; } // of the open item

    // For opening and closing, in this order.
    TRendererChoice Choose() const;
    void Take(FilterGraph& graph, const TFilterContext& context, TTransforms wired);
    void Forget();

    // For the graph that shows something in place of a film. Its transform and presenter count as the item's. It always
    // has a transform, since that draws the controls, but what is wished for films isn't done to it.
    TPicturePath ChooseForSecondGraph() const;
    void TakeSecondGraph(FilterGraph& graph, std::shared_ptr<Filter> transform);
    void ForgetSecondGraph();
    void ShowItemAgain();                   // its own picture, which that one has covered
    std::function<void()> SetUpSecondGraph; // again; set for as long as there is one

    TRendererOptions& Options;
    TPresentation Presentation; // the presenter, with its layers, colours and shaders
    TSoundEffects Effects;      // what the audio transforms share

private:
    TPlayer& player;
    TTransformSetup transformSetup;

    // What belongs to the open item.
    TFilterContext context;
    TTransforms transforms;
    QString hiddenItem; // whose picture a person doesn't want
};
