#include "platform/window/WheelTurns.h"

#include "platform/window/X11.h"

#include <X11/extensions/XI2.h>
#include <X11/extensions/XI2proto.h>

WheelTurns::WheelTurns()
{
    int firstEvent = 0, firstError = 0;
    Display* display = ServerConnection();
    if (display && XQueryExtension(display, "XInputExtension", &extension, &firstEvent, &firstError))
        qApp->installNativeEventFilter(this);
}

WheelTurns::~WheelTurns()
{
    if (qApp)
        qApp->removeNativeEventFilter(this);
}

// The toolkit does nothing else with this news. What was turned in other windows, it asks for when the mouse comes
// back.
bool WheelTurns::nativeEventFilter(const QByteArray&, void* message, qintptr*)
{
    const auto* news = static_cast<const xXIDeviceChangedEvent*>(message);
    return news->type == GenericEvent && news->extension == extension && news->evtype == XI_DeviceChanged
        && news->reason == XISlaveSwitch;
}
