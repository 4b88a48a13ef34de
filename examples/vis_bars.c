/* Draws how strong each frequency is, as bars in a window of its own. It needs the X11 library:
 *
 *     cc -shared -fPIC -fvisibility=hidden -o vis_bars.so vis_bars.c -lX11 */
#include <vantorel/plugins.h>

#include <X11/Xlib.h>
#include <stdlib.h>

static VTLEmbedWindow frame = { .place = { 100, 100, 420, 300 } };
static Display* display; /* a connection of its own, since Init, Render and Quit have their own thread */
static Window window;
static GC brush;
static Atom closes;
static unsigned long colors[VTL_SKIN_COLORS];

static void ReadColors(void)
{
    uint32_t* skin = (uint32_t*)VTLSendMessage(VTL_USER, 0, 503);
    for (int i = 0; skin && i < VTL_SKIN_COLORS; i++)
        colors[i] = skin[i];
    free(skin);
}

static int Init(winampVisModule* self)
{
    (void)self;
    if (!VTLSendMessage(VTL_USER, (uintptr_t)&frame, 505) || !(display = XOpenDisplay(NULL)))
        return 1;
    ReadColors();
    XStoreName(display, frame.window, "Bars");
    window = XCreateSimpleWindow(display, frame.window, 0, 0, 300, 170, 0, 0, colors[VTL_SKIN_GROUND]);
    closes = XInternAtom(display, "WM_DELETE_WINDOW", False);
    XSetWMProtocols(display, window, &closes, 1);
    XSelectInput(display, window, StructureNotifyMask);
    brush = XCreateGC(display, window, 0, NULL);
    XMapWindow(display, window);
    XFlush(display);
    return 0;
}

static void Close(void)
{
    if (window)
        XDestroyWindow(display, window);
    window = 0;
    XFlush(display);
}

static int Render(winampVisModule* self)
{
    enum { bins = 512, perBar = 8, bars = bins / perBar };
    static int width = 300, height = 170;
    while (display && XPending(display)) {
        XEvent event;
        XNextEvent(display, &event);
        if (event.type == ConfigureNotify) {
            width = event.xconfigure.width;
            height = event.xconfigure.height;
        } else if (event.type == ClientMessage && (Atom)event.xclient.data.l[0] == closes) {
            Close();
        }
    }
    if (!window)
        return 0;
    for (int bar = 0; bar < bars; bar++) {
        int level = 0;
        for (int bin = bar * perBar; bin < (bar + 1) * perBar; bin++)
            level = self->spectrumData[0][bin] > level ? self->spectrumData[0][bin] : level;
        const int left = bar * width / bars, right = (bar + 1) * width / bars, high = level * height / 127;
        XSetForeground(display, brush, colors[VTL_SKIN_GROUND]);
        XFillRectangle(display, window, brush, left, 0, (unsigned)(right - left), (unsigned)(height - high));
        XSetForeground(display, brush, colors[VTL_SKIN_CHOSEN]);
        XFillRectangle(display, window, brush, left, height - high, (unsigned)(right - left), (unsigned)high);
    }
    XFlush(display);
    return 0;
}

static void Quit(winampVisModule* self)
{
    (void)self;
    if (!display)
        return;
    Close();
    XCloseDisplay(display);
    display = NULL;
}

static winampVisModule bars
    = { .description = "Bars", .spectrumChannels = 1, .Init = Init, .Render = Render, .Quit = Quit };

static winampVisModule* GetModule(int32_t index) { return index == 0 ? &bars : NULL; }

static winampVisHeader header = { .version = 0x101, .description = "Example bars", .getModule = GetModule };

winampVisHeader* winampVisGetHeader(void) { return &header; }
