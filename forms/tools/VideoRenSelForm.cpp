#include "forms/tools/VideoRenSelForm.h"

#include "engine/Player.h"
#include "video/presenters/PresenterOptions.h"

#include <QVBoxLayout>

#include <algorithm>

TVideoRenSelForm::TVideoRenSelForm(TPlayer& player)
    : TDialog("VideoRenSelForm", "영상 출력", player.Window)
{
    static constexpr int usual[] = { 3, 5, 6, 8 }; // the others show what 0 does
    auto& options = player.Options<TPresenterOptions>();
    Label("ReasonLabel", "선택한 방식으로는 이 영상을 출력할 수 없습니다.");
    auto* const kinds = new TRadioGroup("대신 사용할 방식", { "셰이더와 크기 조절 방법 없이", "보통 (권장)" }, this);
    kinds->setObjectName("RendererGroup");
    const int stored = options.ReplaceOverlayMixerRen;
    kinds->SetItemIndex(std::ranges::count(usual, stored) ? 1 : 0);
    Rows().addWidget(kinds);
    Check("DontShowCheck", "다시 묻지 않습니다", options.DontShowReplaceOverlayMixerDlg);
    Buttons({ { "OkButton", "확인", Accept,
                  [&options, kinds] { options.ReplaceOverlayMixerRen.Set(kinds->ItemIndex() ? usual[0] : 0); } },
        { "CancelButton", "취소", Cancel } });
}
