#include "subtitles/VobSubImage.h"

#include <algorithm>
#include <optional>

namespace {

enum TCommand : uint8_t { ForceDisplay, StartDisplay, StopDisplay, SetColors, SetContrasts, SetArea, SetFields };

struct TControl {
    std::array<size_t, 2> Fields {}; // where the lines begin: the even ones, the odd ones
    size_t End = 0;                  // of the lines
    QRect Area;
    uint16_t Colors = 0; // four bits for each of the four, the first one lowest
    uint16_t Contrasts = 0;
    int DisplayTime = 0;
    bool Forced = false;
};

uint16_t Read16(std::span<const uint8_t> data, size_t at) { return uint16_t(data[at] << 8 | data[at + 1]); }

// Two numbers of 12 bits: the first and the last column or row.
std::pair<int, int> ReadRange(std::span<const uint8_t> data, size_t at)
{
    return { data[at] << 4 | data[at + 1] >> 4, (data[at + 1] & 15) << 8 | data[at + 2] };
}

// One of the sequences behind the lines: a date, where the next one stands, and commands.
void ReadSequence(std::span<const uint8_t> unit, size_t at, TControl& control)
{
    static constexpr size_t sizes[] = { 0, 0, 0, 2, 2, 6, 4 };
    const int date = Read16(unit, at);
    for (at += 4; at < unit.size() && unit[at] <= SetFields; at += sizes[unit[at]] + 1) {
        const size_t value = at + 1;
        if (value + sizes[unit[at]] > unit.size())
            return;
        switch (TCommand(unit[at])) {
        case ForceDisplay:
            control.Forced = true;
            break;
        case StartDisplay:
            control.Forced = false;
            break;
        case StopDisplay:
            control.DisplayTime = date * 1024 / 90;
            break;
        case SetColors:
            control.Colors = Read16(unit, value);
            break;
        case SetContrasts:
            control.Contrasts = Read16(unit, value);
            break;
        case SetArea: {
            const auto [left, right] = ReadRange(unit, value);
            const auto [top, bottom] = ReadRange(unit, value + 3);
            control.Area = QRect(QPoint(left, top), QPoint(right, bottom));
            break;
        }
        case SetFields:
            control.Fields = { Read16(unit, value), Read16(unit, value + 2) };
            break;
        }
    }
}

std::optional<TControl> ReadControl(std::span<const uint8_t> unit)
{
    if (unit.size() < 4)
        return {};
    TControl control;
    control.End = Read16(unit, 2);
    for (size_t at = control.End, next; at + 4 <= unit.size(); at = next) {
        ReadSequence(unit, at, control);
        next = Read16(unit, at + 2);
        if (next <= at)
            break;
    }
    return control.End <= unit.size() && control.Area.isValid() ? std::optional(control) : std::nullopt;
}

// Runs of pixels in codes of one to four half bytes.
class TRunReader {
public:
    TRunReader(std::span<const uint8_t> lines, size_t start)
        : lines(lines)
        , position(start * 2)
    {
    }

    bool AtEnd() const { return position / 2 >= lines.size(); }
    void SkipToByte() { position += position & 1; }

    // A length of 0 is the rest of the line.
    std::pair<int, int> LengthAndColor()
    {
        int code = 0;
        for (int least = 4; least <= 256; least *= 4) {
            code = code << 4 | HalfByte();
            if (code >= least)
                return { code >> 2, code & 3 };
        }
        return { 0, code & 3 };
    }

private:
    int HalfByte()
    {
        if (AtEnd())
            return 0;
        const uint8_t byte = lines[position / 2];
        return position++ & 1 ? byte & 15 : byte >> 4;
    }

    std::span<const uint8_t> lines;
    size_t position; // in half bytes
};

// Whether letters and outline would have one colour.
bool LooksFlat(const TControl& control, const TVobSubColors& colors)
{
    std::vector<uint32_t> seen;
    for (int i = 0; i < 4; i++) {
        if (control.Contrasts >> i * 4 & 15)
            seen.push_back(colors.Palette[control.Colors >> i * 4 & 15]);
    }
    return seen.size() > 1 && std::ranges::count(seen, seen[0]) == std::ssize(seen);
}

std::array<uint32_t, 4> PixelsOf(const TControl& control, const TVobSubColors& colors)
{
    constexpr uint32_t usual[] = { 0x808080, 0xFFFFFF, 0x000000, 0x808080 }; // ground, letters, outline, its edge
    if (colors.UseCustom)
        return colors.Custom;
    const bool isFlat = colors.IsGuessed && LooksFlat(control, colors);
    std::array<uint32_t, 4> pixels;
    for (int i = 0; i < 4; i++) {
        uint32_t rgb = isFlat ? usual[i] : colors.Palette[control.Colors >> i * 4 & 15] & 0xFFFFFF;
        uint32_t alpha = (control.Contrasts >> i * 4 & 15) * 17;
        const uint32_t blue = rgb & 255;
        // Nearly opaque is opaque, and a light grey is white.
        if (alpha > 0xB4)
            alpha = 255;
        if (blue > 0xB4 && rgb == blue * 0x010101)
            rgb = 0xFFFFFF;
        pixels[size_t(i)] = alpha << 24 | rgb;
    }
    return pixels;
}

} // namespace

bool TVobSubImage::Decode(std::span<const uint8_t> unit, const TVobSubColors& colors)
{
    *this = {};
    const auto control = ReadControl(unit);
    if (!control)
        return false;
    DisplayTime = control->DisplayTime;
    Forced = control->Forced;
    Bounds = control->Area;
    Picture.SetSize(Bounds.width(), Bounds.height());
    const std::array<uint32_t, 4> pixels = PixelsOf(*control, colors);

    const auto& [even, odd] = control->Fields;
    const auto lines = unit.first(control->End);
    TRunReader readers[] = { { even < odd ? unit.first(std::min(odd, control->End)) : lines, even }, { lines, odd } };
    for (int y = 0; y < Picture.Height() && !readers[y & 1].AtEnd(); y++) {
        TRunReader& reader = readers[y & 1];
        uint32_t* const line = Picture.GetScanLine(y);
        for (int x = 0; x < Picture.Width();) {
            const auto [length, color] = reader.LengthAndColor();
            const int end = length == 0 ? Picture.Width() : std::min(x + length, Picture.Width());
            std::fill(line + x, line + end, pixels[size_t(color)]);
            x = end;
        }
        reader.SkipToByte();
    }
    Trim();
    return true;
}

void TVobSubImage::Trim()
{
    QRect visible;
    for (int y = 0; y < Picture.Height(); y++) {
        const uint32_t* const line = Picture.GetScanLine(y);
        const auto isVisible = [](uint32_t pixel) { return pixel >> 24 != 0; };
        const auto first = std::find_if(line, line + Picture.Width(), isVisible);
        if (first == line + Picture.Width())
            continue;
        const auto last =
            std::find_if(std::reverse_iterator(line + Picture.Width()), std::reverse_iterator(first), isVisible);
        visible |= QRect(QPoint(int(first - line), y), QPoint(int(last.base() - line) - 1, y));
    }
    if (visible.isEmpty())
        return;
    TPixels trimmed(visible.width() + 2, visible.height() + 2);
    for (int y = 0; y < visible.height(); y++)
        std::copy_n(
            Picture.GetScanLine(visible.top() + y) + visible.left(), visible.width(), trimmed.GetScanLine(y + 1) + 1);
    Picture = std::move(trimmed);
    Bounds = visible.adjusted(-1, -1, 1, 1).translated(Bounds.topLeft());
}

void TVobSubImage::Draw(TPixels& target, const QRect& rect) const
{
    const QRect visible = rect & QRect(0, 0, target.Width(), target.Height());
    if (Picture.IsEmpty() || visible.isEmpty())
        return;
    const QImage scaled = Picture.Image(QImage::Format_ARGB32)
                              .convertToFormat(QImage::Format_ARGB32_Premultiplied)
                              .scaled(rect.size(), Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    for (int y = visible.top(); y <= visible.bottom(); y++) {
        const auto* const from =
            reinterpret_cast<const uint32_t*>(scaled.constScanLine(y - rect.top())) + visible.left() - rect.left();
        std::transform(from, from + visible.width(), target.GetScanLine(y) + visible.left(),
            [](uint32_t pixel) { return pixel ^ 0xFF000000; });
    }
}
