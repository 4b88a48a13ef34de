#include "forms/information/AboutForm.h"

#include "core/Browser.h"
#include "core/texts/SharedTexts.h"
#include "engine/Player.h"
#include "forms/information/AboutPictures.h"
#include "forms/information/ModuleReport.h"
#include "forms/information/ReportParts.h"
#include "forms/tools/VerCheckForm.h"
#include "widgets/Look.h"
#include "widgets/controls/CrawlingCredits.h"
#include "widgets/controls/PageControls.h"

#include <QGridLayout>
#include <QLabel>
#include <QPushButton>

namespace {

struct TSwitchHelp {
    const char *Name, *Switch, *Meaning;
};
constexpr TSwitchHelp switches[] = {
    { "File", "\"파일이나 드라이브\"", "열 파일, 폴더, 드라이브입니다.\n(와일드카드 *와 ?를 쓸 수 있습니다.)" },
    { "Sub", "/sub \"자막 파일\"", "자막 파일을 불러옵니다." },
    { "Dvd", "/dvd", "DVD를 재생합니다." },
    { "Wdm", "/wdm", "TV나 캡처 장치를 골라서 봅니다." },
    { "DefWdm", "/defwdm", "최근에 쓴 장치를 봅니다." },
    { "AnalWdm", "/analwdm", "카메라나 아날로그 TV를 봅니다." },
    { "HdtvWdm", "/hdtvwdm", "디지털 TV를 봅니다." },
    { "Cd", "/cd", "드라이브에 있는 CD를 재생합니다." },
    { "Close", "/close", "재생이 끝나면 프로그램을 종료합니다." },
    { "Shutdown", "/shutdown", "재생이 끝나면 시스템을 종료합니다." },
    { "FullScreen", "/fullscreen", "전체 화면으로 재생합니다." },
    { "Desktop", "/desktop", "바탕 화면의 배경으로 재생합니다." },
    { "Start", "/start \"ms\"", "이 위치(밀리초)부터 재생합니다." },
    { "SkinIni", "/skinini \"skin.ini\"", "이 스킨 파일로 시작합니다." },
};

constexpr auto licence =
    "The Vantorel\n\n이 프로그램은 자유 소프트웨어입니다.\n\nGNU 일반 공중 사용 허가서 버전 3 이상에 따라\n"
    "누구나 쓰고, 고치고, 나눌 수 있습니다.\n\n어떠한 보증도 하지 않습니다.\n\n"
    "허가서 전문은 LICENSE 파일에 있습니다.";
constexpr auto thanks =
    "이 라이브러리들을 만든 분들께 감사드립니다.\n\nFFmpeg\nQt\nlibass\nMediaInfo\nlibcurl\nlibarchive\n"
    "zlib\nlibsamplerate\nglslang, SPIRV-Cross\nPulseAudio, ALSA\nMesa, XCB\n\n"
    "입체 음향은 Bill Gardner와 Keith Martin이\nMIT 미디어 연구소에서 측정한 값을 씁니다.";

QLabel* Text(const QString& name, const QString& text, QWidget* parent)
{
    auto* label = new QLabel(text, parent);
    label->setObjectName(name);
    label->setTextFormat(Qt::PlainText);
    return label;
}

QLayout* Introduction(QWidget* sheet)
{
    QLabel* title = Text("TntLabel1", "The Vantorel\nProfessional Media Player", sheet);
    QFont bold = title->font();
    bold.setBold(true);
    title->setFont(bold);
    QLabel* notice = Text("TntLabel2", "누구나 자유롭게 쓸 수 있습니다.\n(GNU GPL 버전 3 이상)", sheet);
    notice->setWordWrap(true);

    auto* words = new QVBoxLayout;
    for (QLabel* label : { title, Text("Label4", "Version : " + GetFileVersionText(), sheet), notice }) {
        label->setAlignment(Qt::AlignCenter);
        words->addWidget(label);
    }
    auto* row = new QHBoxLayout;
    row->addWidget(Named("Panel1", new THiddenPicture(sheet)));
    row->addLayout(words, 1);
    return row;
}

QLayout* SwitchTable(QWidget* sheet)
{
    auto* table = new QGridLayout;
    table->setHorizontalSpacing(Look::Margin);
    table->setVerticalSpacing(0);
    table->setColumnStretch(1, 1);
    for (int row = 0; const auto& [name, word, meaning] : switches) {
        QLabel* key = Text(QString(name) + "Switch", word, sheet);
        QPalette lit = key->palette();
        lit.setColor(QPalette::WindowText, Look::Lamp);
        key->setPalette(lit);
        table->addWidget(key, row, 0, Qt::AlignTop);
        table->addWidget(Text(QString(name) + "Meaning", meaning, sheet), row++, 1);
    }
    return table;
}

QWidget* FirstSheet(QWidget* parent)
{
    auto* sheet = new QWidget(parent);
    auto* rule = new QFrame(sheet);
    rule->setFrameStyle(QFrame::HLine | QFrame::Sunken);
    auto* rows = new QVBoxLayout(sheet);
    rows->addLayout(Introduction(sheet));
    rows->addWidget(rule);
    rows->addWidget(Text("Label2", "사용 방법: vantorel \"파일이나 드라이브\" [스위치]", sheet));
    rows->addLayout(SwitchTable(sheet));
    rows->addStretch();
    return Named("TntTabSheet1", new TScrolledPage(sheet));
}

QWidget* SheetOf(const char* name, QWidget* filling)
{
    auto* sheet = Named(name, new QWidget(filling->parentWidget()));
    auto* all = new QVBoxLayout(sheet);
    all->setContentsMargins({});
    all->addWidget(filling);
    return sheet;
}

QWidget* Scroller(const char* name, const QString& text, QWidget* parent)
{
    auto* scroller = Named(name, new TCrawlingCredits(parent));
    QFont large = scroller->font();
    large.setPointSizeF(1.4 * large.pointSizeF());
    scroller->setFont(large);
    scroller->SetLines(text.split(u'\n'));
    return scroller;
}

QLabel* Link(const char* name, const QString& address, QWidget* parent)
{
    auto* link = Named(name, new QLabel(address.toHtmlEscaped(), parent));
    link->setProperty("IsData", true);
    link->setTextFormat(Qt::RichText);
    link->setVisible(IsRealAddress(address));
    link->setText(
        QStringLiteral("<a href=\"%1\" style=\"color:%2\">%1</a>").arg(link->text(), QColor(Look::Lamp).name()));
    link->setTextInteractionFlags(Qt::LinksAccessibleByMouse | Qt::LinksAccessibleByKeyboard);
    QObject::connect(link, &QLabel::linkActivated, link, [address] { OpenUrlInBrowser(address); });
    return link;
}

} // namespace

TAboutForm::TAboutForm(TPlayer& player)
    : TDialog("AboutForm", "The Vantorel : " + GetFileVersionText(), player.Window)
    , animation(Named("Panel2", new TLampAnimation(this)))
{
    auto* tabs = Named("PageControl1", new TXPPageControl(this));
    tabs->addTab(FirstSheet(this), "Vantorel은...");
    tabs->addTab(SheetOf("TabSheet1", animation), "멋진 화면");
    tabs->addTab(SheetOf("TabSheet2", Scroller("StatwarsControl1", licence, this)), "저작권");
    tabs->addTab(SheetOf("TabSheet4", Scroller("StatwarsControl2", thanks, this)), "도움 주신 분들");
    Rows().addWidget(tabs, 1);

    // The check has a window of its own, which takes no input while this one is open.
    Buttons({
        { "TntButton2", "업데이트 검사(&U)", Accept, [&player] { TVerCheckForm::CheckByHand(player); } },
        { "TntButton1", "닫기(&C)", Cancel },
    });
    Button("TntButton2").setVisible(IsRealAddress(Texts::AutoUpdateVerUrl2));
    Button("TntButton1").setDefault(true);
    auto* links = new QVBoxLayout;
    links->setSpacing(0);
    links->addWidget(Link("TntLabel3", Texts::AutoUpdateHomeUrl, this));
    links->addWidget(Link("TntLabel4", Texts::VTLHelpUrl, this));
    ButtonRow(*this).insertLayout(0, links);
}

void TAboutForm::keyPressEvent(QKeyEvent* event)
{
    if (!event->text().isEmpty() && event->text().front().isPrint())
        animation->KeyProcess(event->text().front());
    else
        TDialog::keyPressEvent(event);
}
