#include "forms/tools/VideoRenSelForm.h"

#include "engine/Player.h"
#include "video/presenters/PresenterOptions.h"

#include <QVBoxLayout>

TVideoRenSelForm::TVideoRenSelForm(TPlayer& player)
    : TDialog("VideoRenSelForm", "비디오 렌더러 선택", player.Window)
{
    auto& options = player.Options<TPresenterOptions>();
    Label("ReasonLabel", "선택한 비디오 렌더러로는 이 영상을 출력할 수 없습니다.");
    auto* const kinds = new TRadioGroup("대신 사용할 렌더러",
        { "시스템 기본 연결", "Video Renderer", "VMR7 Windowed Mode", "VMR9 Windowed Mode", "VMR7 Renderless Mode",
            "VMR9 Renderless Mode", "Quorel's Video Renderer", "Enhanced Video Renderer",
            "Enhanced Video Renderer(C/A)" },
        this);
    kinds->setObjectName("RendererGroup");
    kinds->SetItemIndex(options.ReplaceOverlayMixerRen);
    Rows().addWidget(kinds);
    Check("DontShowCheck", "다시 묻지 않습니다", options.DontShowReplaceOverlayMixerDlg);
    Buttons(
        { { "OkButton", "확인", Accept, [&options, kinds] { options.ReplaceOverlayMixerRen.Set(kinds->ItemIndex()); } },
            { "CancelButton", "취소", Cancel } });
}
