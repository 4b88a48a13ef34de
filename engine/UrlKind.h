// What stands behind an address, from its first bytes: a list that leads on, a radio station, a film.
#pragma once

#include "filterbase/ServerAnswer.h"

#include <memory>
#include <stop_token>

struct TUrlKind {
    QString Url;       // another one, when a list led there
    QString Extension; // what it is to be read as: ".ASX", ".M3U", ".PLS"
    QByteArray Text;   // of a list

    bool UrlChecked = false;   // it answered
    bool UrlForbidden = false; // it wants a login, or not this visitor
    bool UrlWindowsMediaType = false;
    bool UrlIcyResponse = false;
    bool UrlIcyBitRate = false;
    bool UrlOggStream = false;
    bool UrlAsfStream = false;
    bool UrlAviStream = false;
    int64_t UrlContentLength = 0; // 0: unknown
    QString UrlUntrusted;         // the place that was left, since nobody vouches for its server's certificate

    std::shared_ptr<const TServerAnswer> Server; // the same for the sources; without an address: it didn't answer
};

// Asks the server, and follows up to five lists that hold nothing but another list's address. It blocks; `stop` frees
// it.
TUrlKind ExamineAddress(const QString& url, const QString& extension, std::stop_token stop = {});

// The first `atMost` bytes of a text, or the beginning of anything else; empty when there is no answer.
QByteArray FetchAddress(const QString& url, int64_t atMost, std::stop_token stop = {});

// A whole file, or why it isn't there.
struct TDownload {
    enum TFailure { None, NoAnswer, NotFound, Refused, Cut, TooLarge, Untrusted };

    TFailure Failure = None;
    QByteArray Bytes = {};
};
TDownload DownloadUrl(const QString& url, int64_t atMost, std::stop_token stop = {});

// The same stream always has the same name: "http://host;stream.nsv" becomes "http://host/;stream.nsv".
QString NormalizeNsvStreamUrl(QString url);
