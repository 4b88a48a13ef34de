// Fills the labels of a layout: title, times, and what is known about the streams.
#pragma once

#include "platform/graph/Time.h"

#include <QString>

#include <optional>

class ISkinPlayer;
class TSkinLayout;
struct TSkinOptions;

enum TLabelKind { // the numbers of LabelKindByName
    LabelTitle = 0x6000,
    LabelTime,
    LabelLeftTime,
    LabelTotalTime,
    LabelPlayTime,
    LabelPercentTime,
    LabelAudioType,
    LabelAudioSmpRate,
    LabelAudioNumCh,
    LabelAudioBPS,
    LabelAudioCodecNumCh,
    LabelWDMChannel,
    LabelWDMVideoType,
    LabelWDMAudioType,
    MinLabelTime, // in minutes, like the next three
    MinLabelLeftTime,
    MinLabelTotalTime,
    MinLabelPlayTime,
    StatusMessage,
    LabelTitleWithMsg,
    LabelAudioBitRate,
    LabelEqPresetList,
    LabelAlbumList,
    LabelCaption,
    LabelCaptionWithMsg,
    LabelRepeatStart,
    LabelRepeatEnd,
    LabelVideoFourCC,
    LabelAudioTag,
    LabelWDMSiginal,
    LabelFileType,
};

// Labels for the played and the left time; a click changes one into the other.
bool IsTimeLabel(int kind);
int PartnerOfTimeLabel(int kind);

class TStatusDisplay {
public:
    TStatusDisplay(const ISkinPlayer& player, const TSkinOptions& options);

    // While a person points at the seek bar, `pointed` takes the place of the total time.
    void Update(TSkinLayout& layout, std::optional<Time> pointed) const;
    void SetTitle(TSkinLayout& layout, const QString& title) const;

    // What a label shows; none: nobody fills it here.
    std::optional<QString> Text(int kind, bool asNumber, std::optional<Time> pointed = {}) const;

private:
    const ISkinPlayer& player;
    const TSkinOptions& options;
};
