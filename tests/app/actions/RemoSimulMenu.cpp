#include "tests/app/actions/Actions.h"

#include "tests/XServer.h"

static TDemand Inputs(const QString& input)
{
    return [input](TTrial&) -> TCheck {
        return [input, screen = std::make_shared<XServer>()] { return screen->Input() == input; };
    };
}

static const TActions actions("RemoSimulMenu", [] {
    return TActions::TTable {
        { "SimulMouseLeftMenu", Idle, Inputs("-12,0") },
        { "SimulMouseRightMenu", Idle, Inputs("12,0") },
        { "SimulMouseUpMenu", Idle, Inputs("0,-12") },
        { "SimulMouseDownMenu", Idle, Inputs("0,12") },
        { "SimulLeftClickMenu", Idle, Inputs("+1 -1") },
        { "SimulLeftDoubleMenu", Idle, Inputs("+1 -1 +1 -1") },
        { "SimulMiddleClickMenu", Idle, Inputs("+2 -2") },
        { "SimulMiddleDoubleMenu", Idle, Inputs("+2 -2 +2 -2") },
        { "SimulRightClickMenu", Idle, Inputs("+3 -3") },
        { "SimulRightDoubleMenu", Idle, Inputs("+3 -3 +3 -3") },
        { "SimulEnterMenu", Idle, Inputs("+Return -Return") },
        { "SimulEscMenu", Idle, Inputs("+Escape -Escape") },
        { "SimulKeyLeftMenu", Idle, Inputs("+Left -Left") },
        { "SimulKeyRightMenu", Idle, Inputs("+Right -Right") },
        { "SimulKeyUpMenu", Idle, Inputs("+Up -Up") },
        { "SimulKeyDownMenu", Idle, Inputs("+Down -Down") },
        { "SimulTabMenu", Idle, Inputs("+Tab -Tab") },
        { "SimulSpaceMenu", Idle, Inputs("+space -space") },
    };
});
