// The picture decoder's second input: it keeps a DVD's sub-pictures, and draws those that are due into the pictures.
// http://dvd.sourceforge.net/dvdinfo/spu.html
#pragma once

#include "platform/disc/DvdRoles.h"
#include "platform/filters/Ffmpeg.h"
#include "platform/graph/Filter.h"

#include <deque>
#include <functional>

class TSubpictureInput : public InputPin, public ISubpictureInput {
public:
    // It takes part only while `pictures` is connected. `redraw` shows a picture at rest again.
    TSubpictureInput(Filter& decoder, const InputPin& pictures, std::function<void()> redraw);

    Result CheckConnect(Pin& other) override;
    bool Accepts(const MediaType& type) const override;
    Result Receive(SampleRef sample) override;
    Result EndOfStream() override { return S_OK; }
    void EndFlush() override;

    void SetPalette(const std::array<uint32_t, 16>& palette) override;
    void SetHighlight(const DvdHighlight& highlight) override;
    void ShowAll(bool all) override;

    bool HasSubpicture(Time time);                             // is one seen in the picture of that stream time?
    void RenderSubpictures(AVFrame& picture, Time time) const; // planar 4:2:0, writable

private:
    struct TSubpicture {
        Time Start = 0;
        std::optional<Time> Stop; // else until the next begins
        QByteArray Unit;          // as the disc has it
        std::array<uint32_t, 16> Palette {};
        bool IsForced = false;

        // From the unit's commands, once it is whole.
        bool IsRead = false;
        QRect Area;
        uint16_t Colours = 0, Contrasts = 0; // four of 4 bits, from colour 3 down to 0
        std::array<int, 2> Fields {};        // where the pixels of the upper and the lower lines begin
    };

    static void ReadCommands(TSubpicture& subpicture);
    const DvdHighlight* HighlightAt(Time time) const;
    bool IsSeen(const TSubpicture& subpicture, Time time) const;
    void Draw(const TSubpicture& subpicture, const DvdHighlight* highlight, AVFrame& picture) const;

    const InputPin& pictures;
    const std::function<void()> redraw;

    mutable std::mutex lock; // guards what follows
    std::deque<TSubpicture> subpictures;
    std::deque<DvdHighlight> highlights; // by time; each holds until the next
    std::array<uint32_t, 16> palette {};
    bool showsAll = false;
    std::optional<Time> lastAsked; // the time of the last picture
};
