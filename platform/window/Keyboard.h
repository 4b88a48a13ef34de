// Keys whatever the layout is, keys that work from other programs' windows, and input that nobody made by hand.
#pragma once

#include <QKeyCombination>
#include <QPoint>

#include <functional>
#include <memory>
#include <vector>

class QKeyEvent;

// A key with a sign is the letter or the sign of the US keyboard that it has without Shift, else what the US layout has
// in its place; the digit row is digits. With AltGr it is the sign that it types: "[" on a German 8.
QKeyCombination PlainKeyOf(const QKeyEvent& event);

// Plain keys, taken from the whole screen for as long as it lives. One that another program holds is left to it.
class HotKeys {
public:
    HotKeys(const std::vector<QKeyCombination>& keys, std::function<void(size_t index)> pressed);
    ~HotKeys();

    bool HasAll() const { return hasAll; } // false: another program holds one

private:
    struct Grab;
    std::unique_ptr<Grab> grab;
    bool hasAll = true;
};

// For whichever window has the keys or the mouse. What is pressed is released too.
void SimulateKey(QKeyCombination key); // without its modifiers
void SimulateMove(QPoint by);
void SimulateClicks(Qt::MouseButton button, int count);
