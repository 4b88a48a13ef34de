#include "platform/window/DisplayMode.h"

#include <QRect>

#include <memory>
#include <span>

#include "platform/window/X11.h"

#include <X11/extensions/Xrandr.h>

// https://www.x.org/releases/current/doc/randrproto/randrproto.txt

namespace {

template <class T> using Owned = std::unique_ptr<T, void (*)(T*)>;

// A monitor that is switched on, as the server sees it at this moment.
class Monitor {
public:
    explicit Monitor(const QString& name)
    {
        int firstEvent = 0, firstError = 0;
        if (!display || !XRRQueryExtension(display, &firstEvent, &firstError))
            return;
        resources.reset(XRRGetScreenResourcesCurrent(display, DefaultRootWindow(display)));
        for (int i = 0; resources && !crtc && i < resources->noutput; i++) {
            output.reset(XRRGetOutputInfo(display, resources.get(), resources->outputs[i]));
            if (output && output->crtc && name == QLatin1String(output->name))
                crtc.reset(XRRGetCrtcInfo(display, resources.get(), output->crtc));
        }
    }

    RRMode Mode() const { return crtc ? crtc->mode : 0; }
    std::span<const RRMode> Modes() const
    {
        return { crtc ? output->modes : nullptr, size_t(crtc ? output->nmode : 0) };
    }

    const XRRModeInfo* Describe(RRMode mode) const
    {
        for (int i = 0; crtc && i < resources->nmode; i++) {
            if (resources->modes[i].id == mode)
                return &resources->modes[i];
        }
        return nullptr;
    }

    // The screen must hold every monitor at all times, and is as small as that allows afterwards.
    bool Set(RRMode mode)
    {
        const XRRModeInfo* info = Describe(mode);
        if (!info)
            return false;
        QSize size(int(info->width), int(info->height));
        if (crtc->rotation & (RR_Rotate_90 | RR_Rotate_270))
            size.transpose();
        const QSize before = ScreenAround({ int(crtc->width), int(crtc->height) }), after = ScreenAround(size);

        XGrabServer(display); // others see one change
        ResizeScreen(before.expandedTo(after));
        const bool isSet = XRRSetCrtcConfig(display, resources.get(), output->crtc, CurrentTime, crtc->x, crtc->y, mode,
                               crtc->rotation, crtc->outputs, crtc->noutput)
            == RRSetConfigSuccess;
        ResizeScreen(isSet ? after : before);
        XUngrabServer(display);
        XSync(display, False);
        return isSet;
    }

private:
    QSize ScreenAround(QSize own) const
    {
        QSize screen = own + QSize(crtc->x, crtc->y);
        for (const RRCrtc id : std::span(resources->crtcs, size_t(resources->ncrtc))) {
            const Owned<XRRCrtcInfo> other(XRRGetCrtcInfo(display, resources.get(), id), XRRFreeCrtcInfo);
            if (id != output->crtc && other && other->mode)
                screen = screen.expandedTo({ other->x + int(other->width), other->y + int(other->height) });
        }
        return screen;
    }

    void ResizeScreen(QSize size) const
    {
        const int screen = DefaultScreen(display);
        const double millimetres =
            double(DisplayHeightMM(display, screen)) / DisplayHeight(display, screen); // a pixel's
        XRRSetScreenSize(display, DefaultRootWindow(display), size.width(), size.height(),
            qRound(size.width() * millimetres), qRound(size.height() * millimetres));
    }

    Display* const display = ServerConnection();
    Owned<XRRScreenResources> resources { nullptr, XRRFreeScreenResources };
    Owned<XRROutputInfo> output { nullptr, XRRFreeOutputInfo };
    Owned<XRRCrtcInfo> crtc { nullptr, XRRFreeCrtcInfo };
};

} // namespace

QList<DisplayMode::Choice> DisplayMode::ListFor(const QString& name)
{
    const Monitor monitor(name);
    QList<Choice> choices;
    for (const RRMode mode : monitor.Modes()) {
        Choice& choice = choices.emplaceBack();
        if (const XRRModeInfo* info = monitor.Describe(mode)) {
            const double dots = double(info->hTotal) * info->vTotal;
            choice = { { int(info->width), int(info->height) }, dots > 0 ? double(info->dotClock) / dots : 0 };
        }
    }
    return choices;
}

DisplayMode::DisplayMode(const QString& name, int index)
    : monitor(name)
{
    Monitor chosen(name);
    const auto modes = chosen.Modes();
    if (size_t(index) < modes.size() && modes[size_t(index)] != chosen.Mode() && chosen.Set(modes[size_t(index)]))
        before = chosen.Mode();
}

DisplayMode::~DisplayMode()
{
    if (before)
        Monitor(monitor).Set(before);
}
