// measures sound: what the equaliser and 1.5 times the speed cost for ten minutes of stereo, beside sox
#include "audio/AudioOptions.h"
#include "audio/effects/AudioFilter.h"
#include "core/EqualizerBands.h"
#include "measure/Table.h"

#include <sys/resource.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

namespace {

// Times the equaliser, a speed of 1.5 and both together on ten minutes of 16-bit stereo noise,
// beside sox with matching effects. main has sox write the noise to a raw file, and Compare sends
// it through TAudioFilter and through sox before it is removed. The own work is timed inside this
// process, that of sox by the usage of ended child processes.
constexpr TSoundFormat format { 44100, 2, br16BitInteger };
// A raw file has no header, so this has to say the same as `format`.
const std::string raw = " -t raw -r 44100 -c 2 -b 16 -e signed ";
constexpr int runs = 3;

double ChildrenMs()
{
    // Counts only children that have ended and been waited for, which std::system sees to. User
    // and system time are added: 2 s and 500,000 µs make 2500 ms.
    rusage usage;
    getrusage(RUSAGE_CHILDREN, &usage);
    return double(usage.ru_utime.tv_sec + usage.ru_stime.tv_sec) * 1e3
        + double(usage.ru_utime.tv_usec + usage.ru_stime.tv_usec) / 1e3;
}

double SoxMs(const std::string& arguments)
{
    const double before = ChildrenMs();
    if (std::system(("sox -V1 -D " + arguments).c_str()) != 0)
        std::exit(1);
    return ChildrenMs() - before;
}

// Both read the file, and throw away what they make of it.
void Compare(const char* what, const std::string& file, bool equalizes, double speed)
{
    // Each centre belongs to the band at the same index. The bands are in tenths of the decibels
    // that sox takes, so 40 becomes 4.
    constexpr int centres[] = { 80, 170, 310, 600, 1000, 3000, 6000, 12000, 14000, 16000 };
    constexpr TEqualizerBands bands { 40, 30, -30, -40, -20, 20, 40, 40, 40, 40 };
    TAudioOptions options;
    options.AudioUseAutoGain_2.Use(false);
    options.UseEqulizer.Use(equalizes);
    ApplyEqualizerBands(bands);
    const auto play = [&] {
        TAudioFilter effects(options);
        TSoundBlock block;
        std::ifstream input(file, std::ios::binary);
        // Takes 1024 stereo samples at a time. read fails on a shorter rest, which ends the loop
        // without it. The filter is new for each run, so nothing carries over from the last.
        for (std::array<char, 4096> chunk; input.read(chunk.data(), chunk.size());) {
            block.Assign(format, std::as_bytes(std::span(chunk)));
            effects.Process(block, { .Speed = speed });
        }
    };

    std::string arguments = raw + file + raw + "/dev/null";
    if (speed != 1)
        arguments += " tempo " + std::to_string(speed);
    for (size_t band = 0; equalizes && band < bands.size(); band++)
        arguments += " equalizer " + std::to_string(centres[band]) + " 1.5o " + std::to_string(bands[band] / 10);
    std::array<double, runs> peers;
    std::ranges::generate(peers, [&] { return SoxMs(arguments); });
    // Sorted, so that the middle one of three, index 1, is the median.
    std::ranges::sort(peers);
    PrintRow(what, ProcessorMs(play, runs), peers[runs / 2]);
}

} // namespace

int main()
{
    const std::string file = std::filesystem::temp_directory_path() / ("measure-sound-" + std::to_string(getpid()));
    SoxMs("-r 44100 -c 2 -n" + raw + file + " synth 600 pinknoise pinknoise vol 0.2");
    PrintHeading("ms of processor time", "sox");
    Compare("ten bands", file, true, 1);
    Compare("1.5 times the speed", file, false, 1.5);
    Compare("both", file, true, 1.5);
    std::filesystem::remove(file);
}
