#include "skin/controls/SkinWebControl.h"

#include "core/Browser.h"
#include "platform/text/CodePage.h"

TSkinWebControl::TSkinWebControl(QWidget& parent, TFind find)
    : QTextBrowser(&parent)
    , find(std::move(find))
{
    setOpenLinks(true);
    setFocusPolicy(Qt::NoFocus);
    setContextMenuPolicy(Qt::NoContextMenu);
    setFrameShape(QFrame::NoFrame);

    // A page that names only some of its colours counts on a browser's for the rest, not on the dialogs' dark look.
    QPalette paper = palette();
    paper.setColor(QPalette::Base, Qt::white);
    paper.setColor(QPalette::Text, Qt::black);
    setPalette(paper);
    document()->setDefaultStyleSheet("a { color: blue }"); // links take the application's palette
}

void TSkinWebControl::Open(const QString& address)
{
    if (const auto page = find(address))
        setHtml(TextFromFile(*page));
    else if (address.startsWith(u"http", Qt::CaseInsensitive))
        setHtml(QStringLiteral("<a href=\"%1\">%1</a>").arg(address.toHtmlEscaped()));
}

QVariant TSkinWebControl::loadResource(int, const QUrl& name)
{
    return find(name.path()).value_or(QByteArray()); // without an answer, the toolkit would open any file of that name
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

bool TSkinWebControl::IsOnLink(const QMouseEvent& event) const
{
    return event.button() == Qt::LeftButton && !anchorAt(event.position().toPoint()).isEmpty();
}

void TSkinWebControl::mousePressEvent(QMouseEvent* event)
{
    IsOnLink(*event) ? QTextBrowser::mousePressEvent(event) : event->ignore();
}

void TSkinWebControl::mouseReleaseEvent(QMouseEvent* event)
{
    IsOnLink(*event) ? QTextBrowser::mouseReleaseEvent(event) : event->ignore();
}
