/*
 * Steers the menus of a DVD by keys, by the mouse and by queries. The constructor hooks the object
 * into the player's shortcuts, mouse and dispatcher; each handler then looks for the disc anew,
 * since it can come and go. The key and mouse handlers return true to keep an event for themselves
 * and false to leave it to others. For the mouse, a point on the stage is first traced back to the
 * disc's own picture, using the place that the listener call `PictureMoved` stored last.
 */
#include "menus/DvdControls.h"

#include "commands/Dispatcher.h"
#include "commands/QueryCodes.h"
#include "commands/Shortcuts.h"
#include "engine/discs/DvdOpening.h"
#include "engine/renderers/TransformSetup.h"
#include "platform/disc/DvdNavigator.h"
#include "skin/window/WindowMouse.h"
#include "video/transform/Geometry.h"
#include "video/transform/VideoFilterSettings.h"
#include "video/transform/VideoTransform.h"

#include <QMouseEvent>

TDvdControls::TDvdControls(TPlayer& player)
    : TPlayerListener(player.Listeners)
    , player(player)
{
    // The handlers keep `this`, so the object must live as long as the player can call them.
    player.Shortcuts->AddTaker([this](TShortCut keys) { return TakeKey(keys); });
    player.Mouse->FirstSay.push_back([this](const QMouseEvent& mouse) { return TakeMouse(mouse); });
    AddQueries();
}

// Where there are no buttons, the keys do what they always do. But who opens a disc means its menu, also a moment
// before it stands there.
bool TDvdControls::TakeKey(TShortCut keys)
{
    static const std::pair<TShortCut, IDvdControl::Direction> arrows[] = { { TextToShortCut(u"Up"), IDvdControl::Up },
        { TextToShortCut(u"Down"), IDvdControl::Down }, { TextToShortCut(u"Left"), IDvdControl::Left },
        { TextToShortCut(u"Right"), IDvdControl::Right } };
    const auto disc = FindDvd(player);
    const DvdPlace place = disc ? disc->Place() : DvdPlace();
    // True from the opening of a possible DVD until the disc has begun. Enter is swallowed in that
    // time, so that it does nothing else.
    const bool begins = disc ? !place.HasBegun : player.Now.IsOpening && MayBeDvd(player.Now.FileName);
    if (keys == EnterKey && begins)
        return true;
    // This also covers the case without a disc: a default `DvdPlace` must have button 0, because
    // `disc` is used below without another test.
    if (place.Button == 0)
        return false;
    if (keys == EnterKey) {
        disc->PressButton();
        return true;
    }
    for (const auto& [key, direction] : arrows) {
        if (keys == key) {
            disc->MoveButton(direction);
            return true;
        }
    }
    return false;
}

// Where the disc's picture has what is shown there: the transform may have cut, turned or mirrored it.
QPoint TDvdControls::PointInFilm(QPoint at) const
{
    // Scales the point to 0..1 within the shown picture. With a picture of 1280x720 at (100, 50),
    // the stage point (740, 140) becomes (0.5, 0.125). The division needs a picture that isn't
    // empty, which `TakeMouse` has checked.
    QPointF point(double(at.x() - picture.x()) / picture.width(), double(at.y() - picture.y()) / picture.height());
    QSize stored = player.Now.PictureSize;
    if (const TVideoTransform* transform = GetVideoTransform(player)) {
        const TTransformFacts facts = transform->Facts();
        const QRectF film = facts.Video;
        const auto& filters = player.Options<TVideoFilterSettings>();
        // This flip concerns the whole output, borders included, and is therefore undone before
        // the film's rectangle is taken out.
        if (filters.ScreenReverse)
            point.setY(1 - point.y());
        // Goes from the whole output to the film within it. If the film starts at y = 90 and is
        // 540 high in an output of 720, then 0.125 becomes (90 - 90) / 540 = 0. Points on the
        // borders fall below 0 or above 1.
        point = { (point.x() * facts.OutputSize.width() - film.x()) / film.width(),
            (point.y() * facts.OutputSize.height() - film.y()) / film.height() };
        // Joins the flip, the rotation and the mirroring into one orientation, in this order. The
        // steps below take it back: first mirrored and flipped, and the swap of the axes last.
        const TOrientation lies = TOrientation { .Flipped = filters.ChangeTBFilter }
                                      .Then(TOrientation::OfRotateImage(filters.RotateImage))
                                      .Then({ .Mirrored = filters.ChangeLRFilter && !filters.IgnoreVideoFilter });
        if (lies.Mirrored)
            point.setX(1 - point.x());
        if (lies.Flipped)
            point.setY(1 - point.y());
        if (lies.Transposed)
            point = point.transposed();
        stored = lies.Turn(facts.InputSize);
    }
    // `floor` matters for points just outside: -0.4 becomes -1, while a plain cast would make it 0
    // and hit the first pixel.
    return { int(std::floor(point.x() * stored.width())), int(std::floor(point.y() * stored.height())) };
}

bool TDvdControls::TakeMouse(const QMouseEvent& mouse)
{
    const auto disc = FindDvd(player);
    const QPoint at = mouse.position().toPoint();
    if (!disc || player.Now.PictureSize.isEmpty() || !picture.contains(at))
        return false;
    const QPoint point = PointInFilm(at);
    if (!disc->HasButtonAt(point))
        return false;
    // Only a left press on a button is kept from others. A move highlights the button but is
    // passed on, and it reaches the disc only if the point in the film has changed.
    const bool isPress = mouse.type() == QEvent::MouseButtonPress && mouse.button() == Qt::LeftButton;
    if (isPress)
        disc->PressAt(point);
    else if (mouse.type() == QEvent::MouseMove && point != std::exchange(lastPoint, point))
        disc->PointAt(point);
    return isPress;
}

void TDvdControls::AddQueries()
{
    TDispatcher& commands = *player.Commands;
    commands.AddQuery(MoveButtonQuery, [this](int direction) {
        const auto disc = FindDvd(player);
        // The number comes from the caller of the query, so it is checked before it is cast to a
        // direction.
        if (disc && direction >= IDvdControl::Up && direction <= IDvdControl::Right)
            disc->MoveButton(IDvdControl::Direction(direction));
        return 0;
    });
    commands.AddQuery(PressButtonQuery, [this](int) {
        if (const auto disc = FindDvd(player))
            disc->PressButton();
        return 0;
    });
    // Answers -1 without a disc, 0 when no button is selected, otherwise the button's number.
    commands.AddQuery(ButtonQuery, [this](int) {
        const auto disc = FindDvd(player);
        return disc ? disc->Place().Button : -1;
    });
}
