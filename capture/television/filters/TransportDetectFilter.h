// Lets one programme of a broadcast through: at first the first that has pictures for everybody.
#pragma once

#include "capture/television/filters/TransportTables.h"
#include "platform/devices/DeviceRoles.h"
#include "platform/graph/Roles.h"
#include "platform/graph/TransformFilter.h"

#include <optional>

inline constexpr Guid CLSID_TransportDetect = "{2E0C5D1B-7F41-4D0A-9C56-6B1F0E3A7D42}"_guid;

class TTransportDetectFilter : public TransformFilter, public ITransportSelector, public IAMStreamSelect {
public:
    TTransportDetectFilter();
    Guid ClassId() const override { return CLSID_TransportDetect; }

    // What is left of these bytes. `isAnew`: another programme begins with them.
    std::vector<std::byte> Choose(std::span<const std::byte> bytes, bool& isAnew);

    void LookAgain() override;

    // The programmes, by their broadcast names.
    int Count() override;
    Result Info(int index, Stream& stream) override;
    Result Enable(int index) override;

protected:
    bool AcceptsInput(const MediaType& type) const override;
    std::vector<MediaType> OutputTypes() const override { return { Input().Type() }; }
    Result Receive(SampleRef sample) override;

private:
    void TakePacket(std::span<const std::byte> packet, std::vector<std::byte>& chosen);
    const TProgramme* FirstToWatch() const;

    std::mutex lock;             // guards what follows
    std::vector<std::byte> rest; // of a packet that was cut
    TTransportTables tables;
    int number = 0;    // of the programme; 0: none yet
    size_t looked = 0; // bytes since the broadcast began
    int tablesSent = 0;
    bool hasBegun = false; // with the chosen programme
};
