#include "commands/ShortCut.h"

#include "platform/window/Keyboard.h"

#include <QCoreApplication>
#include <QKeyEvent>

#include <vector>

namespace {

struct TKey {
    TShortCut Number;
    QString Name; // a key's first row gives its name; the others are read too
    int QtKey;
    bool IsOnKeypad = false;
};

const std::vector<TKey>& Keys()
{
    static const std::vector<TKey> all = [] {
        std::vector<TKey> keys = {
            { 8, "BkSp", Qt::Key_Backspace },
            { 8, "Backspace", Qt::Key_Backspace },
            { 9, "Tab", Qt::Key_Tab },
            { 9, "Tab", Qt::Key_Backtab },
            { EnterKey, "Enter", Qt::Key_Return },
            { EnterKey, "Return", Qt::Key_Enter },
            { 19, "Pause", Qt::Key_Pause },
            { 20, "Caps Lock", Qt::Key_CapsLock },
            { 25, "Hanja", Qt::Key_Hangul_Hanja },
            { EscKey, "Esc", Qt::Key_Escape },
            { 32, "Space", Qt::Key_Space },
            { 33, "PgUp", Qt::Key_PageUp },
            { 34, "PgDn", Qt::Key_PageDown },
            { 35, "End", Qt::Key_End },
            { 36, "Home", Qt::Key_Home },
            { 37, "Left", Qt::Key_Left },
            { 38, "Up", Qt::Key_Up },
            { 39, "Right", Qt::Key_Right },
            { 40, "Down", Qt::Key_Down },
            { 45, "Ins", Qt::Key_Insert },
            { 45, "Insert", Qt::Key_Insert },
            { 46, "Del", Qt::Key_Delete },
            { 46, "Delete", Qt::Key_Delete },
            { MenuKey, "Menu", Qt::Key_Menu },
            { 106, "Num *", '*', true },
            { 107, "Num +", '+', true },
            { 109, "Num -", '-', true },
            { 110, "Num .", '.', true },
            { 110, "Num Del", ',', true },
            { NumSlashKey, "Num /", '/', true },
            { 145, "Scroll Lock", Qt::Key_ScrollLock },
            { BrowserBackKey, "Browser Back", Qt::Key_Back },
            { BrowserForwardKey, "Browser Forward", Qt::Key_Forward },
            { 173, "Mute", Qt::Key_VolumeMute },
            { 174, "Volume Down", Qt::Key_VolumeDown },
            { 175, "Volume Up", Qt::Key_VolumeUp },
            { 176, "Media Next", Qt::Key_MediaNext },
            { 177, "Media Previous", Qt::Key_MediaPrevious },
            { 178, "Media Stop", Qt::Key_MediaStop },
            { 179, "Media Play", Qt::Key_MediaPlay },
            { 179, "Media Play", Qt::Key_MediaPause },
            { 179, "Media Play", Qt::Key_MediaTogglePlayPause },
            { 186, ";", ';' },
            { 187, "=", '=' },
            { 188, ",", ',' },
            { 189, "-", '-' },
            { 190, ".", '.' },
            { SlashKey, "/", '/' },
            { 192, "`", '`' },
            { 219, "[", '[' },
            { 220, "\\", '\\' },
            { 221, "]", ']' },
            { 222, "'", '\'' },
        };
        for (int digit = 0; digit < 10; digit++) {
            keys.push_back({ '0' + digit, QString::number(digit), '0' + digit });
            keys.push_back({ 96 + digit, "Num " + QString::number(digit), '0' + digit, true });
        }
        for (char letter = 'A'; letter <= 'Z'; letter++)
            keys.push_back({ letter, QChar(letter), letter });
        for (int i = 0; i < 24; i++)
            keys.push_back({ 112 + i, 'F' + QString::number(i + 1), Qt::Key_F1 + i });
        return keys;
    }();
    return all;
}

struct TModifier {
    TShortCut Bit;
    QStringView Prefix;
    Qt::KeyboardModifier Held;
};
constexpr TModifier modifiers[] = {
    { WithCtrl, u"Ctrl+", Qt::ControlModifier },
    { WithShift, u"Shift+", Qt::ShiftModifier },
    { WithAlt, u"Alt+", Qt::AltModifier },
};

TShortCut NumberOf(int qtKey, bool isOnKeypad)
{
    for (const TKey& key : Keys()) {
        if (key.QtKey == qtKey && key.IsOnKeypad == isOnKeypad)
            return key.Number;
    }
    return isOnKeypad ? NumberOf(qtKey, false) : 0;
}

// In whichever window: the first of two events may still have been for a dialog.
class TKeyWatch : public QObject {
public:
    static inline bool IsHeld = false;
    static inline int Typed = 0;

    explicit TKeyWatch(QObject* application)
        : QObject(application)
    {
        application->installEventFilter(this);
    }

    // A key that is held is released and pressed again at one time. Qt knows that for a repetition, but not where the
    // second event comes a little later than the first. Who types fast lets go of another key at that time.
    static bool IsRepetition(const QKeyEvent& event)
    {
        return event.isAutoRepeat()
            || (event.timestamp() != 0 && event.timestamp() == lastRelease && event.key() == lastKey);
    }

    bool eventFilter(QObject*, QEvent* event) override
    {
        if (event->type() == QEvent::KeyPress) {
            IsHeld = IsRepetition(*static_cast<QKeyEvent*>(event));
            Typed = static_cast<QKeyEvent*>(event)->key();
        } else if (event->type() == QEvent::KeyRelease) {
            lastRelease = static_cast<QKeyEvent*>(event)->timestamp();
            lastKey = static_cast<QKeyEvent*>(event)->key();
            IsHeld = IsHeld && static_cast<QKeyEvent*>(event)->isAutoRepeat();
        }
        return false;
    }

private:
    static inline quint64 lastRelease = 0; // by the window system's clock, in ms
    static inline int lastKey = 0;         // that was released then
};

void WatchKeys() { new TKeyWatch(qApp); }
Q_COREAPP_STARTUP_FUNCTION(WatchKeys)

} // namespace

TShortCut TextToShortCut(QStringView text)
{
    text = text.trimmed();
    TShortCut held = 0;
    for (size_t round = 0; round < std::size(modifiers); round++) { // they stand in any order
        for (const TModifier& modifier : modifiers) {
            if (text.startsWith(modifier.Prefix, Qt::CaseInsensitive)) {
                text = text.sliced(modifier.Prefix.size());
                held |= modifier.Bit;
            }
        }
    }
    for (const TKey& key : Keys()) {
        if (key.Name.size() == text.size() && !key.Name.compare(text, Qt::CaseInsensitive))
            return held | key.Number;
    }
    return 0;
}

QString ShortCutToText(TShortCut shortCut)
{
    const auto key = std::ranges::find(Keys(), shortCut & KeyBits, &TKey::Number);
    if (key == Keys().end())
        return {};
    QString text;
    for (const TModifier& modifier : modifiers) {
        if (shortCut & modifier.Bit)
            text += modifier.Prefix;
    }
    return text + key->Name;
}

std::optional<QKeyCombination> CombinationOf(TShortCut shortCut)
{
    const auto key = std::ranges::find(Keys(), shortCut & KeyBits, &TKey::Number);
    if (key == Keys().end())
        return {};
    Qt::KeyboardModifiers held = key->IsOnKeypad ? Qt::KeypadModifier : Qt::NoModifier;
    for (const TModifier& modifier : modifiers)
        held.setFlag(modifier.Held, shortCut & modifier.Bit);
    return QKeyCombination(held, Qt::Key(key->QtKey));
}

bool IsKeyHeld() { return TKeyWatch::IsHeld; }

int TypedKey() { return TKeyWatch::Typed; }

TShortCut ShortCutOf(const QKeyEvent& event)
{
    TShortCut shortCut = NumberOf(PlainKeyOf(event).key(), event.modifiers().testFlag(Qt::KeypadModifier));
    if (!shortCut || event.modifiers().testFlag(Qt::MetaModifier))
        return 0;
    if ((shortCut == EscKey || shortCut == EnterKey) && TKeyWatch::IsRepetition(event))
        return 0; // who closes a dialog and holds the key a moment too long doesn't mean the window behind
    for (const TModifier& modifier : modifiers) {
        if (event.modifiers().testFlag(modifier.Held))
            shortCut |= modifier.Bit;
    }
    return shortCut;
}
