#include "skin/controls/SkinAudioVisual.h"

#include "audio/visual/Analysers.h"
#include "audio/visual/SoundFeed.h"

#include <QMouseEvent>

#include <cmath>
#include <numeric>

static int Between(int start, int end, int step, int steps)
{
    return start + (end - start) * step / std::max(1, steps);
}

static uint32_t Between(const QColor& start, const QColor& end, int step, int steps)
{
    return QColor(Between(start.red(), end.red(), step, steps), Between(start.green(), end.green(), step, steps),
        Between(start.blue(), end.blue(), step, steps))
        .rgb();
}

struct TSkinAnalysers {
    static constexpr int windowLength = 512, waveRange = 400;

    TSkinAnalysers()
    {
        Spectrum.MaxY = 255;
        Spectrum.SetFFTSize(fts512);
        Waveform.MinY = -waveRange / 2;
        Waveform.MaxY = waveRange / 2;
    }

    TSoundBlock Window;
    TSpectrum Spectrum;
    TWaveform Waveform;
};

TSkinAudioVisual::TSkinAudioVisual(TSkinPanel& panel, const TSoundFeed& feed)
    : TBaseSkinControl(panel)
    , feed(feed)
{
    clock.start();
    SetRefreshTime(0);
}

TSkinAudioVisual::~TSkinAudioVisual() = default;

void TSkinAudioVisual::SetRefreshTime(int ms)
{
    constexpr int standard = 50, least = 5;
    refreshTime = ms == 0 ? standard : std::max(ms, least);
    if (isActive)
        timer.start(refreshTime, this);
}

void TSkinAudioVisual::SetActive(bool active)
{
    if (std::exchange(isActive, active) == active)
        return;
    active ? timer.start(refreshTime, this) : timer.stop();
    analysedFor.reset();
    bars.fill({});
    update();
}

void TSkinAudioVisual::mousePressEvent(QMouseEvent* event)
{
    TBaseSkinControl::mousePressEvent(event);
    if (event->button() != Qt::LeftButton || VisType > Off)
        return;
    VisType = (VisType + 1) % (Off + 1);
    update();
    if (OnChange)
        OnChange(VisType);
}

void TSkinAudioVisual::timerEvent(QTimerEvent*)
{
    if (IsShown() && isVisible() && VisType != Off && !window()->isMinimized())
        AnalyzeStep();
}

void TSkinAudioVisual::AnalyzeStep()
{
    if (!analysers)
        analysers = std::make_unique<TSkinAnalysers>();
    auto& [sound, spectrum, waveform] = *analysers;
    if (!feed.Heard().Take(TSkinAnalysers::windowLength, sound))
        return;
    spectrum.Logarithmic = VisType > Off;
    spectrum.MixChannels = VisType < Off;
    VisType >= Dots&& VisType < Off ? waveform.Process(sound) : spectrum.Process(sound);
    analysedFor = VisType;
    update();
}

void TSkinAudioVisual::PaintTo(TPixels& target, const QRect& clip)
{
    if (analysedFor != VisType)
        return;
    if (VisType > Off)
        PaintMeters(target, clip);
    else if (VisType >= Dots)
        PaintWave(target, clip);
    else
        PaintBars(target, clip);
}

void TSkinAudioVisual::PaintBars(TPixels& target, const QRect& clip)
{
    constexpr int full = 256, fall = 15, firstFall = 10; // levels
    const auto spectrum = analysers->Spectrum.Buffer[0].first(values);
    const int step = std::max(1, BarWidth + BarDistance), group = std::max(1, (width() - 2 * step) / step);
    const int strongest = *std::ranges::max_element(spectrum);
    const double scale = strongest > 0 ? double(full) / strongest : 1;
    const qint64 now = clock.elapsed();

    const auto fill = [&](int x, int y, int barHeight, auto colorOf) {
        const QRect part = clip & QRect(this->x() + x, this->y() + y, BarWidth, barHeight);
        for (int row = part.top(); row <= part.bottom(); ++row)
            if (const auto color = colorOf(row - this->y()))
                target.FillRectColor(part.x(), row, part.width(), 1, *color);
    };
    using TRowColor = std::optional<uint32_t>;

    int loudest = 0, count = 0;
    for (int i = 0; i < int(spectrum.size()); ++i) {
        loudest = std::max(loudest, spectrum[size_t(i)]);
        if (i == 0 || (i % group != 0 && i != values - 1))
            continue;
        TBar& bar = bars[size_t(count)];
        const int x = count++ * step;
        int level = int(std::exchange(loudest, 0) * scale);

        const int top = height() - (height() * level / full + 1);
        if (bar.RaisedAt == 0 || top < bar.Peak) {
            bar.Peak = top;
            bar.RaisedAt = now;
        } else if (now - bar.RaisedAt >= PeakFallTime) {
            bar.Peak += PeakFallDistance;
        }
        if (level < bar.Level) {
            level = bar.Level;
            bar.Level -= fall;
        } else {
            bar.Level = level - firstFall;
        }

        const int barHeight = std::min(height(), (height() - 1) * level / full), start = height() - barHeight;
        fill(x, start, barHeight, [&](int row) -> TRowColor {
            if (VisType == PlainBars)
                return Between(BarStartColor, BarEndColor, level, full - 1);
            const int gradientRow = VisType == BarsFromTop ? row - start : row;
            if (gradientRow % std::max(1, LineDivide) != 0)
                return {};
            return Between(BarStartColor, BarEndColor, gradientRow + 1, height());
        });
        if (PeakVisual)
            fill(x, bar.Peak, PeakHeight, [&](int) -> TRowColor { return PeakColor.rgb(); });
    }
}

void TSkinAudioVisual::PaintWave(TPixels& target, const QRect& clip) const
{
    QImage image = target.Image();
    QPainter painter(&image);
    painter.setClipRect(clip);
    painter.translate(pos());
    painter.setPen(OscColor);
    const int middle = height() / 2;
    QPoint last(0, middle);
    const auto wave = analysers->Waveform.Buffer[0];
    for (int x = 0; x < std::min(width(), int(wave.size())); ++x) {
        const QPoint point(x, middle + wave[size_t(x)] * height() / TSkinAnalysers::waveRange);
        if (VisType == Dots)
            painter.drawPoint(point);
        else
            painter.drawLine(VisType == Line ? last : QPoint(x, middle), point);
        last = point;
    }
}

void TSkinAudioVisual::PaintMeters(TPixels& target, const QRect& clip) const
{
    constexpr int heard = 64; // of the spectrum
    if (VisType == FrameMeters && ImageCount < 1)
        return;
    QPoint at = pos();
    for (const TPixels* picture : { &MeterImage1, &MeterImage2 }) {
        const bool isRight = picture == &MeterImage2 && analysers->Window.Format().Channels > 1;
        const auto spectrum = analysers->Spectrum.Buffer[isRight];
        const int level = std::accumulate(spectrum.begin(), spectrum.begin() + heard, 0);
        int frameHeight = picture->Height();
        if (picture->IsEmpty())
            continue;
        if (VisType == FrameMeters) {
            frameHeight /= ImageCount;
            const int frame = std::min(level / 32 / std::max(1, 255 / ImageCount), ImageCount - 1);
            DrawPixels(clip, target, at.x(), at.y(), picture->Width(), frameHeight, *picture, 0, frame * frameHeight,
                Transparent);
        } else {
            TPixels faded = *picture;
            const int brightest = UseIncMode ? 32 : 255;
            uint32_t* pixels = faded.Bits();
            for (int i = 0; i < faded.Width() * faded.Height(); ++i) {
                const int alpha = std::min(int(pixels[i] >> 24) * (level / heard) / brightest, 255);
                pixels[i] = (pixels[i] & 0xFFFFFF) | uint32_t(alpha) << 24;
            }
            DrawPixels(clip, target, at.x(), at.y(), faded.Width(), frameHeight, faded, 0, 0, TDrawMode::Alpha);
        }
        at += VertImage ? QPoint(0, frameHeight) : QPoint(picture->Width(), 0);
    }
}
