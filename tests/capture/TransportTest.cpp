#include "capture/television/filters/TransportDetectFilter.h"

#include <gtest/gtest.h>

#include <set>

extern "C" {
#include <libavutil/bswap.h>
#include <libavutil/crc.h>
}

namespace {

using TBytes = std::vector<uint8_t>;

TBytes Packet(int pid, TBytes payload, bool beginsUnit = false)
{
    TBytes packet { 0x47, uint8_t((beginsUnit ? 0x40 : 0) | pid >> 8), uint8_t(pid), 0x10 };
    packet.insert(packet.end(), payload.begin(), payload.end());
    packet.resize(TTransportTables::PacketSize, 0xFF);
    return packet;
}

// `body` follows the section's length.
TBytes Table(int pid, int table, const TBytes& body)
{
    TBytes section { uint8_t(table), 0xB0, uint8_t(body.size() + 4) };
    section.insert(section.end(), body.begin(), body.end());
    const uint32_t sum =
        av_bswap32(av_crc(av_crc_get_table(AV_CRC_32_IEEE), UINT32_MAX, section.data(), section.size()));
    for (int shift = 24; shift >= 0; shift -= 8)
        section.push_back(uint8_t(sum >> shift));
    section.insert(section.begin(), 0);
    return Packet(pid, section, true);
}

constexpr int pictureOf[] = { 0x100, 0x200, 0x300 };

// Radio, a film for subscribers, and one for everybody.
std::vector<TBytes> Broadcast()
{
    return {
        Table(0, 0, { 0, 1, 0xC1, 0, 0, 0, 1, 0xE0, 0x10, 0, 2, 0xE0, 0x20, 0, 3, 0xE0, 0x30 }),
        Table(0x10, 2, { 0, 1, 0xC1, 0, 0, 0xE1, 0, 0xF0, 0, 0x03, 0xE1, 0, 0xF0, 0 }),
        Table(0x20, 2, { 0, 2, 0xC1, 0, 0, 0xE2, 0, 0xF0, 6, 9, 4, 0, 1, 0xE5, 0, 0x1B, 0xE2, 0, 0xF0, 0 }),
        Table(0x30, 2, { 0, 3, 0xC1, 0, 0, 0xE3, 0, 0xF0, 0, 0x1B, 0xE3, 0, 0xF0, 0 }),
        Packet(pictureOf[0], { 1 }),
        Packet(pictureOf[1], { 2 }),
        Packet(pictureOf[2], { 3 }),
    };
}

// Which streams come through, of packets that arrive in odd pieces.
std::set<int> Chosen(TTransportDetectFilter& selector)
{
    TBytes all;
    for (const TBytes& packet : Broadcast())
        all.insert(all.end(), packet.begin(), packet.end());
    std::set<int> pids;
    for (size_t at = 0; at < all.size(); at += 100) {
        bool isAnew = false;
        const auto piece = std::as_bytes(std::span(all)).subspan(at, std::min<size_t>(100, all.size() - at));
        const auto chosen = selector.Choose(piece, isAnew);
        for (size_t i = 0; i + TTransportTables::PacketSize <= chosen.size(); i += TTransportTables::PacketSize)
            pids.insert(PidOf(std::span(chosen).subspan(i)));
    }
    return pids;
}

} // namespace

TEST(TransportTables, AProgrammeMovesWhenItsNewPlaceIsValid)
{
    constexpr uint8_t isValid = 1;
    TTransportTables tables;
    const auto mapAfter = [&tables](uint8_t version, uint8_t pid) {
        const TBytes packet = Table(0, 0, { 0, 1, uint8_t(0xC0 | version), 0, 0, 0, 1, 0xE0, pid });
        tables.Read(std::as_bytes(std::span(packet)));
        return tables.Programmes().at(0).MapPid;
    };
    EXPECT_EQ(mapAfter(isValid, 0x10), 0x10);
    EXPECT_EQ(mapAfter(2, 0x20), 0x10);
    EXPECT_EQ(mapAfter(2 | isValid, 0x20), 0x20);
}

TEST(TransportDetect, BeginsWithAProgrammeThatEverybodyCanWatch)
{
    TTransportDetectFilter selector;
    EXPECT_EQ(Chosen(selector), (std::set { 0, 0x30, 0x300 }));
    ASSERT_EQ(selector.Enable(0), S_OK);
    EXPECT_EQ(Chosen(selector), (std::set { 0, 0x10, 0x100 }));
}
