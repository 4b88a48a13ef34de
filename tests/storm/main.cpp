// The whole player, from its start to its end. Its home folder is the only place that it can write to.
//
// storm live SEED SECONDS MEDIA...: under random use; a folder stands for all files in it
// storm keep SEED NUMBER: changes what must outlive a kill, by numbers from that one up
// storm rounds 0 COUNT MEDIA...: plays them in turn, and says how much memory it holds
// storm look: says which numbers are stored
// storm types: says how the names of films and music end
#include "app/start/Start.h"
#include "engine/FileTypes.h"
#include "forms/tools/PowerOff.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"
#include "tests/storm/Fence.h"
#include "tests/storm/Keeper.h"
#include "tests/storm/Options.h"
#include "tests/storm/Rounds.h"
#include "tests/storm/Storm.h"
#include "tests/storm/Tell.h"

#include <QDirIterator>
#include <QUrl>

#include <unistd.h>

namespace {

std::function<void()> WhenStarted;
void TellStart() { WhenStarted(); }

QStringList MediaIn(const QStringList& places)
{
    QStringList media = places;
    for (const QString& place : places) {
        for (QDirIterator files(place, QDir::Files, QDirIterator::Subdirectories); files.hasNext();)
            media += files.next();
    }
    media.sort(); // a folder has an order of its own on each machine
    return media;
}

uint16_t PortAmong(const QStringList& media)
{
    for (const QString& name : media) {
        if (const QUrl address(name); address.host() == u"127.0.0.1")
            return uint16_t(address.port());
    }
    return 0;
}

// Made before everything else and therefore destroyed after it: some parts live as long as the program.
struct TLastLook {
    bool HasLived = false;
    ~TLastLook()
    {
        if (!HasLived)
            return;
        TWatch::ExpectNoThreads(std::chrono::seconds(20));
        Tell("The player has ended well.");
    }
};
[[gnu::init_priority(101)]] TLastLook LastLook;

} // namespace

Q_COREAPP_STARTUP_FUNCTION(TellStart)

// The player gives up on what hangs at its end.
extern "C" [[noreturn]] void _Exit(int)
{
    std::fprintf(stderr, "A FAULT: a job hangs at the end\n");
    TWatch::ShowThreads();
    std::abort();
}

static int Live(char** argv, const std::function<std::unique_ptr<QObject>(TWatch&)>& makeUser)
{
    PowerOffMachine = [] { Tell("The machine would be off now."); };
    TWatch watch;
    std::unique_ptr<QObject> user;
    WhenStarted = [&] { user = makeUser(watch); };
    StartPlayer(1, argv);
    LastLook.HasLived = true;
    return 0;
}

int main(int argc, char** argv)
{
    const QStringList arguments(argv + 1, argv + argc);
    const QString what = arguments.value(0);
    if (what == "types") {
        const TFileTypeOptions types;
        for (const auto* group : { &types.Video, &types.Audio, &types.Other }) {
            for (const QString& extension : SplitNames(group->Extensions))
                std::puts(qPrintable('.' + extension.toLower()));
        }
        return 0;
    }
    const unsigned seed = arguments.value(1).toUInt();
    const int number = arguments.value(2).toInt();
    const QStringList media = MediaIn(arguments.mid(3));
    if (!StayInside(qgetenv("HOME"), PortAmong(media))) {
        Tell("This kernel has no fence (Landlock), so nothing is tried.");
        return 2;
    }
    if (what == "look") {
        TKeeper::TellStored();
        return 0;
    }
    if (what == "keep")
        return Live(argv, [&](TWatch& watch) { return std::make_unique<TKeeper>(seed, number, watch); });
    if (what == "rounds")
        return Live(argv, [&](TWatch& watch) { return std::make_unique<TRounds>(number, media, watch); });

    TChance chance(seed);
    if (chance.Once(2))
        ShakeSettings(chance, media);
    return Live(argv, [&](TWatch& watch) { return std::make_unique<TStorm>(seed, number, media, watch); });
}
