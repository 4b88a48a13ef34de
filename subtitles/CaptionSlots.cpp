/*
 * Finds the captions of each slot for a moment and turns them into pictures. ComposeSubtitle maps
 * graph time to film time, then goes through Fade or straight to Draw, and weakens the result
 * last. Draw asks ShownAt under the subtitle lock, builds a request from all that it found, and
 * looks for a finished picture before it makes a new one. Layout and script rendering run without
 * that lock, but pictures are decoded under it, since decoding changes the track.
 */
#include "subtitles/CaptionSlots.h"

#include "platform/filters/SubtitleDecoder.h"
#include "subtitles/StyledScript.h"

namespace {

constexpr size_t keptPictures = 3 * captionSlots; // for each: the one that shows, the one before, and the next
// Steps 1 to 4 are blends and the fifth is the full caption, so a fade is over within 200 ms.
constexpr int fadeSteps = 5;
constexpr Time fadeStep = 40 * millisecond;

// Each line of `references` is one picture line, and its number goes up even if nothing can be
// decoded. VobSub decoding leaves its image in the track, so the caller must hold the subtitle
// lock.
std::vector<TSubPicture> DecodeSubPictures(
    TSubtitleTrack& track, const QString& references, QSize storedSize, bool forcedOnly)
{
    std::vector<TSubPicture> pictures;
    int line = 0;
    const auto add = [&](const QImage& image, const QRect& bounds, QSize statedFrame, bool isForced) {
        if (forcedOnly && !isForced)
            return;
        const QSize frame = statedFrame.isEmpty() ? storedSize : statedFrame;
        pictures.push_back(
            { image.convertToFormat(QImage::Format_ARGB32_Premultiplied), bounds, frame, frame == storedSize, line });
    };
    for (const QString& reference : references.split(u'\n', Qt::SkipEmptyParts)) {
        line++;
        if (track.Packed) {
            const ShownSubtitle shown = UnpackPictures(track.Packed->Find(reference));
            for (const SubtitlePicture& picture : shown.pictures)
                add(picture.image, picture.place, shown.frame, picture.isForced);
        } else if (track.DecodeVobSubLine(reference)) {
            const TVobSubImage& image = track.VobSub.Image;
            add(image.Picture.Image(QImage::Format_ARGB32), image.Bounds, track.VobSub.FrameSize, image.Forced);
        }
    }
    return pictures;
}

void Weaken(TCaptionPicture& picture, int opacity)
{
    // Opacities multiply, so a fade and the general opacity add up: 255 weakened by 200 and then
    // by 128 gives 100.
    for (TCaptionPiece& piece : picture)
        piece.Opacity = piece.Opacity * opacity / 255;
}

} // namespace

TCaptionSlots::TCaptionSlots(TSettingsStore& settings)
    : Set { { NewSubtitleDocument(settings) } }
    , settings(settings)
    , options(settings.Options().Get<TCaptionOptions>())
{
}

TSubtitleTrack* TCaptionSlots::TrackOf(int slot) const
{
    // A source from firstClass on is a class of the current track; a lower one is the number of a
    // track, and there may be none.
    const int source = Set.Slots[size_t(slot)].Source;
    return source >= TSubtitleSet::firstClass ? &Set.Current() : Set.Track(source);
}

TShownCaptions TCaptionSlots::ShownAt(int slot, Time position) const
{
    // Draw and Fade call this with the lock already held, so it has to be a recursive one.
    std::lock_guard hold(SubtitleLock());
    TSubtitleTrack* track = TrackOf(slot);
    if (!track || track->Classes.empty())
        return {};
    track->LimitLines = options.UseFixLine;
    track->MaxLines = options.CntFixLine;
    track->AutoDuration = options.UseAutoStop;
    track->MsPerChar = options.AutoStopTime;

    // A line begins just behind its start; the picture of that very moment is to have it.
    const Time time = position + (1 - int64_t(Set.SyncOffset)) * millisecond;
    // The class that slot 1 takes from the current track, counted from 0, or -1 if it takes none.
    // Slot 0 passes it on with its own question.
    const int secondClass = std::max(-1, Set.Slots[1].Source - TSubtitleSet::firstClass);
    if (slot == 0) {
        TShownCaptions shown = track->GetCaptionsAt(time, options.PutAllLang, -1, secondClass);
        // Lyrics without times go by the share of the song that has passed; the check of
        // SongLength also keeps the division from a zero.
        return shown.Text.isEmpty() && SongLength > 0 ? track->GetLyricsAt(double(position) / double(SongLength))
                                                      : shown;
    }
    if (slot == 1 && secondClass >= 0)
        return secondClass < track->GetClassCount() ? track->GetCaptionsAt(time, false, secondClass) : TShownCaptions();
    return track->GetCaptionsAt(time, Set.Slots[size_t(slot)].AllClasses);
}

// A line that asks for the place of another track's lines would cover them, so it stays with its own.
void TCaptionSlots::LeavePlacesToOthers(int slot, TCaptionStyleList& styles) const
{
    for (int other = 0; other < captionSlots; other++) {
        if (other == slot || !TrackOf(other))
            continue;
        const int taken = GetSubtitleSlotPosition(settings, other);
        for (TCaptionStyle& style : styles) {
            // Places 4 to 6 are in the middle and 7 to 9 at the top; those below 4 are left alone.
            // The remainder drops the place and keeps the flags beneath it.
            if (style.Place() > 3 && taken == (style.Place() > 6 ? TCaptionLook::Top : TCaptionLook::Middle))
                style.Flags %= TCaptionStyle::PlaceUnit;
        }
    }
}

TCaptionPicture TCaptionSlots::CaptionsAt(Time inGraph, const TCaptionArea& area)
{
    TCaptionPicture all;
    for (int slot = 0; slot < captionSlots; slot++)
        std::ranges::move(ComposeSubtitle(slot, inGraph, area), std::back_inserter(all));
    return all;
}

TCaptionPicture TCaptionSlots::ComposeSubtitle(int slot, Time inGraph, const TCaptionArea& area, int lift)
{
    if (!options.Visible)
        return {};
    const Time position = PositionOf ? PositionOf(inGraph) : inGraph;
    TCaptionPicture picture = options.Fade ? Fade(slot, position, area, lift) : Draw(slot, position, area, lift);
    if (options.Trans)
        Weaken(picture, options.BlendVal);
    return picture;
}

// From the caption before to this one. It goes by the times of the lines alone, so a seek finds it in the right state.
TCaptionPicture TCaptionSlots::Fade(int slot, Time position, const TCaptionArea& area, int lift)
{
    TCaptionPicture picture = Draw(slot, position, area, lift);
    // One lock spans all the questions below, so the track can't change between the steps.
    std::unique_lock hold(SubtitleLock());
    const TSubtitleTrack* track = TrackOf(slot);
    if (!track || track->Script) // a script has fades of its own
        return picture;
    const QString text = ShownAt(slot, position).Text;
    int steps = 1;
    // Looks back for the last moment with another text. If this one began 90 ms ago, 40 and 80 ms
    // back still match and 120 doesn't, so steps is 3: the old picture gets 102 of 255 and the new
    // one 153. An empty text counts too, which is how a caption fades out.
    while (steps < fadeSteps && ShownAt(slot, position - steps * fadeStep).Text == text)
        steps++;
    hold.unlock();
    if (steps == fadeSteps)
        return picture;

    TCaptionPicture both = Draw(slot, position - steps * fadeStep, area, lift);
    Weaken(both, 255 - 255 * steps / fadeSteps);
    Weaken(picture, 255 * steps / fadeSteps);
    std::ranges::move(picture, std::back_inserter(both));
    return both;
}

TCaptionPicture TCaptionSlots::Draw(int slot, Time position, const TCaptionArea& area, int lift)
{
    std::unique_lock hold(SubtitleLock());
    TShownCaptions shown = ShownAt(slot, position);
    if (shown.Text.isEmpty())
        return {};
    // A text was found and the lock is still held, so there is a track.
    TSubtitleTrack& track = *TrackOf(slot);
    LeavePlacesToOthers(slot, shown.Styles);
    TRequest request { shown.Owner, { shown.Text, std::move(shown.Styles) }, LookOfSlot(settings, slot), area, lift,
        options.ForcedOnly };
    // Copied while the lock is held, as it is used after the unlock.
    const QSize storedSize = StoredSize;

    if (const auto script = track.Script) {
        // Rounded to the nearest millisecond, then moved to the script's own clock by taking off
        // both offsets. Without ExternalRTRender the middle of the caption is drawn instead, so
        // its picture stays the same while it shows.
        const int64_t now = (position + millisecond / 2) / millisecond - Set.SyncOffset - track.Classes[0].Offset;
        hold.unlock();
        return DrawScript(slot, *script, options.ExternalRTRender ? now : shown.Middle, request, storedSize);
    }
    if (options.UseAltColor && track.DefaultColor != 0)
        request.Look.PrimColor = track.DefaultColor;
    // The added name only tells requests apart; decoding below goes by shown.Text.
    if (shown.Owner) // another file has other pictures at the same places
        request.Text.Text += track.FileName;
    if (auto known = Recall(request))
        return std::move(*known);
    if (!shown.Owner) {
        hold.unlock();
        return Remember(request, PlaceText(request.Text, request.Look, area, lift));
    }

    const auto pictures = DecodeSubPictures(track, shown.Text, storedSize, request.ForcedOnly);
    // If the line turns out to have ended, the new state is drawn and this picture isn't kept. The
    // lock is let go first, since Draw takes it anew.
    const bool isOver = ShownAt(slot, position).Text != shown.Text; // only now their durations are known
    hold.unlock();
    return isOver ? Draw(slot, position, area, lift)
                  : Remember(request, PlaceSubPictures(pictures, request.Look, area, lift));
}

TCaptionPicture TCaptionSlots::DrawScript(
    int slot, TStyledScript& script, int64_t ms, const TRequest& request, QSize storedSize)
{
    TScriptView view { request.Area, storedSize, !options.ExternalOnVid };
    if (options.ExternalForceStyle || slot > 0) // or it would cover the script of slot 0
        view.Look = request.Look;
    view.TakesPlaceAlone = !options.ExternalForceStyle;
    // Script pictures are rendered on every call and don't go into `drawn`.
    TCaptionPicture picture = script.Render(ms, view);
    RotateCaption(picture, request.Area.Video, request.Look.Rotate);
    return picture;
}

std::optional<TCaptionPicture> TCaptionSlots::Recall(const TRequest& request)
{
    std::lock_guard hold(drawnLock);
    const auto found = std::ranges::find(drawn, request, &TDrawn::Request);
    if (found == drawn.end())
        return {};
    // A picture that is found moves to the front, so the ones that drop out are those unused for
    // longest.
    std::rotate(drawn.begin(), found, found + 1);
    return drawn.front().Picture;
}

TCaptionPicture TCaptionSlots::Remember(const TRequest& request, TCaptionPicture picture)
{
    std::lock_guard hold(drawnLock);
    drawn.push_front({ request, picture });
    // The minimum makes this a cut only: the list never grows here, and the tenth picture pushes
    // out the last.
    drawn.resize(std::min(drawn.size(), keptPictures));
    return picture;
}
