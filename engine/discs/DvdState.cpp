/*
 * Remembers where a DVD was left and takes it up there again. While a disc plays with its menus, a
 * timer writes its place, sound, subpicture and angle to a small text file, and closing writes it
 * once more. On opening, the file is read, and if it belongs to the same disc, the navigator goes
 * on from there, at once or after a question. The heartbeat keeps the length that the player shows
 * in step with the title.
 */
#include "engine/discs/DvdState.h"

#include "core/texts/MessageTable.h"
#include "engine/Opening.h"
#include "engine/Playback.h"
#include "engine/discs/DvdOpening.h"
#include "engine/discs/DvdOptions.h"
#include "platform/disc/DvdNavigator.h"
#include "platform/text/Files.h"
#include "widgets/MessageForm.h"

namespace {

constexpr TMessage promptDVDContinuePlay { "PromptDVDContinuePlay",
    "이전에 본 장면이 있습니다.\n이어서 보시겠습니까?" };

// A line each: "title=2".
using TState = std::map<QByteArray, QByteArray>;

TState ReadState(const QString& fileName)
{
    constexpr int64_t longest = 4096;
    TState state;
    for (const QByteArray& line : ReadFile(fileName, longest).value_or(QByteArray()).split('\n')) {
        // Only the first '=' divides the line. Lines without a key are passed over, and of a key
        // that comes twice the later value stays.
        if (const qsizetype equals = line.indexOf('='); equals > 0)
            state[line.first(equals)] = line.sliced(equals + 1).trimmed();
    }
    return state;
}

constexpr Time nearEnd = 300 * millisecond;

QString StateFile() { return UserFolder() + "BookMark.DVD"; }

} // namespace

TDvdState::TDvdState(TPlayer& player)
    : TPlayerListener(player.Listeners)
    , player(player)
{
    QObject::connect(&placeTimer, &QTimer::timeout, [this] { NotePlace(); });
}

void TDvdState::ItemCloses()
{
    // The timer stops first, so that no tick comes for an item that is gone. A single title writes
    // nothing, and the bookmark of an earlier disc survives it.
    placeTimer.stop();
    if (PlaysWithMenus())
        (void)SaveDvdState(StateFile());
}

void TDvdState::ItemOpened()
{
    const bool hasPlace = player.Playback->GetMediaDuration() > 0; // the person has named one
    // A reopened disc goes on without a question, whatever the option says. FromStart is 0 and
    // fails the test for a mode below.
    const int mode = player.Opening->WasReopened() ? TDvdOptions::AlwaysContinue
                                                   : int(player.Options<TDvdOptions>().DVDContinuePlay);
    // Loading has to come before the timer starts, as its ticks overwrite the file that is read
    // here.
    if (mode > 0 && !hasPlace && PlaysWithMenus())
        LoadDvdState(StateFile(), mode);
    if (PlaysWithMenus())
        placeTimer.start(TOpening::NotesPlaceEvery);
}

// A menu may still ask whether the disc is to go on.
void TDvdState::NotePlace()
{
    const auto disc = FindDvd(player);
    const Time place = player.Playback->GetMediaPosition();
    // SaveDvdState would remove the file in a menu, so the domain is checked first. The exchange
    // skips the writing while the place stands still, as in a pause.
    if (disc && disc->Place().Domain == DvdPlace::Title && std::exchange(notedPlace, place) != place)
        (void)SaveDvdState(StateFile());
}

// A menu has no length, and each title one of its own.
void TDvdState::Heartbeat(bool)
{
    TNowPlaying& now = player.Now;
    if (!now.IsDisc || !player.Playback->Graph())
        return;
    // From a menu into a title, the length goes from 0 to that of the title, and seeking becomes
    // possible. Listeners are told only when the length has changed.
    if (const Time length = player.Playback->GetMediaDuration(); length != now.Duration) {
        now.Duration = length;
        now.CanSeek = length > 0;
        player.Listeners.Tell(&TPlayerListener::StatesChanged);
    }
}

bool TDvdState::PlaysWithMenus() const
{
    const auto disc = FindDvd(player);
    return disc && !disc->PlaysAlone();
}

// In a menu, and at the end of a film, there is nothing to return to.
bool TDvdState::SaveDvdState(const QString& fileName) const
{
    const auto disc = FindDvd(player);
    const DvdPlace place = disc ? disc->Place() : DvdPlace();
    // With 200 ms left, a title counts as seen, and its bookmark is removed. With 300 ms left it
    // is still saved.
    const bool isSeen = player.Playback->GetMediaDuration() - place.Position < nearEnd;
    if (!disc || place.Domain != DvdPlace::Title || isSeen || disc->Contents().Id.isEmpty()) {
        (void)RemoveFile(fileName);
        return false;
    }
    QByteArray text = "disc=" + disc->Contents().Id + '\n';
    const std::pair<const char*, int64_t> numbers[] = { { "title", place.TitleNumber },
        { "position", place.Position / millisecond }, { "sound", disc->CurrentSound() },
        { "subpicture", disc->CurrentSubpicture() }, { "shown", disc->ShowsSubpictures() }, { "angle", place.Angle } };
    for (const auto& [name, number] : numbers)
        text += name + QByteArray("=") + QByteArray::number(number) + '\n';
    return WriteFile(fileName, text);
}

void TDvdState::LoadDvdState(const QString& fileName, int mode)
{
    const auto disc = FindDvd(player);
    const TState state = ReadState(fileName);
    // A number that is absent or can't be read counts as 0.
    const auto number = [&](const char* name) { return state.contains(name) ? state.at(name).toLongLong() : 0; };
    // Another disc's bookmark is left unused, and so is one without an identity to compare.
    if (!disc || disc->Contents().Id.isEmpty() || !state.contains("disc") || state.at("disc") != disc->Contents().Id)
        return;
    // The values follow the order of the fields in DvdState, which isn't that of the lines in the
    // file.
    const DvdState left { int(number("title")), number("position") * millisecond, int(number("angle")),
        int(number("sound")), int(number("subpicture")), number("shown") != 0 };
    if (mode != TDvdOptions::AskToContinue) {
        disc->GoOnAt(left);
        return;
    }
    // The answer comes later, when the disc may have been closed. The weak pointer doesn't keep it
    // alive, and a late yes then does nothing.
    WideMessageDlg(promptDVDContinuePlay, ConfirmMessage, YesButton | NoButton,
        [disc = std::weak_ptr(disc), left](TMessageButton answer) {
            const auto playing = disc.lock();
            if (playing && answer == YesButton)
                playing->GoOnAt(left);
        });
}
