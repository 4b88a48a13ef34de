#include "forms/tools/ImageOffsetForm.h"

#include "core/texts/MessageTable.h"
#include "video/transform/TransformOptions.h"
#include "video/transform/VideoFilterSettings.h"

#include <QComboBox>
#include <QSlider>
#include <QSpinBox>
#include <QtEndian>

// They follow a ratio: "4 : 3 비율로 늘리기".
constexpr TMessage imageExtStr { "ImageExtStr", " 비율로 늘리기" };
constexpr TMessage imageCutStr { "ImageCutStr", " 비율로 자르기" };
constexpr TMessage noExtension { "ImageOffsetNoExtension", "바꾸지 않음" };

QStringList VideoExtendChoices(const TTransformOptions& options)
{
    const QByteArray widths = options.ImageExtXScale, heights = options.ImageExtYScale;
    const auto text = [](const char* bytes) { return QString::number(qFromLittleEndian<double>(bytes), 'g', 5); };
    constexpr qsizetype size = sizeof(double);
    QStringList choices;
    for (qsizetype at = 0; at + size <= std::min(widths.size(), heights.size()); at += size) {
        const QString shape = text(widths.data() + at) + " : " + text(heights.data() + at);
        choices << shape + imageExtStr.Text() << shape + imageCutStr.Text();
    }
    return choices;
}

TImageOffsetForm::TImageOffsetForm(QWidget* owner, TOptionGroups& groups, std::function<void()> changesSize)
    : TDialog("ImageOffsetForm", "영상 여백", owner)
{
    auto& options = groups.Get<TTransformOptions>();
    auto& marginPos = groups.Get<TVideoFilterSettings>().VideoMarginPos;

    std::vector<std::pair<TOption<int>*, QSpinBox*>> margins;
    const auto margin = [&](const char* name, const QString& label, TOption<int>& option, int most,
                            const QString& unit) {
        margins.emplace_back(&option, &Number(name, label, option, -most, most, unit));
    };
    constexpr int mostPercent = 50, mostPixels = 300;
    Label("HintLabel", "양수는 여백을 더하고, 음수는 영상을 자릅니다.");
    margin("TopSpace", "위", options.TopSpace, mostPercent, "%");
    margin("BottomSpace", "아래", options.BottomSpace, mostPercent, "%");
    margin("TopSpacePix", "위", options.TopSpacePix, mostPixels, "픽셀");
    margin("BottomSpacePix", "아래", options.BottomSpacePix, mostPixels, "픽셀");
    margin("LeftSpace", "왼쪽", options.LeftSpace, mostPixels, "픽셀");
    margin("RightSpace", "오른쪽", options.RightSpace, mostPixels, "픽셀");

    const QStringList shapes = QStringList(noExtension.Text()) + VideoExtendChoices(options);
    const int mode = options.VideoExtendMode;
    QComboBox& shape = Choice("Extend", "비율", shapes, mode > 0 && mode < shapes.size() ? mode : 0);
    auto* position = new QSlider(Qt::Horizontal, this);
    position->setRange(0, 100);
    position->setValue(marginPos);
    AddField("MarginPos", "영상의 세로 위치", *position);
    Check("NoMarginCaption", "자막이 없으면 여백을 두지 않음", options.NoMarginCaption);

    const auto store = [&options, &marginPos, &shape, position, margins, changesSize] {
        const auto isChanged = [](const auto& each) { return *each.first != each.second->value(); };
        if (options.VideoExtendMode != shape.currentIndex() || std::ranges::any_of(margins, isChanged))
            changesSize();
        for (const auto& [option, number] : margins)
            option->Set(number->value());
        options.VideoExtendMode.Set(shape.currentIndex());
        marginPos.Set(position->value());
    };
    Buttons({ { "OkButton", "확인", Accept, store }, { "CancelButton", "취소", Cancel } });
}
