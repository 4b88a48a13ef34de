#include "forms/television/AutoTuneForm.h"

#include "capture/television/ChannelScan.h"
#include "capture/television/Television.h"
#include "core/texts/MessageTable.h"
#include "forms/television/ChannelListForm.h"

#include <QLabel>

constexpr TMessage wdmAutoScanMsg { "WDMAutoScanMsg", "%d/%d/%d, 찾은 채널 수: %d" };

TAutoTuneForm::TAutoTuneForm(TPlayer& player)
    : TDialog("AutoTuneForm", "채널 자동 스캔", player.Window)
    , TPlayerListener(player.Listeners)
    , player(player)
    , progress(&Label("Label1", {}))
{
    progress->setProperty("IsData", true);
    progress->setMinimumWidth(40 * fontMetrics().horizontalAdvance(u'0'));
    Buttons({ { "Button1", "취소", Cancel } });
    connect(this, &QDialog::rejected, this, [this] {
        if (std::exchange(scan, nullptr))
            this->player.Television->TuneBack();
    });
    scan = std::make_unique<TChannelScan>(player.Television->Find<IAMTuner>(), [this](const std::vector<int>& found) {
        this->player.Television->TakeScanned(found);
        if (auto* manager = OpenForm<TChannelListForm>(*this->player.Window))
            manager->Reload();
        accept();
    });
    Heartbeat(false);
}

TAutoTuneForm::~TAutoTuneForm() = default;

void TAutoTuneForm::ItemCloses()
{
    scan.reset();
    reject();
}

void TAutoTuneForm::Heartbeat(bool)
{
    if (!scan)
        return;
    const auto [lowest, current, highest, found] = scan->Progress();
    progress->setText(wdmAutoScanMsg.With(lowest, current, highest, found));
}
