// How subtitles that lie inside an item reach their tracks. Times are ms in the media.
#pragma once

#include "platform/graph/TrackChoice.h"

#include <QByteArray>
#include <QString>

enum class TSubtitleKind : uint8_t {
    Text,
    Utf8,
    Ssa,
    Ass,
    Ass2,
    Usf,
    Ssf,
    VobSub,
    Pictures,  // of any other kind
    Unreadable // nothing on this machine decodes it, and no sample comes
};

using TSubtitleOwner = const void*; // one for each stream: a filter, or whatever else stays put

struct TSubtitleStreamInfoMsg {
    TSubtitleOwner Owner = nullptr;
    TSubtitleKind Kind = TSubtitleKind::Text;
    QString TrackName = {}; // "eng(Commentary)", "eng", "(Commentary)"; empty: nothing is known of it
    QByteArray Header = {}; // of a script or of pictures
    TrackFlags Flags = {};

    bool operator==(const TSubtitleStreamInfoMsg&) const = default;
};

struct TSubtitleTextMsg {
    TSubtitleOwner Owner = nullptr;
    QString WideText = {};
    QByteArray AnsiText = {}; // counts when there is no other
    int StartMs = 0;
    int StopMs = -1; // not behind the start: it has no end
};

struct TSubtitleBitmapMsg {
    TSubtitleOwner Owner = nullptr;
    QByteArray Data = {}; // a disc's unit, or what PackPictures makes
    int StartMs = 0;
    int StopMs = -1;
};

// A whole file, carried in a stream.
struct TSubtitleFileMsg {
    TSubtitleOwner Owner = nullptr;
    QString TrackName = {};
    QByteArray Data = {};
};

// On any thread. A stream is described before its samples, and again after each seek; those of unknown owners are
// dropped.
class ISubtitleReceiver {
public:
    virtual ~ISubtitleReceiver() = default;
    virtual void Receive(const TSubtitleStreamInfoMsg& stream) = 0;
    virtual void Receive(const TSubtitleTextMsg& sample) = 0;
    virtual void Receive(const TSubtitleBitmapMsg& sample) = 0;
    virtual void Receive(const TSubtitleFileMsg& file) = 0;
};
