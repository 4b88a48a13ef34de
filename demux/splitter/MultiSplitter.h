// The player's own splitter. Its class identifier chooses the parser. It opens a file or an address by itself, or takes
// the bytes of a reader at its input, and it plays further files of the same kind behind the first as one film.
//
// A file that would lose anything here is handed over: it is refused, and HandedOver says why.
#pragma once

#include "demux/splitter/SeamlessControl.h"
#include "demux/splitter/SplitterPart.h"
#include "filterbase/FilterContext.h"
#include "platform/filters/SplitterBase.h"
#include "platform/filters/SplitterEvents.h"

class FileReader;
struct TParserKind;

class TMultiSplitter : public SplitterBase,
                       public IFileSourceFilter,
                       public IInterruptible,
                       public IAttachedFonts,
                       public IStreamTitle,
                       public IAMOpenProgress,
                       public ISeamlessControl {
public:
    explicit TMultiSplitter(const Guid& classId, TFilterContext context = {});
    ~TMultiSplitter() override;
    Guid ClassId() const override { return classId; }
    std::shared_ptr<Object> AnsweringFor(const std::type_info& role) override;

    // Splitters that try one file after each other share its reader, so that its start is read once.
    void UseReader(std::shared_ptr<FileReader> reader) { sharedReader = std::move(reader); }
    Result Load(const QString& fileName, const MediaType* type = nullptr) override;
    QString FileName() const override { return fileName; }
    QString HandedOver() const { return handedOver; } // empty: it wasn't
    void TakeAll() { takesAll = true; }               // nothing is handed over

    // After Load, with that file first. The list ends before the first file that doesn't fit; with `forceTry` other
    // containers and formats do, and `changed` says so. Answers the number of files, or 0 when no other was joined.
    int LoadFileList(const QStringList& files, bool forceTry, bool& changed);
    QStringList GetFileList() const override;
    Time GetFileStartTime(int index) const override;

    Result Enable(int index) override; // E_FAIL: it plays already
    std::vector<AttachedFont> Fonts() const override { return fonts; }
    QString StreamTitle() const override;
    void Interrupt() override;

    // These ask the reader that it has opened for an address.
    double QueryProgress() const override; // also while that is being opened
    std::optional<Time> PresentLength() const override;
    QString CacheName() const override;

private:
    using TTypes = std::shared_ptr<const std::vector<MediaType>>;
    using TKind = TSplitterPart::TKind;

    // What a stream is in one of the files.
    struct TTrackOfPart {
        int Number = -1; // -1: nothing
        TTypes Types;
        bool IsFramed = true;
        int SampleRate = 0;
        int Programme = 0;
    };
    struct TStream {
        TKind Kind;
        Stream About;
        std::vector<TTrackOfPart> InParts;
    };
    struct TPart {
        std::unique_ptr<TSplitterPart> File;
        QString Name;
        Time Start = 0;
    };

    bool AcceptsInput(const MediaType& type) const override;
    Result Open(std::shared_ptr<IAsyncReader> reader) override;
    void Close() override;
    std::vector<MediaType> TypesOfStream(int stream) const override;
    Orientation OrientationOfStream(int stream) const override;
    bool CanSeek() const override { return isSeekable; }
    IAsyncReader* Reader() const override { return parts[playing].File->Reader.get(); }
    void Select(const std::vector<int>& chosen) override;
    std::optional<Time> Seek(Time target, bool forward, std::vector<Packet>& earlier) override;
    bool HasCome() const override { return parts[playing].File->Context().HasCome; }
    Packet Read() override;
    bool LookForMore(Time lastEnd) override;
    bool IsLive() const override { return isLive; }
    bool HasFailed() const override { return hasLostServer; }
    void InterruptReading(bool interrupted) override;

    bool MayWaitFor(std::shared_ptr<IInterruptible> reader);
    std::shared_ptr<FileReader> OpenFile(const QString& name);
    std::shared_ptr<IAsyncReader> OpenAddress(const QString& address);
    std::unique_ptr<TSplitterPart> OpenPart(std::shared_ptr<IAsyncReader> reader, const Guid& parser, QString& whyNot);
    Result Take(std::shared_ptr<IAsyncReader> reader);
    void NoteTitle(const QString& text);
    void LookAtReader();
    void ListStreams();
    template <class Tracks> void ListStreams(TKind kind, const Tracks& tracks, size_t part);
    void BuildOutputPins();
    Packet PacketOf(const TSplitterPart::TPacket& read);

    const Guid classId;
    const TParserKind* const parserKind; // null: it refuses every file
    const TFilterContext context;

    // Fixed once the files are open.
    QString fileName;
    QString handedOver;
    bool takesAll = false, isForeign = false; // all parts are, or none
    std::shared_ptr<FileReader> sharedReader;
    std::vector<TPart> parts;
    std::vector<TStream> streams; // sound, subtitles, pictures
    std::vector<AttachedFont> fonts;
    bool isSeekable = false;
    bool isLive = false;
    std::shared_ptr<Filter> server; // the reader of an address; null: it is a file

    std::atomic<Time> readUpTo { 0 }; // written by the reading thread

    // The reading thread, or while nothing flows.
    bool hasLostServer = false;
    size_t playing = 0;
    Time statedLength = 0; // by the last file's parser
    Time lastSoundLength = 0;
    std::optional<Time> lastSoundStart;

    mutable std::mutex titleLock;
    QString title; // guarded by titleLock

    std::atomic<bool> isReadingInterrupted { false };
    mutable std::mutex readerLock;
    std::vector<std::shared_ptr<IInterruptible>> readers; // that it opened; guarded by readerLock, as the next
    bool isInterrupted = false;
};
