// One subtitle track, whatever it was read from: timed lines, grouped by class (a language or a stream).
//
// Every text format is turned into SAMI lines first, and these into classes. The lock is the player's subtitle
// lock: Clear, the queries and the operations on single lines take it themselves; whoever loads into a document
// that is being shown holds it.
#pragma once

#include "platform/graph/TrackChoice.h"
#include "subtitles/CaptionStyle.h"
#include "subtitles/HTMLParser.h"
#include "subtitles/PackedPictures.h"
#include "subtitles/SubtitleEncoding.h"
#include "subtitles/VobSubTrack.h"

#include <QByteArray>
#include <QHash>
#include <QString>
#include <QStringList>

#include <atomic>
#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <vector>

constexpr int LyricsSyncBase = 1'572'864'000; // ms; lines from here on are unsynchronised lyrics in their order
constexpr int FollowsAtOnce = 500;            // ms; after a shorter gap a line is meant to follow without one

// Pictures a second of the playing video: the engine writes it, formats that count pictures are read by it.
inline std::atomic<double> SubtitleFrameRate = 25.0;

struct TCaptionLine {
    QString Text {};  // lines end at a carriage return
    int Start = 0;    // ms
    int Duration = 0; // ms; 0 or less: it has none of its own
    TCaptionStyleList Styles {};
    int Caption = 0;         // of the file, from which it was read: no change touches it; 0: none, it was added
    bool IsEmptyRow = false; // it was added and has no words yet: it isn't seen, ends no other, and isn't saved

    bool IsBlank() const { return QStringView(Text).trimmed().isEmpty(); }    // it ends the one before
    int Place() const { return Styles.empty() ? 0 : Styles.front().Place(); } // see TCaptionStyle
    bool SaysTheSameAs(const TCaptionLine& other) const { return Text == other.Text && Styles == other.Styles; }
    bool operator==(const TCaptionLine&) const = default;
};

using TCaptionNumbers = QHash<int, int>; // the captions of a text by those of another: see TCaptionLine

struct TFileBefore {
    QByteArray Bytes;
    std::optional<TCaptionNumbers> Moved;
};

struct TCaptionClassList {
    QString Name;                       // "KRCC"
    std::vector<TCaptionLine> Lines {}; // by start
    int Offset = 0;                     // ms, added to every start
    int Order = 0;                      // classes are sorted by it when SAMI is read
};

// For each class the index of a line, or -1.
using TSmiArrayOfInt = std::vector<int>;

class TSubtitleTrack;
class TStyledScript;

struct TShownCaptions {
    QString Text; // empty: nothing is shown
    TCaptionStyleList Styles {};
    TSmiArrayOfInt ShownPositions;         // of the classes that gave a line
    TSmiArrayOfInt Positions;              // of all classes; both are empty before a single class begins
    const TSubtitleTrack* Owner = nullptr; // set when Text names pictures, or only mirrors a script
    int Middle = 0;                        // of a script: ms, halfway through the time in which these events show
};

// How a text joins the document.
struct TSubtitleLoading {
    bool Clear = true; // off: the lines join those that are there
    int Offset = 0;    // ms added to every time: a further part behind the first
    bool BreakAtLineEnd = true;
    bool AddSuffix = false;               // classes stay apart from earlier ones of the same name: "KRCC_2"
    bool RemoveEmpty = true;              // classes that got no line
    bool IsOverlay = false;               // what lasts until the next line isn't ended by one of the other file
    QString ClassName = {};               // not empty: every line goes into this class
    double FrameRate = SubtitleFrameRate; // by which pictures are counted
    bool IsDraft = false;                 // it names the captions that its lines are from: see SubtitleAsSami

    static constexpr int64_t AllPictures = 128 << 20; // bytes that a disc's pictures take in all tracks of an item
    int64_t PictureRoom = AllPictures;                // a SUB file that takes more isn't read
};

class TSubtitleTrack {
public:
    explicit TSubtitleTrack(std::recursive_mutex& lock);

    // Settings; they outlive Clear.
    void SetClassFilter(const QString& names); // preferred classes in order: "krcc, encc"; empty means "KRCC"
    const QStringList& ClassFilter() const { return classFilter; }
    QString FirstClassName() const;
    QByteArray CodePage;      // that a person chose for old files; empty: the letters tell
    bool LimitLines = true;   // with several classes at once, each keeps room for
    int MaxLines = 2;         // so many lines
    bool AutoDuration = true; // a line that nothing ends, not even another, lasts
    int MsPerChar = 1000;     // so long for each character

    // A file, or a web address that ends in ".smi". A missing file leaves the document as it is.
    bool LoadSubtitle(const QString& name, const TSubtitleLoading& how = {});
    bool LoadFromFile(const QString& name, const TSubtitleLoading& how = {});
    bool LoadFromText(const QString& text, const QString& name, const TSubtitleLoading& how = {});
    void ParseSami(const TSubtitleLoading& how = {}); // what Parser.Tokens hold
    void Clear();

    // How addresses are read; the engine sets it when it starts. An empty answer is a failure.
    static inline std::function<QByteArray(const QString& address, int64_t atMost)> Fetch;

    // Pictures: a DVD's subtitles from an IDX file, or from a stream inside the media.
    bool LoadVobSub(const QString& name, const TSubtitleLoading& how); // an offset above 0 adds a further part
    void InitEmbeddedBitmapTrack(const QString& className, const QString& idxText);
    void AddEmbeddedSample(QByteArrayView data, int start, int stop); // ms; without data nothing is shown from then on
    bool DecodeVobSubLine(const QString& reference);                  // into VobSub.Image

    // Pictures of other kinds, from PackPictures. A stop that isn't behind the start is unknown.
    void InitPictureTrack(const QString& className);
    void AddPictures(const QByteArray& packed, int start, int stop); // ms; empty: nothing is shown from then on
    void EndOpenPicture();                                           // what comes next is from elsewhere

    // Styled scripts, from a file or from the header of a stream. False leaves the document as it is.
    bool LoadByExternalDll(const QString& name);
    bool LoadByExternalDllFromMemory(const QString& header, const QString& name);
    void ReadScriptAsText(); // the lines of such a file get their styles, to be saved; the document must be the
                             // caller's

    // Classes.
    int GetClassCount() const { return int(Classes.size()); }
    QString GetClassName(int index) const;
    void SetClassIndex(int index);
    int CurrentClass() const; // the user's, else the one that the filter chose; -1: none
    int FindClass(const QString& name);
    int AddClass(const QString& name, bool atEnd); // names of the filter go last anyway
    bool EnsureClass();                            // true: there was none

    // Lines.
    void RemoveLinesAt(int classIndex, int start);
    void SortLines();
    void ConvertFrameRate(double madeFor, double filmHas);
    void ScaleTimes(double factor);

    // What is shown at a time, in units of 100 ns. The defaults mean the current class.
    TShownCaptions GetCaptionsAt(
        int64_t time, bool allClasses = false, int classIndex = -1, int excludeClass = -1) const;
    TShownCaptions GetLyricsAt(double share) const; // of a song: the lines around that place, where they have no times
    static int FindLine(int64_t ms, const std::vector<TCaptionLine>& lines); // the last that starts by then, or -1

    // Where the line begins to which one may seek, in ms. The positions move along; they stay where none follows.
    TSmiArrayOfInt PositionsAt(int64_t ms) const; // the line of each class that began last
    std::optional<int64_t> NextCaptionTime(TSmiArrayOfInt& positions, bool anyLine = false) const;
    std::optional<int64_t> PrevCaptionTime(TSmiArrayOfInt& positions) const;
    std::optional<int64_t> CurrentCaptionTime(const TSmiArrayOfInt& positions) const;

    enum TKind { TextLines, Pictures, StyledScript };

    std::vector<TCaptionClassList> Classes;
    int DefaultClass = -1;  // by the class filter
    int SelectedClass = -1; // by the user
    TKind Kind = TextLines;
    bool Loaded = false;
    bool IsStream = false; // it is fed by a stream inside the media, and FileName is that one's name
    bool IsTyped = false;  // while it plays; it goes on so when it has been saved
    bool IsPart = false;   // it has no lines but those that such a stream has given so far
    TrackFlags StreamFlags;
    double TimeScale = 1;        // of lines that are still to come
    double FrameRate = 25;       // of the film that it was read for
    bool CountsPictures = false; // its file does, and was read by that rate
    QString FileName;
    int FileOffset = 0;                    // ms by which its times were shifted on reading: the file of a later part
    bool NamesClasses = false;             // the file does; else a class stands for all of it
    QString FileClass;                     // that took all its lines on reading; empty: the classes are the file's own
    QString Source;                        // the text of that file; empty: it has none, or the lines of several
    std::optional<TCaptionNumbers> Moved;  // when it was saved: its captions by those that lines were read from
    std::optional<TFileBefore> Before;     // it was saved for the first time, if its times are still the same
    bool SourceBreaksLines = true;         // it was read so
    QByteArray Encoding;                   // of that file: its byte-order mark, else the name of its code page
    QString HeaderText;                    // of a stream inside the media
    uint32_t DefaultColor = 0;             // of the text, by the file's style block; 0: it names none
    TVobSubTrack VobSub;                   // of a track of a disc's pictures
    std::optional<TPackedPictures> Packed; // of a track of other pictures
    std::shared_ptr<TStyledScript> Script; // of a styled one
    THTMLParser Parser;

    // What a person does to its lines gives them another state; when it is taken back, they have the old one again.
    int State = 1; // 0 is none
    int SavedState = 1;
    bool IsChanged() const { return State != SavedState; }
    void HasChanged() { State = ++lastState; }

    int CaptionInSource(const TCaptionLine& line) const { return Moved ? Moved->value(line.Caption) : line.Caption; }

private:
    void ReadStyleBlock();
    void ReadIdx(const QStringList& lines, int offset);
    void ChooseClasses();
    void TakeScript(std::shared_ptr<TStyledScript> script, const QString& className);
    TShownCaptions GetScriptCaptionsAt(int64_t time) const;
    int64_t ShownFor(const TCaptionLine& line) const; // ms
    std::optional<int64_t> Step(TSmiArrayOfInt& positions, int by, bool anyLine) const;
    bool AddVisibleLines(const std::vector<TCaptionLine>& lines, int last, int64_t ms, TShownCaptions& shown) const;

    std::recursive_mutex& lock;
    QString classFilterText;
    QStringList classFilter;
    int lastState = 1;
};

int ScaledTime(int64_t ms, double factor);

// The list is like ".smi .srt;.sub".
bool IsSubtitleExtension(const QString& extensions, const QString& fileName);

// True when a download is no text.
bool HasNonTextBytes(QByteArrayView bytes);
