#include "core/Browser.h"

#include "platform/text/FileName.h"

#include <QDeadlineTimer>
#include <QProcess>
#include <QUrl>

#include <unistd.h>

namespace {

// Some desktops wait until the browser is closed again; how that ends is no longer our matter.
constexpr std::chrono::seconds findsAProgramWithin(20);

void Open(const QString& address, const std::function<void()>& otherwise)
{
    auto* opener = new QProcess; // left alone when the player ends first: what it opened stays open
    opener->setStandardInputFile(QProcess::nullDevice());
    opener->setStandardOutputFile(QProcess::nullDevice());
    opener->setStandardErrorFile(QProcess::nullDevice());
    opener->setProcessEnvironment(DesktopEnvironment);
    opener->setChildProcessModifier([] { setsid(); });

    const QDeadlineTimer deadline(findsAProgramWithin);
    QObject::connect(opener, &QProcess::finished, opener, [=](int code) {
        opener->deleteLater();
        if (code != 0 && !deadline.hasExpired())
            otherwise();
    });
    QObject::connect(opener, &QProcess::errorOccurred, opener, [=](QProcess::ProcessError error) {
        if (error != QProcess::FailedToStart) // else it finishes too
            return;
        opener->deleteLater();
        otherwise();
    });
    opener->start("xdg-open", { address });
}

std::function<void()> Tell(const QString& name)
{
    return [name] {
        if (NothingOpens)
            NothingOpens(name);
    };
}

} // namespace

bool IsRealAddress(const QString& address)
{
    const QString host = QUrl(address).host();
    return !host.isEmpty() && !host.endsWith(u".example");
}

bool OpenUrlInBrowser(const QString& address)
{
    const QUrl url(address, QUrl::StrictMode);
    if (!url.isValid() || url.host().isEmpty() || (url.scheme() != "http" && url.scheme() != "https"))
        return false;
    Open(QString::fromLatin1(url.toEncoded()), Tell(address));
    return true;
}

void OpenOnDesktop(const QString& path, std::function<void()> otherwise)
{
    if (!otherwise)
        otherwise = Tell(path);
    if (path.startsWith(u'/'))
        Open(AddressOfFile(path), otherwise);
    else
        otherwise();
}
