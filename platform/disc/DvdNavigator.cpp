#include "platform/disc/DvdNavigator.h"

#include "platform/disc/DvdEncryption.h"
#include "platform/disc/DvdFaults.h"
#include "platform/disc/DvdTypes.h"
#include "platform/filters/PatientFile.h"
#include "platform/graph/FilterGraph.h"
#include "platform/graph/Formats.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"
#include "platform/text/Log.h"

#include <algorithm>

using namespace std::chrono_literals;

namespace {

constexpr auto aMoment = 30ms;
constexpr Time longestLead = 5 * second; // from the unit that a seek has found to the place that it is for
constexpr Time silence = second / 2;     // after which a menu counts as one without sound
constexpr int emptyEvents = 10000;       // a damaged disc's program may run in a circle

void OnlyLog(void*, dvdnav_logger_level_t, const char* format, va_list values)
{
    if (isLogging)
        Log("libdvdnav: ", QString::vasprintf(format, values));
}

// Of a disc that was pulled out, not even its first table can be read.
bool IsThere(const QString& disc)
{
    QString start = disc;
    for (const char* table : { "/VIDEO_TS.IFO", "/VIDEO_TS/VIDEO_TS.IFO" }) {
        if (const QString found = FindIgnoringCase(disc + table); !found.isEmpty())
            start = found;
    }
    QFile file;
    return OpenFile(file, start, QIODevice::ReadOnly) && IsStartReadable(file.handle());
}

} // namespace

DvdNavigator::~DvdNavigator() { Halt(); }

// A splitter's tracks are those of its file; here the disc's own menus choose.
std::shared_ptr<Object> DvdNavigator::AnsweringFor(const std::type_info& role)
{
    return role == typeid(IAMStreamSelect) || role == typeid(IChapterList) ? nullptr : SplitterBase::AnsweringFor(role);
}

Result DvdNavigator::Load(const QString& name, const MediaType*)
{
    const auto found = ReadDvdContents(name);
    const dvdnav_logger_cb logger { OnlyLog };
    dvdnav_t* opened = nullptr;
    if (found && found->IsEncrypted)
        return VFW_E_COPYPROT_FAILED;
    if (!found || dvdnav_open2(&opened, nullptr, &logger, NativeName(name).constData()) != DVDNAV_STATUS_OK)
        return E_INVALIDARG;
    std::lock_guard hold(diskLock);
    disc.reset(opened);
    dvdnav_set_readahead_flag(opened, 0); // the splitter reads ahead
    dvdnav_set_PGC_positioning_flag(opened, 1);
    dvdnav_set_region_mask(opened, found->Region); // some discs show nothing but a warning to players from elsewhere
    fileName = name;
    contents = found;
    const DvdMenuStreams menu = contents->Menus.front();
    const DvdTitle first = contents->Titles.empty() ? DvdTitle() : contents->Titles.front();
    pictureTypes = Share(TypesOf(first.Picture));
    soundTypes = Share(TypesOf(first.Sounds.empty() ? menu.Sound.value_or(DvdSound()) : first.Sounds.front()));
    AddPin("Video", PictureStream, pictureGroup);
    AddPin("Audio", SoundStream, soundGroup);
    AddPin("Subpicture", SubpictureStream, subtitleGroup);
    return S_OK;
}

bool DvdNavigator::BeginWith(int title)
{
    std::lock_guard hold(diskLock);
    bool plays = false;
    Try([&] { plays = disc && PlayPart(title, 1); });
    if (plays) { // so that a place in it can be sought at once
        std::lock_guard holdPlace(placeLock);
        marks = { { 0, { .Domain = DvdPlace::Title, .TitleNumber = title, .Chapter = 1 }, nullptr } };
    }
    return plays;
}

void DvdNavigator::BeginWithFilm()
{
    const auto& titles = contents->Titles;
    BeginWith(int(std::ranges::max_element(titles, {}, &DvdTitle::Length) - titles.begin()) + 1);
}

bool DvdNavigator::PlayAlone(int title)
{
    onlyTitle = BeginWith(title) ? title : 0;
    return onlyTitle > 0;
}

void DvdNavigator::Interrupt()
{
    isGone = true;
    moved.notify_all();
}

void DvdNavigator::InterruptReading(bool interrupted)
{
    std::lock_guard hold(diskLock);
    isInterrupted = interrupted;
    moved.notify_all();
}

std::vector<MediaType> DvdNavigator::TypesOfStream(int stream) const
{
    return stream == PictureStream ? *pictureTypes : stream == SoundStream ? *soundTypes : SubpictureTypes();
}

// ---- the disc's program ---------------------------------------------------------------------------

DvdNavigator::Packet DvdNavigator::Read()
{
    Hold hold(diskLock);
    Packet packet;
    Try([&] { packet = ReadOn(hold); });
    return packet;
}

// Where the disc is too damaged, it is left alone with all that it holds.
bool DvdNavigator::Try(const std::function<void()>& work)
{
    const DvdGuard guard;
    try {
        work();
        return true;
    } catch (const DvdFault&) {
        Log("The disc is too damaged for libdvdnav");
        (void)disc.release();
        hasFailed = true;
        return false;
    }
}

DvdNavigator::Packet DvdNavigator::ReadOn(Hold& hold)
{
    int units = 0; // without a packet
    while (!isInterrupted && !isGone && !hasStopped && !hasFailed) {
        if (!ready.empty()) {
            Packet next = std::move(ready.front());
            ready.pop_front();
            return next;
        }
        if (hasLeapt) {
            moved.wait_for(hold, aMoment);
            continue;
        }
        if (scanSpeed != 1) {
            if (!hasEndedSound)
                EndSound();
            else
                ScanOn(hold);
            continue;
        }
        Event event;
        hasFailed = !ReadEvent(event) || (event.Kind == DVDNAV_NAV_PACKET && ++units > emptyEvents);
        if (!hasFailed)
            TakeEvent(event, hold);
        if (leap > 0 && event.Kind == DVDNAV_NOP) // a drive tries each spot for seconds, and somebody may want to stop
            moved.wait_for(hold, aMoment);
    }
    return {};
}

bool DvdNavigator::ReadEvent(Event& event)
{
    if (!events.empty()) {
        event = events.front();
        events.pop_front();
        return true;
    }
    if (!NextBlock(event))
        return PassOver(event);
    if (event.Kind == DVDNAV_BLOCK_OK || event.Kind == DVDNAV_NAV_PACKET)
        leap = 0;
    return true;
}

// What can't be read is left out, unit by unit at first, and then ever more at once. Behind the last unit of a title,
// the disc's program goes on as at its end, and where nothing follows, the disc has ended.
bool DvdNavigator::PassOver(Event& event)
{
    constexpr int64_t longestDisc = 1 << 23; // sectors
    picture.reset();                         // its end is missing
    leap = leap > 0 ? leap * 4 : 1;
    const bool goesOn = leap < longestDisc
        && (dvdnav_sector_search(disc.get(), leap, SEEK_CUR) == DVDNAV_STATUS_OK
            || dvdnav_next_pg_search(disc.get()) == DVDNAV_STATUS_OK);
    event.Kind = goesOn ? DVDNAV_NOP : DVDNAV_STOP;
    return goesOn || (scanSpeed == 1 && IsThere(fileName));
}

bool DvdNavigator::NextBlock(Event& event)
{
    const DvdGuard guard; // a disc that rests for hours isn't one that hangs
    int32_t length = 0;
    const bool isRead = dvdnav_get_next_block(disc.get(), block.data(), &event.Kind, &length) == DVDNAV_STATUS_OK;
    std::copy_n(block.begin(), event.Bytes.size(), event.Bytes.begin());
    return isRead;
}

void DvdNavigator::TakeEvent(const Event& event, Hold& hold)
{
    switch (event.Kind) {
    case DVDNAV_BLOCK_OK:
        TakeSector(event);
        break;
    case DVDNAV_NAV_PACKET:
        EndPicture();
        if (HasLeftTitle()) {
            Finish(event);
            break;
        }
        TakeUnit();
        if (!hasSound && !hasEndedSound && runningEnd - segmentStart > silence)
            EndSound();
        break;
    case DVDNAV_WAIT: // what is seen decides how the disc goes on
    case DVDNAV_STILL_FRAME:
        if (ShowLastPicture()) {
            events.push_front(event);
        } else if (!hasSound && !hasEndedSound) {
            events.push_front(event);
            EndSound();
        } else if (event.Kind == DVDNAV_WAIT) {
            if (WaitUntil(runningEnd, hold)) // else the disc says it again, behind what a command has read
                dvdnav_wait_skip(disc.get());
        } else {
            constexpr int endless = 0xFF;
            const int length = event.As<dvdnav_still_event_t>().length;
            Rest(length == endless ? std::nullopt : std::optional(length * second), hold);
        }
        break;
    case DVDNAV_SPU_CLUT_CHANGE:
        if (const auto input = Subpictures())
            input->SetPalette(event.As<std::array<uint32_t, 16>>());
        break;
    case DVDNAV_AUDIO_STREAM_CHANGE: {
        const auto chosen = event.As<dvdnav_audio_stream_change_event_t>();
        soundNumber = chosen.logical;
        soundOfDisc = chosen.physical & 7;
        break;
    }
    case DVDNAV_SPU_STREAM_CHANGE: // the highest bit: it isn't to be shown
        subpictureOfDisc = event.As<dvdnav_spu_stream_change_event_t>().physical_wide & 0x1F;
        break;
    case DVDNAV_VTS_CHANGE: { // a title that calls the disc's own menu leaves its number behind
        const auto change = event.As<dvdnav_vts_change_event_t>();
        titleSet = change.new_domain == DVD_DOMAIN_VMGM ? 0 : std::max(change.new_vtsN, 0);
        break;
    }
    case DVDNAV_CELL_CHANGE:
        menuPackets.clear();
        menuBytes = 0;
        menuStart = runningEnd;
        break;
    case DVDNAV_STOP:
        Finish(event);
        break;
    default:
        break;
    }
}

// Ends the disc, once all that was read has been taken.
void DvdNavigator::Finish(const Event& event)
{
    EndPicture();
    hasStopped = ready.empty();
    if (!hasStopped) {
        events.push_front(event);
        return;
    }
    constexpr Time lastPicture = 100 * millisecond; // while it is seen, the film has ended already
    Mark end { runningEnd, { .Domain = DvdPlace::End, .HasBegun = true }, nullptr };
    if (const DvdTitle* title = TitleOf(place)) { // whoever asks sees that it was played to its end
        end.Start -= lastPicture;
        end.Place = { .Domain = DvdPlace::Title,
            .TitleNumber = place.TitleNumber,
            .Chapter = int(title->Chapters.size()),
            .Position = title->Length,
            .HasBegun = true };
    }
    std::lock_guard hold(placeLock);
    marks.push_back(std::move(end));
}

bool DvdNavigator::HasLeftTitle() const
{
    int title = 0, chapter = 0;
    return onlyTitle > 0
        && (dvdnav_current_title_info(disc.get(), &title, &chapter) != DVDNAV_STATUS_OK || title != onlyTitle);
}

// A unit is half a second of film. Its first sector says when it is seen, and which buttons there are.
void DvdNavigator::TakeUnit()
{
    const pci_t* current = dvdnav_get_current_nav_pci(disc.get());
    if (!current)
        return;
    const auto& general = current->pci_gi;
    const Time inTitle = ToGraph(dvdnav_get_current_time(disc.get()));
    if (const auto target = std::exchange(wanted, {}); target && !lastStop)
        runningEnd -= std::clamp<Time>(*target - inTitle, 0, longestLead);
    if (lastStop != int64_t(general.vobu_s_ptm))
        zero = int64_t(general.vobu_s_ptm) - ToDisc(runningEnd);
    lastStop = general.vobu_e_ptm;
    const Time start = runningEnd;
    runningEnd += std::max<Time>(ToGraph(int64_t(general.vobu_e_ptm) - int64_t(general.vobu_s_ptm)), 0);

    place = { .HasBegun = true };
    (void)dvdnav_current_title_info(disc.get(), &place.TitleNumber, &place.Chapter);
    place.Domain = place.TitleNumber > 0 ? DvdPlace::Title : DvdPlace::Menu;
    place.Position = place.TitleNumber > 0 ? inTitle : 0;
    int angles = 1;
    (void)dvdnav_get_angle_info(disc.get(), &place.Angle, &angles);

    enum { NoButtons, NewButtons, SameButtons }; // or the same with other commands
    const auto& highlights = current->hli.hl_gi;
    const int status = highlights.hli_ss & 3;
    const bool hadButtons = buttons != nullptr;
    if (status == NoButtons || !(highlights.btn_ns & 0x3F))
        buttons.reset();
    else if (status != SameButtons || !buttons)
        buttons = std::make_shared<pci_t>(*current);
    if (buttons) {
        (void)dvdnav_get_current_highlight(disc.get(), &place.Button);
        if (place.Button < 1 || place.Button > (buttons->hli.hl_gi.btn_ns & 0x3F))
            (void)dvdnav_button_select(disc.get(), buttons.get(), place.Button = 1);
    }
    const Mark mark { start, place, buttons };
    if (buttons ? status == NewButtons || !hadButtons : hadButtons)
        Highlight(mark);
    std::lock_guard hold(placeLock);
    marks.push_back(mark);
    shownSound = soundNumber;
    shownSubpicture = subpictureOfDisc;
}

bool DvdNavigator::WaitUntil(Time position, Hold& hold)
{
    isResting = true;
    if (FilterGraph* graph = Graph())
        graph->LookAgain(); // it may hold its clock for packets that don't come
    while (Now() < position && events.empty() && !hasLeapt && !isInterrupted && !isGone)
        moved.wait_for(hold, aMoment);
    isResting = false;
    return disc && Now() >= position; // a command that failed may have given the disc up
}

// The last picture stays for a time, or until somebody presses a button.
void DvdNavigator::Rest(std::optional<Time> length, Hold& hold)
{
    const Time end = length ? runningEnd + *length : std::numeric_limits<Time>::max();
    if (!WaitUntil(end, hold))
        return;
    (void)dvdnav_still_skip(disc.get());
    runningEnd = std::max(runningEnd, Now());
    lastStop.reset();
}

// The graph waits for a renderer that has nothing to play, unless it hears that nothing will come.
// A renderer takes the end only when it has played all, so that is for a thread of its own; a flush frees it.
void DvdNavigator::EndSound()
{
    hasEndedSound = true;
    for (OutputPin* pin : OutputsOf(*this)) {
        if (pin->name == u"Audio" && pin->IsConnected())
            soundEnd = std::jthread([pin] { (void)pin->DeliverEndOfStream(); });
    }
}

// ---- seeking --------------------------------------------------------------------------------------

// Nothing flows. The graph's film goes on at `target`, whatever the disc shows there.
std::optional<Time> DvdNavigator::Seek(Time target, bool, std::vector<Packet>&)
{
    const Mark shown = Shown();
    soundEnd = {};
    Hold hold(diskLock);
    ready.clear();
    picture.reset();
    hasPicture = hasSound = hasEndedSound = false;
    lastStop.reset();
    leap = 0;
    const bool isOwn = std::exchange(hasLeapt, false);
    {
        std::lock_guard holdPlace(placeLock);
        marks = { shown };
        marks.front().Start = target;
        if (wanted && shown.Place.Domain == DvdPlace::Title) // until it is read
            marks.front().Place.Position = *wanted;
    }
    if (!disc)
        return {};
    if (!isOwn && shown.Place.Domain == DvdPlace::Title) {
        events.clear();
        Try([&] { (void)GoTo(shown.Place.TitleNumber, shown.Place.Position); });
    }
    if (!isOwn && shown.Place.Domain == DvdPlace::Menu)
        ReplayMenu(target);
    else
        runningEnd = target;
    segmentStart = target;
    duration = 0; // known since the disc's end, behind which the film runs on
    return {};
}

// libdvdnav would stay in a still menu for ever. A command that does nothing ends its rest, whereas dvdnav_still_skip
// would also skip the next menu.
bool DvdNavigator::PlayPart(int title, int chapter)
{
    const auto& titles = contents->Titles;
    if (title < 1 || size_t(title) > titles.size() || chapter < 1
        || size_t(chapter) > titles[size_t(title) - 1].Chapters.size())
        return false;
    int button = 0;
    vm_cmd_t nothing {};
    (void)dvdnav_get_current_highlight(disc.get(), &button);
    (void)dvdnav_button_activate_cmd(disc.get(), button, &nothing);
    hasStopped = false;
    return dvdnav_part_play(disc.get(), title, chapter) == DVDNAV_STATUS_OK;
}

// The disc's program may be ahead of the screen, and in a menu already.
bool DvdNavigator::GoTo(int title, Time position)
{
    constexpr Time unit = second / 2; // the search may lead to the next one
    int now = 0, part = 0;
    const bool isThere =
        !hasStopped && dvdnav_current_title_info(disc.get(), &now, &part) == DVDNAV_STATUS_OK && now == title;
    if ((!isThere && !PlayPart(title, 1))
        || dvdnav_time_search(disc.get(), uint64_t(ToDisc(std::max<Time>(position - unit, 0)))) != DVDNAV_STATUS_OK)
        return false;
    wanted = position;
    return true;
}

// ---- scanning -------------------------------------------------------------------------------------

// Scanning shows one picture, and then leaps.
void DvdNavigator::ScanOn(Hold& hold)
{
    constexpr Time step = second / 4;
    const DvdTitle* title = TitleOf(place);
    const Time next = scanPosition + scanSpeed * step;
    if (!title || next < 0 || next >= title->Length || !GoTo(place.TitleNumber, next)) {
        if (WaitUntil(runningEnd, hold))
            StopScanning();
        return;
    }
    scanPosition = next;
    wanted.reset();
    Event event;
    for (int i = 0; event.Kind != DVDNAV_NAV_PACKET; i++) {
        if (i > emptyEvents || !ReadEvent(event)) {
            hasFailed = true;
            return;
        }
    }
    const Time start = runningEnd;
    lastStop.reset();
    TakeUnit();
    const dsi_t* unit = dvdnav_get_current_nav_dsi(disc.get());
    for (uint32_t left = unit ? unit->dsi_gi.vobu_1stref_ea : 0; left > 0 && ReadEvent(event); left--) {
        if (event.Kind != DVDNAV_BLOCK_OK)
            break;
        if (const DvdPiece piece = ReadDvdPack(event.Bytes); piece.Of == DvdPiece::Picture)
            AddPicture(piece);
    }
    (void)ShowLastPicture();
    runningEnd = start + step;
}

// At the end of the title it goes on there. The sound has ended, and begins again behind a flush.
void DvdNavigator::StopScanning()
{
    scanSpeed = 1;
    hasLeapt = GoTo(place.TitleNumber, scanPosition);
    if (FilterGraph* graph = Graph())
        graph->Later([](FilterGraph& graph) { (void)graph.Seek(graph.Position()); });
}
