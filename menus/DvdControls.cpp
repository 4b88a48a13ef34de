#include "menus/DvdControls.h"

#include "commands/Dispatcher.h"
#include "commands/QueryCodes.h"
#include "commands/Shortcuts.h"
#include "engine/discs/DvdOpening.h"
#include "platform/disc/DvdNavigator.h"
#include "skin/window/WindowMouse.h"

#include <QMouseEvent>

TDvdControls::TDvdControls(TPlayer& player)
    : TPlayerListener(player.Listeners)
    , player(player)
{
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
    const bool begins = disc ? !place.HasBegun : player.Now.IsOpening && MayBeDvd(player.Now.FileName);
    if (keys == EnterKey && begins)
        return true;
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

bool TDvdControls::TakeMouse(const QMouseEvent& mouse)
{
    const auto disc = FindDvd(player);
    const QSize stored = player.Now.PictureSize;
    const QPoint at = mouse.position().toPoint();
    if (!disc || stored.isEmpty() || !picture.contains(at))
        return false;
    const QPoint point((at.x() - picture.x()) * stored.width() / picture.width(),
        (at.y() - picture.y()) * stored.height() / picture.height());
    if (!disc->HasButtonAt(point))
        return false;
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
        if (disc && direction >= IDvdControl::Up && direction <= IDvdControl::Right)
            disc->MoveButton(IDvdControl::Direction(direction));
        return 0;
    });
    commands.AddQuery(PressButtonQuery, [this](int) {
        if (const auto disc = FindDvd(player))
            disc->PressButton();
        return 0;
    });
    commands.AddQuery(ButtonQuery, [this](int) {
        const auto disc = FindDvd(player);
        return disc ? disc->Place().Button : -1;
    });
}
