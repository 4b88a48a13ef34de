#include "forms/tools/VerCheckForm.h"

#include "core/Browser.h"
#include "core/texts/SharedTexts.h"
#include "engine/Player.h"
#include "engine/UrlKind.h"

#include <QDateTime>
#include <QLabel>
#include <QPushButton>
#include <QVersionNumber>

namespace {

constexpr TMessage asking { "VerCheckAsking", "새 버전이 있는지 확인하는 중..." };
constexpr TMessage hasNewer { "VerCheckHasNewer", "새 버전이 있습니다. 홈페이지에서 받을 수 있습니다." };
constexpr auto formName = "VerCheckForm";

double DaysNow()
{
    const QDateTime now = QDateTime::currentDateTime();
    return double(QDate(1899, 12, 30).daysTo(now.date())) + now.time().msecsSinceStartOfDay() / 86'400'000.0;
}

} // namespace

TVersionCheck::TAnswer TVerCheckForm::CheckNewVersion(const QString& address, std::stop_token stop)
{
    constexpr int longestAnswer = 256;
    const auto newest =
        QVersionNumber::fromString(QString::fromUtf8(FetchAddress(address, longestAnswer, stop)).trimmed());
    if (newest.segmentCount() < 2)
        return TVersionCheck::Failed;
    const bool isNewer = newest.normalized() > QVersionNumber::fromString(PLAYER_VERSION).normalized();
    return isNewer ? TVersionCheck::HasNewer : TVersionCheck::IsNewest;
}

TVerCheckForm::TVerCheckForm(QWidget& owner)
    : TDialog(formName, "업데이트 검사", &owner)
    , status(*new QLabel(this))
{
    setAttribute(Qt::WA_DeleteOnClose, false); // closing it would wait for the server
    AddField("Version", "이 버전", *new QLabel(PLAYER_VERSION, this));
    AddField("Status", "상태", status);
    Buttons({
        { "CloseButton", "닫기", Cancel },
        { "HomeButton", "홈페이지 열기", Accept, [] { OpenUrlInBrowser(Texts::AutoUpdateHomeUrl); } },
    });
}

TVerCheckForm& TVerCheckForm::Start(TPlayer& player)
{
    auto* form = static_cast<TVerCheckForm*>(player.Window->findChild<QDialog*>(formName));
    if (!form)
        form = new TVerCheckForm(*player.Window);
    form->status.setText(asking);
    form->Button("HomeButton").setEnabled(IsRealAddress(Texts::AutoUpdateHomeUrl));
    player.Options<TUpdateOptions>().CheckVerDate.Set(DaysNow());
    form->thread.Start(
        [address = Texts::AutoUpdateVerUrl2.Text()](std::stop_token stop) { return CheckNewVersion(address, stop); },
        true, [form](TVersionCheck::TAnswer answer) { form->Answer(answer); });
    return *form;
}

void TVerCheckForm::Answer(TVersionCheck::TAnswer answer)
{
    status.setText(answer == TVersionCheck::HasNewer ? hasNewer.Text() : TVersionCheck::TextOf(answer));
    if (answer == TVersionCheck::HasNewer)
        ShowBeside();
}

void TVerCheckForm::CheckByHand(TPlayer& player) { Start(player).ShowBeside(); }

void TVerCheckForm::CheckIfDue(TPlayer& player)
{
    constexpr int week = 7;
    const auto& options = player.Options<TUpdateOptions>();
    const double now = DaysNow(), last = options.CheckVerDate;
    const bool isDue = options.CheckVerWeek ? std::round(now - last) >= week : std::floor(now) != std::floor(last);
    if (options.AutoUpdate && isDue && IsRealAddress(Texts::AutoUpdateVerUrl2))
        Start(player);
}
