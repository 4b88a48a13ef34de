/*
 * Makes desktop OpenGL 3.3 contexts through EGL, for an X11 window or with no surface at all. Both
 * factories only choose the display and leave the rest to Make; if that fails, the destructor
 * releases whatever had been created by then. Make leaves the context current on the calling
 * thread, and the later calls rely on that.
 */
#include "platform/gpu/GlContext.h"

#include "platform/text/Log.h"

#include <QDir>
#include <QGuiApplication>

#define EGL_NO_X11
#include <EGL/egl.h>
#include <EGL/eglext.h>
#define GL_GLEXT_PROTOTYPES
#include <GL/glcorearb.h>
#include <xcb/xcb.h>

#include <vector>

std::unique_ptr<GlContext> GlContext::ForWindow(uint32_t window)
{
    const auto* application = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
    if (!application)
        return nullptr;
    xcb_connection_t* const connection = application->connection();
    // The reply belongs to the caller and comes from malloc, hence the free. It is null when the
    // window doesn't exist; the visual then counts as 0 and there is no context.
    auto* const about =
        xcb_get_window_attributes_reply(connection, xcb_get_window_attributes(connection, window), nullptr);
    const uint32_t visual = about ? about->visual : 0;
    free(about);
    if (!visual)
        return nullptr;
    std::unique_ptr<GlContext> result(new GlContext);
    result->display = eglGetPlatformDisplay(EGL_PLATFORM_X11_KHR, application->display(), nullptr);
    return result->Make(window, visual) ? std::move(result) : nullptr;
}

std::unique_ptr<GlContext> GlContext::ForMemory()
{
    std::unique_ptr<GlContext> result(new GlContext);
    result->display = eglGetPlatformDisplay(EGL_PLATFORM_SURFACELESS_MESA, nullptr, nullptr);
    return result->Make(0, 0) ? std::move(result) : nullptr;
}

bool GlContext::Make(uint32_t window, uint32_t visual)
{
    if (!display || !eglInitialize(display, nullptr, nullptr) || !eglBindAPI(EGL_OPENGL_API))
        return false;
    // Without a window the surface type has to be given as 0, which every config meets: left out,
    // it would mean EGL_WINDOW_BIT.
    const EGLint wanted[] = { EGL_SURFACE_TYPE, window ? EGL_WINDOW_BIT : 0, EGL_RENDERABLE_TYPE, EGL_OPENGL_BIT,
        EGL_RED_SIZE, 8, EGL_GREEN_SIZE, 8, EGL_BLUE_SIZE, 8, EGL_NONE };
    EGLint count = 0;
    if (!eglChooseConfig(display, wanted, nullptr, 0, &count) || count == 0)
        return false;
    std::vector<EGLConfig> configs(size_t(count), nullptr);
    eglChooseConfig(display, wanted, configs.data(), count, &count);
    // A window surface needs a config with the window's own visual. eglChooseConfig ignores
    // EGL_NATIVE_VISUAL_ID, so it is compared here.
    const auto fits = [&](EGLConfig config) {
        EGLint its = 0;
        return !window || (eglGetConfigAttrib(display, config, EGL_NATIVE_VISUAL_ID, &its) && uint32_t(its) == visual);
    };
    const auto config = std::find_if(configs.begin(), configs.end(), fits);
    if (config == configs.end())
        return false;

    const EGLint version[] = { EGL_CONTEXT_MAJOR_VERSION, 3, EGL_CONTEXT_MINOR_VERSION, 3, EGL_NONE };
    context = eglCreateContext(display, *config, nullptr, version);
    if (window)
        surface = eglCreateWindowSurface(display, *config, EGLNativeWindowType(window), nullptr);
    if (!context || (window && !surface) || !eglMakeCurrent(display, surface, surface, context))
        return false;
    // The interval belongs to the surface that is current, so this has to follow eglMakeCurrent.
    // With 1, Swap shows at most one picture per refresh.
    if (surface)
        eglSwapInterval(display, 1);
    Log("OpenGL by ", reinterpret_cast<const char*>(glGetString(GL_RENDERER)));
    return true;
}

GlContext::~GlContext()
{
    // The display stays as it is: Qt may have opened the same.
    if (context) {
        // A context that is still current would only be marked for deletion, and its surface with
        // it.
        eglMakeCurrent(display, nullptr, nullptr, nullptr);
        eglDestroyContext(display, context);
    }
    if (surface)
        eglDestroySurface(display, surface);
}

bool GlContext::IsSoftware() const
{
    const QByteArray renderer = reinterpret_cast<const char*>(glGetString(GL_RENDERER));
    return renderer.contains("llvmpipe") || renderer.contains("softpipe") || renderer.contains("swrast");
}

void GlContext::Swap() { eglSwapBuffers(display, surface); }

bool HasGraphicsCard()
{
    // Looked up once per process. Device nodes are listed only with QDir::System.
    static const bool has =
        !QDir("/dev/dri").entryList({ "renderD*" }, QDir::System).isEmpty() || QFile::exists("/dev/nvidiactl");
    return has;
}
