// The frequencies on which a kind of network sends, as files list them. https://git.linuxtv.org/dtv-scan-tables.git
#pragma once

#include <QString>

#include <cstdint>
#include <vector>

struct Transponder {
    QString Name;           // empty: it has none
    uint32_t Frequency = 0; // Hz; of a satellite kHz
    bool IsHorizontal = false;
    struct Property { // DTV_...
        uint32_t Command, Value;
    };
    std::vector<Property> Properties = {}; // but for the frequency
    uint32_t System() const;               // SYS_...
    bool IsSatellite() const;
};

std::vector<Transponder> ReadTuningTable(const QString& file); // those that say how they are sent
