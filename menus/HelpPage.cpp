#include "menus/HelpPage.h"

#include "core/Browser.h"
#include "core/texts/MessageTable.h"
#include "forms/tools/VerCheckForm.h"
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
    const auto unopened = std::make_shared<QString>();
    RunInBackground(
        [name = pageName.Text(), unopened] {
            const QString folder = IsPortable() ? UserFolder() : CacheHome() + "vantorel/", file = folder + "Help.html";
            const QString page = FindShipped("Help/" + name);
            const auto markdown = ReadFile(page);
            const bool isWritten = markdown && MakeFolders(folder) && WriteFile(file, PageOf(*markdown).toUtf8());
            if (!isWritten || !OpenOnDesktop(file))
                *unopened = page;
        },
        [unopened] {
            if (!unopened->isEmpty())
                WideShowMessage(notShown + u'\n' + *unopened);
        });
}
