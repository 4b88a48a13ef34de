// What a person does with a DVD. A command is tried where the disc's program stands; only when that leaps to another
// place is the graph flushed, since a menu's picture comes once.
#include "platform/disc/DvdNavigator.h"
#include "platform/graph/FilterGraph.h"

#include <algorithm>

namespace {

bool IsDone(dvdnav_status_t status) { return status == DVDNAV_STATUS_OK; }

QRect AreaOf(const btni_t& button)
{
    return QRect(QPoint(int(button.x_start), int(button.y_start)), QPoint(int(button.x_end), int(button.y_end)));
}

int CountOf(const pci_t& buttons) { return std::min(buttons.hli.hl_gi.btn_ns & 0x3F, 36); }

int ButtonAt(const pci_t& buttons, QPoint point)
{
    for (int i = 0; i < CountOf(buttons); i++) {
        if (AreaOf(buttons.hli.btnit[i]).contains(point))
            return i + 1;
    }
    return 0;
}

} // namespace

// ---- what is on the screen ------------------------------------------------------------------------

Time DvdNavigator::Now() const
{
    const FilterGraph* graph = Graph();
    return graph ? graph->Position() : 0;
}

DvdNavigator::Mark DvdNavigator::Shown() const
{
    const Time now = Now();
    std::lock_guard hold(placeLock);
    while (marks.size() > 1 && marks[1].Start <= now)
        marks.pop_front();
    if (marks.empty())
        return {};
    Mark shown = marks.front();
    if (shown.Place.Domain == DvdPlace::Title && scanSpeed == 1)
        shown.Place.Position = PositionAt(shown, now);
    return shown;
}

Time DvdNavigator::PositionAt(const Mark& mark, Time inGraph)
{
    return mark.Place.Position + std::clamp<Time>(inGraph - mark.Start, 0, second);
}

DvdPlace DvdNavigator::Place() const { return Shown().Place; }

Time DvdNavigator::PositionInTitle(Time inGraph) const
{
    std::lock_guard hold(placeLock);
    const Mark* of = marks.empty() ? nullptr : &marks.front();
    for (const Mark& mark : marks)
        of = mark.Start <= inGraph ? &mark : of;
    return of && of->Place.Domain == DvdPlace::Title ? PositionAt(*of, inGraph) : -second;
}

const DvdTitle* DvdNavigator::TitleOf(const DvdPlace& at) const
{
    const size_t number = size_t(at.TitleNumber);
    return at.Domain == DvdPlace::Title && number >= 1 && number <= contents->Titles.size()
        ? &contents->Titles[number - 1]
        : nullptr;
}

// A person's choice, else the preferred language, else what the disc's program has chosen.
template <class Stream>
static int ChooseAmong(
    const std::vector<Stream>& streams, int chosen, const QString& language, int Stream::*number, int ofDisc)
{
    if (chosen >= 0 && size_t(chosen) < streams.size())
        return chosen;
    auto found = language.isEmpty() ? streams.end() : std::ranges::find(streams, language, &Stream::Language);
    if (found == streams.end())
        found = std::ranges::find(streams, ofDisc, number);
    return found == streams.end() ? -1 : int(found - streams.begin());
}

// Where the title hasn't the sound that the program wants, the first one stands for it.
int DvdNavigator::SoundIn(const DvdTitle& title, int number) const
{
    const int found = ChooseAmong(title.Sounds, chosenSound, preferredSound, &DvdSound::Number, number);
    return found < 0 && !title.Sounds.empty() ? 0 : found;
}

int DvdNavigator::SubpictureIn(const DvdTitle& title, int ofDisc) const
{
    return ChooseAmong(title.Subpictures, chosenSubpicture, preferredSubpictures, &DvdSubpicture::Stream, ofDisc);
}

int DvdNavigator::CurrentSound() const
{
    const DvdTitle* title = TitleOf(Place());
    std::lock_guard hold(placeLock);
    return title ? SoundIn(*title, shownSound) : -1;
}

int DvdNavigator::CurrentSubpicture() const
{
    const DvdTitle* title = TitleOf(Place());
    std::lock_guard hold(placeLock);
    return title ? SubpictureIn(*title, shownSubpicture) : -1;
}

std::shared_ptr<ISubpictureInput> DvdNavigator::Subpictures()
{
    for (OutputPin* pin : OutputsOf(*this)) {
        if (pin->name == u"Subpicture")
            return Query<ISubpictureInput>(pin->ConnectedTo());
    }
    return nullptr;
}

// ---- commands -------------------------------------------------------------------------------------

void DvdNavigator::Jump(Command command)
{
    if (FilterGraph* graph = Graph()) {
        graph->Later([self = std::static_pointer_cast<DvdNavigator>(Shared()), command = std::move(command)](
                         FilterGraph& graph) { self->TryCommand(command, graph); });
    }
}

void DvdNavigator::TryCommand(const Command& command, FilterGraph& graph)
{
    {
        std::lock_guard hold(diskLock);
        bool leaps = false;
        Try([&] { leaps = disc && command(*disc) && HasLeapt(); });
        if (!leaps)
            return;
    }
    (void)graph.Seek(graph.Position());
}

// The disc's program says so first of all.
bool DvdNavigator::HasLeapt()
{
    constexpr int enough = 4;
    for (int i = 0; i < enough && !hasLeapt; i++) {
        Event event;
        if (!NextBlock(event))
            break;
        if (event.Kind == DVDNAV_WAIT) { // for what was seen before
            (void)dvdnav_wait_skip(disc.get());
            continue;
        }
        events.push_back(event);
        hasLeapt = event.Kind == DVDNAV_HOP_CHANNEL;
        if (event.Kind != DVDNAV_HIGHLIGHT && event.Kind != DVDNAV_NOP)
            break;
    }
    if (hasLeapt)
        events.clear();
    moved.notify_all();
    return hasLeapt;
}

void DvdNavigator::ShowMenu(Menu menu)
{
    static_assert(int(TitleMenu) == DVD_MENU_Title && int(ChapterMenu) == DVD_MENU_Part);
    Jump([this, menu](dvdnav_t& disc) {
        const DvdPlace from = Place();
        scanSpeed = 1;
        if (!IsDone(dvdnav_menu_call(&disc, DVDMenuID_t(menu))))
            return false;
        if (TitleOf(from))
            left = from;
        return true;
    });
}

void DvdNavigator::Resume()
{
    // The disc's program would return to what it had read, not to what was seen.
    Jump([this](dvdnav_t& disc) {
        const auto from = std::exchange(left, {});
        return Place().Domain == DvdPlace::Menu
            && (from ? GoTo(from->TitleNumber, from->Position) : IsDone(dvdnav_menu_call(&disc, DVD_MENU_Escape)));
    });
}

void DvdNavigator::PlayTitle(int title, int chapter)
{
    Jump([this, title, chapter](dvdnav_t&) {
        scanSpeed = 1;
        return PlayPart(title, chapter);
    });
}

void DvdNavigator::PlayTitleFrom(int title, Time position)
{
    Jump([this, title, position](dvdnav_t&) {
        scanSpeed = 1;
        return GoTo(title, position);
    });
}

// Behind the last chapter, the disc's program goes on as at the title's end: to the next recording of a camera, or to
// the menu.
void DvdNavigator::StepChapter(int by)
{
    Jump([this, by](dvdnav_t& disc) {
        const DvdPlace from = Place();
        scanSpeed = 1;
        if (!TitleOf(from))
            return false;
        int title = 0, part = 0;
        return PlayPart(from.TitleNumber, from.Chapter + by)
            || (by > 0 && !hasStopped && IsDone(dvdnav_current_title_info(&disc, &title, &part))
                && title == from.TitleNumber && IsDone(dvdnav_next_pg_search(&disc)));
    });
}

void DvdNavigator::SeekTo(Time position)
{
    Jump([this, position](dvdnav_t&) {
        const DvdPlace from = Place();
        scanSpeed = 1;
        return TitleOf(from) && GoTo(from.TitleNumber, position);
    });
}

void DvdNavigator::GoOnAt(const DvdState& state)
{
    chosenSound = state.Sound;
    chosenSubpicture = state.Subpicture;
    ShowSubpictures(state.ShowsSubpictures);
    Jump([this, state](dvdnav_t& disc) {
        if (!PlayPart(state.TitleNumber, 1))
            return false;
        if (state.Angle > 1)
            (void)dvdnav_angle_change(&disc, state.Angle);
        return GoTo(state.TitleNumber, state.Position);
    });
}

void DvdNavigator::Scan(int speed)
{
    Jump([this, speed](dvdnav_t&) {
        const DvdPlace from = Place();
        if (!TitleOf(from) || speed == scanSpeed || !GoTo(from.TitleNumber, from.Position))
            return false;
        scanSpeed = speed;
        scanPosition = from.Position;
        place = from;
        return true;
    });
}

// What is queued is of the old stream, so the film begins again where it is.
void DvdNavigator::ChooseSound(int index)
{
    chosenSound = index;
    SeekTo(Place().Position);
}

void DvdNavigator::ChooseSubpicture(int index)
{
    chosenSubpicture = index;
    SeekTo(Place().Position);
}

void DvdNavigator::ShowSubpictures(bool show)
{
    showsSubpictures = show;
    if (const auto input = Subpictures())
        input->ShowAll(show);
}

void DvdNavigator::ChooseAngle(int angle)
{
    Jump([this, angle](dvdnav_t& disc) {
        const DvdPlace from = Place();
        return IsDone(dvdnav_angle_change(&disc, angle)) && GoTo(from.TitleNumber, from.Position);
    });
}

void DvdNavigator::PreferLanguages(const QString& menus, const QString& sound, const QString& subpictures)
{
    std::lock_guard hold(diskLock);
    if (!disc)
        return;
    const auto tell = [&](const QString& language, auto select) {
        if (language.size() == 2)
            (void)select(disc.get(), language.toLatin1().data());
    };
    tell(menus, dvdnav_menu_language_select);
    tell(sound, dvdnav_audio_language_select);
    tell(subpictures, dvdnav_spu_language_select);
    preferredSound = sound;
    preferredSubpictures = subpictures;
}

// ---- buttons --------------------------------------------------------------------------------------

// `choose` says whether the button is pressed, too. Some act as soon as they are chosen, so this may lead elsewhere.
void DvdNavigator::Press(std::function<bool(dvdnav_t&, pci_t&)> choose)
{
    Jump([this, choose = std::move(choose)](dvdnav_t& disc) {
        const Mark shown = Shown();
        if (!shown.Buttons)
            return false;
        // The disc's program is ahead of the screen. Where the menu begins anew, it has chosen another button already.
        (void)dvdnav_button_select(&disc, shown.Buttons.get(), shown.Place.Button);
        const auto marked = [&disc] {
            int button = 0;
            (void)dvdnav_get_current_highlight(&disc, &button);
            return button;
        };
        const bool isPressed = choose(disc, *shown.Buttons);
        MarkAhead(marked());
        if (!isPressed)
            return true;
        // Some buttons mark another one and stay. Where they lead elsewhere, the next menu may have chosen its own.
        (void)dvdnav_button_activate(&disc, shown.Buttons.get());
        const int next = marked();
        if (HasLeapt())
            return true;
        MarkAhead(next);
        return false;
    });
}

// What was read ahead follows: in a moving menu many discs name the buttons anew each half second.
void DvdNavigator::MarkAhead(int button)
{
    const auto followers = [&] {
        std::lock_guard hold(placeLock);
        bool isOther = false;
        for (Mark& mark : marks) {
            if (mark.Buttons && button <= CountOf(*mark.Buttons))
                isOther |= std::exchange(mark.Place.Button, button) != button;
        }
        return isOther ? marks : std::deque<Mark>();
    }();
    for (const Mark& mark : followers)
        Highlight(mark);
}

void DvdNavigator::Highlight(const Mark& mark)
{
    enum { Chosen, Pressed };
    constexpr Time early = 20 * millisecond; // the picture's own time is rounded
    const auto input = Subpictures();
    if (!input)
        return;
    double rate = 1;
    (void)GetRate(rate);
    DvdHighlight highlight { .Start = Time(double(mark.Start - segmentStart - early) / rate) };
    dvdnav_highlight_area_t area {};
    const int button = mark.Place.Button, count = mark.Buttons ? CountOf(*mark.Buttons) : 0;
    if (button >= 1 && button <= count
        && IsDone(dvdnav_get_highlight_area(mark.Buttons.get(), button, Chosen, &area))) {
        highlight.Area = QRect(QPoint(area.sx, area.sy), QPoint(area.ex, area.ey));
        highlight.Colours = area.palette;
    }
    input->SetHighlight(highlight);
}

void DvdNavigator::MoveButton(Direction direction)
{
    Press([direction](dvdnav_t& disc, pci_t& buttons) {
        constexpr std::array moves { dvdnav_upper_button_select, dvdnav_lower_button_select, dvdnav_left_button_select,
            dvdnav_right_button_select };
        (void)moves[size_t(direction - Up)](&disc, &buttons);
        return false;
    });
}

void DvdNavigator::PressButton()
{
    Press([](dvdnav_t&, pci_t&) { return true; });
}

bool DvdNavigator::HasButtonAt(QPoint point) const
{
    const auto buttons = Shown().Buttons;
    return buttons && ButtonAt(*buttons, point);
}

void DvdNavigator::PointAt(QPoint point)
{
    Press([point](dvdnav_t& disc, pci_t& buttons) {
        if (const int button = ButtonAt(buttons, point))
            (void)dvdnav_button_select(&disc, &buttons, button);
        return false;
    });
}

void DvdNavigator::PressAt(QPoint point)
{
    Press([point](dvdnav_t& disc, pci_t& buttons) {
        const int button = ButtonAt(buttons, point);
        return button && IsDone(dvdnav_button_select(&disc, &buttons, button));
    });
}
