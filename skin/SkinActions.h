// What happens when a person touches a control of the skin.
#pragma once

#include "platform/graph/Time.h"

#include <QElapsedTimer>
#include <QPoint>
#include <QString>

#include <optional>

class TSkinButton;
class TSkinHost;
class TSkinLabel;
class TSkinLayout;
class TSkinPanel;
class TSkinPicLabel;
class TSkinSlider;
class TSkinStatic;

class TSkinActions {
public:
    explicit TSkinActions(TSkinHost& host)
        : host(host)
    {
    }

    // Give a new control its handlers.
    void Connect(TSkinButton& button, TSkinLayout& layout);
    void Connect(TSkinStatic& image);
    void Connect(TSkinLabel& label);
    void Connect(TSkinPicLabel& label);
    void ConnectSlider(TSkinSlider& slider);
    void ConnectTrackBar(TSkinSlider& slider);

    // Where a person pointed at on the seek bar a moment ago; the labels show it.
    std::optional<Time> PointedTime() const;

private:
    template <class TLabel> void ConnectLabel(TLabel& label);
    void SliderMoved(TSkinSlider& slider, QPoint mouse);
    void PointAt(TSkinSlider& slider, QPoint mouse);
    Time SeekTo(const TSkinSlider& slider); // where it leads
    void SetLevel(TSkinSlider& slider);

    TSkinHost& host;
    Time pointedTime = 0;
    QElapsedTimer sincePointed;
};
