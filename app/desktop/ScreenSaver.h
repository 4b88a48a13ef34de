// Keeps the screen lit while a film plays.
#pragma once

#include <QElapsedTimer>

#include <memory>
#include <optional>

class TScreenSaver {
public:
    ~TScreenSaver() { Prevent(false); }

    void Prevent(bool on); // as often as wanted

private:
    void AskDesktop(bool on);
    void ResetServer();

    bool isPrevented = false;
    QElapsedTimer sinceReset;
    std::shared_ptr<std::optional<uint>> cookie; // the desktop's, once it has answered
};
