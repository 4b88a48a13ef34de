#include "skin/MessageStage.h"

#include "commands/PictureText.h"
#include "core/texts/SharedTexts.h"
#include "skin/SkinHost.h"
#include "skin/StatusDisplay.h"
#include "skin/controls/OutlineText.h"
#include "skin/controls/SkinLabel.h"
#include "skin/controls/SkinPanel.h"
#include "skin/layout/SkinLayout.h"
#include "skin/window/DesktopMode.h"
#include "skin/window/WindowFrame.h"

TMessageStage::TMessageStage(TPlayer& player)
    : player(player)
{
}

static QFont FontOf(const TScreenMessage& message, int stageWidth)
{
    constexpr int smallest = 11, measuredAt = 100;
    if (message.LineCount == 0)
        return QFont(message.FontName, message.FontSize);
    const int widest = QFontMetrics(QFont(message.FontName, measuredAt)).horizontalAdvance(Texts::MBCSWidestString);
    const int size = (stageWidth - stageWidth * 2 / 10) * 200 / std::max(1, widest * message.LineCount);
    return QFont(message.FontName, std::max(smallest, size));
}

void TMessageStage::Show(const TScreenMessage& message)
{
    constexpr QSize margins(10, 10);
    TSkinPanel& stage = player.Skin->MainPanel();
    if (!control) {
        control = new TOutlineText(&stage);
        control->setAttribute(Qt::WA_NativeWindow); // above the film, which is one too
        control->SetTransparent(true);
    }
    control->setFont(FontOf(message, stage.width()));
    control->SetColor({}, message.Color);
    control->SetOutline(true, OsdLook(player).Outline.Color);
    control->SetCaption(message.Text);
    const QRect room(QPoint(), stage.size() - margins - QSize(message.Place.x(), 0));
    const int flags = Qt::TextExpandTabs | Qt::TextWordWrap;
    const QSize size = control->fontMetrics().boundingRect(room, flags, message.Text).size() + margins;
    control->setGeometry({ message.Place, size.boundedTo(stage.size()) });
    control->show();
    control->raise();
}

void TMessageStage::Hide()
{
    if (control)
        control->hide();
}

bool TMessageStage::IsSilent() const { return player.Frame->Desktop().IsOn(); }

int TMessageStage::CoveredTop() const { return player.Skin->CoveredTop(); }

void TMessageStage::ShowInLabels(const std::optional<QString>& text)
{
    for (TSkinLabel* label : player.Skin->Layout().Labels) {
        if (label->Tag != StatusMessage && label->Tag != LabelTitleWithMsg && label->Tag != LabelCaptionWithMsg)
            continue;
        const QString usual = label->Tag == StatusMessage ? QString() : player.Skin->TitleText();
        label->RestartScroll();
        label->SetCaption(text ? QString(*text).replace(u'\n', u' ') : usual);
    }
}
