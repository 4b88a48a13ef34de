#include "core/Browser.h"

#include <QProcess>
#include <QUrl>

bool OpenUrlInBrowser(const QString& address)
{
    const QUrl url(address, QUrl::StrictMode);
    if (!url.isValid() || url.host().isEmpty() || (url.scheme() != "http" && url.scheme() != "https"))
        return false;
    return QProcess::startDetached("xdg-open", { QString::fromLatin1(url.toEncoded()) });
}
