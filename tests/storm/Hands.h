// A mouse and a keyboard: what they do comes back from the screen, as a person's own does.
#pragma once

#include <QPoint>

#include <memory>
#include <vector>

class THands {
public:
    THands(); // once the program has a screen
    ~THands();

    enum TButton { Left = 1, Middle, Right, WheelUp, WheelDown, WheelLeft, WheelRight };
    void Click(QPoint at, TButton button, int times = 1);
    void Drag(QPoint from, QPoint to, TButton button);

    static constexpr int Escape = 9, V = 55, Shift = 50, Ctrl = 37, Alt = 64,
                         LastKey = 135; // as the server counts them
    void Press(int key, const std::vector<int>& held = {});

private:
    struct TConnection;
    std::unique_ptr<TConnection> connection;
};
