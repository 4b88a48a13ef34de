// A digital tuner: "system ATSC" for each kind of network, and a transport stream for each frequency, "473000000.ts"
// (Hz). Of satellites the name has kHz and the polarisation, "11876500H.ts", as they arrive at a universal LNB.
#include "tests/standins/StandIn.h"

#include <linux/dvb/dmx.h>
#include <linux/dvb/frontend.h>
#include <sys/ioctl.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <mutex>
#include <set>

namespace {

using Clock = std::chrono::steady_clock;
// Time from Tune until the frontend reports a lock and the stream begins, so that a program has to
// wait as it does with hardware.
constexpr auto toLock = std::chrono::milliseconds(150);
// One above the largest packet number that 13 bits can hold, 0x1FFF. The kernel's demux takes it
// to mean the whole stream.
constexpr int allPids = 0x2000;

constexpr struct {
    const char* Name;
    fe_delivery_system System;
} systems[] = { { "ATSC", SYS_ATSC }, { "DVBC", SYS_DVBC_ANNEX_A }, { "DVBS", SYS_DVBS }, { "DVBS2", SYS_DVBS2 },
    { "DVBT", SYS_DVBT }, { "DVBT2", SYS_DVBT2 } };

bool IsSatellite(uint32_t system) { return system == SYS_DVBS || system == SYS_DVBS2; }

// What all files of one adapter share.
struct TAdapter {
    // Not recursive: IsLocked, Tune and Follow expect their caller to hold it, while TDemux::Stop
    // takes it itself.
    std::mutex Lock;
    bool IsTaken = false; // the frontend, for writing
    std::string Tuned;    // the stream's file; empty: nothing there
    Clock::time_point Since;
    bool HasTone = false, IsHorizontal = false;
    std::set<int> Pids;
    // Frontends compare it to know whether they have told of this lock, recorder files to know
    // whether to start the stream again. Tuning to the same file once more counts as new.
    int Tuning = 0; // goes up with each
};

std::shared_ptr<TAdapter> AdapterOf(const std::string& folder)
{
    static std::mutex lock;
    static std::map<std::string, std::shared_ptr<TAdapter>> adapters;
    std::lock_guard hold(lock);
    auto& adapter = adapters[folder];
    if (!adapter)
        adapter = std::make_shared<TAdapter>();
    return adapter;
}

// Works on the recorder's file only through the shared adapter: Tune writes Tuned, Since and
// Tuning there, and TRecorderFile follows them at its next call. The frequency and system asked
// for belong to this one open file, the tone and voltage to the adapter.
class TFrontend : public TStandIn {
public:
    TFrontend(const std::string& folder, std::shared_ptr<TAdapter> adapter, bool onlyLooks)
        : folder(folder)
        , about(ReadAbout(folder))
        , adapter(std::move(adapter))
        , onlyLooks(onlyLooks)
    {
        // The parameter of the same name has been moved from and is null by now, so the member is
        // named through this.
        this->adapter->IsTaken |= !onlyLooks;
        for (const auto& one : systems) {
            const auto [from, to] = about.equal_range("system");
            // Known systems stand in the order of the table, not of device.txt. With "system DVBT"
            // and "system DVBC" in either order, DVBC comes first and FE_GET_INFO gives the type
            // FE_QAM. Names that are not in the table are passed over.
            if (std::any_of(from, to, [&](const auto& row) { return row.second == one.Name; }))
                known.push_back(one.System);
        }
    }
    ~TFrontend() override
    {
        // A file that only looks never held the frontend and must leave it tuned for the one that
        // does. When the holder closes, clearing Tuned ends the stream for recorder files too.
        if (onlyLooks)
            return;
        std::lock_guard hold(adapter->Lock);
        adapter->IsTaken = false;
        adapter->Tuned.clear();
    }

    int Command(unsigned long request, void* given) override
    {
        if (Exists(folder + "/gone"))
            return -ENODEV;
        std::lock_guard hold(adapter->Lock);
        const bool isLocked = IsLocked();
        switch (request) {
        case FE_GET_INFO: {
            auto& info = *static_cast<dvb_frontend_info*>(given);
            info = {};
            std::strncpy(info.name, ValueOf(about, "name").c_str(), sizeof info.name - 1);
            info.type = known.empty() || known.front() == SYS_ATSC ? FE_ATSC
                : IsSatellite(known.front())                       ? FE_QPSK
                : known.front() == SYS_DVBC_ANNEX_A                ? FE_QAM
                                                                   : FE_OFDM;
            info.frequency_min = 1;
            info.frequency_max = 2'150'000'000;
            info.caps = fe_caps(FE_CAN_2G_MODULATION | FE_CAN_INVERSION_AUTO | FE_CAN_FEC_AUTO | FE_CAN_QAM_AUTO
                | FE_CAN_TRANSMISSION_MODE_AUTO | FE_CAN_GUARD_INTERVAL_AUTO | FE_CAN_HIERARCHY_AUTO);
            return 0;
        }
        case FE_GET_PROPERTY: {
            const auto& list = *static_cast<dtv_properties*>(given);
            for (uint32_t i = 0; i < list.num; i++)
                Get(list.props[i], isLocked);
            return 0;
        }
        case FE_SET_PROPERTY: {
            const auto& list = *static_cast<const dtv_properties*>(given);
            if (onlyLooks)
                return -EPERM;
            // Properties take effect in the order given, and the first one refused ends the list
            // with those before it already in force. DTV_TUNE works with what is set by then, so
            // it has to come after frequency, tone and voltage.
            return std::all_of(list.props, list.props + list.num, [this](const dtv_property& one) { return Set(one); })
                ? 0
                : -EINVAL;
        }
        case FE_READ_STATUS:
            *static_cast<fe_status_t*>(given) =
                fe_status_t(isLocked ? FE_HAS_SIGNAL | FE_HAS_CARRIER | FE_HAS_VITERBI | FE_HAS_SYNC | FE_HAS_LOCK : 0);
            return 0;
        case FE_READ_SIGNAL_STRENGTH:
        case FE_READ_SNR:
            *static_cast<uint16_t*>(given) = isLocked ? 0xCCCC : 0; // 80 percent
            return 0;
        case FE_READ_BER:
        case FE_READ_UNCORRECTED_BLOCKS:
            *static_cast<uint32_t*>(given) = 0;
            return 0;
        case FE_SET_TONE:
            // The value is in the pointer itself, and SEC_TONE_ON is 0, so a null argument
            // switches the tone on.
            adapter->HasTone = reinterpret_cast<intptr_t>(given) == SEC_TONE_ON;
            return 0;
        case FE_SET_VOLTAGE:
            adapter->IsHorizontal = reinterpret_cast<intptr_t>(given) == SEC_VOLTAGE_18;
            return 0;
        case FE_GET_EVENT:
            // One event for each tuning that locks. EWOULDBLOCK is the same number as EAGAIN on
            // Linux, so ioctl holds a blocking caller until the lock comes; a tuning with no file
            // behind it never brings one.
            if (!isLocked || toldOf == adapter->Tuning)
                return -EWOULDBLOCK;
            toldOf = adapter->Tuning;
            *static_cast<dvb_frontend_event*>(given) = { statusOfLock, {} };
            return 0;
        default:
            return 0;
        }
    }
    long Read(void*, size_t) override { return -EINVAL; }
    bool HasMore() const override // to tell
    {
        std::lock_guard hold(adapter->Lock);
        return IsLocked() && toldOf != adapter->Tuning;
    }

private:
    static constexpr auto statusOfLock =
        fe_status_t(FE_HAS_SIGNAL | FE_HAS_CARRIER | FE_HAS_VITERBI | FE_HAS_SYNC | FE_HAS_LOCK);

    bool IsLocked() const { return !adapter->Tuned.empty() && Clock::now() - adapter->Since >= toLock; }

    void Get(dtv_property& one, bool isLocked) const
    {
        one.result = 0;
        switch (one.cmd) {
        case DTV_ENUM_DELSYS:
            one.u.buffer.len = uint32_t(known.size());
            std::copy(known.begin(), known.end(), one.u.buffer.data);
            break;
        case DTV_API_VERSION:
            one.u.data = 0x50B;
            break;
        case DTV_DELIVERY_SYSTEM:
            one.u.data = system;
            break;
        case DTV_STAT_SIGNAL_STRENGTH:
        case DTV_STAT_CNR:
            one.u.st.len = 1;
            one.u.st.stat[0].scale = isLocked ? FE_SCALE_RELATIVE : FE_SCALE_NOT_AVAILABLE;
            one.u.st.stat[0].uvalue = 0xCCCC;
            break;
        default:
            one.u.data = 0;
        }
    }

    bool Set(const dtv_property& one)
    {
        switch (one.cmd) {
        case DTV_CLEAR:
            frequency = 0;
            break;
        case DTV_DELIVERY_SYSTEM:
            system = one.u.data;
            return std::find(known.begin(), known.end(), system) != known.end();
        case DTV_FREQUENCY:
            frequency = one.u.data;
            break;
        case DTV_TONE:
            adapter->HasTone = one.u.data == SEC_TONE_ON;
            break;
        case DTV_VOLTAGE:
            adapter->IsHorizontal = one.u.data == SEC_VOLTAGE_18;
            break;
        case DTV_TUNE:
            Tune();
            break;
        default:
            break;
        }
        return true;
    }

    void Tune()
    {
        std::string name = std::to_string(frequency);
        if (IsSatellite(system)) {
            constexpr uint32_t lowOscillator = 9'750'000, highOscillator = 10'600'000;
            // Satellite receivers are asked for the frequency that leaves the LNB, in kHz; adding
            // its oscillator gives the one on air. 1,276,500 with the tone on and 18 volts is
            // 10,600,000 more, 11,876,500, and so "11876500H.ts". Without the tone 9,750,000 is
            // added, which makes 11,026,500.
            name = std::to_string(frequency + (adapter->HasTone ? highOscillator : lowOscillator))
                + (adapter->IsHorizontal ? 'H' : 'V');
        }
        const std::string file = folder + '/' + name + ".ts";
        // A frequency without a file is accepted and just never locks, like an empty channel. An
        // earlier stream ends with it, as Tuned is overwritten either way.
        adapter->Tuned = Exists(file) ? file : std::string();
        adapter->Since = Clock::now();
        adapter->Tuning++;
    }

    const std::string folder;
    const TAbout about;
    const std::shared_ptr<TAdapter> adapter;
    const bool onlyLooks;
    std::vector<fe_delivery_system> known;
    uint32_t system = SYS_UNDEFINED, frequency = 0;
    int toldOf = 0; // the tuning whose lock was told
};

// A filter lets packets of a number through to the recorder's file.
class TDemux : public TStandIn {
public:
    explicit TDemux(std::shared_ptr<TAdapter> adapter)
        : adapter(std::move(adapter))
    {
    }
    ~TDemux() override { Stop(); }

    int Command(unsigned long request, void* given) override
    {
        if (request == DMX_STOP) {
            // Stop takes the lock itself, so it has to be called before the lock is taken below;
            // otherwise the thread would wait for itself.
            Stop();
            return 0;
        }
        std::lock_guard hold(adapter->Lock);
        if (request == DMX_SET_PES_FILTER) {
            const auto& filter = *static_cast<const dmx_pes_filter_params*>(given);
            // The number counts from here on. DMX_START and other requests are answered with 0 and
            // change nothing.
            adapter->Pids.insert(filter.pid);
            own.insert(filter.pid);
        } else if (request == DMX_ADD_PID) {
            adapter->Pids.insert(*static_cast<const uint16_t*>(given));
            own.insert(*static_cast<const uint16_t*>(given));
        }
        return 0;
    }
    long Read(void*, size_t) override { return -EAGAIN; }
    bool HasMore() const override { return false; }

private:
    void Stop()
    {
        std::lock_guard hold(adapter->Lock);
        for (const int pid : own)
            adapter->Pids.erase(pid);
        own.clear();
    }

    const std::shared_ptr<TAdapter> adapter;
    std::set<int> own;
};

// Gives out those packets of the tuned stream that are due and that a filter asks for. It follows
// the adapter at each Read and HasMore, so it can be opened before a tuning and stay open across
// several.
class TRecorderFile : public TStandIn {
public:
    TRecorderFile(const std::string& folder, std::shared_ptr<TAdapter> adapter)
        : folder(folder)
        , adapter(std::move(adapter))
    {
    }

    int Command(unsigned long, void*) override { return 0; }

    long Read(void* to, size_t size) override
    {
        if (Exists(folder + "/gone"))
            return -ENODEV;
        std::lock_guard hold(adapter->Lock);
        Follow();
        auto* next = static_cast<uint8_t*>(to);
        size_t left = size;
        // Whole packets only: of a buffer of 4096 bytes, 21 packets of 188 fill 3948 and the last
        // 148 stay unused.
        while (stream && left >= stream->PacketSize() && stream->Available()) {
            const uint8_t* const packet = stream->Next();
            const int pid = (packet[1] & 0x1F) << 8 | packet[2];
            // The packet has been taken from the stream by now, so one that nobody asked for is
            // dropped and still counts towards the pace.
            if (!adapter->Pids.count(allPids) && !adapter->Pids.count(pid))
                continue;
            next = std::copy_n(packet, stream->PacketSize(), next);
            left -= stream->PacketSize();
        }
        return left == size ? -EAGAIN : long(size - left);
    }

    bool HasMore() const override
    {
        // A device that is gone counts as readable, so that poll returns and the read after it
        // gets -ENODEV.
        if (Exists(folder + "/gone"))
            return true;
        std::lock_guard hold(adapter->Lock);
        const_cast<TRecorderFile*>(this)->Follow();
        return stream && !adapter->Pids.empty() && stream->Available();
    }

private:
    void Follow()
    {
        const bool isLocked = !adapter->Tuned.empty() && Clock::now() - adapter->Since >= toLock;
        // Without a lock the stream is dropped. A new one starts at the file's first packet, with
        // its pace counted from this moment, even if the same file was tuned before.
        if (!isLocked)
            stream.reset();
        else if (!stream || tuning != adapter->Tuning)
            stream = std::make_unique<TPacedStream>(ReadWhole(adapter->Tuned));
        tuning = adapter->Tuning;
    }

    const std::string folder;
    const std::shared_ptr<TAdapter> adapter;
    std::unique_ptr<TPacedStream> stream;
    int tuning = 0;
};

} // namespace

std::shared_ptr<TStandIn> OpenTuner(const std::string& folder, const std::string& part, bool onlyLooks)
{
    const auto adapter = AdapterOf(folder);
    // A file that only looks is let in while another tunes. For one that wants to tune, this null
    // becomes EBUSY in Open.
    if (part == "frontend0" && !onlyLooks && (adapter->IsTaken || Exists(folder + "/busy")))
        return nullptr;
    if (part == "frontend0")
        return std::make_shared<TFrontend>(folder, adapter, onlyLooks);
    if (part == "demux0")
        return std::make_shared<TDemux>(adapter);
    if (part == "dvr0")
        return std::make_shared<TRecorderFile>(folder, adapter);
    return nullptr;
}
