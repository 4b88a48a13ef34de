/*
 * Chooses how long each fade lasts and keeps seeks away from an item's very end. EndOfStream
 * leaves a note in a flag that all renderers share, and the first start of a later renderer takes
 * it to cross-fade. Seeks go through the pass-thru only while the graph has no video renderer.
 */
#include "audio/output/FadingSoundRenderer.h"

#include "audio/output/FadingOptions.h"
#include "filterbase/graph/GraphTools.h"

namespace {

std::atomic<bool> isCrossFadePending; // an item has faded over its end, and none has begun since

} // namespace

TEarlySeekPassThru::TEarlySeekPassThru(RendererFilter& renderer, Time margin)
    : TSeekingPassThru(renderer)
    , input(renderer.Input())
    , margin(margin)
{
}

std::shared_ptr<IMediaSeeking> TEarlySeekPassThru::Above() const { return Query<IMediaSeeking>(input.Peer()); }

Result TEarlySeekPassThru::SetPositions(Time* current, uint32_t currentFlags, Time* stop, uint32_t stopFlags)
{
    const bool moves = current && (currentFlags & AM_SEEKING_PositioningBitsMask) == AM_SEEKING_AbsolutePositioning;
    // With a margin of 1.5 s, a seek to 179 s in an item of 180 s goes to 178.5 s. An item shorter
    // than the margin starts at 0. Relative seeks, and those while stopped, pass unchanged.
    if (Time duration = 0; moves && owner.GetState() != State::Stopped && GetDuration(duration) == S_OK && duration > 0)
        *current = std::min(*current, std::max<Time>(duration - margin, 0));
    return TSeekingPassThru::SetPositions(current, currentFlags, stop, stopFlags);
}

// The members build on each other in the order of their declaration. A seekFade of 500 limits
// crossFade to 333, so seekFade is the longest fade.
TFadingSoundRenderer::TFadingSoundRenderer(const TFilterContext& context)
    : seekFade(context.Options<TFadingOptions>().FadingSeek)
    , crossFade(std::min<int>(context.Options<TFadingOptions>().FadingCross, seekFade * 2 / 3))
    , passThru(*this, seekFade * millisecond + second)
{
}

// With a picture, sound and picture must go to the same place.
std::shared_ptr<Object> TFadingSoundRenderer::AnsweringFor(const std::type_info& role)
{
    const bool guards = role == typeid(IMediaSeeking) && Graph() && !FindVideoRenderer(*Graph());
    return guards ? passThru.Shared() : SoundRenderer::AnsweringFor(role);
}

int TFadingSoundRenderer::FadeFor(Turn turn)
{
    if (turn != Turn::Start)
        return turn == Turn::Seek ? crossFade : seekFade;
    // Taken on every start, even a later one of the same renderer, so that an old note can't make
    // some other item cross-fade.
    const bool followsAnother = isCrossFadePending.exchange(false);
    return isFirstStart.exchange(false) && followsAnother ? crossFade : seekFade;
}

void TFadingSoundRenderer::EndOfStream()
{
    if (FadeOverEnd(crossFade))
        isCrossFadePending = true;
}
