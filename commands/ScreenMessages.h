// The short texts by which the player answers: over the picture for two seconds, and in the skin's labels.
#pragma once

#include "engine/Player.h"

#include <QColor>
#include <QElapsedTimer>
#include <QPoint>

#include <memory>

struct TMessageOptions;

struct TScreenMessage {
    QString Text; // may have several lines
    QPoint Place; // of its top left corner, on the stage
    QColor Color;
    QString FontName;
    int FontSize = 0;  // in points, where it doesn't follow the stage
    int LineCount = 0; // the font is so large that this many would fill the stage; 0: FontSize holds
};

// One way of writing over the picture.
class IMessageWay {
public:
    virtual ~IMessageWay() = default;

    virtual bool IsThere() const { return true; }         // for the item that is open
    virtual void Show(const TScreenMessage& message) = 0; // in the place of the last one; also on a paused picture
    virtual void Hide() = 0;
};

// What the window does for them.
class IMessageStage : public IMessageWay {
public:
    virtual bool IsSilent() const = 0;                                 // the film is the desktop's ground
    virtual int CoveredTop() const = 0;                                // by panels that come out over the picture
    virtual void ShowInLabels(const std::optional<QString>& text) = 0; // none: what they show otherwise
};

class TScreenMessages : TPlayerListener {
public:
    explicit TScreenMessages(TPlayer& player);

    // `isTitle`: in the colour of titles, and smaller. `forceControl`: not as a layer of the presenter.
    void ShowOsdMessage(const QString& text, bool isTitle = false, bool forceControl = false);
    void ShowState(const QString& text);             // until it is taken back; the others cover it for their moment
    QString Text() const { return text; }            // of a message; empty: none is shown
    std::function<void(const QString& text)> Spoken; // hears each of them, as it was given

    // The ways. Which one is taken depends on what is there, and on the options.
    std::unique_ptr<IMessageStage> Stage;   // a control over the picture
    std::unique_ptr<IMessageWay> Transform; // drawn into the picture
    std::unique_ptr<IMessageWay> Presenter; // a layer

private:
    void PictureChanged() override;
    void Heartbeat(bool isSlow) override;
    IMessageWay& ChooseWay(bool forceControl) const;
    TScreenMessage Dress(const QString& text, const IMessageWay& way, bool isTitle) const;
    void Write(const QString& text, bool isTitle = false, bool forceControl = false);

    const TMessageOptions& options;
    QString text, state;
    TScreenMessage shown;
    IMessageWay* shownBy = nullptr;
    QElapsedTimer sinceShown;
};
