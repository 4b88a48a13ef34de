// A device of the kernel's, made from a folder of files, so that the code that is shipped can be tried without
// hardware. The environment's STANDIN_DEVICES names the folder: its "video0" is /dev/video0, its "adapter0"
// /dev/dvb/adapter0.
//
// An empty file in a device's folder changes what it does at once: "gone", "busy", "forbidden". A camera that is
// "stuck" answers nothing, and who asks it waits.
#pragma once

#include <chrono>
#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <vector>

// What a process has opened. Results are as the kernel's own: negative ones are error numbers.
class TStandIn {
public:
    virtual ~TStandIn() = default;
    virtual int Command(unsigned long request, void* about) = 0;
    virtual long Read(void* to, size_t size) = 0; // -EAGAIN: nothing yet
    virtual bool HasMore() const = 0;             // of what is read or taken
};

std::shared_ptr<TStandIn> OpenCamera(const std::string& folder, int memory);
std::shared_ptr<TStandIn> OpenCaptions(const std::string& folder);
// `part`: "frontend0". One at a time may tune it; null: another does.
std::shared_ptr<TStandIn> OpenTuner(const std::string& folder, const std::string& part, bool onlyLooks);

// "device.txt": a word, and what it says. A word may come again.
using TAbout = std::multimap<std::string, std::string>;
TAbout ReadAbout(const std::string& folder);
std::string ValueOf(const TAbout& about, const std::string& word);

bool Exists(const std::string& file);
std::shared_ptr<const std::vector<uint8_t>> ReadWhole(const std::string& file); // kept; null: there is none

// A transport stream or a programme's, as fast as its own clock says, for ever.
class TPacedStream {
public:
    explicit TPacedStream(std::shared_ptr<const std::vector<uint8_t>> bytes);
    size_t Available() const; // whole packets
    const uint8_t* Next();    // one of these
    size_t PacketSize() const { return packet; }

private:
    std::shared_ptr<const std::vector<uint8_t>> bytes;
    size_t packet = 188;
    double rate = 0; // bytes a second
    std::chrono::steady_clock::time_point begin = std::chrono::steady_clock::now();
    size_t given = 0;
};
