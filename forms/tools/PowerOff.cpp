#include "forms/tools/PowerOff.h"

#include "core/texts/MessageTable.h"
#include "widgets/Dialog.h"
#include "widgets/FrontWindow.h"

#include <QApplication>
#include <QLabel>
#include <QProcess>
#include <QPushButton>
#include <QTimer>

constexpr int patience = 30; // seconds
constexpr TMessage countdown { "ShutdownCountdown", "%d초 뒤에 시스템을 종료합니다." };

std::function<void()> PowerOffMachine = [] { QProcess::startDetached("systemctl", { "poweroff" }); };

void ShutdownAfterPrompt(QWidget& owner, std::function<void()> then, std::function<void()> ifCancelled)
{
    if (IsShutdownNear())
        return;
    auto* dialog = new TDialog("PromptShutSystemForm", "시스템 종료", &owner);
    QLabel& text = dialog->Label("CountdownLabel", countdown.With(patience));
    text.setProperty("IsData", true);
    dialog->Buttons(
        { { "ShutdownButton", "지금 종료", TDialog::Accept }, { "CancelButton", "취소", TDialog::Cancel } });
    // The question comes unasked, and a key that was meant for the film must not switch the machine off.
    dialog->Button("CancelButton").setDefault(true);
    dialog->Button("CancelButton").setFocus();
    QObject::connect(dialog, &QDialog::accepted, [then = std::move(then)] {
        PowerOffMachine();
        then();
    });
    QObject::connect(dialog, &QDialog::rejected, std::move(ifCancelled));

    auto* timer = new QTimer(dialog);
    QObject::connect(timer, &QTimer::timeout, dialog, [dialog, &text, left = patience]() mutable {
        text.setText(countdown.With(--left));
        if (left <= 0)
            dialog->accept();
    });
    timer->start(1000);
    LeaveKeysToOthers(*dialog);
    dialog->setWindowFlag(Qt::WindowStaysOnTopHint); // or the work in another program would be lost unwarned
    dialog->Show();
}

bool IsShutdownNear()
{
    return std::ranges::any_of(QApplication::topLevelWidgets(),
        [](const QWidget* each) { return each->objectName() == u"PromptShutSystemForm"; });
}

void CancelShutdown(const QWidget& owner)
{
    if (auto* prompt = owner.findChild<QDialog*>("PromptShutSystemForm"))
        prompt->reject();
}
