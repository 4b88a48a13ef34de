#include "core/CommandNames.h"

#include <QHash>
#include <QSet>

#include <span>

namespace {

struct TRow {
    QStringView Name;
    int Number;
};

constexpr TRow commands[] = {
#define COMMAND(name, number) { u## #name, number },
#define MENU(name, number) { u## #name, number },
#include "core/CommandNames.inc"
#undef COMMAND
#undef MENU
};

constexpr int menus[] = {
#define COMMAND(name, number)
#define MENU(name, number) number,
#include "core/CommandNames.inc"
#undef COMMAND
#undef MENU
};

constexpr TRow sliders[] = {
    { u"SliderTrack", 0 },
    { u"SliderVolume", 1 },
    { u"SliderBalance", 2 },
};

constexpr TRow trackBars[] = {
    { u"TrackBarVolume", 1 },
    { u"TrackBarBalance", 2 },
    { u"TrackBarTrack", 3 },
    { u"TrackBarPreAmp", 4 },
    { u"TrackBarEQ1", 5 },
    { u"TrackBarEQ2", 6 },
    { u"TrackBarEQ3", 7 },
    { u"TrackBarEQ4", 8 },
    { u"TrackBarEQ5", 9 },
    { u"TrackBarEQ6", 10 },
    { u"TrackBarEQ7", 11 },
    { u"TrackBarEQ8", 12 },
    { u"TrackBarEQ9", 13 },
    { u"TrackBarEQ10", 14 },
    { u"TrackBarHWBri", 15 },
    { u"TrackBarHWLum", 16 },
    { u"TrackBarHWHUE", 17 },
    { u"TrackBarHWSAT", 18 },
    { u"TrackBarSWBri", 19 },
    { u"TrackBarSWLum", 20 },
    { u"TrackBarSWHUE", 21 },
    { u"TrackBarSWSAT", 22 },
    { u"TrackBarTempo", 23 },
    { u"TrackBarMaster", 24 },
    { u"TrackBarWave", 25 },
    { u"TrackBarCDIn", 26 },
    { u"TrackBarAUX", 27 },
    { u"TrackBarLineIn", 28 },
    { u"TrackBarMic", 29 },
    { u"TrackBarAnalog", 30 },
    { u"TrackBarSWGamma", 31 },
    { u"TrackBarHWGamma", 32 },
};

constexpr TRow labels[] = {
    { u"LabelTitle", 24576 },
    { u"LabelTime", 24577 },
    { u"LabelLeftTime", 24578 },
    { u"LabelTotalTime", 24579 },
    { u"LabelPlayTime", 24580 },
    { u"LabelPercentTime", 24581 },
    { u"LabelAudioType", 24582 },
    { u"LabelAudioSmpRate", 24583 },
    { u"LabelAudioNumCh", 24584 },
    { u"LabelAudioCodecNumCh", 24586 },
    { u"LabelAudioBPS", 24585 },
    { u"LabelAudioBitRate", 24596 },
    { u"LabelWDMChannel", 24587 },
    { u"LabelWDMVideoType", 24588 },
    { u"LabelWDMAudioType", 24589 },
    { u"MinLabelTime", 24590 },
    { u"MinLabelLeftTime", 24591 },
    { u"MinLabelTotalTime", 24592 },
    { u"MinLabelPlayTime", 24593 },
    { u"StatusMessage", 24594 },
    { u"LabelTitleWithMsg", 24595 },
    { u"LabelEqPresetList", 24597 },
    { u"LabelAlbumList", 24598 },
    { u"LabelCaption", 24599 },
    { u"LabelCaptionWithMsg", 24600 },
    { u"LabelRepeatStart", 24601 },
    { u"LabelRepeatEnd", 24602 },
    { u"LabelVideoFourCC", 24603 },
    { u"LabelAudioTag", 24604 },
    { u"LabelWDMSiginal", 24605 },
    { u"LabelFileType", 24606 },
};

int Find(std::span<const TRow> rows, QStringView name)
{
    for (const TRow& row : rows) {
        if (row.Name.compare(name.trimmed(), Qt::CaseInsensitive) == 0)
            return row.Number;
    }
    return -1;
}

} // namespace

int CommandNumberByName(QStringView name)
{
    static const QHash<QString, int> numbers = [] {
        QHash<QString, int> result;
        for (const TRow& row : commands)
            result.insert(row.Name.toString().toLower(), row.Number);
        return result;
    }();
    return numbers.value(name.trimmed().toString().toLower(), -1);
}

bool IsSubMenuCommand(int command)
{
    static const QSet<int> numbers(std::begin(menus), std::end(menus));
    return numbers.contains(command);
}

int SliderKindByName(QStringView name) { return Find(sliders, name); }

int TrackBarKindByName(QStringView name)
{
    const int kind = Find(trackBars, name);
    return kind >= 0 ? kind : SliderKindByName(name);
}

int LabelKindByName(QStringView name) { return Find(labels, name); }
