// An SSA or ASS script with its places, motion and karaoke, as libass draws it. The library is bound when the first
// script is opened; without it none opens, and the converters take over. Every call may come from any thread, and only
// drawing waits for drawing.
#pragma once

#include "platform/graph/AttachedFonts.h"
#include "subtitles/draw/CaptionLook.h"
#include "subtitles/draw/CaptionPicture.h"

struct TCaptionLine;

struct TScriptView {
    TCaptionArea Area;
    QSize StoredSize;                      // of the video's frames
    bool UsesBars = false;                 // lines without a place of their own may leave the video
    std::optional<TCaptionLook> Look = {}; // in place of the script's styles
    bool TakesPlaceAlone = false;          // of the look: top, middle or bottom

    bool operator==(const TScriptView&) const = default;
};

class TStyledScript {
public:
    // Null: it is none. `lines` gets its events as plain text.
    static std::shared_ptr<TStyledScript> OpenSubtitleByFile(const QString& text, std::vector<TCaptionLine>& lines);
    static std::shared_ptr<TStyledScript> OpenSubtitleByMem(const QString& header); // of a stream
    ~TStyledScript();

    // One event of the stream: "ReadOrder,Layer,Style,Name,MarginL,MarginR,MarginV,Effect,Text".
    TCaptionLine AddSubtitle(const QString& event, int start, int stop);
    void AddFonts(const std::vector<AttachedFont>& fonts);
    void ScaleTimes(double factor);
    void ShiftTimes(int64_t ms);

    // Pieces that look as they did the last time are the same images.
    TCaptionPicture Render(int64_t ms, const TScriptView& view);

private:
    class TRenderer;
    TStyledScript();
    void Later(std::function<void(TRenderer&)> change);

    std::mutex changeLock;
    std::vector<std::function<void(TRenderer&)>> changes; // guarded by changeLock; made before the next drawing

    std::mutex drawLock;
    const std::unique_ptr<TRenderer> renderer; // guarded by drawLock
};
