/*
 * Owns the two lists of modules and connects them to the player. Sound is connected once, and its
 * list finds out by itself whether anything is on. Pictures get a runner for each of two stages,
 * which JoinPictures sets or takes away whenever a module or the option is switched.
 */
#include "plugins/dsp/DspPlugIns.h"

#include "engine/Player.h"
#include "engine/renderers/RendererSetup.h"
#include "platform/threads/Post.h"
#include "plugins/pictures/PluginHost.h"
#include "video/VideoOptions.h"

#include <QWidget>

namespace {

using TFrameOperation = void (*vtlDSPModule::*)(vtlDSPModule*, VTLPlanarImage*, int32_t);

TPicturePlugIns::TRun RunnerOf(const std::shared_ptr<TVideoDsp>& modules, TFrameOperation operation)
{
    // The runner shares ownership of the list, so a picture thread can finish with it after this
    // object has gone.
    return [modules, operation](TPlanarImage& picture, bool) {
        THostImage image(picture);
        // With a Width of 736 and a VisibleWidth of 720 it is 720; with a VisibleWidth of 0 it is
        // 736.
        const int width = picture.VisibleWidth ? picture.VisibleWidth : picture.Width;
        modules->ForEachActive([&](vtlDSPModule& module, const QString&) {
            if (module.*operation)
                (module.*operation)(&module, &image, width);
        });
    };
}

} // namespace

TDspPlugIns::TDspPlugIns(TPlayer& player)
    : TPlayerListener(player.Listeners)
    , player(player)
    , options(player.Options<TVideoOptions>())
    , audio(std::make_shared<TAudioDsp>(*player.Settings))
    , video(std::make_shared<TVideoDsp>(*player.Settings))
{
    player.Renderers->Effects.Outlets().SetPlugins(audio);
    video->Switched = [this] { JoinPictures(); };
    player.Options<TVideoOptions>().OnChange(this, [this](const TOptionRow& row) {
        if (&row == &options.UseVideoPlugIn)
            JoinPictures();
    });
    Post(this, [this] { LoadStored(); }); // when the main window stands
}

TDspPlugIns::~TDspPlugIns()
{
    audio->UnloadDspPlugins();
    video->UnloadDspPlugins();
    // Unloading doesn't call Switched, so the runners are taken away here, once IsActive() answers
    // false.
    JoinPictures();
}

void TDspPlugIns::LoadStored()
{
    // Comes before loading, because each module is given its parent window as it is read.
    audio->ParentWindow = video->ParentWindow = player.Window ? player.Window->winId() : 0;
    audio->LoadDspPluginList();
    video->LoadDspPluginList();
}

void TDspPlugIns::JoinPictures()
{
    const bool isOn = options.UseVideoPlugIn && video->IsActive();
    TPicturePlugIns& pictures = *player.Renderers->PicturePlugIns;
    pictures.Set(
        TPicturePlugIns::BeforeResize, isOn ? RunnerOf(video, &vtlDSPModule::ModifyPicture) : TPicturePlugIns::TRun());
    pictures.Set(TPicturePlugIns::AfterResize,
        isOn ? RunnerOf(video, &vtlDSPModule::ModifyShownPicture) : TPicturePlugIns::TRun());
    // A picture that stands still would otherwise go on showing the old state.
    if (TVideoTransform* transform = GetVideoTransform(player))
        transform->RedrawFrame();
}
