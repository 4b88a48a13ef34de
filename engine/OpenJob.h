// What an open has to know of files and servers, and the graph that it leads to. A worker runs the job; the interface
// looks at it when it has ended, or lets go of it.
#pragma once

#include "engine/CurrentSubtitles.h"
#include "engine/FileTypes.h"
#include "engine/GraphSetup.h"
#include "engine/Player.h"
#include "engine/Transport.h"
#include "engine/renderers/RendererSetup.h"
#include "playlist/PlayListSettings.h"
#include "tags/MediaTags.h"

size_t FirstToPlay(
    const std::vector<TPlayListEntry>& entries, const TPlayListSettings& lists); // of a list that has some

struct TJob {
    virtual ~TJob() = default;
    virtual void Run() = 0;
    virtual void Interrupt() { Stop.request_stop(); }

    std::stop_source Stop;
};

// One item. It runs twice: to build the graph, and, once the interface has seen what that holds and has chosen, to wire
// renderers and transforms. An opener for discs, devices or plug-ins derives from it.
struct TOpenJob : TJob {
    TOpenJob();
    ~TOpenJob() override; // waits for nobody
    void Run() final;     // what was done ahead of its turn isn't done again
    void Interrupt() override;

    // Given.
    TOpenRequest Request;
    QString EntryName; // in the playlist
    QStringList SoundFiles;
    int ListDepth = 0; // of lists that led to it
    TPlayListSettings Lists;
    int PlayListIndex = -1;
    QStringList LaterEntries; // as far as they could be joined with it
    TFilterContext Context;
    std::optional<TRendererChoice> Renderers; // for the second run
    std::atomic<bool> IsAhead { false };      // of its turn: nobody is asked anything, and a station isn't tuned in

    // Found.
    std::vector<TPlayListEntry> Listed; // not empty: the name stands for these, and nothing was built
    bool IsMissing = false;
    bool IsDiskAway = false; // or its folder was deleted, too
    std::optional<TMediaTags> Tags;
    TFoundSubtitles Subtitles;
    TBuiltGraph Built;
    QString Fault;     // an error that nobody expected
    QString Untrusted; // the place that was left, since nobody has accepted its server's certificate

    std::shared_ptr<FilterGraph> Graph;
    std::unique_ptr<ITransport> Transport; // null: the graph's
    TTransforms Transforms;
    bool IsDisc = false, IsTelevision = false;

private:
    std::mutex running;
    bool isBuilt = false, isWired = false; // guarded by running
    bool isBrokenOff = false;              // by the interface thread

protected:
    virtual void Build() = 0; // fills `Graph` down to renderers, and says in `Built` how it went
};

// A file or an address, which may turn out to be a list.
struct TFileJob : TOpenJob {
private:
    void Build() override;
    void WaitForItemsBefore();
    void Open();
    bool FindListed();
    void ReadCompanions();
    void FindSubtitles(const std::vector<TJoinedPart>& parts);

    TUrlKind address;
};

// Whether a file is there, before what plays is closed for it.
struct TLookJob : TJob {
    void Run() override;

    TOpenRequest Request;
    QString EntryName;
    bool IsMissing = false;
};

// "cover.jpg", "film-poster.jpg", as programs that keep collections name what they lay beside a film.
bool IsPoster(const QString& picture);

// About a folder; both may block.
QString WhyNothingPlaysIn(const QString& folder);
// How many photos beside its films aren't among its entries. Posters don't count, nor covers beside music.
int PhotosLeftOut(const QString& folder, const std::vector<TPlayListEntry>& entries, const QString& musicTypes);

// "film.kor.smi" belongs to "film.avi".
bool IsAnyNamedAfter(const QStringList& subtitles, const QStringList& media);

// Names that a person has chosen, as entries of the playlist.
struct TListJob : TJob {
    void Run() override;

    // Given.
    QStringList Names;
    QString First; // which of them plays; found anew when it is a folder or a list
    Time Start = 0;
    bool AddCompanions = false;
    bool WholeFolder = false;
    TPlayListSettings Lists;
    QString SubtitleMask;
    QString MusicTypes;           // "MP3;OGG"
    QString SubtitleFile;         // goes with what plays; without names its film is looked for
    QString LastFilm;             // with which that subtitle was used before
    bool EachFindsItsOwn = false; // of several films: subtitles mustn't stay with the one that plays first

    std::vector<TPlayListEntry> Entries;
    QString FolderProblem;  // of one without anything that plays
    int PhotosLeftOut = 0;  // of folders
    bool IsMissing = false; // only one was chosen, and there is no such file
    bool HasOnlySubtitles = false;

private:
    QStringList TakeSubtitleArchives(); // out of the names
    bool IsPhotoAlone() const;
    void FindFilm();
    void AddName(const QString& name);
};
