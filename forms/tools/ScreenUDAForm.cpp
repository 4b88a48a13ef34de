#include "forms/tools/ScreenUDAForm.h"

#include <QSpinBox>

TScreenUDAForm::TScreenUDAForm(
    QWidget* owner, const QString& title, QSize sides, const QString& unit, std::function<void(QSize)> accepted)
    : TDialog("ScreenUDAForm", title, owner)
{
    constexpr int most = 99'999;
    QSpinBox& width = Number("SpinEdit1", "가로", sides.width(), 1, most, unit);
    QSpinBox& height = Number("SpinEdit2", "세로", sides.height(), 1, most, unit);
    Buttons({ { "OkButton", "확인", Accept }, { "CancelButton", "취소", Cancel } });
    connect(this, &QDialog::accepted, [&width, &height, accepted] { accepted({ width.value(), height.value() }); });
    width.selectAll();
}
