#include "engine/renderers/SoundEffects.h"

#include "audio/transform/AudioTransform.h"
#include "engine/PlaybackOptions.h"
#include "engine/Player.h"
#include "engine/renderers/RendererOptions.h"
#include "filterbase/FilterContext.h"
#include "filterbase/graph/MediaTypes.h"

namespace {

std::shared_ptr<TSoundLink> MakeLink(TOptionGroups& options)
{
    const TPlaybackOptions& playback = options.Get<TPlaybackOptions>();
    return std::shared_ptr<TSoundLink>(new TSoundLink { options.Get<TAudioOptions>(), playback.AudioRmLeft,
        playback.AudioRmRight, playback.AudioMergeRL, playback.AudioPitch });
}

} // namespace

TSoundEffects::TSoundEffects(TPlayer& player, TTntRegistry& settings)
    : TPlayerListener(player.Listeners)
    , player(player)
    , link(MakeLink(settings.Options()))
{
}

std::function<std::shared_ptr<Filter>(const TFilterContext&)> TSoundEffects::TransformMaker() const
{
    return [link = link](const TFilterContext& context) {
        const bool inPlace = context.Options<TRendererOptions>().AudioTransType == TRendererOptions::InPlace;
        return std::make_shared<TAudioTransform>(link, inPlace);
    };
}

int TSoundEffects::AudioSyncOffset() const { return link->AudioSyncOffset; }

void TSoundEffects::SetAudioSyncOffset(int milliseconds)
{
    link->AudioSyncOffset = std::clamp(milliseconds, -mostOffset, mostOffset);
}

TSoundOutlets& TSoundEffects::Outlets() { return link->Outlets; }

void TSoundEffects::ItemOpened()
{
    SetAudioSyncOffset(0);
    StatesChanged();
}

void TSoundEffects::StatesChanged() // another track may have been chosen
{
    const auto codec = TAudioCodec(player.Now.Sound.TypeCode);
    link->IsAc3OrDts = codec == TAudioCodec::Ac3 || codec == TAudioCodec::Dts;
}
