/*
 * Reads a tuning table, opens the tuner that DeviceFolder provides and tunes it to each place in
 * turn. Every place must give a transport stream, a frequency beside it none, and the right one a
 * stream again. Cards are opened one at a time, for an open one refuses a second user.
 */
#include "platform/devices/TunerCard.h"
#include "tests/standins/DeviceFolder.h"

namespace {

constexpr auto table = R"([CHANNEL]
	DELIVERY_SYSTEM = ATSC
	FREQUENCY = 57028615
	MODULATION = VSB/8

# a comment
[Cable]
	DELIVERY_SYSTEM = DVBC/ANNEX_A
	FREQUENCY = 121000000
	SYMBOL_RATE = 6900000

[Low band]
	DELIVERY_SYSTEM = DVBS
	FREQUENCY = 11362000
	POLARIZATION = HORIZONTAL

[High band]
	DELIVERY_SYSTEM = DVBS2
	FREQUENCY = 11876500
	POLARIZATION = VERTICAL

[CH25: Antenna]
	DELIVERY_SYSTEM = DVBT
	FREQUENCY = 506000000
	BANDWIDTH_HZ = 8000000

[Says nothing]
)";

} // namespace

// The stand-in receives a satellite only with the LNB's right oscillator and polarisation.
TEST(TunerCard, ReceivesAllKindsOfNetworks)
{
    const DeviceFolder devices;
    devices.Write(
        "adapter0/device.txt", "name Tuner\nsystem ATSC\nsystem DVBC\nsystem DVBS\nsystem DVBS2\nsystem DVBT\n");
    const QString stream = Media("a.ts", "-f lavfi -i sine=d=1 -muxrate 500k");
    // The name of each link is the frequency at which its stream is received, for satellites with
    // the polarisation behind it.
    for (const char* place : { "57028615", "121000000", "11362000H", "11876500V", "506000000" })
        devices.Link(QStringLiteral("adapter0/%1.ts").arg(place), stream);
    devices.Write("table", table);
    const auto places = ReadTuningTable(devices.folder.filePath("table"));
    // Six sections stand in the table, but the last has no entries and yields no place.
    ASSERT_EQ(places.size(), 5u);
    EXPECT_EQ(places.back().Name, "CH25: Antenna");
    ASSERT_EQ(DigitalTuners().size(), 1u);
    // Five systems give four networks, so two of them share one.
    EXPECT_EQ(DigitalTuners().front().Networks.size(), 4u);

    const auto receives = [](TunerCard& card, const Transponder& place) {
        card.Tune(place);
        bool isGone = false;
        // A read may bring nothing yet, so it is tried ten times; the first packet decides.
        for (int i = 0; i < 10 && !isGone; i++) {
            if (const PacketPtr packet = card.Read(isGone))
                return card.Signal().IsPresent && packet->data[0] == 0x47 && packet->size % 188 == 0;
        }
        return false;
    };
    for (const Transponder& place : places) {
        SCOPED_TRACE(place.Frequency);
        const auto card = TunerCard::Open(DigitalTuners().front().Path, place.System());
        ASSERT_TRUE(card);
        EXPECT_EQ(TunerCard::Open("/dev/dvb/adapter0", place.System()), nullptr); // it is in use
        EXPECT_TRUE(receives(*card, place));
        Transponder nowhere = place;
        // No link has this frequency, so nothing may arrive, not even leftovers of the last place.
        nowhere.Frequency += 6000;
        EXPECT_FALSE(receives(*card, nowhere));
        EXPECT_TRUE(receives(*card, place));
    }
}
