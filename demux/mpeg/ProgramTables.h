// What a transport stream says about its programmes and their streams. ISO/IEC 13818-1 section 2.4.4
#pragma once

#include "demux/mpeg/SyncLayer.h"
#include "demux/mpeg/TableSections.h"

#include <QString>

#include <map>

struct TListedStream {
    enum class TContent {
        Media,   // of one of the codecs
        Private, // its packets must tell
        Data,    // nothing to see or hear
        Subtitles,
        Unknown,
    };
    int Pid = 0;
    int Programme = 0;
    int Type = 0;
    TContent Content = TContent::Unknown;
    Pes::TCodecs Codecs;
    QString Language;
    std::optional<int> EsId;                // its number, where it is carried as MPEG-4 does
    std::optional<TEsDescriptor> Described; // under that number
};

class TProgramTables {
public:
    // Takes the payload of any packet, and reads those that are its own.
    void Add(int pid, bool beginsUnit, QByteArrayView payload);
    bool IsComplete() const; // every programme has been described, and every stream that has a number

    const std::vector<TListedStream>& Streams() const { return streams; } // as they were listed
    const TListedStream* Find(int pid) const;

private:
    void ReadSection(int pid, QByteArrayView section);
    void ReadAssociation(TByteReader entries);
    void ReadProgramMap(int programme, TByteReader map);
    void ReadObjectSection(const TListedStream& carrier, QByteArrayView packet);
    void ApplyDescriptors(int programme);

    std::map<int, TTableSections> sections { { 0, {} } }; // by the PIDs that carry tables
    std::map<int, QByteArray> doubted;                    // the last whose checksum was wrong
    std::map<int, bool> isDescribed;                      // by programme
    std::map<int, TEsDescriptors> descriptors;            // by programme
    std::vector<TListedStream> streams;
};
