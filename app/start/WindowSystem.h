// Pictures, gluing and hot keys need an X server, so on a Wayland desktop the toolkit is asked for XWayland.
// It is asked by arguments, since programs that the player starts would inherit a variable.
#pragma once

#include <QByteArray>

#include <memory>

struct xcb_connection_t;

// A skin counts in the screen's own pixels, and so does a film: the toolkit scales neither. How large the desktop wants
// programs to be, letters say, and a skin follows them. Before other threads read the environment.
void ScaleOnlyLetters();

class TWindowSystem {
public:
    TWindowSystem(); // before the toolkit starts

    QByteArray Platform;       // for its "-platform"; empty: its own choice, or the one that QT_QPA_PLATFORM names
    bool LacksXServer = false; // the toolkit would abort; `Platform` is then only good for saying so

private:
    // Held, since some servers end with their last client, or begin anew.
    std::unique_ptr<xcb_connection_t, void (*)(xcb_connection_t*)> server;
};
