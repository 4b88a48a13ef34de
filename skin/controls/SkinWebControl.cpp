#include "skin/controls/SkinWebControl.h"

#include "core/Browser.h"
#include "platform/text/CodePage.h"
#include "skin/package/SkinPackage.h"

TSkinWebControl::TSkinWebControl(QWidget& parent, const TSkinPackage& package)
    : QTextBrowser(&parent)
    , package(package)
{
    setOpenLinks(true);
    setFrameShape(QFrame::NoFrame);
}

void TSkinWebControl::Open(const QString& address)
{
    if (const auto page = package.Find(address))
        setHtml(TextFromFile(*page));
    else if (address.startsWith(u"http", Qt::CaseInsensitive))
        setHtml(QStringLiteral("<a href=\"%1\">%1</a>").arg(address.toHtmlEscaped()));
}

QVariant TSkinWebControl::loadResource(int, const QUrl& name)
{
    const auto bytes = package.Find(name.path());
    return bytes ? QVariant(*bytes) : QVariant();
}

void TSkinWebControl::doSetSource(const QUrl& name, QTextDocument::ResourceType)
{
    if (name.scheme().isEmpty())
        Open(name.path());
    else if (name.scheme() == u"vtl" && OnMediaLink)
        OnMediaLink(name.toString().sliced(4));
    else
        OpenUrlInBrowser(name.toString()); // http and https only
}
