#include "capture/television/Connectors.h"

#include <algorithm>

namespace {

struct TConnector {
    int Kind;
    const char* Name;
    const char* Label = "";
    const char* Digit = "";
};

constexpr TConnector connectors[] = {
    { 1, "Video Tuner", "Tuner", "1" },
    { 2, "Video Composite", "Composite", "2" },
    { 3, "Video SVideo", "SVideo", "3" },
    { 4, "Video RGB" },
    { 5, "Video YRYBY" },
    { 6, "Video SerialDigital" },
    { 7, "Video ParallelDigital" },
    { 8, "Video SCSI", "SCSI", "4" },
    { 9, "Video AUX", "AUX", "5" },
    { 10, "Video 1394", "1394", "6" },
    { 11, "Video USB", "USB", "7" },
    { 12, "Video VideoDecoder" },
    { 13, "Video VideoEncoder" },
    { 14, "Video SCART" },
    { 15, "Video Black" },
    { 0x1000, "Audio Tuner", "Tuner", "1" },
    { 0x1001, "Audio Line", "LineIn", "2" },
    { 0x1002, "Audio Mic" },
    { 0x1003, "Audio AESDigital" },
    { 0x1004, "Audio SPDIFDigital" },
    { 0x1005, "Audio SCSI", "SCSI", "3" },
    { 0x1006, "Audio AUX", "AUX", "5" },
    { 0x1007, "Audio 1394", "1394", "6" },
    { 0x1008, "Audio USB", "USB", "7" },
    { 0x1009, "Audio AudioDecoder" },
};

TConnector Find(int kind)
{
    const auto* found = std::ranges::find(connectors, kind, &TConnector::Kind);
    return found != std::end(connectors) ? *found : TConnector { kind, "" };
}

} // namespace

QString PhysicalConnectorName(int kind) { return Find(kind).Name; }

QString ConnectorLabel(int kind, bool asNumber) { return asNumber ? Find(kind).Digit : Find(kind).Label; }
