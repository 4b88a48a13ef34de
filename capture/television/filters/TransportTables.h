// What a transport stream says about the programmes in it. ISO/IEC 13818-1, 2.4.4; names as Europe's stations (ETSI EN
// 300 468) and America's (ATSC A/65) send them.
#pragma once

#include "demux/mpeg/TableSections.h"

#include <QString>

#include <cstddef>
#include <map>
#include <span>
#include <vector>

struct TProgramme {
    int Number = 0;
    int MapPid = 0;
    QString Name = {};          // empty: not known yet
    std::vector<int> Pids = {}; // of its streams and its clock; empty: not known yet
    bool HasPicture = false;
    bool IsEncrypted = false; // only subscribers can watch it
};

class TTransportTables {
public:
    static constexpr size_t PacketSize = 188;

    void Read(std::span<const std::byte> packet);
    const std::vector<TProgramme>& Programmes() const { return programmes; } // in the order of the broadcast

private:
    void TakeSection(int pid, QByteArrayView section);
    void TakeProgrammes(QByteArrayView section);
    void TakeStreams(QByteArrayView section);
    void TakeServices(QByteArrayView section);
    void TakeAmericanChannels(QByteArrayView section);
    TProgramme* Find(int number);

    std::vector<TProgramme> programmes;
    std::map<int, TTableSections> sections; // by PID
    std::map<int, QString> names;           // may come before the programmes
};

int PidOf(std::span<const std::byte> packet);

// A packet that lists this programme alone. `count`: the packet's own, of which only the last four bits matter.
std::vector<std::byte> TableOfOne(const TProgramme& programme, int count);
