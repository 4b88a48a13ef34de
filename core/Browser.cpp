#include "core/Browser.h"

#include "platform/text/FileName.h"

#include <QProcess>
#include <QUrl>

bool OpenUrlInBrowser(const QString& address)
{
    const QUrl url(address, QUrl::StrictMode);
    if (!url.isValid() || url.host().isEmpty() || (url.scheme() != "http" && url.scheme() != "https"))
        return false;
    return QProcess::startDetached("xdg-open", { QString::fromLatin1(url.toEncoded()) });
}

bool OpenOnDesktop(const QString& path)
{
    const QByteArray address = "file://" + NativeName(path).toPercentEncoding("/");
    return path.startsWith(u'/') && QProcess::startDetached("xdg-open", { QString::fromLatin1(address) });
}
