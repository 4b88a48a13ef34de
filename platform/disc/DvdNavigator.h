// The source of a DVD with its menus. libdvdnav runs the disc's own program and hands out its film sector by sector.
// Its times jump at cells and menus; here they run on, so that the graph sees one long film. What a person does there
// is carried out on the graph's thread, and flushes what was read ahead.
#pragma once

#include "platform/disc/DvdPack.h"
#include "platform/disc/DvdRoles.h"
#include "platform/filters/SplitterBase.h"

#include <dvdnav/dvdnav.h>

#include <functional>

inline constexpr Guid CLSID_DvdNavigator = "{7C4E4F5B-52A0-4D3B-8A34-0C2B1F6D9E18}"_guid;

class DvdNavigator : public SplitterBase,
                     public IFileSourceFilter,
                     public IInterruptible,
                     public IDvdInfo,
                     public IDvdControl {
public:
    ~DvdNavigator() override;
    Guid ClassId() const override { return CLSID_DvdNavigator; }
    std::shared_ptr<Object> AnsweringFor(const std::type_info& role) override;

    // A device, an image, or a folder that has VIDEO_TS or is it.
    Result Load(const QString& place, const MediaType* type = nullptr) override;
    void BeginWithFilm();      // the longest title, in place of a menu. Before it plays, like the next
    bool PlayAlone(int title); // and then end, without the disc's menus. False: it has no such title
    bool PlaysAlone() const { return onlyTitle > 0; }
    QString FileName() const override { return fileName; }
    void Interrupt() override;

    DvdPlace Place() const override;
    Time PositionInTitle(Time inGraph) const; // of a picture that is seen now or soon; below 0: in a menu
    const DvdContents& Contents() const override { return *contents; }
    int CurrentSound() const override;
    int CurrentSubpicture() const override;
    bool ShowsSubpictures() const override { return showsSubpictures; }
    int ScanSpeed() const override { return scanSpeed; }

    void ShowMenu(Menu menu) override;
    void Resume() override;
    void PlayTitle(int title, int chapter) override;
    void StepChapter(int by) override;
    void SeekTo(Time position) override;
    void PlayTitleFrom(int title, Time position); // like PlayTitle
    void GoOnAt(const DvdState& state) override;
    void Scan(int speed) override;
    void ChooseSound(int index) override;
    void ChooseSubpicture(int index) override;
    void ShowSubpictures(bool show) override;
    void ChooseAngle(int angle) override;
    void PreferLanguages(const QString& menus, const QString& sound, const QString& subpictures) override;
    void MoveButton(Direction direction) override;
    void PressButton() override;
    void PointAt(QPoint point) override;
    void PressAt(QPoint point) override;
    bool HasButtonAt(QPoint point) const override;

    bool IsStarved() const override { return !isResting && SplitterBase::IsStarved(); }

protected:
    bool AcceptsInput(const MediaType&) const override { return false; }
    Result Open(std::shared_ptr<IAsyncReader>) override { return E_UNEXPECTED; }
    void Close() override { }
    std::vector<MediaType> TypesOfStream(int stream) const override;
    bool CanSeek() const override { return true; }
    void Select(const std::vector<int>&) override { }
    std::optional<Time> Seek(Time target, bool forward, std::vector<Packet>& earlier) override;
    Packet Read() override;
    bool LookForMore(Time) override { return false; }
    bool IsLive() const override { return true; } // how long it is isn't known before the disc ends
    bool HasFailed() const override { return hasFailed; }
    void InterruptReading(bool interrupted) override;

private:
    enum Stream { PictureStream, SoundStream, SubpictureStream };

    struct CloseDisc {
        void operator()(dvdnav_t* disc) const { dvdnav_close(disc); }
    };

    // What is on the screen from a time on.
    struct Mark {
        Time Start = 0; // in the graph's film
        DvdPlace Place;
        std::shared_ptr<pci_t> Buttons; // null: there are none
    };

    struct Event {
        int32_t Kind = DVDNAV_NOP;
        std::array<uint8_t, DvdSector> Bytes {};

        template <class About> About As() const
        {
            About about;
            std::memcpy(&about, Bytes.data(), sizeof about);
            return about;
        }
    };
    using Hold = std::unique_lock<std::mutex>; // of diskLock

    // The disc's own clock.
    static constexpr AVRational discTime { 1, 90000 };
    static Time ToGraph(int64_t discClock) { return av_rescale_q(discClock, discTime, graphTime); }
    static int64_t ToDisc(Time time) { return av_rescale_q(time, graphTime, discTime); }

    static std::shared_ptr<const std::vector<MediaType>> Share(std::vector<MediaType> types)
    {
        return std::make_shared<const std::vector<MediaType>>(std::move(types));
    }

    bool BeginWith(int title); // false: the disc has no such one

    // With diskLock held, as what follows. Whoever makes libdvdnav run the disc's program does it here.
    bool Try(const std::function<void()>& work);
    Packet ReadOn(Hold& hold);
    bool ReadEvent(Event& event);
    bool NextBlock(Event& event);
    bool PassOver(Event& event); // false: the disc was pulled out
    void TakeEvent(const Event& event, Hold& hold);
    void Finish(const Event& event);
    bool HasLeftTitle() const;
    void TakeUnit();
    void Rest(std::optional<Time> length, Hold& hold);
    bool WaitUntil(Time position, Hold& hold);
    void EndSound();
    bool PlayPart(int title, int chapter); // false: the disc refuses, as in the next
    bool GoTo(int title, Time position);
    void ScanOn(Hold& hold);
    void StopScanning();

    // What was read, as packets.
    void TakeSector(const Event& event);
    void AddPicture(const DvdPiece& piece);
    void AddSound(const DvdPiece& piece);
    void Add(Stream stream, PacketPtr packet);
    void EndPicture();
    bool ShowLastPicture();
    void ReplayMenu(Time target);

    // On the graph's thread. A command answers false where the disc refuses.
    using Command = std::function<bool(dvdnav_t& disc)>;
    void Jump(Command command);
    void TryCommand(const Command& command, FilterGraph& graph);
    bool HasLeapt();
    void Press(std::function<bool(dvdnav_t& disc, pci_t& buttons)> choose);
    void MarkAhead(int button);
    void Highlight(const Mark& mark);
    std::shared_ptr<ISubpictureInput> Subpictures();

    const DvdTitle* TitleOf(const DvdPlace& place) const;
    int SoundIn(const DvdTitle& title, int number) const; // -1: none of them
    int SubpictureIn(const DvdTitle& title, int ofDisc) const;
    Mark Shown() const;
    static Time PositionAt(const Mark& mark, Time inGraph);
    Time Now() const;

    QString fileName;
    std::shared_ptr<const DvdContents> contents = std::make_shared<DvdContents>();

    std::mutex diskLock; // held while the disc is read; guards what follows
    std::condition_variable moved;
    std::unique_ptr<dvdnav_t, CloseDisc> disc;
    std::deque<Event> events; // read while a command was tried
    // libdvdnav believes the lengths in a sector, of 16 bits each, and looks behind it.
    std::vector<uint8_t> block = std::vector<uint8_t>(DvdSector + 3 * 0x10000);
    bool isInterrupted = false;
    bool hasLeapt = false; // so what was read ahead waits for its flush
    bool hasStopped = false;
    int64_t leap = 0;  // sectors that were left out at once, since the last that could be read
    int onlyTitle = 0; // 0: as the disc's program wants it

    // The graph's film.
    Time segmentStart = 0;
    Time runningEnd = 0;             // of what was read
    int64_t zero = 0;                // on the disc's clock: where the graph's film begins
    std::optional<int64_t> lastStop; // of the last unit; none: the next begins anew
    std::optional<Time> wanted;      // the place in the title to which a seek leads

    std::deque<Packet> ready;
    PacketPtr picture;                                                // it grows until the next begins
    bool hasPicture = false, hasSound = false, hasEndedSound = false; // since the last flush or rest
    DvdPlace place;                                                   // that is being read
    std::optional<DvdPlace> left;                                     // for a menu that a person has called
    int titleSet = 0;
    int soundNumber = 0, soundOfDisc = 0, subpictureOfDisc = 0; // which the disc's program has chosen
    std::shared_ptr<pci_t> buttons;
    std::optional<DvdPicture> knownPicture;
    std::optional<DvdSound> knownSound;
    std::shared_ptr<const std::vector<MediaType>> pictureTypes, soundTypes;
    std::vector<Packet> menuPackets; // of the cell that is read, for a flush that the disc knows nothing of
    size_t menuBytes = 0;
    Time menuStart = 0;
    Time scanPosition = 0;

    std::atomic<int> chosenSound { -1 }, chosenSubpicture { -1 }; // by a person, in the title; -1: as the disc says
    std::atomic<bool> showsSubpictures { false };
    std::atomic<int> scanSpeed { 1 };
    std::atomic<bool> isResting { false };
    std::atomic<bool> hasFailed { false };
    std::atomic<bool> isGone { false };

    mutable std::mutex placeLock; // never held while anything waits
    mutable std::deque<Mark> marks;
    int shownSound = 0, shownSubpicture = 0;
    QString preferredSound, preferredSubpictures; // fixed before it plays

    std::jthread soundEnd; // the reading thread's, or with the stream stopped
};
