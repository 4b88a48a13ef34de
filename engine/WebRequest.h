// engine/WebRequest.h
// A request to a web server with what all of them share: where it may lead, how long it waits, and whom it trusts.
#pragma once

#include <QString>

#include <curl/curl.h>
#include <memory>

using TWebRequest = std::unique_ptr<CURL, void (*)(CURL*)>;

// Null: there is no memory. The progress function is asked, once there is one.
TWebRequest MakeWebRequest(const QString& url);
