#include "skin/controls/SkinWebControl.h"

#include "core/Browser.h"
#include "platform/text/CodePage.h"

#include <QBuffer>
#include <QImageReader>
#include <QTextFrame>

#include <algorithm>

namespace {

constexpr qsizetype longestPage = 8 << 10; // characters
constexpr int64_t mostPixels = 16 << 20;   // of a page's pictures

bool IsModest(const QVariant& property)
{
    constexpr double most = 4096; // pixels, columns and whatever else is counted
    if (property.typeId() == QMetaType::QVariantList)
        return std::ranges::all_of(property.toList(), IsModest);
    const bool isNumber = property.typeId() == QMetaType::Int || property.typeId() == QMetaType::Double;
    const double number = property.canConvert<QTextLength>() ? property.value<QTextLength>().rawValue()
        : isNumber                                           ? property.toDouble()
                                                             : 0;
    return std::abs(number) <= most;
}

int Depth(const QTextFrame& frame)
{
    int deepest = 0;
    for (const QTextFrame* child : frame.childFrames())
        deepest = std::max(deepest, Depth(*child));
    return deepest + 1;
}

// The toolkit believes every number, and lays out a page in a time that doubles with each table inside another.
bool CanBeShown(const QString& page, QTextBrowser& browser)
{
    constexpr int mostTables = 12, deepest = 4;
    if (page.size() > longestPage || page.count(u"<table", Qt::CaseInsensitive) > mostTables)
        return false;
    QTextDocument trial(&browser); // which finds its files; it is never laid out
    trial.setHtml(page);
    return Depth(*trial.rootFrame()) <= deepest && std::ranges::all_of(trial.allFormats(), [](const auto& format) {
        return std::ranges::all_of(format.properties(), IsModest);
    });
}

} // namespace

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

bool TSkinWebControl::Open(const QString& address)
{
    QString page;
    if (const auto file = find(address))
        page = TextFromFile(*file);
    else if (address.startsWith(u"http", Qt::CaseInsensitive))
        page = QStringLiteral("<a href=\"%1\">%1</a>").arg(address.toHtmlEscaped());
    else
        return true;
    const bool canBeShown = CanBeShown(page, *this);
    pixelsLeft = mostPixels;
    setHtml(canBeShown ? page : QString());
    return canBeShown;
}

// An empty answer, for without one the toolkit would open any file of that name.
QVariant TSkinWebControl::loadResource(int type, const QUrl& name)
{
    QByteArray file = find(name.path()).value_or(QByteArray());
    if (type == QTextDocument::ImageResource) {
        QBuffer buffer(&file);
        const QSize size = QImageReader(&buffer).size();
        const int64_t pixels = int64_t(size.width()) * size.height();
        if (size.isEmpty() || pixels > pixelsLeft)
            return QByteArray();
        pixelsLeft -= pixels;
    }
    return type == QTextDocument::ImageResource || file.size() <= longestPage ? file : QByteArray();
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
