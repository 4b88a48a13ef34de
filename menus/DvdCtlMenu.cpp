// What a DVD can do, and what it has: languages, angles, titles and chapters.
#include "menus/DvdCtlMenu.h"

#include "codecs/captions/ClosedCaptionSink.h"
#include "commands/Dispatcher.h"
#include "core/texts/LanguageTexts.h"
#include "core/texts/SharedTexts.h"
#include "engine/EngineHost.h"
#include "engine/Opening.h"
#include "engine/Playback.h"
#include "engine/discs/DiscDrives.h"
#include "engine/discs/DvdOpening.h"
#include "filterbase/graph/GraphTools.h"
#include "forms/tools/FileQuestion.h"
#include "menus/SpecialRows.h"
#include "platform/disc/DvdNavigator.h"

namespace {

constexpr TMessage dvdFileFilter { "DVDFileFilter", "DVD 파일(*.ifo)|*.ifo|모든 파일(*.*)|*.*" };
constexpr TMessage defaultLanguage { "DefaultDVDLanguage", "기본 언어" };
constexpr TMessage dvdBackwardMsg { "DVDBackwardMsg", "%dX로 뒤로 감습니다." };
constexpr TMessage dvdForwardMsg { "DVDForwardMsg", "%dX로 앞으로 감습니다." };
constexpr TMessage dvdAngleSelectMsg { "DVDAngleSelectMsg", "앵글을 %s로 선택했습니다." };
constexpr TMessage dvdTitleMoveMsg { "DVDTitleMoveMsg", "타이틀 %d, 챕터 %d(으)로 이동합니다." };
// Indexed by a bool: the first text is for off, the second for on.
constexpr TMessageArray dvdSubPicShowMsg { "DVDSubPicShowMsg", "서브픽처(자막)를 보여주지 않습니다.",
    "서브픽처(자막)를 보여줍니다." };

// Ascending, and used in both directions. `DVDPlaySpeedStep` works with positions in this list,
// and its limits of -4 and 3 come from the four entries.
constexpr int speeds[] = { 1, 2, 4, 8 };

using TAct = std::function<void(DvdNavigator&)>;

// `says`: a TMessage, or a text that is complete already.
template <class Text> TMenuNode::TAction OnDisc(TPlayer& player, TAct act, const Text& says)
{
    // The disc is looked up at the click, because a row can outlast the disc it was made for;
    // without one, nothing happens and nothing is said. The action and the text are held by value.
    // The message follows the action whatever came of it.
    return [&player, act = std::move(act), says] {
        if (const auto disc = FindDvd(player)) {
            act(*disc);
            player.Host->ShowMessage(says);
        }
    };
}

// Qt answers `AnyLanguage` for an empty or unknown code, and such a stream is shown as the default
// language.
QString LanguageName(const QString& code)
{
    const auto language = QLocale::codeToLanguage(code);
    return language == QLocale::AnyLanguage ? defaultLanguage.Text() : LanguageText(language);
}

// Titles count from 1, so number 1 is element 0. Zero gives null, and so does a negative number,
// which turns into a huge one when cast. The pointer leads into the disc's own contents, so the
// caller must hold the disc while using it.
const DvdTitle* TitleThatPlays(const DvdNavigator& disc)
{
    const size_t number = size_t(disc.Place().TitleNumber);
    const auto& titles = disc.Contents().Titles;
    return number >= 1 && number <= titles.size() ? &titles[number - 1] : nullptr;
}

// While the disc's own menu shows, any title set will do.
bool HasMenu(const DvdNavigator& disc, IDvdControl::Menu which)
{
    const std::span menus = disc.Contents().Menus;
    // `Kinds` has one bit for each kind of menu, at the position given by the enum's value: for a
    // kind with value 3 it is shifted right by 3 and the lowest bit is tested.
    const auto has = [which](const DvdMenuStreams& menu) { return (menu.Kinds >> which & 1) != 0; };
    // Element 0 of the list is asked for the title menu, the others belong to the title sets by
    // their number. The list must not be empty, as `front` and `subspan(1)` both need that first
    // element.
    if (which == IDvdControl::TitleMenu)
        return has(menus.front());
    const DvdTitle* title = TitleThatPlays(disc);
    // Without a playing title the number is set just past the end, which leads to the search
    // through all title sets below.
    const size_t set = title ? size_t(title->TitleSet) : menus.size();
    return set < menus.size() ? has(menus[set]) : std::ranges::any_of(menus.subspan(1), has);
}

// ---- streams --------------------------------------------------------------------------------------

QString CaptionOf(const DvdSubpicture& subpicture)
{
    // The position is the stream's extension, with empty texts for the gaps: 5 gives " (CC)" and 9
    // gives " (Forced)". An extension beyond the table adds nothing.
    static constexpr const char* kinds[] = { "", "", " (Big)", " (Children)", "", " (CC)", " (CC Big)",
        " (CC Children)", "", " (Forced)", "", "", "", " (Director Comments)", " (Director Comments, Big)",
        " (Director Comments, Children)" };
    const size_t kind = size_t(subpicture.Extension);
    return LanguageName(subpicture.Language) + (kind < std::size(kinds) ? kinds[kind] : "");
}

QString CaptionOf(const DvdSound& sound)
{
    static constexpr const char* kinds[] = { "", " (Captions)", " (Visually Impaired)", " (Director Comments 1)",
        " (Director Comments 2)" };
    // The format is cut to its lowest three bits, so it can't leave this table of eight.
    static constexpr const char* formats[] = { "AC3", "", "MPEG1", "MPEG2", "LPCM", "", "DTS", "SDDS" };
    const size_t kind = size_t(sound.Extension);
    QString caption = LanguageName(sound.Language) + (kind < std::size(kinds) ? kinds[kind] : "");
    // After the language, a caption reads for example ", AC3 48000Hz 6 channel(s)", or ", LPCM
    // 48000Hz 16bits 2 channel(s)" where the bits are known. A value of 0 bits is left out.
    caption += QStringLiteral(", %1 %2Hz ").arg(formats[sound.Format & 7]).arg(sound.Rate);
    if (sound.Bits)
        caption += QStringLiteral("%1bits ").arg(sound.Bits);
    return caption + QStringLiteral("%1 channel(s)").arg(sound.Channels);
}

template <class Stream>
TMenuNode::TRows StreamRows(TPlayer& player, const char* name, std::vector<Stream> DvdTitle::*streams,
    int (DvdNavigator::*current)() const, void (*choose)(DvdNavigator&, int), TMessage says)
{
    // Serves sounds and subtitles alike: the caller names the list within the title, the getter
    // for the current index and the function that chooses. Indexes count from 0 here, unlike
    // titles, chapters and angles. Without a disc or a playing title there are no rows.
    TMenuNode::TRows rows;
    const auto disc = FindDvd(player);
    const DvdTitle* title = disc ? TitleThatPlays(*disc) : nullptr;
    for (int i = 0; title && i < int((title->*streams).size()); i++) {
        const QString caption = CaptionOf((title->*streams)[size_t(i)]);
        // Chooses by index on whatever disc is found at the click, so the rows are meant for the
        // title they were made for.
        const auto click = OnDisc(
            player, [choose, i](DvdNavigator& playing) { choose(playing, i); }, says.With(caption));
        // The mark is worked out now and doesn't follow a later change; the menu gets it right by
        // making its rows anew.
        rows.push_back(DataItem(name + QString::number(i), caption, click).Chosen((disc.get()->*current)() == i));
    }
    return rows;
}

// Choosing subtitles also switches them on.
TMenuNode::TRows SubpictureRows(TPlayer& player)
{
    const auto choose = [](DvdNavigator& disc, int index) {
        disc.ShowSubpictures(true);
        disc.ChooseSubpicture(index);
    };
    return StreamRows(player, "_DVDSubPicMenu", &DvdTitle::Subpictures, &DvdNavigator::CurrentSubpicture, choose,
        TMessage("DVDSubPicSelectMsg", "서브픽처를 %s로 선택했습니다."));
}

// One row for each angle, counted from 1.
TMenuNode::TRows AngleRows(TPlayer& player)
{
    TMenuNode::TRows rows;
    const auto disc = FindDvd(player);
    const DvdTitle* title = disc ? TitleThatPlays(*disc) : nullptr;
    // A single angle leaves nothing to choose, so the list is empty then, just as without a title.
    // When the loop does run there is a title, and therefore a disc, which is why `disc` needs no
    // test inside it.
    const int count = title ? title->Angles : 1;
    for (int angle = 1; count > 1 && angle <= count; angle++) {
        const QString caption = "Angle " + QString::number(angle);
        const auto click = OnDisc(
            player, [angle](DvdNavigator& playing) { playing.ChooseAngle(angle); }, dvdAngleSelectMsg.With(caption));
        rows.push_back(
            DataItem("_DVDAngleMenu" + QString::number(angle), caption, click).Chosen(disc->Place().Angle == angle));
    }
    return rows;
}

// ---- places ---------------------------------------------------------------------------------------

TMenuNode ChapterRow(TPlayer& player, int title, int chapter, bool isCurrent)
{
    // Title and chapter both count from 1 and are copied into the click. The move is announced
    // only if a disc was found.
    const auto play = [&player, title, chapter] {
        if (const auto disc = FindDvd(player)) {
            disc->PlayTitle(title, chapter);
            player.Host->ShowMessage(dvdTitleMoveMsg.With(title, chapter));
        }
    };
    return DataItem(
        QStringLiteral("_DVDChapterMenu%1_%2").arg(title).arg(chapter), "Chapter " + QString::number(chapter), play)
        .CheckedIf([isCurrent] { return isCurrent; });
}

// One submenu for each title, with its chapters as rows. The place is read once at the start, so
// that the marks of title and chapter belong to the same moment.
TMenuNode::TRows TitleRows(TPlayer& player)
{
    TMenuNode::TRows rows;
    const auto disc = FindDvd(player);
    const DvdPlace place = disc ? disc->Place() : DvdPlace();
    for (int title = 1; disc && title <= int(disc->Contents().Titles.size()); title++) {
        TMenuNode::TRows chapters;
        const bool isCurrent = place.TitleNumber == title;
        // A chapter is marked only within the title that plays; otherwise chapter 3 would be
        // marked in every title that has one.
        for (int chapter = 1; chapter <= int(disc->Contents().Titles[size_t(title) - 1].Chapters.size()); chapter++)
            chapters.push_back(ChapterRow(player, title, chapter, isCurrent && place.Chapter == chapter));
        rows.push_back(DataMenu({}, "Title " + QString::number(title), std::move(chapters)).CheckedIf([isCurrent] {
            return isCurrent;
        }));
    }
    return rows;
}

// ---- closed captions ------------------------------------------------------------------------------

std::shared_ptr<IAMLine21Decoder> FindCaptions(const TPlayer& player)
{
    // The decoder is a filter in the playback graph and is sought only while a disc plays. The
    // result is null without a disc, a graph or such a filter.
    const auto graph = player.Now.IsDisc ? player.Playback->Graph() : nullptr;
    return graph ? FindFilterByInterface<IAMLine21Decoder>(*graph) : nullptr;
}

TMenuNode ClosedCaptionRow(TPlayer& player)
{
    const auto click = [&player] {
        if (const auto captions = FindCaptions(player)) {
            // Flips the state and then asks the decoder again, so that the message tells what it
            // reports and not what was requested.
            captions->SetServiceState(!captions->ServiceState());
            player.Host->ShowMessage(captions->ServiceState() ? Texts::DVDCaptionOnMsg : Texts::DVDCaptionOffMsg);
        }
    };
    // Asked each time the menu wants to know, so the row appears and disappears with the decoder.
    const auto hasCaptions = [&player] { return FindCaptions(player) != nullptr; };
    return Item("CC1", "자막(&Closed Caption)", {}, click)
        .CheckedIf([&player] {
            const auto captions = FindCaptions(player);
            return captions && captions->ServiceState();
        })
        .EnabledIf(hasCaptions)
        .VisibleIf(hasCaptions);
}

// ---- speeds ---------------------------------------------------------------------------------------

void ScanAt(TPlayer& player, int speed)
{
    // A negative speed runs backwards. The sign picks the text, and the number is shown without
    // it.
    if (const auto disc = FindDvd(player)) {
        disc->Scan(speed);
        player.Host->ShowMessage((speed < 0 ? dvdBackwardMsg : dvdForwardMsg).With(std::abs(speed)));
    }
}

// Backwards 8, 4, 2, 1, then forwards 1, 2, 4, 8.
void DVDPlaySpeedStep(TPlayer& player, int by)
{
    const auto disc = FindDvd(player);
    if (!disc)
        return;
    const int speed = disc->ScanSpeed();
    // The position of the speed in the list, without regard to direction: 1 gives 0 and 8 gives 3.
    const int place = int(std::ranges::find(speeds, std::abs(speed)) - speeds);
    // Puts both directions on one line from -4 to 3: -8 is -4, -1 is -1, 1 is 0 and 8 is 3. One
    // step up from -1 thus gives 0, which is speed 1, and a step up from 8 is clamped and stays at
    // 8.
    const int next = std::clamp((speed < 0 ? -1 - place : place) + by, -4, 3);
    // Undoes the mapping: -4 becomes index 3 and so -8, while -1 becomes index 0 and so -1.
    ScanAt(player, next < 0 ? -speeds[-next - 1] : speeds[next]);
}

TMenuNode SpeedRow(TPlayer& player, const char* name, const char* caption, int speed)
{
    return Item(name, caption, {}, [&player, speed] { ScanAt(player, speed); });
}

} // namespace

// Used by the menu and by `NextSoundOfDisc`, so both choose a sound and announce it in the same
// way.
TMenuNode::TRows DvdSoundRows(TPlayer& player)
{
    const auto choose = [](DvdNavigator& disc, int index) { disc.ChooseSound(index); };
    return StreamRows(player, "_DVDAudioMenu", &DvdTitle::Sounds, &DvdNavigator::CurrentSound, choose,
        TMessage("DVDAudioSelectMsg", "오디오를 %s로 선택했습니다."));
}

bool NextSoundOfDisc(TPlayer& player)
{
    // Makes the menu's rows and clicks the one after the current sound. After the last it starts
    // over: with three sounds, index 2 leads to (2 + 1) % 3 = 0. Returns false if there is nothing
    // to choose. Rows exist only if a disc was found, so the disc is used without a test.
    const TMenuNode::TRows rows = DvdSoundRows(player);
    if (!rows.empty())
        rows[size_t(FindDvd(player)->CurrentSound() + 1) % rows.size()].Click();
    return !rows.empty();
}

bool NextSubpictureOfDisc(TPlayer& player)
{
    // Goes through the subtitles and then off: with two of them the order is first, second, off,
    // first. Returns false only if the title has none.
    const TMenuNode::TRows rows = SubpictureRows(player);
    if (rows.empty())
        return false;
    const auto disc = FindDvd(player);
    // When subtitles are hidden, the next one is the first, whatever the disc still names as
    // current.
    const size_t next = disc->ShowsSubpictures() ? size_t(disc->CurrentSubpicture() + 1) : 0;
    // The switch is reached only after the last subtitle, when they are showing, so here it always
    // means off.
    next < rows.size() ? rows[next].Click() : SwitchSubpicturesOfDisc(player);
    return true;
}

// Has three answers: shown, hidden, or nothing at all when there is no disc, no playing title or
// no subtitles in it. Callers must test for a value first.
std::optional<bool> ShowsSubpicturesOfDisc(TPlayer& player)
{
    const auto disc = FindDvd(player);
    const DvdTitle* title = disc ? TitleThatPlays(*disc) : nullptr;
    return title && !title->Subpictures.empty() ? std::optional(disc->ShowsSubpictures()) : std::nullopt;
}

void SwitchSubpicturesOfDisc(TPlayer& player)
{
    if (const auto disc = FindDvd(player)) {
        // The text is picked by the state the disc reports after the change.
        disc->ShowSubpictures(!disc->ShowsSubpictures());
        player.Host->ShowMessage(dvdSubPicShowMsg[disc->ShowsSubpictures()]);
    }
}

// Builds the whole menu once; its lists and conditions are functions that look up the disc when
// they are asked. It also registers the two speed commands, which have no rows of their own.
TMenuNode DVDCtlMenu(TPlayer& player)
{
    const auto isDisc = [&player] { return player.Now.IsDisc; };
    // A row that acts on the disc and then shows a fixed message. It can be clicked only while a
    // disc plays.
    const auto item = [&](const char* name, const char* caption, const char* keys, TAct act, TMessage says) {
        return Item(name, caption, keys, OnDisc(player, std::move(act), says)).EnabledIf(isDisc);
    };
    // A row for one of the disc's own menus. A playing disc isn't enough here: the row is enabled
    // only if the disc has that menu, for the title set that plays where one is known.
    const auto menu = [&](const char* name, const char* caption, IDvdControl::Menu which, TMessage says) {
        return item(
            name, caption, "", [which](DvdNavigator& disc) { disc.ShowMenu(which); }, says)
            .EnabledIf([&player, which] {
                const auto disc = FindDvd(player);
                return disc && HasMenu(*disc, which);
            });
    };
    // These step from the present speed, while the rows at the end of the menu set a fixed one.
    // Both end in `ScanAt` and show the same messages.
    player.Commands->Add(u"DVDPlayFasterCmd", { [&player] { DVDPlaySpeedStep(player, 1); } });
    player.Commands->Add(u"DVDPlaySlowerCmd", { [&player] { DVDPlaySpeedStep(player, -1); } });
    return Menu("DVDCtlMenu", "DVD",
        {
            Menu("N261", "서브픽처(자막)",
                {
                    Item("N1", "보이기", {}, [&player] { SwitchSubpicturesOfDisc(player); }).CheckedIf([&player] {
                        // Asks the disc each time, so the mark also follows a change made by
                        // choosing a subtitle, which switches them on.
                        const auto disc = FindDvd(player);
                        return disc && disc->ShowsSubpictures();
                    }),
                    ClosedCaptionRow(player),
                    Line("N265"),
                    Listed([&player] { return SubpictureRows(player); }),
                }),
            ListMenu("DVD1", "오디오", [&player] { return DvdSoundRows(player); }),
            ListMenu("N262", "앵글", [&player] { return AngleRows(player); }),
            ListMenu("N263", "타이틀과 챕터", [&player] { return TitleRows(player); }),
            Line(),
            item(
                "ChapterP1", "이전 챕터", "PgUp", [](DvdNavigator& disc) { disc.StepChapter(-1); },
                TMessage("DVDPrevChapterMsg", "이전 챕터로 이동합니다.")),
            item(
                "ChapterN1", "다음 챕터", "PgDn", [](DvdNavigator& disc) { disc.StepChapter(1); },
                TMessage("DVDNextChapterMsg", "다음 챕터로 이동합니다.")),
            Line(),
            menu("R1", "루트 메뉴", IDvdControl::RootMenu, TMessage("DVDRootMenuMsg", "루트 메뉴를 엽니다.")),
            menu("R2", "타이틀 메뉴", IDvdControl::TitleMenu, TMessage("DVDTitleMenuMsg", "타이틀 메뉴를 엽니다.")),
            menu("N35", "자막 메뉴", IDvdControl::SubpictureMenu,
                TMessage("DVDSubpictureMenuMsg", "자막 메뉴를 엽니다.")),
            menu("N199", "오디오 메뉴", IDvdControl::AudioMenu, TMessage("DVDAudioMenuMsg", "오디오 메뉴를 엽니다.")),
            menu("N200", "앵글 메뉴", IDvdControl::AngleMenu, TMessage("DVDAngleMenuMsg", "앵글 메뉴를 엽니다.")),
            menu("N201", "챕터 메뉴", IDvdControl::ChapterMenu, TMessage("DVDChapterMenuMsg", "챕터 메뉴를 엽니다.")),
            item(
                "N202", "메뉴에서 영상으로", "", [](DvdNavigator& disc) { disc.Resume(); },
                TMessage("DVDMenuReturnMsg", "메뉴에서 영상으로 돌아갑니다."))
                .EnabledIf([&player] {
                    // Going back to the film makes sense only while the disc is in a menu.
                    const auto disc = FindDvd(player);
                    return disc && disc->Place().Domain == DvdPlace::Menu;
                }),
            Line(),
            SpeedRow(player, "N1x1", "뒤로 1X", -1),
            SpeedRow(player, "N1x2", "뒤로 2X", -2),
            SpeedRow(player, "N1x3", "뒤로 4X", -4),
            SpeedRow(player, "N1x4", "뒤로 8X", -8),
            SpeedRow(player, "N1xF1", "앞으로 1X", 1),
            SpeedRow(player, "N1xF2", "앞으로 2X", 2),
            SpeedRow(player, "N1xF3", "앞으로 4X", 4),
            SpeedRow(player, "N1xF4", "앞으로 8X", 8),
        })
        .EnabledIf(isDisc)
        .VisibleIf(isDisc);
}

// The rows for opening a DVD, from a drive or from a file. They are separate from the menu above,
// which is hidden until a disc plays.
std::vector<TMenuNode> DvdOpenRows(TPlayer& player)
{
    const auto choose = [&player] {
        const QString filter = dvdFileFilter;
        // Only the first of the chosen names is opened. `value(0)` gives an empty string for an
        // empty list, where an index would be out of range.
        AskForFiles(player.Window, { .Filter = filter },
            [&player](const QStringList& names) { player.Opening->OpenFileList({ names.value(0) }); });
    };
    return {
        Item("DVDDeviceMenu", "DVD 열기", {}, [&player] { OpenDvdDrive(player); }),
        Item("DVDFileMenu", "DVD 파일 열기...", {}, choose),
    };
}
