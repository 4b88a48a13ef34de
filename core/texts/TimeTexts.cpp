/*
 * Writes durations, play positions and the time of day as text. FormatPlayTimeText brings its
 * times to whole seconds, picks by mode what to show and passes the values through
 * FormatSecondsText, which pads its fields by TwoDigits. The words for minutes and seconds come
 * from the message table.
 */
#include "core/texts/TimeTexts.h"

#include "core/texts/MessageTable.h"

#include <QLocale>
#include <QRegularExpression>
#include <QTime>

#include <algorithm>

namespace {

constexpr TMessage minFmtString { "MinFmtString", "분" };
constexpr TMessage secFmtString { "SecFmtString", "초" };

// Two digits are the least, not the most: 125 minutes stay "125".
QString TwoDigits(int64_t number) { return FillPlaceholders(u"%.2d", { qlonglong(number) }); }

// As the locale writes it, with seconds.
QString ClockText()
{
    // For locales whose short time has no seconds. The sign before the minutes is caught and used
    // again before the seconds: "HH:mm" becomes "HH:mm:ss", and "h.mm" becomes "h.mm.ss".
    static const QRegularExpression minutes("(\\W)mm");
    QString format = QLocale().timeFormat(QLocale::ShortFormat);
    if (!format.contains("ss"))
        format.replace(minutes, "\\1mm\\1ss");
    return QLocale().toString(QTime::currentTime(), format);
}

} // namespace

QString FormatSecondsText(int64_t seconds, bool plainNumber, bool minutesOnly)
{
    if (plainNumber)
        return QString::number(seconds);
    if (minutesOnly)
        return TwoDigits(seconds / 60) + u':' + TwoDigits(seconds % 60);
    return TwoDigits(seconds / 3600) + u':' + TwoDigits(seconds / 60 % 60) + u':' + TwoDigits(seconds % 60);
}

QString FormatMinSecText(int seconds, bool twoDigits)
{
    const int minutes = seconds / 60;
    const int rest = seconds % 60;
    QString text;
    if (twoDigits || minutes != 0)
        text += (twoDigits ? TwoDigits(minutes) : QString::number(minutes)) + minFmtString + u' ';
    if (twoDigits || rest != 0)
        text += (twoDigits ? TwoDigits(rest) : QString::number(rest)) + secFmtString;
    // Without seconds the blank after the minutes is left over: 60 would end in one.
    return text.trimmed();
}

QString FormatPlayTimeText(
    int mode, bool showPercent, bool plainNumbers, int64_t duration, int64_t position, bool minutesOnly)
{
    const int64_t unit = plainNumbers ? 1 : 10'000'000;
    // Both times are cut to whole seconds before they are subtracted, so played and remaining add
    // up to the total: 10.9 and 3.2 seconds give 10 - 3 = 7.
    const int64_t total = duration / unit;
    const int64_t played = position / unit;
    // Photos and stations have no end to count down to, and some files play on past the length that they state.
    const int64_t shown = mode == RemainingTime && total > 0 ? std::max<int64_t>(total - played, 0) : played;
    const auto format = [&](int64_t value) { return FormatSecondsText(value, plainNumbers, minutesOnly); };

    QString text;
    switch (mode) {
    case RemainingTime:
    case PlayedTime:
        text = format(shown);
        break;
    case TotalTime:
        text = format(total);
        break;
    case ClockAndPlayedTime:
        text = u'[' + ClockText() + "] ";
        [[fallthrough]];
    case PlayedOfTotalTime:
        text += format(played) + u'/' + format(total);
        break;
    default:
        break;
    }
    // The share follows the shown time. With 150 of 600 seconds played, RemainingTime gives 75.00%
    // and the other modes 25.00%. An unknown total counts as 0%.
    if (showPercent)
        text += FillPlaceholders(u"(%.2f%%)", { total == 0 ? 0.0 : double(shown) * 100 / double(total) });
    return text;
}
