#include "platform/window/Keyboard.h"

#include "platform/threads/Post.h"

#include <QAbstractNativeEventFilter>
#include <QKeyEvent>
#include <QSocketNotifier>

#include <map>

#include "platform/window/X11.h"

#include <X11/XF86keysym.h>
#include <X11/XKBlib.h>
#include <X11/extensions/XKBproto.h>
#include <X11/extensions/XTest.h>
#include <X11/keysym.h>

namespace {

// The signs stand by key code, from the digit 1 on; a blank where a key has none.
constexpr int firstSignCode = 10;
constexpr std::string_view usLayout = "1234567890-=  QWERTYUIOP[]  ASDFGHJKL;'` \\ZXCVBNM,./";

// The keys as they are now; the library's own copy doesn't hear of another layout.
class Layout {
public:
    explicit Layout(Display* display)
        : server(display)
        , map(XkbGetMap(display, XkbKeySymsMask, XkbUseCoreKbd))
    {
        XkbStateRec state {};
        XkbGetState(display, XkbUseCoreKbd, &state);
        group = state.group;
    }
    ~Layout() { XkbFreeKeyboard(map, 0, True); }
    Layout(const Layout&) = delete;

    void Choose(int newGroup) { group = newGroup; } // of several layouts between which a person switches

    int SignOf(int code) const // 0: it has none
    {
        const size_t place = size_t(code - firstSignCode);
        const char inItsPlace = place < usLayout.size() && usLayout[place] != ' ' ? usLayout[place] : 0;
        const KeySym own = SymbolOf(code, 0);
        const char sign = own > ' ' && own < 128 ? char(QChar::toUpper(char32_t(own))) : 0;
        if (!map) // as with old servers of remote desktops, which number their keys in an order of their own
            return sign;
        const bool isDigitRow = inItsPlace >= '0' && inItsPlace <= '9';
        return !isDigitRow && usLayout.find(sign) != usLayout.npos ? sign : inItsPlace;
    }

    int CodeOf(QKeyCombination key) const // 0: the keyboard doesn't have it
    {
        const KeySym symbol = NamedSymbol(key);
        int standIn = 0; // it only stands where the US layout has that sign
        for (int code = map ? map->min_key_code : 1; map && code <= map->max_key_code; code++) {
            if (symbol ? SymbolOf(code, 0) == symbol || SymbolOf(code, 1) == symbol
                       : SignOf(code) == key.key() && SymbolOf(code, 0) == QChar::toLower(char32_t(key.key())))
                return code;
            if (!symbol && !standIn && SignOf(code) == key.key())
                standIn = code;
        }
        return standIn;
    }

private:
    KeySym SymbolOf(int code, int level) const
    {
        if (!map) {
            XKeyEvent pressed {};
            pressed.display = server;
            pressed.keycode = unsigned(code);
            return XLookupKeysym(&pressed, level);
        }
        if (code < map->min_key_code || code > map->max_key_code || XkbKeyNumGroups(map, code) == 0
            || level >= XkbKeyGroupsWidth(map, code))
            return NoSymbol;
        return XkbKeySymEntry(map, code, level, group % XkbKeyNumGroups(map, code));
    }

    static KeySym NamedSymbol(QKeyCombination key) // none for letters, digits and signs
    {
        static const std::map<int, KeySym> named = { { Qt::Key_Backspace, XK_BackSpace }, { Qt::Key_Tab, XK_Tab },
            { Qt::Key_Return, XK_Return }, { Qt::Key_Pause, XK_Pause }, { Qt::Key_CapsLock, XK_Caps_Lock },
            { Qt::Key_Hangul_Hanja, XK_Hangul_Hanja }, { Qt::Key_Escape, XK_Escape }, { Qt::Key_Space, XK_space },
            { Qt::Key_PageUp, XK_Prior }, { Qt::Key_PageDown, XK_Next }, { Qt::Key_End, XK_End },
            { Qt::Key_Home, XK_Home }, { Qt::Key_Left, XK_Left }, { Qt::Key_Up, XK_Up }, { Qt::Key_Right, XK_Right },
            { Qt::Key_Down, XK_Down }, { Qt::Key_Insert, XK_Insert }, { Qt::Key_Delete, XK_Delete },
            { Qt::Key_Menu, XK_Menu }, { Qt::Key_ScrollLock, XK_Scroll_Lock }, { Qt::Key_Back, XF86XK_Back },
            { Qt::Key_Forward, XF86XK_Forward }, { Qt::Key_VolumeMute, XF86XK_AudioMute },
            { Qt::Key_VolumeDown, XF86XK_AudioLowerVolume }, { Qt::Key_VolumeUp, XF86XK_AudioRaiseVolume },
            { Qt::Key_MediaNext, XF86XK_AudioNext }, { Qt::Key_MediaPrevious, XF86XK_AudioPrev },
            { Qt::Key_MediaStop, XF86XK_AudioStop }, { Qt::Key_MediaPlay, XF86XK_AudioPlay } };
        if (key.keyboardModifiers().testFlag(Qt::KeypadModifier))
            return KeySym(XK_KP_0 + key.key() - '0'); // the signs stand before the digits, as in ASCII
        if (key.key() >= Qt::Key_F1 && key.key() <= Qt::Key_F35)
            return KeySym(XK_F1 + key.key() - Qt::Key_F1);
        const auto found = named.find(key.key());
        return found == named.end() ? NoSymbol : found->second;
    }

    Display* server;
    XkbDescPtr map;
    int group = 0;
};

// The toolkit's connection hears when the keys change, also because somebody types on another keyboard. To ask for each
// letter would mean to wait for all the pictures that are on their way over a slow line.
class KnownLayout : QAbstractNativeEventFilter {
public:
    explicit KnownLayout(Display* server)
        : server(server)
    {
        XkbQueryExtension(server, nullptr, &keyboardNews, nullptr, nullptr, nullptr);
        qApp->installNativeEventFilter(this);
    }

    Layout& Now() { return layout ? *layout : layout.emplace(server); }

private:
    bool nativeEventFilter(const QByteArray&, void* message, qintptr*) override
    {
        const auto* news = static_cast<const xkbAnyEvent*>(message);
        if (news->type == MappingNotify
            || (news->type == keyboardNews && (news->xkbType == XkbNewKeyboardNotify || news->xkbType == XkbMapNotify)))
            layout.reset();
        return false;
    }

    Display* server;
    int keyboardNews = 0; // the server's number for them
    std::optional<Layout> layout;
};

using Connection = std::unique_ptr<Display, decltype(&XCloseDisplay)>; // closing it sends what waits

Connection Connect() { return { XOpenDisplay(nullptr), XCloseDisplay }; }

unsigned MaskOf(Qt::KeyboardModifiers held)
{
    return (held.testFlag(Qt::ShiftModifier) ? ShiftMask : 0) | (held.testFlag(Qt::ControlModifier) ? ControlMask : 0)
        | (held.testFlag(Qt::AltModifier) ? Mod1Mask : 0);
}

} // namespace

QKeyCombination PlainKeyOf(const QKeyEvent& event)
{
    Display* display = ServerConnection();
    const int key = event.key();
    const bool hasName = key == Qt::Key_Space || (key >= Qt::Key_Escape && key < Qt::Key_Dead_Grave)
        || (key > Qt::Key_Dead_Longsolidusoverlay && key != Qt::Key_unknown);
    const bool isThirdSign =
        event.nativeModifiers() & Mod5Mask && key < 128 && usLayout.find(char(key)) != usLayout.npos;
    if (!display || hasName || isThirdSign || !event.nativeScanCode() || event.modifiers().testFlag(Qt::KeypadModifier))
        return event.keyCombination();
    static KnownLayout known(display);
    Layout& layout = known.Now();
    layout.Choose(XkbGroupForCoreState(event.nativeModifiers()));
    return QKeyCombination(event.modifiers(), Qt::Key(layout.SignOf(int(event.nativeScanCode()))));
}

// ---- hot keys -------------------------------------------------------------------------------------

// A connection of their own: the keys come here and nowhere else, and closing it lets them go.
struct HotKeys::Grab {
    Connection Server = Connect();
    std::vector<std::pair<unsigned, unsigned>> Keys; // code and mask
    std::unique_ptr<QSocketNotifier> News;
};

HotKeys::HotKeys(const std::vector<QKeyCombination>& keys, std::function<void(size_t)> pressed)
    : grab(std::make_unique<Grab>())
{
    Display* display = grab->Server.get();
    if (!display)
        return;
    constexpr unsigned capsLock = LockMask, numLock = Mod2Mask;
    const Layout layout(display);
    static bool isRefused;
    isRefused = false;
    const auto onError = XSetErrorHandler([](Display*, XErrorEvent*) { return int(isRefused = true); });
    for (const QKeyCombination key : keys) {
        const auto [code, mask] = grab->Keys.emplace_back(layout.CodeOf(key), MaskOf(key.keyboardModifiers()));
        for (const unsigned locks : { 0u, capsLock, numLock, capsLock | numLock }) {
            if (code != AnyKey)
                XGrabKey(
                    display, int(code), mask | locks, DefaultRootWindow(display), False, GrabModeAsync, GrabModeAsync);
        }
    }
    XSync(display, False);
    XSetErrorHandler(onError);
    hasAll = !isRefused;

    grab->News = std::make_unique<QSocketNotifier>(ConnectionNumber(display), QSocketNotifier::Read);
    QObject::connect(grab->News.get(), &QSocketNotifier::activated, [this, display, pressed] {
        for (XEvent event; XPending(display);) {
            XNextEvent(display, &event);
            const std::pair key(event.xkey.keycode, event.xkey.state & (ShiftMask | ControlMask | Mod1Mask));
            const auto found = std::ranges::find(grab->Keys, key);
            if (event.type != KeyPress || found == grab->Keys.end())
                continue;
            // A menu that it opens needs the keyboard. Later: what it does may end these hot keys.
            XUngrabKeyboard(display, CurrentTime);
            XSync(display, False);
            Post(grab->News.get(), [pressed, index = size_t(found - grab->Keys.begin())] { pressed(index); });
        }
    });
}

HotKeys::~HotKeys() = default;

// ---- simulated input ------------------------------------------------------------------------------

void SimulateKey(QKeyCombination key)
{
    const Connection server = Connect();
    if (const int code = server ? Layout(server.get()).CodeOf(key) : 0) {
        for (const Bool isDown : { True, False })
            XTestFakeKeyEvent(server.get(), unsigned(code), isDown, CurrentTime);
    }
}

void SimulateMove(QPoint by)
{
    if (const Connection server = Connect())
        XTestFakeRelativeMotionEvent(server.get(), by.x(), by.y(), CurrentTime);
}

void SimulateClicks(Qt::MouseButton button, int count)
{
    const Connection server = Connect();
    const unsigned number = button == Qt::LeftButton ? Button1 : button == Qt::MiddleButton ? Button2 : Button3;
    for (int i = 0; server && i < 2 * count; i++)
        XTestFakeButtonEvent(server.get(), number, i % 2 == 0, CurrentTime);
}
