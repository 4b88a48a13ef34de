/*
 * Parses text tables of broadcast frequencies into transponders whose properties carry the
 * kernel's DTV commands and values. `ReadTuningTable` goes through the lines: a bracketed heading
 * starts an entry, and lines with an equals sign after it go to `TakeLine`, which looks names and
 * words up in the constant tables. Entries without a frequency or a known delivery system are
 * dropped at the end, so what is returned has both.
 */
#include "platform/devices/TuningTable.h"

#include "platform/text/Files.h"

#include <QStringList>

#include <linux/dvb/frontend.h>

#include <algorithm>
#include <optional>
#include <span>

namespace {

struct Word {
    const char* text;
    uint32_t value;
};

constexpr Word systems[] = { { "ATSC", SYS_ATSC }, { "DVBC/ANNEX_A", SYS_DVBC_ANNEX_A },
    { "DVBC/ANNEX_B", SYS_DVBC_ANNEX_B }, { "DVBC/ANNEX_C", SYS_DVBC_ANNEX_C }, { "DVBS", SYS_DVBS },
    { "DVBS2", SYS_DVBS2 }, { "DVBT", SYS_DVBT }, { "DVBT2", SYS_DVBT2 }, { "ISDBT", SYS_ISDBT } };
constexpr Word modulations[] = { { "QPSK", QPSK }, { "QAM/16", QAM_16 }, { "QAM/32", QAM_32 }, { "QAM/64", QAM_64 },
    { "QAM/128", QAM_128 }, { "QAM/256", QAM_256 }, { "QAM/AUTO", QAM_AUTO }, { "VSB/8", VSB_8 }, { "VSB/16", VSB_16 },
    { "PSK/8", PSK_8 }, { "APSK/16", APSK_16 }, { "APSK/32", APSK_32 }, { "DQPSK", DQPSK }, { "AUTO", QAM_AUTO } };
constexpr Word codeRates[] = { { "NONE", FEC_NONE }, { "1/2", FEC_1_2 }, { "2/3", FEC_2_3 }, { "3/4", FEC_3_4 },
    { "4/5", FEC_4_5 }, { "5/6", FEC_5_6 }, { "6/7", FEC_6_7 }, { "7/8", FEC_7_8 }, { "8/9", FEC_8_9 },
    { "AUTO", FEC_AUTO }, { "3/5", FEC_3_5 }, { "9/10", FEC_9_10 }, { "2/5", FEC_2_5 } };
constexpr Word transmissionModes[] = { { "2K", TRANSMISSION_MODE_2K }, { "8K", TRANSMISSION_MODE_8K },
    { "AUTO", TRANSMISSION_MODE_AUTO }, { "4K", TRANSMISSION_MODE_4K }, { "1K", TRANSMISSION_MODE_1K },
    { "16K", TRANSMISSION_MODE_16K }, { "32K", TRANSMISSION_MODE_32K } };
constexpr Word guardIntervals[] = { { "1/32", GUARD_INTERVAL_1_32 }, { "1/16", GUARD_INTERVAL_1_16 },
    { "1/8", GUARD_INTERVAL_1_8 }, { "1/4", GUARD_INTERVAL_1_4 }, { "AUTO", GUARD_INTERVAL_AUTO },
    { "1/128", GUARD_INTERVAL_1_128 }, { "19/128", GUARD_INTERVAL_19_128 }, { "19/256", GUARD_INTERVAL_19_256 } };
constexpr Word hierarchies[] = { { "NONE", HIERARCHY_NONE }, { "1", HIERARCHY_1 }, { "2", HIERARCHY_2 },
    { "4", HIERARCHY_4 }, { "AUTO", HIERARCHY_AUTO } };
constexpr Word inversions[] = { { "OFF", INVERSION_OFF }, { "ON", INVERSION_ON }, { "AUTO", INVERSION_AUTO } };
constexpr Word rollOffs[] = { { "35", ROLLOFF_35 }, { "20", ROLLOFF_20 }, { "25", ROLLOFF_25 },
    { "AUTO", ROLLOFF_AUTO } };

// Without words the value is a number.
constexpr struct {
    const char* name;
    uint32_t command;
    std::span<const Word> words = {};
} properties[] = { { "DELIVERY_SYSTEM", DTV_DELIVERY_SYSTEM, systems }, { "MODULATION", DTV_MODULATION, modulations },
    { "SYMBOL_RATE", DTV_SYMBOL_RATE }, { "INNER_FEC", DTV_INNER_FEC, codeRates }, { "BANDWIDTH_HZ", DTV_BANDWIDTH_HZ },
    { "CODE_RATE_HP", DTV_CODE_RATE_HP, codeRates }, { "CODE_RATE_LP", DTV_CODE_RATE_LP, codeRates },
    { "TRANSMISSION_MODE", DTV_TRANSMISSION_MODE, transmissionModes },
    { "GUARD_INTERVAL", DTV_GUARD_INTERVAL, guardIntervals }, { "HIERARCHY", DTV_HIERARCHY, hierarchies },
    { "INVERSION", DTV_INVERSION, inversions }, { "ROLLOFF", DTV_ROLLOFF, rollOffs }, { "STREAM_ID", DTV_STREAM_ID } };

// Names it doesn't know leave the entry as it was. A property given twice is stored twice, and
// `System` goes by the first.
void TakeLine(Transponder& transponder, const QString& name, const QString& value)
{
    if (name == u"FREQUENCY")
        transponder.Frequency = value.toUInt();
    if (name == u"POLARIZATION") // circular ones share the voltages
        transponder.IsHorizontal = value.startsWith('H') || value.startsWith('L');
    for (const auto& property : properties) {
        if (name != QLatin1String(property.name))
            continue;
        const auto word =
            std::ranges::find_if(property.words, [&](const Word& one) { return value == QLatin1String(one.text); });
        // A word missing from the list adds nothing; an unknown DELIVERY_SYSTEM thus costs the
        // whole entry later. SYMBOL_RATE = 6900000 has no list, so the number itself is stored,
        // and text that isn't a number becomes 0.
        if (word != property.words.end())
            transponder.Properties.push_back({ property.command, word->value });
        else if (property.words.empty())
            transponder.Properties.push_back({ property.command, value.toUInt() });
    }
}

} // namespace

uint32_t Transponder::System() const
{
    const auto found = std::ranges::find(Properties, uint32_t(DTV_DELIVERY_SYSTEM), &Property::Command);
    return found == Properties.end() ? uint32_t(SYS_UNDEFINED) : found->Value;
}

bool Transponder::IsSatellite() const { return System() == SYS_DVBS || System() == SYS_DVBS2; }

std::vector<Transponder> ReadTuningTable(const QString& file)
{
    constexpr int64_t longest = 1 << 20;
    std::vector<Transponder> table;
    // Without contents this is one blank line and so an empty table; callers can't tell that from
    // a file without entries.
    const auto bytes = ReadFile(file, longest);
    for (const QString& text : QString::fromUtf8(bytes.value_or(QByteArray())).split('\n')) {
        // All from the first # on is a remark. Trimming also removes the carriage return of CRLF
        // line ends.
        const QString line = text.section('#', 0, 0).trimmed();
        if (line.startsWith('[') && line.endsWith(']')) {
            const QString name = line.sliced(1, line.size() - 2);
            // [CHANNEL] is the plain heading and leaves the name empty; another text in the
            // brackets is kept as the name.
            table.push_back({ name == u"CHANNEL" ? QString() : name });
        } else if (!table.empty() && line.contains('=')) {
            // An entry exists here, so `back` is valid; lines before the first heading were
            // skipped. Only the first equals sign divides, later ones stay in the value.
            TakeLine(table.back(), line.section('=', 0, 0).trimmed(), line.section('=', 1).trimmed());
        }
    }
    // A frequency that isn't a number was read as 0, so its entry goes too.
    std::erase_if(table, [](const Transponder& one) { return !one.Frequency || one.System() == SYS_UNDEFINED; });
    return table;
}
