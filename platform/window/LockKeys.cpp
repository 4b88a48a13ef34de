/*
 * Looks up the keyboard's indicator by its name; without a connection or such an indicator, the
 * answer is false.
 */
#include "platform/window/LockKeys.h"

#include "platform/window/X11.h"

#include <X11/XKBlib.h>

bool IsScrollLockOn()
{
    Display* server = ServerConnection();
    Bool isOn = False;
    return server
        && XkbGetNamedIndicator(server, XInternAtom(server, "Scroll Lock", False), nullptr, &isOn, nullptr, nullptr)
        && isOn;
}
