#include "forms/capture/SaveAsForm.h"

#include "capture/SourceCopy.h"
#include "engine/EngineHost.h"
#include "engine/Player.h"
#include "forms/capture/TargetField.h"
#include "platform/threads/Background.h"

#include <QLabel>
#include <QProgressBar>
#include <QTimer>

TSaveAsForm::TSaveAsForm(TPlayer& player)
    : TDialog("SaveAsForm", "다른 이름으로 저장", player.Window)
    , player(player)
{
}

TSaveAsForm::~TSaveAsForm() { stop.request_stop(); }

void TSaveAsForm::SaveSourceToFile(const QString& source, const QString& target)
{
    constexpr int steps = 1000;
    QLabel& name = Label("Target", ReadableNames(target));
    name.setProperty("IsData", true);
    name.setTextFormat(Qt::PlainText);
    auto* bar = new QProgressBar(this);
    bar->setMinimumWidth(56 * fontMetrics().horizontalAdvance(u'0'));
    bar->setRange(0, 0);
    Rows().addWidget(bar);
    QLabel& amount = Label("Amount", MegabytesText(0));
    amount.setProperty("IsData", true);
    Buttons({ { "CancelButton", "취소", Cancel } });

    const auto progress = std::make_shared<TCopyProgress>();
    auto* timer = new QTimer(this);
    connect(timer, &QTimer::timeout, this, [bar, &amount, progress] {
        const int64_t done = progress->Done, total = progress->Total;
        bar->setMaximum(total > 0 ? steps : 0);
        bar->setValue(total > 0 ? int(done * steps / total) : 0);
        amount.setText(MegabytesText(done) + (total > 0 ? " / " + MegabytesText(total) : QString()));
    });
    timer->start(100);
    ShowBeside();

    RunInBackground(
        this,
        [=, context = TFilterContext { .Settings = player.Settings, .Stop = stop.get_token() }] {
            try {
                CopySource(source, target, context, *progress);
                return QString();
            } catch (const ECaptureFailure& error) {
                return error.Text;
            }
        },
        [this, target](const QString& failure) {
            accept();
            if (failure.isEmpty())
                player.Host->ShowMessage(FileSavedText(target));
            else
                player.Host->ShowLoss(failure);
        });
}
