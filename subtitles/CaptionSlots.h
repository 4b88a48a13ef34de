// What the three slots show at a place in the media, as text and as pictures. Tracks are asked under the subtitle
// lock, and drawn outside it. On any thread.
#pragma once

#include "subtitles/CaptionOptions.h"
#include "subtitles/SubtitleSet.h"
#include "subtitles/draw/CaptionPlacing.h"

class TCaptionSlots : public ICaptionSource {
public:
    explicit TCaptionSlots(TSettingsStore& settings);

    // Guarded by SubtitleLock.
    TSubtitleSet Set;
    QSize StoredSize;    // of the video's frames
    Time SongLength = 0; // 0: lyrics without times aren't shown

    // The position of a picture in the film, where the graph's time isn't the film's. Set before anything is drawn.
    std::function<Time(Time inGraph)> PositionOf;

    TShownCaptions ShownAt(int slot, Time position) const;

    // While nothing changes, the same pieces come back and nothing is drawn. See PlaceCaption for `lift`.
    TCaptionPicture ComposeSubtitle(int slot, Time inGraph, const TCaptionArea& area, int lift = 0);
    TCaptionPicture CaptionsAt(Time inGraph, const TCaptionArea& area) override;

private:
    struct TRequest {
        const TSubtitleTrack* Owner = nullptr; // of pictures; only compared
        TStyledText Text;
        TCaptionLook Look;
        TCaptionArea Area;
        int Lift = 0;
        bool ForcedOnly = false;

        bool operator==(const TRequest&) const = default;
    };
    struct TDrawn {
        TRequest Request;
        TCaptionPicture Picture;
    };

    TSubtitleTrack* TrackOf(int slot) const;
    void LeavePlacesToOthers(int slot, TCaptionStyleList& styles) const;
    TCaptionPicture Draw(int slot, Time position, const TCaptionArea& area, int lift);
    TCaptionPicture DrawScript(int slot, TStyledScript& script, int64_t ms, const TRequest& request, QSize storedSize);
    TCaptionPicture Fade(int slot, Time position, const TCaptionArea& area, int lift);
    std::optional<TCaptionPicture> Recall(const TRequest& request);
    TCaptionPicture Remember(const TRequest& request, TCaptionPicture picture);

    TSettingsStore& settings;
    const TCaptionOptions& options;

    std::mutex drawnLock;     // taken last
    std::deque<TDrawn> drawn; // the newest first
};
