// A small picture of the sound, on a panel: bars with falling peaks, a wave, or two meters made of pictures. A click
// goes on to the next kind.
#pragma once

#include "skin/controls/BaseSkinControl.h"

#include <QBasicTimer>
#include <QElapsedTimer>

#include <array>

class TSoundFeed;
struct TSkinAnalysers;

class TSkinAudioVisual : public TBaseSkinControl {
public:
    TSkinAudioVisual(TSkinPanel& panel, const TSoundFeed& feed);
    ~TSkinAudioVisual() override;

    // As the layout gives them.
    enum TVisType {
        Bars, // cut from the bottom of a gradient, from its top, or of one colour
        BarsFromTop,
        PlainBars,
        Dots, // of the wave, as a line, or upright lines from the middle
        Line,
        Strokes,
        Off, // the last one that a click reaches
        FadingMeters,
        FrameMeters,
    };
    int VisType = Bars;
    int BarWidth = 3, BarDistance = 1;
    int LineDivide = 1; // every so many rows of the bars are drawn
    QColor BarStartColor = Qt::red, BarEndColor = Qt::green, OscColor = Qt::white; // a bar's top and bottom
    bool PeakVisual = true;
    int PeakFallTime = 1000, PeakFallDistance = 2, PeakHeight = 2; // ms, pixels, pixels
    QColor PeakColor = Qt::white;
    QColor BackColor = Qt::black;     // layouts name it, but the panel is what lies behind the bars
    TPixels MeterImage1, MeterImage2; // left and right
    int ImageCount = 0;               // frames in each, one below the other
    bool VertImage = false;           // the right meter stands below the left one
    bool UseIncMode = false;          // fading meters are bright early
    void SetRefreshTime(int ms);

    void SetActive(bool active);
    std::function<void(int visType)> OnChange; // a person has clicked

    void PaintTo(TPixels& target, const QRect& clip) override;

protected:
    void mousePressEvent(QMouseEvent* event) override;
    void timerEvent(QTimerEvent*) override;

private:
    static constexpr int values = 256;
    struct TBar {
        int Level = 0; // falls slowly
        int Peak = 0;  // its place from the top
        qint64 RaisedAt = 0;
    };

    void AnalyzeStep();
    void PaintBars(TPixels& target, const QRect& clip);
    void PaintWave(TPixels& target, const QRect& clip) const;
    void PaintMeters(TPixels& target, const QRect& clip) const;

    const TSoundFeed& feed;
    std::unique_ptr<TSkinAnalysers> analysers; // made when sound first comes
    std::optional<int> analysedFor;            // the kind that they hold the points of
    std::array<TBar, values> bars;
    QBasicTimer timer;   // while it is active
    int refreshTime = 0; // ms
    QElapsedTimer clock;
    bool isActive = false;
};
