// Another resolution for one monitor, for as long as this lives. The server never puts the old one back by itself.
#pragma once

#include <QList>
#include <QSize>
#include <QString>

class DisplayMode {
public:
    struct Choice {
        QSize size;
        double rate = 0; // pictures in a second
    };
    static QList<Choice> ListFor(const QString& monitor); // by the name that QScreen gives it

    // A monitor or a mode that isn't there, or can't be set, leaves all as it is.
    DisplayMode(const QString& monitor, int index);
    ~DisplayMode();
    DisplayMode(const DisplayMode&) = delete;
    DisplayMode& operator=(const DisplayMode&) = delete;

private:
    const QString monitor;
    unsigned long before = 0; // the server's number of the old mode; 0: nothing was changed
};
