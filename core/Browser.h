// What the desktop opens for the player, with the program that it has for it. For the interface thread.
#pragma once

#include <QProcessEnvironment>
#include <QString>

#include <functional>

// False for an address that only stands in for one, on a host that ends in ".example". Nothing is sent there.
bool IsRealAddress(const QString& address);

// A page in the user's browser. False for an address that isn't http or https.
bool OpenUrlInBrowser(const QString& address);

// A file or a folder. Where nothing opens it, `otherwise` is called in place of NothingOpens.
void OpenOnDesktop(const QString& path, std::function<void()> otherwise = {});

// Tells the person; the desktop may find out only after some seconds.
inline std::function<void(const QString& name)> NothingOpens;

// What the desktop's programs are started with: not all that the player was told is good for them.
inline QProcessEnvironment DesktopEnvironment { QProcessEnvironment::InheritFromParent };
