// Works the title strip and the control panel that the transform draws into the picture: it gives them the skin's
// pictures, the title, position and volume, tells them where the mouse is, and does what is clicked.
#pragma once

#include "engine/Listeners.h"
#include "video/transform/PictureControls.h"

#include <future>

class QMouseEvent;
class QWidget;
class TOverlays;
class TVideoTransform;
struct TPlayer;

class TPictureMouse : TPlayerListener {
public:
    explicit TPictureMouse(TPlayer& player);

private:
    struct THit {
        int Strip = TPictureControls::nothing; // the elements of TPictureControls
        int Panel = TPictureControls::nothing;
        Time Position = 0;
        int Volume = 0;
        bool operator==(const THit&) const = default;
    };

    void Heartbeat(bool isSlow) override;
    bool Takes(const QMouseEvent& mouse);

    TOverlays* Target(); // null: there are no controls in the picture now
    void LoadPictures();
    THit HitTest(TOverlays& overlays, std::optional<QPoint> onStage);
    bool Press(const THit& hit);
    void Move(TOverlays& overlays, const THit& hit);
    void Release(const THit& hit);
    QString TipFor(const THit& hit) const;
    void RunPanelButton(int element);

    TPlayer& player;
    QWidget& stage;

    QString skinName; // whose pictures these are
    std::future<TControlPictures> coming;
    TControlPictures pictures;
    std::weak_ptr<TVideoTransform> dressed; // it has them

    std::optional<THit> pressed;
    std::optional<Time> soughtTo; // since then
};
