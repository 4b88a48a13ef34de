/*
 * Turns the player's current state into texts and writes them into the text and picture labels of
 * a layout. Text chooses the source by the label's kind; Update asks it for each label, while
 * SetTitle serves the title kinds, for which Text returns none. Only references to the player and
 * the options are held, so both must outlive this object.
 */
#include "skin/StatusDisplay.h"

#include "core/texts/TimeTexts.h"
#include "platform/text/FileName.h"
#include "skin/SkinHost.h"
#include "skin/SkinOptions.h"
#include "skin/controls/SkinLabel.h"
#include "skin/controls/SkinPicLabel.h"
#include "skin/layout/SkinLayout.h"

#include <QTime>

// A kind without a partner gets itself back, so the comparison holds just for the four kinds in
// the switch. A new pair needs both directions there.
bool IsTimeLabel(int kind) { return PartnerOfTimeLabel(kind) != kind; }

int PartnerOfTimeLabel(int kind)
{
    switch (kind) {
    case LabelPlayTime:
        return LabelLeftTime;
    case LabelLeftTime:
        return LabelPlayTime;
    case MinLabelPlayTime:
        return MinLabelLeftTime;
    case MinLabelLeftTime:
        return MinLabelPlayTime;
    default:
        return kind;
    }
}

// Zero and less count as unknown and leave the label empty instead of showing a 0.
static QString NumberOrNothing(double number) { return number > 0 ? QString::number(number) : QString(); }

TStatusDisplay::TStatusDisplay(const ISkinPlayer& player, const TSkinOptions& options)
    : player(player)
    , options(options)
{
}

std::optional<QString> TStatusDisplay::Text(int kind, bool asNumber, std::optional<Time> pointed) const
{
    const TNowPlaying& now = player.Now();
    const TSoundFacts& sound = now.Sound;
    // Only the total is replaced. The checks below still ask for the real duration, so a pointed
    // time isn't shown while the duration is zero.
    const Time total = pointed.value_or(now.Duration);
    const auto time = [&](TPlayTimeMode mode, Time duration) {
        return FormatPlayTimeText(mode, false, false, duration, now.Position);
    };
    // The value in `decides` only chooses between a real text and 00:00; the text itself is made
    // from the duration and the position.
    const auto minutes = [&](int mode, Time decides, bool withPercent = false) {
        return decides ? FormatPlayTimeText(mode, withPercent, false, now.Duration, now.Position, true) : "00:00";
    };
    const auto timeOrClock = [&](TPlayTimeMode mode) {
        // At position zero a source that can seek shows zeros, and one that can't shows the time
        // of day.
        return now.Position ? time(mode, now.Duration)
            : now.CanSeek   ? QStringLiteral("00:00:00")
                            : QTime::currentTime().toString("HH:mm:ss");
    };

    switch (kind) {
    case LabelTime:
        return now.Duration ? FormatPlayTimeText(PlayedOfTotalTime, options.DisplayPercent, false, total, now.Position)
                            : QStringLiteral("00:00:00/00:00:00");
    case LabelLeftTime:
        return timeOrClock(RemainingTime);
    case LabelPlayTime:
        return timeOrClock(PlayedTime);
    case LabelTotalTime:
        return now.Duration ? time(TotalTime, total) : QStringLiteral("00:00:00");
    case LabelPercentTime:
        // 30 seconds of 120 give (25.00%). The check for a duration also keeps the division from
        // having a zero below.
        return now.Duration ? QString::asprintf("(%.2f%%)", 100.0 * double(now.Position) / double(now.Duration)) : "0%";
    case MinLabelTime:
        // A setting of 3 falls back to mode 0; the other values are passed on as the mode itself.
        return minutes(options.TimeDisplay == 3 ? 0 : int(options.TimeDisplay), now.Duration, options.DisplayPercent);
    case MinLabelLeftTime:
        return minutes(RemainingTime, now.Position);
    case MinLabelTotalTime:
        return minutes(TotalTime, now.Duration);
    case MinLabelPlayTime:
        return minutes(PlayedTime, now.Position);
    case LabelRepeatStart:
    case LabelRepeatEnd: {
        const Time point = kind == LabelRepeatStart ? now.RepeatStart : now.RepeatEnd;
        return FormatSecondsText(point / second);
    }
    case LabelFileType:
        return ExtensionOfFile(now.FileName);
    case LabelVideoFourCC:
        return now.VideoFourCC;
    case LabelAudioType:
        // Picture labels ask with `asNumber` and get the type's code, text labels its name or
        // "none".
        return asNumber ? QString::number(sound.TypeCode) : sound.Type.isEmpty() ? QStringLiteral("none") : sound.Type;
    case LabelAudioTag:
        return sound.Tag;
    case LabelAudioSmpRate:
        return NumberOrNothing(sound.SampleRate / 1000.0);
    case LabelAudioNumCh:
        return NumberOrNothing(sound.Channels);
    case LabelAudioBPS:
        return NumberOrNothing(sound.BitsPerSample);
    case LabelAudioCodecNumCh: {
        const bool hasBassChannel = sound.Type == "ac3" || sound.Type == "dts"; // which isn't always counted
        // Five channels of ac3 or dts are shown as 6; five of another type stay 5.
        return NumberOrNothing(sound.CodecChannels == 5 && hasBassChannel ? 6 : sound.CodecChannels);
    }
    case LabelAudioBitRate: {
        constexpr int mostBelievable = 9999;
        // 9999 is still shown, 10000 becomes "0", and a rate of zero leaves the label empty.
        return sound.BitRate > mostBelievable ? "0" : NumberOrNothing(sound.BitRate);
    }
    case LabelEqPresetList: {
        const QString preset = player.LabelText(kind, asNumber);
        return preset.isEmpty() ? QStringLiteral("Default") : preset;
    }
    case LabelAlbumList:
    case LabelWDMChannel:
    case LabelWDMVideoType:
    case LabelWDMAudioType:
    case LabelWDMSiginal:
        return player.LabelText(kind, asNumber);
    default:
        return {};
    }
}

void TStatusDisplay::Update(TSkinLayout& layout, std::optional<Time> pointed) const
{
    // An empty text is still a text and clears the label. Only none leaves the caption alone,
    // which keeps titles and subtitle lines from being wiped here.
    for (TSkinLabel* label : layout.Labels)
        if (const auto text = Text(label->Tag, false, pointed))
            label->SetCaption(*text);
    for (TSkinPicLabel* label : layout.PicLabels)
        if (const auto text = Text(label->Tag, true, pointed))
            label->SetCaption(*text);
}

void TStatusDisplay::SetTitle(TSkinLayout& layout, const QString& title) const
{
    const auto isTitle = [](int kind) {
        return kind == LabelTitle || kind == LabelTitleWithMsg || kind == LabelCaptionWithMsg;
    };
    for (TSkinLabel* label : layout.Labels) {
        // An unchanged title is skipped, or its scrolling would start again with each call. Labels
        // that share captions and messages take the title too, as it stands there between the
        // lines.
        if (!isTitle(label->Tag) || label->Caption() == title)
            continue;
        label->RestartScroll();
        label->SetCaption(title);
    }
    for (TSkinPicLabel* label : layout.PicLabels)
        if (isTitle(label->Tag))
            label->SetCaption(title);
}
