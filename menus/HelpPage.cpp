#include "menus/HelpPage.h"

#include "core/Browser.h"
#include "core/texts/SharedTexts.h"
#include "platform/text/DesktopFolders.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"
#include "platform/threads/Background.h"
#include "widgets/MessageForm.h"

#include <QTextDocument>

namespace {

constexpr TMessage pageName { "HelpPageName", "using.ko.md" };
constexpr TMessage notShown { "HelpNotShownMsg", "도움말을 웹 브라우저로 열 수 없습니다. 이 파일에 있습니다:" };

constexpr const char* style = // a browser's own letters are large enough to read
    "<style>body { max-width: 60em; margin: 2em auto; padding: 0 1em; font: 12pt sans-serif !important }"
    "table { border-collapse: collapse } td { padding: 0.2em 0.6em }</style></head>";

QString PageOf(const QByteArray& markdown)
{
    QTextDocument page;
    page.setMarkdown(QString::fromUtf8(markdown));
    return page.toHtml().replace(QString("</head>"), QString(style));
}

} // namespace

void OpenHelpPage()
{
    if (const QString address = Texts::VTLHelpUrl; IsRealAddress(address)) {
        OpenUrlInBrowser(address);
        return;
    }
    const auto page = std::make_shared<QString>(), written = std::make_shared<QString>();
    RunInBackground(
        [name = pageName.Text(), page, written] {
            const QString folder = IsPortable() ? UserFolder() : CacheHome() + "vantorel/", file = folder + "Help.html";
            *page = FindShipped("Help/" + name);
            const auto markdown = ReadFile(*page);
            if (markdown && MakeFolders(folder) && WriteFile(file, PageOf(*markdown).toUtf8()))
                *written = file;
        },
        [page, written] { OpenOnDesktop(*written, [page] { WideShowMessage(notShown + u'\n' + *page); }); });
}
