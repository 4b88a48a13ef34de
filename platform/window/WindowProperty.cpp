#include "platform/window/WindowProperty.h"

#include "platform/window/X11.h"

std::vector<unsigned long> WindowProperty(Display* server, unsigned long window, const char* name)
{
    constexpr long most = 4096;
    Atom type = 0;
    int bits = 0;
    unsigned long count = 0, left = 0;
    unsigned char* data = nullptr;
    XGetWindowProperty(server, window, XInternAtom(server, name, False), 0, most, False, AnyPropertyType, &type, &bits,
        &count, &left, &data);
    const auto* first = reinterpret_cast<const unsigned long*>(data);
    std::vector<unsigned long> numbers(first, first + (data && bits == 32 ? count : 0));
    XFree(data);
    return numbers;
}
