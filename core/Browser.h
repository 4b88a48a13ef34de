// core/Browser.h
// The user's web browser.
#pragma once

#include <QString>

// False for an address that isn't http or https, and when there is no browser.
bool OpenUrlInBrowser(const QString& address);
