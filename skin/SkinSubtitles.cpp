/*
 * On each heartbeat this tells the subtitles how much of the bottom the skin covers, has the video
 * laid out again if the space for captions changed, then refreshes the caption labels. The
 * remembered band and label flag hold the state last passed on, so an unchanged state causes no
 * needless layout or label work.
 */
#include "skin/SkinSubtitles.h"

#include "commands/ScreenMessages.h"
#include "engine/CurrentSubtitles.h"
#include "skin/SkinHost.h"
#include "skin/StatusDisplay.h"
#include "skin/controls/SkinLabel.h"
#include "skin/layout/SkinLayout.h"
#include "skin/window/VideoLayout.h"
#include "subtitles/draw/Rasterizer.h"

TSkinSubtitles::TSkinSubtitles(TPlayer& player)
    : TPlayerListener(player.Listeners)
    , player(player)
{
}

void TSkinSubtitles::SubtitlesChanged()
{
    // The new value is stored before the comparison, so a change from 0 to 40 lays out the video
    // once and the next call with 40 does nothing.
    if (const int now = player.Layout->GetCaptionBottomSpace(); std::exchange(band, now) != now)
        player.Layout->UpdateVideoLayout();
}

void TSkinSubtitles::Heartbeat(bool)
{
    player.Subtitles->SetCoveredBottom(player.Skin->CoveredBottom());
    SubtitlesChanged();
    UpdateSubtitleLabels();
}

// A label that also shows messages gives way to them, and has the title between the lines.
void TSkinSubtitles::UpdateSubtitleLabels()
{
    const TShownCaptions& shown = player.Subtitles->Shown(0);
    const bool isPicture = shown.Owner && shown.Text.startsWith(u'$');
    const QString line = isPicture ? QString() : QString(shown.Text).replace(u'\r', u' ');
    const bool hasLine = !line.trimmed().isEmpty();
    // The flag still holds the state of the last pass, so the first pass without a line goes on
    // and clears the labels; from the second on it returns here.
    if (!std::exchange(showsLine, hasLine) && !hasLine)
        return;
    for (TSkinLabel* label : player.Skin->Layout().Labels) {
        if (label->Tag != LabelCaption && label->Tag != LabelCaptionWithMsg)
            continue;
        const bool hasMessage = label->Tag == LabelCaptionWithMsg && !player.Messages->Text().isEmpty();
        std::vector<QColor> colors;
        // Without a line, or under a message, the list stays empty, which also drops the colours
        // of the line before.
        for (const TCaptionStyle& style : hasLine && !hasMessage ? shown.Styles : TCaptionStyleList())
            colors.push_back(style.Color == DefaultCaptionColor ? label->Color : QColor(SwapRB(style.Color)));
        if (std::exchange(label->CharColors, colors) != colors)
            label->update();
        const QString text = hasLine || label->Tag == LabelCaption ? line : player.Skin->TitleText();
        if (!hasMessage && label->Caption() != text) {
            label->RestartScroll();
            label->SetCaption(text);
        }
    }
}
