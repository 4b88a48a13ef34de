/*
 * Makes the audio transforms and holds the link they share. The link is created once and handed to
 * every transform made here, so an offset set later goes into the same object that the transforms
 * already hold.
 */
#include "engine/renderers/SoundEffects.h"

#include "audio/transform/AudioTransform.h"
#include "engine/PlaybackOptions.h"
#include "engine/Player.h"
#include "engine/renderers/RendererOptions.h"
#include "filterbase/FilterContext.h"

namespace {

std::shared_ptr<TSoundLink> MakeLink(TOptionGroups& options)
{
    const TPlaybackOptions& playback = options.Get<TPlaybackOptions>();
    return std::shared_ptr<TSoundLink>(new TSoundLink { options.Get<TAudioOptions>(), playback.AudioRmLeft,
        playback.AudioRmRight, playback.AudioMergeRL, playback.AudioPitch });
}

} // namespace

TSoundEffects::TSoundEffects(TPlayer& player, TSettingsStore& settings)
    : TPlayerListener(player.Listeners)
    , link(MakeLink(settings.Options()))
{
}

std::function<std::shared_ptr<Filter>(const TFilterContext&)> TSoundEffects::TransformMaker() const
{
    // The link is captured by value, so the maker and its transforms keep it alive without needing
    // this object.
    return [link = link](const TFilterContext& context) {
        const bool inPlace = context.Options<TRendererOptions>().AudioTransType == TRendererOptions::InPlace;
        return std::make_shared<TAudioTransform>(link, inPlace, context.Stop);
    };
}

int TSoundEffects::AudioSyncOffset() const { return link->AudioSyncOffset; }

void TSoundEffects::SetAudioSyncOffset(int milliseconds)
{
    // Values beyond ten minutes either way are cut: 700000 becomes 600000, and -700000 becomes
    // -600000.
    link->AudioSyncOffset = std::clamp(milliseconds, -mostOffset, mostOffset);
}

TSoundOutlets& TSoundEffects::Outlets() { return link->Outlets; }

void TSoundEffects::ItemOpened() { SetAudioSyncOffset(0); }
