/*
 * Finds the tuners of a Linux DVB adapter, tunes one and reads its transport stream. LookAtTuner
 * only gathers what the frontends can do, while TunerCard::Open keeps the first one that knows the
 * wanted system. Tune closes the old stream, sends the settings and calls Receive, which leads the
 * packets from the demultiplexer to the device that Read polls. Between tunings `filter` and
 * `stream` are -1, and Read then only checks whether the card is still there.
 */
#include "platform/devices/TunerCard.h"

#include "platform/text/FileName.h"

#include <fcntl.h>
#include <linux/dvb/dmx.h>
#include <linux/dvb/frontend.h>
#include <poll.h>
#include <sys/ioctl.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <thread>

namespace {

constexpr int aMoment = 50; // ms
constexpr int mostFrontends = 4;
constexpr auto untilMoreCome = std::chrono::milliseconds(5); // they come one by one, and waking for each costs more

int OpenPart(const QString& adapter, const char* part, int flags)
{
    // Without O_NONBLOCK a read could hang when no data is there.
    return open(NativeName(adapter + '/' + part).constData(), flags | O_NONBLOCK | O_CLOEXEC);
}

int OpenFrontend(const QString& adapter, int number, int flags)
{
    return OpenPart(adapter, ("frontend" + QByteArray::number(number)).constData(), flags);
}

// The kernel writes its answers into the same array, so they stand in the order of the questions.
bool Ask(int file, std::initializer_list<dtv_property> wanted, std::vector<dtv_property>& answers)
{
    answers.assign(wanted);
    dtv_properties list { uint32_t(answers.size()), answers.data() };
    return ioctl(file, FE_GET_PROPERTY, &list) >= 0;
}

dtv_property Property(uint32_t command, uint32_t value = 0)
{
    dtv_property property {};
    property.cmd = command;
    property.u.data = value;
    return property;
}

std::vector<uint32_t> SystemsOf(int file)
{
    std::vector<dtv_property> answers;
    if (!Ask(file, { Property(DTV_ENUM_DELSYS) }, answers))
        return {};
    const auto& list = answers.front().u.buffer;
    // The length comes from the driver, so it is held to the size of the array.
    return { list.data, list.data + std::min<size_t>(list.len, sizeof list.data) };
}

TDigitalTuner::TNetwork NetworkOf(uint32_t system)
{
    return system == SYS_ATSC || system == SYS_DVBC_ANNEX_B        ? TDigitalTuner::Atsc
        : system == SYS_DVBC_ANNEX_A || system == SYS_DVBC_ANNEX_C ? TDigitalTuner::Cable
        : system == SYS_DVBS || system == SYS_DVBS2                ? TDigitalTuner::Satellite
                                                                   : TDigitalTuner::Terrestrial;
}

// Cards tell it in parts of what they know, or in thousandths of a decibel, of which `least` to `most` matter.
int PercentOf(const dtv_property& answer, int least, int most)
{
    const auto& list = answer.u.st;
    if (list.len < 1 || list.stat[0].scale == FE_SCALE_NOT_AVAILABLE)
        return 0;
    const auto& value = list.stat[0];
    // Relative values run up to 0xFFFF: 32768 gives 50. Of decibels, -60000 thousandths between
    // -100 and -20 are (-60 + 100) * 100 / 80, also 50.
    const int64_t percent = value.scale == FE_SCALE_RELATIVE ? int64_t(value.uvalue) * 100 / 0xFFFF
                                                             : (value.svalue / 1000 - least) * 100 / (most - least);
    return int(std::clamp<int64_t>(percent, 0, 100));
}

} // namespace

std::optional<TDigitalTuner> LookAtTuner(const QString& adapter)
{
    TDigitalTuner tuner { {}, adapter };
    for (int number = 0; number < mostFrontends; number++) {
        // Opened for reading only, so a card that somebody else is using can still be looked at.
        const int file = OpenFrontend(adapter, number, O_RDONLY);
        if (file < 0)
            continue;
        dvb_frontend_info info {};
        if (tuner.Name.isEmpty() && ioctl(file, FE_GET_INFO, &info) >= 0)
            tuner.Name = QString::fromUtf8(info.name, qstrnlen(info.name, sizeof info.name));
        for (const uint32_t system : SystemsOf(file)) {
            // Several systems can belong to one network, as SYS_DVBS and SYS_DVBS2 do, and it is
            // listed once.
            if (!std::ranges::count(tuner.Networks, NetworkOf(system)))
                tuner.Networks.push_back(NetworkOf(system));
        }
        close(file);
    }
    return tuner.Networks.empty() ? std::nullopt : std::optional(tuner);
}

std::unique_ptr<TunerCard> TunerCard::Open(const QString& adapter, uint32_t system)
{
    int error = ENOENT;
    for (int number = 0; number < mostFrontends; number++) {
        const int file = OpenFrontend(adapter, number, O_RDWR);
        if (file < 0) {
            // A frontend that exists but can't be opened, say because it is busy, tells more than
            // one that is missing, so ENOENT never replaces its error.
            error = errno == ENOENT ? error : errno;
            continue;
        }
        if (std::ranges::count(SystemsOf(file), system))
            return std::unique_ptr<TunerCard>(new TunerCard(adapter, file));
        close(file);
    }
    // Set last, since the calls in the loop may have changed it.
    errno = error;
    return nullptr;
}

TunerCard::TunerCard(QString adapter, int frontend)
    : adapter(std::move(adapter))
    , frontend(frontend)
{
}

TunerCard::~TunerCard()
{
    EndReceiving();
    close(frontend);
}

void TunerCard::Tune(const Transponder& transponder)
{
    // Closing first throws away what the old transponder left in the buffer. If tuning fails,
    // `stream` stays -1 and Read takes it that nothing is tuned.
    EndReceiving();
    uint32_t frequency = transponder.Frequency;
    if (transponder.IsSatellite()) {
        // A universal LNB: two oscillators, of which a tone chooses the higher, and two polarisations by the voltage.
        constexpr uint32_t border = 11'700'000, low = 9'750'000, high = 10'600'000; // kHz
        const bool isHigh = frequency >= border;
        (void)ioctl(frontend, FE_SET_VOLTAGE, transponder.IsHorizontal ? SEC_VOLTAGE_18 : SEC_VOLTAGE_13);
        (void)ioctl(frontend, FE_SET_TONE, isHigh ? SEC_TONE_ON : SEC_TONE_OFF);
        // The card gets what is left after the oscillator: 11,836,000 kHz lies above the border,
        // so 10,600,000 is taken off and 1,236,000 remains. The minimum keeps the unsigned
        // difference from wrapping below zero.
        frequency -= std::min(isHigh ? high : low, frequency);
    }
    // The order matters: DTV_CLEAR wipes earlier settings, and DTV_TUNE starts with those listed
    // before it.
    std::vector<dtv_property> properties { Property(DTV_CLEAR) };
    for (const auto& [command, value] : transponder.Properties)
        properties.push_back(Property(command, value));
    properties.push_back(Property(DTV_FREQUENCY, frequency));
    properties.push_back(Property(DTV_TUNE));
    const dtv_properties list { uint32_t(properties.size()), properties.data() };
    // Success only means that the request was accepted. Whether the card locks shows later, in
    // Signal.
    if (ioctl(frontend, FE_SET_PROPERTY, &list) >= 0)
        Receive();
}

// All packets, for a recording holds whole broadcasts.
void TunerCard::Receive()
{
    constexpr int everything = 0x2000;
    constexpr unsigned long buffered = 4 << 20;
    filter = OpenPart(adapter, "demux0", O_RDWR);
    stream = OpenPart(adapter, "dvr0", O_RDONLY);
    if (filter < 0 || stream < 0)
        return;
    (void)ioctl(stream, DMX_SET_BUFFER_SIZE, buffered);
    dmx_pes_filter_params all {};
    all.pid = everything;
    all.input = DMX_IN_FRONTEND;
    all.output = DMX_OUT_TS_TAP;
    all.pes_type = DMX_PES_OTHER;
    all.flags = DMX_IMMEDIATE_START;
    (void)ioctl(filter, DMX_SET_PES_FILTER, &all);
}

void TunerCard::EndReceiving()
{
    for (int* file : { &filter, &stream }) {
        // The -1 left behind lets Tune and the destructor call this at any time, also twice in a
        // row.
        if (*file >= 0)
            close(std::exchange(*file, -1));
    }
}

IAMTuner::TSignal TunerCard::Signal() const
{
    fe_status_t status {};
    IAMTuner::TSignal signal { true };
    signal.IsPresent = ioctl(frontend, FE_READ_STATUS, &status) >= 0 && status & FE_HAS_LOCK;
    std::vector<dtv_property> answers;
    if (Ask(frontend, { Property(DTV_STAT_SIGNAL_STRENGTH), Property(DTV_STAT_CNR) }, answers)) {
        signal.Strength = PercentOf(answers[0], -100, -20);
        signal.Quality = PercentOf(answers[1], 0, 30);
    }
    const auto askPlainly = [this](unsigned long what) { // older cards
        uint16_t value = 0;
        return ioctl(frontend, what, &value) >= 0 ? value * 100 / 0xFFFF : 0;
    };
    // Zero stands for no answer here. A card that really measures nothing is merely asked a second
    // time.
    if (!signal.Strength)
        signal.Strength = askPlainly(FE_READ_SIGNAL_STRENGTH);
    if (!signal.Quality)
        signal.Quality = askPlainly(FE_READ_SNR);
    return signal;
}

PacketPtr TunerCard::Read(bool& isGone)
{
    // A multiple of 188, so that a full read ends with a whole packet: 256 of them are 48128
    // bytes.
    constexpr int atOnce = 188 * 256;
    pollfd ready { stream, POLLIN, 0 };
    if (stream < 0) { // nothing is tuned
        (void)poll(nullptr, 0, aMoment);
        fe_status_t status {};
        isGone = ioctl(frontend, FE_READ_STATUS, &status) < 0 && errno == ENODEV;
        return nullptr;
    }
    // When nothing comes in time, `isGone` keeps the caller's value, so it has to be false before
    // the call.
    if (poll(&ready, 1, aMoment) <= 0)
        return nullptr;
    std::this_thread::sleep_for(untilMoreCome);
    PacketPtr packet(av_packet_alloc());
    if (av_new_packet(packet.get(), atOnce) < 0)
        return nullptr;
    const ssize_t count = read(stream, packet->data, atOnce);
    // EOVERFLOW means that the buffer ran over because nobody read in time. Packets are lost, but
    // the card is still there.
    isGone = count < 0 && errno != EAGAIN && errno != EINTR && errno != EOVERFLOW;
    av_shrink_packet(packet.get(), int(std::max<ssize_t>(count, 0)));
    return count > 0 ? std::move(packet) : nullptr;
}
