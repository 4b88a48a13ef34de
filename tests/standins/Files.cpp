#include "tests/standins/StandIn.h"

#include <sys/stat.h>

#include <fstream>
#include <iterator>
#include <mutex>
#include <optional>

bool Exists(const std::string& file)
{
    struct stat about;
    return stat(file.c_str(), &about) == 0;
}

TAbout ReadAbout(const std::string& folder)
{
    TAbout about;
    std::ifstream file(folder + "/device.txt");
    for (std::string line; std::getline(file, line);) {
        if (const size_t space = line.find(' '); space != line.npos)
            about.emplace(line.substr(0, space), line.substr(space + 1));
    }
    return about;
}

std::string ValueOf(const TAbout& about, const std::string& word)
{
    const auto found = about.find(word);
    return found == about.end() ? std::string() : found->second;
}

std::shared_ptr<const std::vector<uint8_t>> ReadWhole(const std::string& name)
{
    static std::mutex lock;
    static std::map<std::string, std::shared_ptr<const std::vector<uint8_t>>> known;
    std::lock_guard hold(lock);
    if (const auto found = known.find(name); found != known.end())
        return found->second;
    std::ifstream file(name, std::ios::binary);
    // A failure is not remembered, so a file written later is still found; one that was read keeps
    // its first contents.
    if (!file)
        return nullptr;
    using Byte = std::istreambuf_iterator<char>;
    return known[name] = std::make_shared<std::vector<uint8_t>>(Byte(file), Byte());
}

namespace {

bool IsPack(const uint8_t* packet) { return !packet[0] && !packet[1] && packet[2] == 1 && packet[3] == 0xBA; }

// ISO/IEC 13818-1, 2.4.3.5 and 2.5.3.3: the programme's clock, in its 90 kHz part.
std::optional<int64_t> ClockIn(const uint8_t* packet)
{
    if (IsPack(packet))
        return int64_t(packet[4] >> 3 & 7) << 30 | int64_t(packet[4] & 3) << 28 | packet[5] << 20
            | (packet[6] >> 3) << 15 | (packet[6] & 3) << 13 | packet[7] << 5 | packet[8] >> 3;
    // An adaptation field with a clock has at least 7 bytes: one of flags and six of clock.
    const bool hasClock = packet[3] & 0x20 && packet[4] >= 7 && packet[5] & 0x10;
    if (!hasClock)
        return {};
    return int64_t(packet[6]) << 25 | packet[7] << 17 | packet[8] << 9 | packet[9] << 1 | packet[10] >> 7;
}

int PidOf(const uint8_t* packet) { return IsPack(packet) ? 0 : (packet[1] & 0x1F) << 8 | packet[2]; }

} // namespace

TPacedStream::TPacedStream(std::shared_ptr<const std::vector<uint8_t>> stream)
    : bytes(std::move(stream))
{
    std::optional<int64_t> first, last;
    size_t firstAt = 0, lastAt = 0;
    int pid = -1;
    if (bytes && bytes->size() > 4 && IsPack(bytes->data()))
        packet = 2048; // as discs and recorders have them
    for (size_t at = 0; bytes && at + packet <= bytes->size(); at += packet) {
        const auto clock = ClockIn(bytes->data() + at);
        // Only clocks with the packet number of the first one found are compared, as programmes in
        // one stream may run on different clocks.
        if (!clock || (pid >= 0 && PidOf(bytes->data() + at) != pid))
            continue;
        pid = PidOf(bytes->data() + at);
        if (!first) {
            first = clock;
            firstAt = at;
        }
        last = clock;
        lastAt = at;
    }
    // With 1,880,000 bytes between clocks that are 90,000 apart, the rate is 1,880,000 bytes a
    // second. Without a later, higher clock it stays 0 and nothing is ever due.
    if (last && *last > *first)
        rate = double(lastAt - firstAt) * 90000 / double(*last - *first);
}

size_t TPacedStream::Available() const
{
    const std::chrono::duration<double> passed = std::chrono::steady_clock::now() - begin;
    const auto due = size_t(passed.count() * rate) / packet;
    return due > given ? due - given : 0;
}

const uint8_t* TPacedStream::Next()
{
    const size_t count = bytes->size() / packet;
    return bytes->data() + given++ % count * packet;
}
