#include "codecs/filters/SubpictureInput.h"

#include "platform/graph/Formats.h"

#include <algorithm>

namespace {

constexpr size_t mostKept = 64;

int Word(QByteArrayView bytes, qsizetype at) { return uint8_t(bytes[at]) << 8 | uint8_t(bytes[at + 1]); }

// Codes of one to four nibbles: the length of a run, then two bits of colour.
class TRuns {
public:
    struct TRun {
        int Length = 0; // 0: to the end of the line
        int Colour = 0;
    };

    TRuns(QByteArrayView unit, int at)
        : unit(unit)
        , at(qsizetype(at) * 2)
    {
    }

    std::optional<TRun> Next()
    {
        constexpr int longest = 4;
        int code = 0;
        for (int nibbles = 1; nibbles <= longest; nibbles++) {
            if (at / 2 >= unit.size())
                return {};
            const int byte = uint8_t(unit[at / 2]);
            code = code << 4 | (at++ % 2 ? byte & 0x0F : byte >> 4);
            const int least = 4 << 2 * (nibbles - 1); // a shorter code would have done below it
            if (code >= least || nibbles == longest)
                break;
        }
        return TRun { code >> 2, code & 3 };
    }

    void EndLine() { at += at % 2; }

private:
    QByteArrayView unit;
    qsizetype at; // in nibbles
};

uint8_t Blend(uint8_t below, int above, int contrast) { return uint8_t(below - contrast * (below - above) / 16); }

} // namespace

TSubpictureInput::TSubpictureInput(Filter& decoder, const InputPin& pictures, std::function<void()> redraw)
    : InputPin(decoder, "SubPicture")
    , pictures(pictures)
    , redraw(std::move(redraw))
{
    constexpr uint32_t neutral = 0x8080;
    palette = { neutral, 224 << 16 | neutral, 255 << 16 | neutral, 32 << 16 | neutral };
}

Result TSubpictureInput::CheckConnect(Pin& other)
{
    return pictures.IsConnected() ? InputPin::CheckConnect(other) : VFW_E_TYPE_NOT_ACCEPTED;
}

bool TSubpictureInput::Accepts(const MediaType& type) const
{
    constexpr Guid majorTypes[] = { MEDIATYPE_Video, MEDIATYPE_DVD_ENCRYPTED_PACK, MEDIATYPE_MPEG2_PACK,
        MEDIATYPE_MPEG2_PES };
    return pictures.IsConnected() && type.subtype == MEDIASUBTYPE_DVD_SUBPICTURE
        && std::ranges::count(majorTypes, type.major);
}

// ---- what comes -----------------------------------------------------------------------------------

Result TSubpictureInput::Receive(SampleRef sample)
{
    std::lock_guard holdStream(receiveLock);
    if (const Result result = Prepare(*sample); result != S_OK)
        return result;
    const auto bytes = sample->Data();
    const QByteArrayView data(reinterpret_cast<const char*>(bytes.data()), qsizetype(bytes.size()));
    bool isDue = false;
    {
        std::lock_guard hold(lock);
        if (sample->start) {
            if (!subpictures.empty() && !subpictures.back().Stop)
                subpictures.back().Stop = *sample->start;
            TSubpicture begun;
            begun.Start = *sample->start;
            begun.Palette = palette;
            subpictures.push_back(std::move(begun));
            if (subpictures.size() > mostKept)
                subpictures.pop_front();
        }
        if (subpictures.empty() || subpictures.back().IsRead)
            return S_OK;
        subpictures.back().Unit += data;
        ReadCommands(subpictures.back());
        isDue = subpictures.back().IsRead && lastAsked && IsSeen(subpictures.back(), *lastAsked);
    }
    if (isDue)
        redraw();
    return S_OK;
}

void TSubpictureInput::ReadCommands(TSubpicture& subpicture)
{
    enum : uint8_t { ForcedStart, Start, Stop, Colours, Contrasts, Area, Fields, End = 0xFF };
    constexpr qsizetype head = 4;
    const QByteArrayView unit(subpicture.Unit);
    if (unit.size() < head || unit.size() < Word(unit, 0))
        return; // more is to come
    subpicture.IsRead = true;
    for (qsizetype sequence = Word(unit, 2); sequence >= head && sequence + head <= unit.size();) {
        const Time delay = Time(Word(unit, sequence)) * 1024 * second / 90000;
        const qsizetype next = Word(unit, sequence + 2);
        for (qsizetype at = sequence + head; at < unit.size() && uint8_t(unit[at]) != End;) {
            const uint8_t command = uint8_t(unit[at++]);
            static constexpr int lengths[] = { 0, 0, 0, 2, 2, 6, 4 };
            if (command >= std::size(lengths) || at + lengths[command] > unit.size())
                break; // the colours change while the line is sung; the next sequence may end it
            const auto byte = [&](int offset) { return int(uint8_t(unit[at + offset])); };
            switch (command) {
            case ForcedStart:
                subpicture.IsForced = true;
                break;
            case Stop:
                subpicture.Stop = subpicture.Start + delay;
                break;
            case Colours:
                subpicture.Colours = uint16_t(Word(unit, at));
                break;
            case Contrasts:
                subpicture.Contrasts = uint16_t(Word(unit, at));
                break;
            case Area:
                subpicture.Area = QRect(QPoint(byte(0) << 4 | byte(1) >> 4, byte(3) << 4 | byte(4) >> 4),
                    QPoint((byte(1) & 15) << 8 | byte(2), (byte(4) & 15) << 8 | byte(5)));
                break;
            case Fields:
                subpicture.Fields = { Word(unit, at), Word(unit, at + 2) };
                break;
            default:
                break;
            }
            at += lengths[command];
        }
        if (next <= sequence)
            return;
        sequence = next;
    }
}

void TSubpictureInput::EndFlush()
{
    {
        std::lock_guard hold(lock);
        subpictures.clear();
        highlights.clear();
        lastAsked.reset();
    }
    InputPin::EndFlush();
}

void TSubpictureInput::SetPalette(const std::array<uint32_t, 16>& colours)
{
    std::lock_guard hold(lock);
    palette = colours;
}

void TSubpictureInput::SetHighlight(const DvdHighlight& highlight)
{
    {
        std::lock_guard hold(lock);
        while (!highlights.empty() && highlights.back().Start >= highlight.Start)
            highlights.pop_back();
        // Many discs name the same buttons anew each half second, and a menu may be read minutes ahead.
        const DvdHighlight before = highlights.empty() ? DvdHighlight() : highlights.back();
        if (before.Area != highlight.Area || before.Colours != highlight.Colours)
            highlights.push_back(highlight);
        if (highlights.size() > mostKept)
            highlights.pop_front();
        if (!lastAsked || *lastAsked < highlight.Start)
            return;
    }
    redraw();
}

void TSubpictureInput::ShowAll(bool all)
{
    {
        std::lock_guard hold(lock);
        if (std::exchange(showsAll, all) == all)
            return;
    }
    redraw();
}

// ---- what is seen ---------------------------------------------------------------------------------

const DvdHighlight* TSubpictureInput::HighlightAt(Time time) const
{
    const auto next = std::ranges::upper_bound(highlights, time, {}, &DvdHighlight::Start);
    return next == highlights.begin() || std::prev(next)->Area.isEmpty() ? nullptr : &*std::prev(next);
}

bool TSubpictureInput::IsSeen(const TSubpicture& subpicture, Time time) const
{
    return subpicture.IsRead && subpicture.Start <= time && (!subpicture.Stop || time < *subpicture.Stop)
        && (subpicture.IsForced || showsAll || HighlightAt(time));
}

bool TSubpictureInput::HasSubpicture(Time time)
{
    if (!IsConnected())
        return false;
    std::lock_guard hold(lock);
    lastAsked = time;
    return std::ranges::any_of(subpictures, [&](const TSubpicture& one) { return IsSeen(one, time); });
}

void TSubpictureInput::RenderSubpictures(AVFrame& picture, Time time) const
{
    std::lock_guard hold(lock);
    for (const TSubpicture& subpicture : subpictures) {
        if (IsSeen(subpicture, time))
            Draw(subpicture, HighlightAt(time), picture);
    }
}

void TSubpictureInput::Draw(const TSubpicture& subpicture, const DvdHighlight* highlight, AVFrame& picture) const
{
    const QRect& area = subpicture.Area;
    TRuns fields[] = { { subpicture.Unit, subpicture.Fields[0] }, { subpicture.Unit, subpicture.Fields[1] } };
    const auto draw = [&](int x, int y, int colour) {
        const bool isChosen = highlight && highlight->Area.contains(x, y);
        const int contrast = (isChosen ? highlight->Colours : subpicture.Contrasts) >> colour * 4 & 15;
        const int place = (isChosen ? highlight->Colours >> 16 : subpicture.Colours) >> colour * 4 & 15;
        if (!contrast)
            return;
        const uint32_t entry = subpicture.Palette[size_t(place)];
        uint8_t& light = picture.data[0][ptrdiff_t(picture.linesize[0]) * y + x];
        light = Blend(light, entry >> 16 & 0xFF, contrast);
        if (x % 2 || y % 2)
            return;
        uint8_t& blue = picture.data[1][ptrdiff_t(picture.linesize[1]) * (y / 2) + x / 2];
        uint8_t& red = picture.data[2][ptrdiff_t(picture.linesize[2]) * (y / 2) + x / 2];
        blue = Blend(blue, entry & 0xFF, contrast);
        red = Blend(red, entry >> 8 & 0xFF, contrast);
    };
    const int bottom = std::min(area.bottom(), picture.height - 1);
    for (int y = area.top(); y <= bottom; y++) {
        TRuns& runs = fields[(y - area.top()) % 2];
        for (int x = area.left(); x <= area.right();) {
            const auto run = runs.Next();
            if (!run)
                return;
            const int end = run->Length ? std::min(x + run->Length, area.right() + 1) : area.right() + 1;
            const bool isClear = !highlight && !(subpicture.Contrasts >> run->Colour * 4 & 15);
            for (int at = x; at < std::min(end, picture.width) && !isClear; at++)
                draw(at, y, run->Colour);
            x = end;
        }
        runs.EndLine();
    }
}
