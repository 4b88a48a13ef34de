/*
 * Opens the items of a list one after the other, rests with nothing open, tells the memory in use
 * and begins again, until the rounds are used up and the window is closed. A timer calls Step
 * every 50 ms; `next`, `isResting` and `since` hold where the round stands between calls.
 */
#include "tests/storm/Rounds.h"

#include "engine/OpenQueue.h"
#include "engine/Opening.h"
#include "tests/storm/MainWindow.h"
#include "tests/storm/Tell.h"

#include <fstream>
#include <malloc.h>

// The address sanitizer knows who holds it.
extern "C" void __sanitizer_print_memory_profile(size_t percent, size_t contexts) __attribute__((weak));

static QString HeldMemory() // in kB, without what lies in files
{
    std::ifstream status("/proc/self/status");
    for (std::string line; std::getline(status, line);) {
        if (line.starts_with("RssAnon:"))
            return QString::fromStdString(line).section(':', 1).simplified().section(' ', 0, 0);
    }
    return {};
}

TRounds::TRounds(int rounds, const QStringList& media, TWatch& watch)
    : media(media)
    , watch(watch)
    , rounds(rounds)
{
    connect(&timer, &QTimer::timeout, this, &TRounds::Step);
    timer.start(50);
}

void TRounds::Step()
{
    constexpr int playsFor = 500, playsAtMost = 3000, restsFor = 1000; // ms; some of them can't be played
    watch.Answers();
    if (!window && !(window = MainWindow()))
        return;
    const TPlayer& player = window->Player();
    const bool isStarted = next > 0 && player.Now.IsRunning && player.Now.FileName == media[next - 1];
    // The wait counts from the opening: an item that runs after 200 ms is left at 500, one that
    // never runs at 3000.
    const int wait = isResting ? restsFor : isStarted ? playsFor : playsAtMost;
    if (since.isValid() && !since.hasExpired(wait))
        return;
    since.start();
    if (next == media.size() && !isResting) {
        isResting = true;
        player.Opening->EnterIdleState();
        return;
    }
    if (std::exchange(isResting, false)) {
        // Comes before `rounds` is lowered, so TellRound still counts this round: of 25 rounds,
        // those with 21, 11 and 1 left print a profile.
        TellRound();
        next = 0;
        if (--rounds == 0) {
            timer.stop();
            window->close();
            return;
        }
    }
    player.Queue->Open({ { media[next++] } });
}

void TRounds::TellRound() const
{
    const struct mallinfo2 heap = mallinfo2();
    Tell("Round", HeldMemory() + ' ' + QString::number((heap.uordblks + heap.hblkhd) / 1024));
    // The symbol is weak, so its address is null in a build without the sanitizer.
    if (__sanitizer_print_memory_profile && rounds % 10 == 1)
        __sanitizer_print_memory_profile(95, 100);
}
