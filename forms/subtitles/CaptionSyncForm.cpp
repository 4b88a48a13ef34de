#include "forms/subtitles/CaptionSyncForm.h"

#include "core/texts/SharedTexts.h"
#include "engine/CurrentSubtitles.h"
#include "engine/EngineHost.h"
#include "engine/Player.h"

#include <QComboBox>
#include <QPushButton>
#include <QSpinBox>

constexpr TMessage totalCaptionClass { "TotalCaptionClass", "<전체 자막 시간>" };

constexpr int largestShift = 1'000'000'000;

// Item 0 is all of them. Null: the class has gone with its item.
template <class Set> static auto* ShiftOfItem(Set& set, int item)
{
    auto& classes = set.Current().Classes;
    return item <= 0 ? &set.SyncOffset : item <= std::ssize(classes) ? &classes[size_t(item - 1)].Offset : nullptr;
}

TCaptionSyncForm::TCaptionSyncForm(TPlayer& player, QWidget* owner)
    : TDialog("CaptionSyncForm", "자막 싱크 설정", owner ? owner : player.Window)
    , player(player)
{
    QStringList names { totalCaptionClass };
    std::unique_lock hold(SubtitleLock());
    for (const TCaptionClassList& list : player.Subtitles->GetSubtitleTrack()->Classes)
        names << list.Name;
    hold.unlock();

    classes = &Choice("TntComboBox1", "자막 클래스:", names, 0);
    classes->setProperty("IsData", true);
    classes->setMaxVisibleItems(15);
    shift = &Number("SpinEdit1", "시간(ms):", 0, -largestShift, largestShift, "1/1000초");
    shift->setSingleStep(100);
    Buttons({
        { "TntButton1", "확인(&O)", Accept, [this] { Apply(); } },
        { "TntButton2", "닫기(&C)", Cancel },
        { "Button1", "적용(&A)", Stay, [this] { Apply(); } },
    });
    connect(classes, &QComboBox::currentIndexChanged, this, &TCaptionSyncForm::ShowShift);
    ShowShift();
    shift->setFocus();
    shift->selectAll();
}

void TCaptionSyncForm::OnlyAsk()
{
    EnableField(*classes, false);
    Button("Button1").setEnabled(false);
}

void TCaptionSyncForm::ShowShift()
{
    std::lock_guard hold(SubtitleLock());
    if (const int* value = ShiftOfItem(player.Subtitles->Set(), classes->currentIndex()))
        shift->setValue(*value);
}

void TCaptionSyncForm::Apply()
{
    shift->interpretText();
    AppliedShift = shift->value();
    if (classes->isEnabled()) {
        player.Subtitles->Change([this](TSubtitleSet& set) {
            if (int* value = ShiftOfItem(set, classes->currentIndex()))
                *value = AppliedShift;
        });
    }
    player.Host->ShowMessage(Texts::CaptionSyncMsg.With(AppliedShift / 1000.0));
}
