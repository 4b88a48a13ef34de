#include "audio/visual/BarsAndScope.h"

#include "core/texts/MessageTable.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr TMessage builtInVis1Msg { "BuiltInVis1Msg", "내장 시각화" };
constexpr TMessage builtInVis2Msg { "BuiltInVis2Msg", "주파수 분석(Frequency Analysis)" };
constexpr TMessage builtInVis3Msg { "BuiltInVis3Msg", "파형 분석(Waveform Analysis)" };
constexpr TMessage builtInVis4Msg { "BuiltInVis4Msg", "주파수+파형 분석" };

constexpr int barWidth = 7;
constexpr int trailFade = 2; // thirty-seconds for each picture
constexpr QRgb barTopColour = qRgb(213, 255, 235), barBottomColour = qRgb(3, 86, 109);
constexpr QRgb scopeColour = qRgb(9, 51, 37), gridColour = qRgb(0, 0, 0);
constexpr QRgb channelColours[] = { qRgb(255, 0, 0), qRgb(0, 0, 255) };

// A bar covers the frequencies from its entry up to the next.
constexpr int firstBins[] = { 1, 4, 9, 13, 18, 25, 30, 40, 50, 60, 70, 80, 85, 90, 95, 100, 105, 110, 115, 120, 130,
    140, 150, 160, 170, 180, 190, 200, 210, 220, 230, 250, 260, 270, 280, 290, 300, 340, 360, 400, 410, 430, 460, 470,
    512 };

QRgb BarColour(int row, int rows)
{
    const auto mixed = [&](int (*part)(QRgb)) {
        return int(std::lrint(part(barTopColour) + double(row * (part(barBottomColour) - part(barTopColour))) / rows));
    };
    return qRgb(mixed(qRed), mixed(qGreen), mixed(qBlue));
}

int EvenAbove(int height) { return height / 2 * 2 + 2; }

// Without smoothing, so that the grid stays sharp.
void Stretch(const TPixels& source, TPixels& target, const QRect& place)
{
    const QRect seen = place & QRect(0, 0, target.Width(), target.Height());
    std::vector<int> columns;
    for (int x = seen.left(); x <= seen.right(); x++)
        columns.push_back((x - place.x()) * source.Width() / place.width());
    for (int y = seen.top(), lastRow = -1; y <= seen.bottom(); y++) {
        const int row = (y - place.y()) * source.Height() / place.height();
        uint32_t* to = target.GetScanLine(y) + seen.left();
        if (std::exchange(lastRow, row) == row)
            std::copy_n(to - target.Width(), columns.size(), to);
        else
            std::ranges::transform(columns, to, [from = source.GetScanLine(row)](int x) { return from[x]; });
    }
}

} // namespace

void AlphaBlendDIB(const TPixels& first, const TPixels& other, TPixels& target, int alpha)
{
    constexpr uint32_t lanes = 0x00FF00FF; // two bytes to each multiplication
    const auto ofOther = uint32_t(alpha), ofFirst = 32 - ofOther;
    const auto blend = [=](uint32_t a, uint32_t b) {
        return ((a & lanes) * ofFirst + (b & lanes) * ofOther) >> 5 & lanes;
    };
    std::transform(first.Bits(), first.Bits() + first.Width() * first.Height(), other.Bits(), target.Bits(),
        [=](uint32_t a, uint32_t b) { return blend(a, b) | blend(a >> 8, b >> 8) << 8; });
}

TBarsAndScope::TBarsAndScope(int width, int height)
    : canvas(width, height)
    , barPicture(barWidth, height + 1)
    , scopePicture(width, height)
{
    static_assert(std::size(firstBins) == barCount + 1);
    canvas.FillRectColor(0, 0, width, height, gridColour);
    for (int y = 0; y <= height; y++) {
        for (int x = 0; x < barWidth; x++)
            barPicture.GetScanLine(y)[x] = x % 2 == 0 || y % 2 == 1 ? gridColour : BarColour(y, height + 1);
    }
    for (int y = 0; y < height; y++) {
        for (int x = 0; x < width; x++) {
            const bool isGrid = y % 2 == 0 || (x < barCount * barWidth && (x % barWidth == 0 || x % barWidth % 2 == 1));
            scopePicture.GetScanLine(y)[x] = isGrid ? gridColour : scopeColour;
        }
    }
}

Result TBarsAndScope::Render(const TimedLevel& levels, TPixels& target, const QRect& place)
{
    if (preset == Bars || preset == BarsAndScope)
        DrawBars(levels);
    if (preset == Scope || preset == BarsAndScope)
        DrawScope(levels);
    Stretch(canvas, target, place);
    return S_OK;
}

void TBarsAndScope::TBar::Follow(int level)
{
    constexpr int holdsFor = 31, fall = 3, followedAtOnce = 4;
    constexpr float firstSpeed = 0.4f, acceleration = 1.1f, topSpeed = 2;
    if (float(level) > Peak) {
        Peak = float(level);
        Hold = 0;
        Speed = firstSpeed;
    } else if (Hold < holdsFor) {
        Hold++;
    } else {
        Peak = std::max(Peak - Speed, 0.0f);
        Speed = std::min(Speed * acceleration, topSpeed);
    }
    Shown = level + followedAtOnce < Shown ? Shown - fall : level;
}

void TBarsAndScope::DrawBars(const TimedLevel& levels)
{
    AlphaBlendDIB(canvas, scopePicture, canvas, trailFade);
    const int height = canvas.Height();
    const auto copy = [&, all = QRect(0, 0, canvas.Width(), height)](int x, int y, int rows, int fromRow) {
        DrawPixels(all, canvas, x, y, barWidth, rows, barPicture, 0, fromRow, TDrawMode::Opaque);
    };
    const auto bins = levels.Frequency[0].begin();
    for (int i = 0; TBar & bar : bars) {
        const int loudest = *std::max_element(bins + firstBins[i], bins + firstBins[i + 1]);
        bar.Follow(std::min(loudest * height / (height + 1), height - 2));
        const int x = barWidth * i++ + 1, rows = EvenAbove(bar.Shown), peak = EvenAbove(int(std::lrint(bar.Peak)));
        copy(x, height - rows, rows, height - rows);
        copy(x, height - peak, 1, height - peak); // an even row: the others are grid
    }
}

void TBarsAndScope::DrawScope(const TimedLevel& levels)
{
    AlphaBlendDIB(canvas, scopePicture, canvas, trailFade);
    const int half = canvas.Height() / 2, points = std::min(canvas.Width(), TimedLevel::points);
    for (size_t channel = 0; channel < levels.Waveform.size(); channel++) {
        const auto rowAt = [&](int x) { return half + (levels.Waveform[channel][size_t(x)] - 127) * half / 128; };
        const auto upright = [&](int x, int from, int to) {
            canvas.FillRectColor(x, std::min(from, to), 1, std::abs(to - from) + 1, channelColours[channel]);
        };
        // Neighbours stand one column apart, so each takes its half of the way between them.
        for (int x = 1; x < points; x++) {
            const int from = rowAt(x - 1), to = rowAt(x), halfway = (to - from) / 2;
            upright(x - 1, from, from + halfway);
            upright(x, to - halfway, to);
        }
    }
}

Result TBarsAndScope::MediaInfo(int, int, const QString&) { return S_OK; }

Result TBarsAndScope::GetCapabilities(uint32_t& capabilities)
{
    capabilities = 0;
    return S_OK;
}

Result TBarsAndScope::GetTitle(QString& title)
{
    title = builtInVis1Msg;
    return S_OK;
}

Result TBarsAndScope::GetPresetTitle(int index, QString& title)
{
    title = QStringList { builtInVis2Msg, builtInVis3Msg, builtInVis4Msg }.value(index);
    return S_OK;
}

Result TBarsAndScope::GetPresetCount(int& count)
{
    count = PresetCount;
    return S_OK;
}

Result TBarsAndScope::SetCurrentPreset(int index)
{
    preset = index;
    return S_OK;
}

Result TBarsAndScope::GetCurrentPreset(int& index)
{
    index = preset;
    return S_OK;
}
