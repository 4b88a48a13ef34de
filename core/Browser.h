// core/Browser.h
// The user's web browser.
#pragma once

#include <QString>

// False for an address that isn't http or https, and when there is no browser.
bool OpenUrlInBrowser(const QString& address);

// A file or a folder, with the program that the desktop has for it.
bool OpenOnDesktop(const QString& path);
