/*
 * Reads a DVD's tables through libdvdread and turns them into plain values that outlive the disc's
 * handle. ReadDvdContents opens the disc's main table, then that of each title set, and keeps them
 * open while it walks the list of titles, since an entry there merely points into its set. The
 * small functions above it decode the packed fields: times, languages, picture and sound
 * attributes. Without a main table the result is null, whereas a title set that can't be read
 * leaves default entries in its places.
 */
#include "platform/disc/DvdContents.h"

#include "platform/disc/Drives.h"
#include "platform/disc/DvdEncryption.h"
#include "platform/disc/DvdTables.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"

#include <dvdread/ifo_read.h>

#include <algorithm>
#include <cstdarg>

namespace {

struct Close {
    void operator()(dvd_reader_t* disc) const { DVDClose(disc); }
    void operator()(ifo_handle_t* tables) const { ifoClose(tables); }
};
using Tables = std::unique_ptr<ifo_handle_t, Close>;

// Each half of the byte is a decimal digit: 0x59 gives 5 * 10 + 9 = 59.
int FromBcd(uint8_t value) { return (value >> 4) * 10 + (value & 0x0F); }

Time TimeOf(const dvd_time_t& time)
{
    const Time seconds = FromBcd(time.hour) * 3600 + FromBcd(time.minute) * 60 + FromBcd(time.second);
    // The upper two bits of this byte tell the frame rate, the lower six count frames in BCD. 0x52
    // is rate 1 and 12 frames, so 12 / 25 = 0.48 seconds.
    const int frames = FromBcd(time.frame_u & 0x3F);
    const bool isPal = time.frame_u >> 6 == 1;
    return seconds * second + (isPal ? frames * second / 25 : frames * second * 1001 / 30000);
}

QString LanguageOf(uint16_t code)
{
    const char letters[] = { char(code >> 8), char(code & 0xFF) };
    // A field without a language may hold zero or other bytes that aren't letters, which gives an
    // empty string; 0x656E gives "en". The cast matters, as isalpha is undefined for negative
    // values.
    const bool isCode = std::isalpha(uint8_t(letters[0])) && std::isalpha(uint8_t(letters[1]));
    return isCode ? QString::fromLatin1(letters, 2).toLower() : QString();
}

DvdPicture PictureOf(const video_attr_t& about)
{
    DvdPicture picture;
    picture.IsMpeg1 = about.mpeg_version == 0;
    picture.IsPal = about.video_format == 1;
    picture.IsWide = about.display_aspect_ratio == 3;
    picture.Height = picture.IsPal ? 576 : 480;
    static constexpr int widths[] = { 720, 704, 352, 352 };
    picture.Width = widths[about.picture_size];
    // The smallest size has half the lines too: 352x288 for PAL, otherwise 352x240.
    if (about.picture_size == 3)
        picture.Height /= 2;
    return picture;
}

DvdSound SoundOf(const audio_attr_t& about)
{
    static constexpr int bits[] = { 16, 20, 24, 0 };
    DvdSound sound;
    sound.Format = DvdSound::Coding(about.audio_format);
    sound.Language = about.lang_type == 1 ? LanguageOf(about.lang_code) : QString();
    sound.Extension = about.code_extension;
    sound.Rate = about.sample_frequency == 1 ? 96000 : 48000;
    sound.Bits = sound.Format == DvdSound::Lpcm ? bits[about.quantization] : 0;
    // The disc stores one less than the number of channels, so 5 means six.
    sound.Channels = about.channels + 1;
    return sound;
}

// Only the first cell of an angle counts.
bool IsOtherAngle(const cell_playback_t& cell)
{
    // Angles play instead of one another. Were their cells added up, three angles of ten minutes
    // would count as thirty.
    return cell.block_type == BLOCK_TYPE_ANGLE_BLOCK && cell.block_mode != BLOCK_MODE_FIRST_CELL;
}

const pgc_t* ChainOf(const ifo_handle_t& set, int number)
{
    const pgcit_t* chains = set.vts_pgcit;
    // Chains are numbered from 1. Zero, a number beyond the table or a missing table gives null.
    return chains && number >= 1 && number <= chains->nr_of_pgci_srp ? chains->pgci_srp[number - 1].pgc : nullptr;
}

Time StartOfProgram(const pgc_t& chain, int program)
{
    if (!chain.program_map || !chain.cell_playback || program < 1 || program > chain.nr_of_programs)
        return 0;
    Time start = 0;
    // The map names the program's first cell, counted from 1. With a map of 1, 4, program 2 starts
    // after cells 1 to 3. The limit keeps a damaged map from leading past the last cell.
    const int firstCell = std::min<int>(chain.program_map[program - 1], chain.nr_of_cells + 1);
    for (int cell = 1; cell < firstCell; cell++) {
        if (!IsOtherAngle(chain.cell_playback[cell - 1]))
            start += TimeOf(chain.cell_playback[cell - 1].playback_time);
    }
    return start;
}

// The chain says which of the title set's streams the title has, and under which number each lies on the disc.
void AddStreams(DvdTitle& title, const vtsi_mat_t& about, const pgc_t& chain)
{
    // The chain's control words and the set's attributes have room for 8 sounds and 32
    // subpictures, whatever count the table claims.
    for (int i = 0; i < std::min<int>(about.nr_of_vts_audio_streams, 8); i++) {
        const uint16_t control = chain.audio_control[i];
        if (!(control & 0x8000))
            continue;
        title.Sounds.push_back(SoundOf(about.vts_audio_attr[i]));
        title.Sounds.back().Number = i;
        // The highest bit says that the title has the stream, bits 8 to 10 where it lies: 0x8100
        // is stream 1. Number stays the index in the table, so it may have gaps.
        title.Sounds.back().Stream = control >> 8 & 7;
    }
    for (int i = 0; i < std::min<int>(about.nr_of_vts_subp_streams, 32); i++) {
        const uint32_t control = chain.subp_control[i];
        const subp_attr_t& attributes = about.vts_subp_attr[i];
        // A wide picture has a stream number of its own: 0x80010203 means stream 1 if wide, else
        // 0. TitleOf must therefore set Picture before it calls AddStreams.
        if (control & 0x80000000)
            title.Subpictures.push_back({ int(title.Picture.IsWide ? control >> 16 : control >> 24) & 0x1F,
                attributes.type == 1 ? LanguageOf(attributes.lang_code) : QString(), attributes.code_extension });
    }
}

DvdTitle TitleOf(const ifo_handle_t& set, const title_info_t& entry)
{
    DvdTitle title;
    title.TitleSet = entry.title_set_nr;
    title.Angles = std::max<int>(entry.nr_of_angles, 1);
    title.Picture = PictureOf(set.vtsi_mat->vts_video_attr);
    const vts_ptt_srpt_t* parts = set.vts_ptt_srpt;
    if (!parts || entry.vts_ttn < 1 || entry.vts_ttn > parts->nr_of_srpts)
        return title;
    const ttu_t& unit = parts->title[entry.vts_ttn - 1];
    const int first = unit.nr_of_ptts ? unit.ptt[0].pgcn : 0;
    const pgc_t* chain = ChainOf(set, first);
    if (!chain)
        return title;
    title.Length = TimeOf(chain->playback_time);
    // Length covers the first chain alone, so a chapter in another chain is put at its end. It
    // still gets an entry, because DvdNavigator checks chapter numbers against the size of this
    // list.
    for (int i = 0; i < unit.nr_of_ptts; i++)
        title.Chapters.push_back(unit.ptt[i].pgcn == first ? StartOfProgram(*chain, unit.ptt[i].pgn) : title.Length);
    AddStreams(title, *set.vtsi_mat, *chain);
    return title;
}

// The kinds of menus that a person can call; each stands there once for each language.
unsigned KindsOf(const pgci_ut_t* menus)
{
    unsigned kinds = 0;
    for (int language = 0; menus && language < menus->nr_of_lus; language++) {
        const pgcit_t* chains = menus->lu[language].pgcit;
        for (int i = 0; chains && i < chains->nr_of_pgci_srp; i++) {
            if (const uint8_t entry = chains->pgci_srp[i].entry_id; entry & 0x80)
                kinds |= 1u << (entry & 0x0F);
        }
    }
    return kinds;
}

DvdMenuStreams MenuOf(
    const ifo_handle_t& tables, const video_attr_t& picture, int soundCount, const audio_attr_t& sound)
{
    return { PictureOf(picture), soundCount > 0 ? std::optional(SoundOf(sound)) : std::nullopt,
        KindsOf(tables.pgci_ut) };
}

bool HoldsPipe(const QString& place)
{
    // For a table file, its own folder is searched. Opening a pipe can block until somebody writes
    // to it, so ReadDvdContents doesn't open such a place at all.
    const bool isTable = ExtensionOfFile(place).compare(u".ifo", Qt::CaseInsensitive) == 0;
    for (const QString& folder : { isTable ? FolderOfFile(place) : place, FindIgnoringCase(place + "/VIDEO_TS") }) {
        if (std::ranges::any_of(ListFolder(folder), [](const FileEntry& file) { return IsPipe(file.Name); }))
            return true;
    }
    return IsPipe(place);
}

void BeSilent(void*, dvd_logger_level_t, const char*, va_list) { }

} // namespace

std::shared_ptr<const DvdContents> ReadDvdContents(const QString& place)
{
    const dvd_logger_cb silent { BeSilent };
    // Declared before the tables, so that it is closed after them.
    const std::unique_ptr<dvd_reader_t, Close> disc(
        HoldsPipe(place) ? nullptr : DVDOpen2(nullptr, &silent, NativeName(place).constData()));
    const Tables manager(disc && AreTablesWhole(disc.get()) ? ifoOpen(disc.get(), 0) : nullptr);
    if (!manager || !manager->tt_srpt || !manager->vmgi_mat)
        return nullptr;
    auto contents = std::make_shared<DvdContents>();
    const vmgi_mat_t& about = *manager->vmgi_mat;
    contents->Menus = { MenuOf(
        *manager, about.vmgm_video_attr, about.nr_of_vmgm_audio_streams, about.vmgm_audio_attr) };
    // A set bit forbids a region. If bits 16 to 23 are 0xFD, 0x02 remains allowed; of several, the
    // lowest bit is taken, and 1 if none is left.
    const unsigned allowed = ~about.vmg_category >> 16 & 0xFF;
    contents->Region = allowed ? int(allowed & -allowed) : 1;
    std::vector<Tables> sets;
    for (int number = 1; number <= about.vmg_nr_of_title_sets && number <= 99; number++) {
        // A set that fails to open is kept as null, so that set n stays at sets[n - 1] and its
        // menu at Menus[n].
        sets.emplace_back(ifoOpen(disc.get(), number));
        const vtsi_mat_t* set = sets.back() ? sets.back()->vtsi_mat : nullptr;
        contents->Menus.push_back(set
                ? MenuOf(*sets.back(), set->vtsm_video_attr, set->nr_of_vtsm_audio_streams, set->vtsm_audio_attr)
                : DvdMenuStreams());
    }
    for (int i = 0; i < manager->tt_srpt->nr_of_srpts; i++) {
        const title_info_t& entry = manager->tt_srpt->title[i];
        const size_t set = entry.title_set_nr;
        const bool isThere = set >= 1 && set <= sets.size() && sets[set - 1] && sets[set - 1]->vtsi_mat;
        // Title numbers are places in this list, so a title without its set still takes one.
        // Having no chapters, it is refused by DvdNavigator::PlayPart.
        contents->Titles.push_back(isThere ? TitleOf(*sets[set - 1], entry) : DvdTitle());
    }
    QByteArray id(16, '\0');
    if (DVDDiscID(disc.get(), reinterpret_cast<unsigned char*>(id.data())) == 0)
        contents->Id = id.toHex();
    // Among equally long titles the first wins, as in DvdNavigator::BeginWithFilm, so the set
    // tested is that of the title played as the film.
    if (const auto longest = std::ranges::max_element(contents->Titles, {}, &DvdTitle::Length);
        longest != contents->Titles.end())
        contents->IsEncrypted = IsEncrypted(disc.get(), longest->TitleSet);
    return contents;
}
