/*
 * Lists the capture hardware by trying device paths and asking the sound server, and offers the
 * frequency tables installed for a kind of network. Nothing is cached between calls except the
 * locale that FitOf compares with. TuningSpaces sorts its files so that the likeliest for the
 * user's country comes first.
 */
#include "platform/devices/Devices.h"

#include "platform/devices/TunerCard.h"
#include "platform/devices/VideoCard.h"
#include "platform/sound/SoundDevices.h"
#include "platform/sound/SoundServer.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"

#include <QLocale>

namespace {

constexpr int mostDevices = 64, mostAdapters = 16;

// How well a table of frequencies fits, the lower the better: all of the person's country, then all that a kind of
// network uses, then one town of the country.
int FitOf(const QString& file)
{
    // Compared in lower case, as the file's name is too. This test precedes the one for the
    // country's prefix, so for an American locale the ATSC table scores 1 and not 2.
    constexpr const char* general[] = { "us-atsc-center-frequencies-8vsb", "auto-default", "astra-19.2e" };
    // Sorting calls this function many times, so the locale is read once. A change of it while the
    // program runs has no effect here.
    static const QLocale locale = QLocale::system();
    // "de_DE" gives "de": then "auto-Germany" scores 0 and "de-Berlin" 2.
    static const QString code = locale.name().section('_', 1, 1).toLower();
    static const QString country = QLocale::territoryToString(locale.territory()).toLower();
    const QString name = NameInFolder(file).toLower();
    return name == code + "-all" || name == "auto-" + country ? 0
        : std::ranges::count(general, name)                   ? 1
        : name.startsWith(code + '-')                         ? 2
                                                              : 3;
}

} // namespace

std::vector<TCaptureDevice> VideoDevices()
{
    std::vector<TCaptureDevice> devices;
    // Numbers can have gaps after a device is unplugged, so a missing one doesn't end the search.
    for (int i = 0; i < mostDevices; i++) {
        const QString path = QStringLiteral("/dev/video%1").arg(i);
        if (const auto card = VideoCard::Open(path))
            devices.push_back({ card->Name(), path, card->Inputs(), card->HasTuner(), card->Standards() });
    }
    return devices;
}

std::vector<TCaptureDevice> SoundSources()
{
    std::vector<SoundDevice> sources = SoundServer({}).Sources();
    // Without sources from the server, the sound cards are listed directly.
    if (sources.empty())
        sources = SoundCards(SoundDirection::Input);
    std::vector<TCaptureDevice> devices;
    for (const SoundDevice& source : sources)
        devices.push_back({ source.name, source.id });
    return devices;
}

std::vector<TDigitalTuner> DigitalTuners()
{
    std::vector<TDigitalTuner> tuners;
    for (int i = 0; i < mostAdapters; i++) {
        if (const auto tuner = LookAtTuner(QStringLiteral("/dev/dvb/adapter%1").arg(i)))
            tuners.push_back(*tuner);
    }
    return tuners;
}

// https://git.linuxtv.org/dtv-scan-tables.git, as distributions install them. The one that most likely fits comes
// first.
std::vector<QString> TuningSpaces(TDigitalTuner::TNetwork network)
{
    // Indexed by TNetwork: the order must match that of the enum.
    constexpr const char* folders[] = { "atsc", "dvb-c", "dvb-s", "dvb-t" };
    std::vector<QString> files;
    for (const FileEntry& file : ListFolder(QStringLiteral("/usr/share/dvb/") + folders[network])) {
        if (!file.IsFolder)
            files.push_back(file.Name);
    }
    std::ranges::sort(files);
    // A stable sort keeps the alphabetical order among files that fit equally well.
    std::ranges::stable_sort(files, {}, FitOf);
    return files;
}

const std::vector<QString>& AnalogStandardNames()
{
    // The position is the bit number in a set of standards: PAL_B at index 4 is 16. "Unknown"
    // holds a place, and removing it would shift those behind it.
    static const std::vector<QString> names { "NTSC_M", "NTSC_M_J", "NTSC_433", "Unknown", "PAL_B", "PAL_D", "PAL_H",
        "PAL_I", "PAL_M", "PAL_N", "PAL_60", "SECAM_B", "SECAM_D", "SECAM_G", "SECAM_H", "SECAM_K", "SECAM_K1",
        "SECAM_L", "SECAM_L1" };
    return names;
}
