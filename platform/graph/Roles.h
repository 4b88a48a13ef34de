// What a filter or a pin may be asked to do besides carrying samples: Query<IMediaSeeking>(filter).
#pragma once

#include "platform/graph/MediaType.h"
#include "platform/graph/Result.h"
#include "platform/graph/Time.h"
#include "platform/graph/TrackChoice.h"

#include <QImage>
#include <QRect>
#include <QString>

#include <span>

class InputPin;

// Moves along the media. A renderer and a transform answer with whoever seeks above them, so the graph asks
// its renderers. Times are media time.
class IMediaSeeking {
public:
    virtual ~IMediaSeeking() = default;

    virtual uint32_t Capabilities() = 0;            // AM_SEEKING_Can...
    virtual Result GetDuration(Time& duration) = 0; // at once, from any thread
    virtual Result GetStopPosition(Time& stop) = 0;
    virtual Result GetPositions(Time& current, Time& stop) = 0;

    // `current` and `stop` may be null. With AM_SEEKING_SeekToKeyFrame, `current` comes back as the
    // position that was reached. S_FALSE: another object does it, or nothing was to be done.
    virtual Result SetPositions(Time* current, uint32_t currentFlags, Time* stop, uint32_t stopFlags) = 0;

    virtual Result SetRate(double rate) = 0;
    virtual Result GetRate(double& rate) = 0;
};

constexpr uint32_t AM_SEEKING_NoPositioning = 0;
constexpr uint32_t AM_SEEKING_AbsolutePositioning = 1;
constexpr uint32_t AM_SEEKING_RelativePositioning = 2;
constexpr uint32_t AM_SEEKING_IncrementalPositioning = 3;
constexpr uint32_t AM_SEEKING_PositioningBitsMask = 3;
constexpr uint32_t AM_SEEKING_SeekToKeyFrame = 4;
constexpr uint32_t AM_SEEKING_ReturnTime = 8;
constexpr uint32_t AM_SEEKING_NextKeyFrame = 0x100; // with SeekToKeyFrame: the first from there on

constexpr uint32_t AM_SEEKING_CanSeekAbsolute = 0x01;
constexpr uint32_t AM_SEEKING_CanSeekForwards = 0x02;
constexpr uint32_t AM_SEEKING_CanSeekBackwards = 0x04;
constexpr uint32_t AM_SEEKING_CanGetCurrentPos = 0x08;
constexpr uint32_t AM_SEEKING_CanGetStopPos = 0x10;
constexpr uint32_t AM_SEEKING_CanGetDuration = 0x20;

// Bytes to whoever pulls them: the output pin of a reader. A reader that also takes queued requests
// offers them by a role of its own.
class IAsyncReader {
public:
    virtual ~IAsyncReader() = default;

    // Fills `to` as far as the source goes. S_FALSE: fewer bytes than asked for, the source ends there.
    virtual Result SyncRead(int64_t position, std::span<std::byte> to, size_t& actual) = 0;
    virtual Result Length(int64_t& total, int64_t& available) = 0; // total -1: nobody knows
    virtual bool CanSeek() { return true; }

    // Between the two every read fails at once, also one that is waiting.
    virtual void BeginFlush() = 0;
    virtual void EndFlush() = 0;
};

// A source that opens a file by itself.
class IFileSourceFilter {
public:
    virtual ~IFileSourceFilter() = default;
    virtual Result Load(const QString& fileName, const MediaType* type = nullptr) = 0;
    virtual QString FileName() const = 0;
};

// A filter that may wait for something outside, a file system or a network, lets go of it for good.
// Called from any thread, without a lock.
class IInterruptible {
public:
    virtual ~IInterruptible() = default;
    virtual void Interrupt() = 0;
};

// A source that may run dry while more is to come. The graph then holds the clock until it has enough again.
class IBuffering {
public:
    virtual ~IBuffering() = default;
    virtual bool IsStarved() const = 0; // both at once, from any thread
    virtual int Filled() const = 0;     // percent of what it needs to go on
};

// The streams between which a filter lets one choose. Groups: 0 pictures, 1 sound, 2 subtitles.
class IAMStreamSelect {
public:
    struct Stream {
        MediaType type;
        bool isEnabled = false;
        int group = 0;
        QString name;
        QString language; // "eng", "pt-BR", or empty
        TrackFlags flags = {};
        bool isNamedLater = false; // than at the film's start
    };
    virtual ~IAMStreamSelect() = default;
    virtual int Count() = 0;
    virtual Result Info(int index, Stream& stream) = 0;
    virtual Result Enable(int index) = 0;
};

struct Chapter {
    Time start = 0;
    QString name;
};

// A source or splitter that knows the chapters of its file, in their order.
class IChapterList {
public:
    virtual ~IChapterList() = default;
    virtual std::vector<Chapter> Chapters() const = 0;
};

// The end of a branch. The graph waits for all of them to be ready before it runs, and is at its end when
// all have ended. Both are answered at once, from any thread.
class IRenderer {
public:
    virtual ~IRenderer() = default;
    virtual bool IsReady() const = 0;  // has something to show or to play at once, or nothing will come
    virtual bool HasEnded() const = 0; // the last sample was seen or heard to its end
};

// Hears when a paused film goes on to its next picture without a seek. On the graph's thread, renderers first.
class IStepping {
public:
    virtual ~IStepping() = default;
    virtual void StepTo(Time streamTime) = 0; // the picture's
};

// Hundredths of a decibel: -10000 (silent) to 0, and -10000 (left) to 10000 (right).
class IBasicAudio {
public:
    virtual ~IBasicAudio() = default;
    virtual Result SetVolume(int volume) = 0;
    virtual int Volume() const = 0;
    virtual Result SetBalance(int balance) = 0;
    virtual int Balance() const = 0;
};

// What a picture renderer knows about its picture, and where it shows it.
class IBasicVideo {
public:
    virtual ~IBasicVideo() = default;
    virtual QSize VideoSize() const = 0;
    virtual QSize PreferredAspectRatio() const = 0;
    virtual Time AvgTimePerFrame() const = 0; // 0: unknown
    virtual QRect DestinationPosition() const = 0;
    virtual Result SetDestinationPosition(const QRect& place) = 0;
    virtual Result GetCurrentImage(QImage& image) const = 0;
};
