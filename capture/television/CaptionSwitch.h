#pragma once

// What shows the closed captions of an analogue device.
class ICaptionSwitch {
public:
    virtual ~ICaptionSwitch() = default;
    virtual bool AreShown() const = 0;
    virtual void Show(bool isShown) = 0;
};
