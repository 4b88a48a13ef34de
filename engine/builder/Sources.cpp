/*
 * Finds the filter that reads an item and puts it into the graph. ChooseSource gathers the facts
 * once, then goes from the special to the general: archives, slide shows, a person's own filters,
 * plug-in modules, the table of steps, parsers that the table lacks, and at last a plain file
 * reader. Apart from a module's source, filters are loaded through OpenSource, which takes them
 * out of the graph again on failure. A plain reader splits nothing, so splitters are offered to
 * the builder as candidates beforehand. The own parsers share one FileReader, which may end up as
 * the plain reader itself.
 */
#include "engine/builder/Sources.h"

#include "core/archives/ArchiveEntry.h"
#include "demux/Parsers.h"
#include "demux/splitter/MultiSplitter.h"
#include "engine/builder/PlugInSources.h"
#include "engine/builder/SeamlessReader.h"
#include "filterbase/BuiltInFilters.h"
#include "filterbase/PlugInModule.h"
#include "filterbase/ServerAnswer.h"
#include "platform/disc/DiscTrack.h"
#include "platform/filters/AddressReader.h"
#include "platform/filters/FileReader.h"
#include "platform/graph/Formats.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"
#include "platform/text/Log.h"
#include "sources/avi/AviUtilities.h"
#include "sources/midi/MIDISource.h"
#include "tags/Asf.h"

#include <sys/statfs.h>

#include <algorithm>
#include <chrono>

namespace {

using O = TGraphOptions;
using enum TContainerKind;

// ---- what is known of the item --------------------------------------------------------------------

// Windows Media is read by one of these.
enum TAsfReader { NoAsfReader, SystemAsfSource, SystemAsfReader, OwnAsfReader, OtherAsfReader };

// What the steps ask about an item, worked out once in the constructor, because some answers need
// a look into the file. Item and Options are references, so both must outlive the facts. Name may
// differ from Item.FileName: a mark is cut from it, and an address may be rewritten.
struct TFacts {
    TFacts(const TGraphItem& item, const O& options);

    bool Is(TContainerKind kind) const { return KindOf(Item.Container) == kind; }
    // An unrecognised container passes too, so a splitter still gets its try at a file whose kind
    // couldn't be told.
    bool MayBe(TContainerKind kind) const { return Is(kind) || Is(Unknown); }
    bool Has(const char* text) const { return Name.contains(QLatin1String(text), Qt::CaseInsensitive); }
    // Compares the whole extension with its dot, whatever the case: "a.Jpg" fits ".JPG", but
    // "a.jpeg" needs an entry of its own.
    bool Ends(std::initializer_list<const char*> extensions) const
    {
        return std::any_of(extensions.begin(), extensions.end(),
            [&](const char* one) { return Extension.compare(QLatin1String(one), Qt::CaseInsensitive) == 0; });
    }
    bool IsOnWeb() const { return Name.startsWith(u"http://", Qt::CaseInsensitive); } // "https" is the machine's
    bool IsCDTrack() const { return Ends({ ".CDA" }) || Name.startsWith(u"cda://", Qt::CaseInsensitive); }

    const TGraphItem& Item;
    const O& Options;
    QString Name, Extension;
    bool IsFile = false;
    bool IsReadable = false; // and may be looked into: what is read of a pipe would be lost
    int AviSplitter = -1;    // the choice for a file in its state; -1: it is no AVI
    TAsfReader AsfReader = NoAsfReader;

private:
    bool IsWindowsMedia() const;
    TAsfReader ChooseAsfReader() const;
};

TFacts::TFacts(const TGraphItem& item, const O& options)
    : Item(item)
    , Options(options)
    , Name(item.FileName)
{
    constexpr QLatin1String mark("&MSWMExt=.asf"); // some pages put it behind an address
    // Noted before the mark is cut off, since afterwards nothing in Name tells of it. The cut in
    // turn must come before Extension is taken, or "a.wmv&MSWMExt=.asf" would count as ".asf"
    // instead of ".wmv".
    const bool isMarked = Name.contains(mark);
    Name.remove(mark);
    Extension = ExtensionOfFile(Name);
    // A folder, or a name without an entry, counts as neither file nor readable. An entry of size
    // 0 is a file, but its content isn't looked at.
    if (const auto entry = LookAt(Name); entry && !entry->IsFolder) {
        IsFile = true;
        IsReadable = entry->Size > 0;
    }
    // A known container other than AVI keeps -1, and OfferAviSplitters then offers nothing. The
    // index is checked for readable files only; a damaged one takes its choice from
    // AVISplitterFix.
    if (MayBe(Avi))
        AviSplitter = IsReadable && CheckAVIIndex(Name) == DamagedAvi ? options.AVISplitterFix : options.AVISplitter;
    if (isMarked || IsWindowsMedia())
        AsfReader = ChooseAsfReader();
    // Where a broadcast breaks off, only the own reader goes on. It leaves recordings to the machine's.
    if ((AsfReader == SystemAsfSource || AsfReader == SystemAsfReader)
        && Name.startsWith(u"mms://", Qt::CaseInsensitive)) {
        Name.replace(0, 3, "mmsh");
        AsfReader = OwnAsfReader;
    }
}

bool TFacts::IsWindowsMedia() const
{
    const QString place = Name.section('?', 0, 0);
    const QString extension = ExtensionOfFile(place).toUpper();
    return Is(Asf) || Item.IsAsfStream || Has("?MSWMEXT") || place.contains(u"mms://", Qt::CaseInsensitive)
        || place.contains(u"mmst://", Qt::CaseInsensitive)
        || QStringList { ".ASF", ".WMA", ".WMV", ".ASX" }.contains(extension);
}

// Turns a numeric option into a reader, with one option for files and another for addresses.
// Choices 0 and 2 both stand for SystemAsfSource in the table, but for a file 0 lets ProbeAsfFile
// decide, while 2 is taken as it is.
TAsfReader TFacts::ChooseAsfReader() const
{
    // The first choice for files is made by their index.
    constexpr TAsfReader choices[] = { SystemAsfSource, SystemAsfReader, SystemAsfSource, OwnAsfReader,
        OtherAsfReader };
    const int choice = IsFile ? Options.ASFFileReaderMode : Options.ASFURLReaderMode;
    // A server that sends it in chunks is understood by the own reader alone, unless the address says "mms".
    if (!IsFile && Item.IsAsfStream && choice < 3)
        return OwnAsfReader;
    // A number outside the table gives no reader. Then none of the steps that depend on AsfReader
    // suits, and the item goes on to the later ones.
    if (choice < 0 || size_t(choice) >= std::size(choices))
        return NoAsfReader;
    // Only a file with choice 0 gets past this line. For an address, 0 is looked up like the other
    // numbers.
    if (!IsFile || choice > 0)
        return choices[choice];
    // A file that may not be looked into counts as 0, and so falls to SystemAsfSource like any
    // answer other than 1 and 2.
    switch (IsReadable ? ProbeAsfFile(Name) : 0) {
    case 1:
        return OwnAsfReader;
    case 2:
        return SystemAsfReader;
    default:
        return SystemAsfSource;
    }
}

// ---- the steps ------------------------------------------------------------------------------------

enum TOrigin {
    // Made by CreateBuiltInFilter, so its class id must have been registered before.
    Own,
    Module, // of another platform: nobody has it here, but settings from there may name it, and the report then does
    System,
    Seamless, // the player's own splitter over several files
};

// One row in the order of attempts. Suits is a plain function pointer, so a lambda in the table
// can't capture anything: what it needs must be in TFacts. ClassID is also what MayTry is asked
// about, and tells the last loop of ChooseSource which parsers already have a row.
struct TStep {
    const char* Name; // under which it joins the graph
    TOrigin Origin;
    Guid ClassID;
    bool (*Suits)(const TFacts&);
    bool IsLast = false;
};

bool Always(const TFacts&) { return true; }
template <auto option> bool If(const TFacts& facts) { return facts.Options.*option; }
// Makes a predicate from an option named at compile time: Chosen<&O::ExtFLVSplitter, 0> suits
// while that option holds 0. It looks at nothing else, so such a step is tried on any item that
// gets this far.
template <auto option, int choice> bool Chosen(const TFacts& facts) { return facts.Options.*option == choice; }
// AsfReader holds one value, so at most one of the steps made with this suits an item.
template <TAsfReader reader> bool ReadsAsf(const TFacts& facts) { return facts.AsfReader == reader; }

constexpr Guid noClass {};
constexpr Guid asfReader = "{187463A0-5BB7-11D3-ACBE-0080C75E246E}"_guid;
constexpr Guid asfSource = "{6B6D0800-9ADA-11D0-A520-00A0D10129C0}"_guid;
constexpr Guid mediaSplitter = "{55DA30FC-F16B-49FC-BAA5-AE59FC65F82D}"_guid;

// Wants a recognised container: unlike in MayBe, Unknown isn't enough. Transport and program
// streams have an option each, so for them the container code itself is compared instead of its
// kind.
bool SuitsMediaSplitter(const TFacts& facts)
{
    const O& options = facts.Options;
    return (options.QuorilMKV && facts.Is(Matroska)) || (options.QuorilAVI && facts.Is(Avi))
        || (options.QuorilMP4 && facts.Is(Mp4)) || (options.QuorilOGG && facts.Is(Ogg))
        || (options.QuorilTS && facts.Item.Container == TContainerCode::TransportStream)
        || (options.QuorilPS
            && (facts.Item.Container == TContainerCode::ProgramStream
                || facts.Item.Container == TContainerCode::SystemStream));
}

// Stands outside the table because it is tried before a person's own filters and the plug-in
// modules, while the table comes after them.
constexpr TStep slideShow { "Image Slide Source", Own, CLSID_VideoSource,
    [](const TFacts& facts) {
        return facts.Options.VisOnImagePlay && facts.Ends({ ".JPG", ".JPEG", ".BMP", ".PNG", ".GIF" });
    } };

// Used for names inside an archive and nowhere else. With UseArchiveSource off such an item gets
// no reader, as ChooseSource returns right after this step.
constexpr TStep archiveSource { "VTL Archive Source", Own, CLSID_ArchiveFileReader, If<&O::UseArchiveSource> };

// In this order. The cheap question comes first in each.
// clang-format off
const TStep steps[] = {
    { "VTL Shoucast Source",       Own, CLSID_ShoutcastSource, [](const TFacts& f) { return f.Options.UseShoutcast && !f.IsFile && f.IsOnWeb(); } },
    { "VTL NSV Source",            Own, CLSID_NsvParser,       If<&O::UseNSVSource> },
    { "VTL AMR Source",            Own, CLSID_AmrParser,       Always },
    { "VTL RA Source",             Own, CLSID_RealAudioParser, Always },
    { "VTL Streamming Reader",     Own, CLSID_URLFileReader,   [](const TFacts& f) { return f.Has("vtl1://") || f.Has("vtl2://"); }, true },
    { "",                          Seamless, noClass,          [](const TFacts& f) { return f.IsReadable; } },
    { "Quoril Media Splitter",     System, mediaSplitter,      SuitsMediaSplitter },
    { "VTL Audio CD Reader",       Own, CLSID_CDDAReader,      [](const TFacts& f) { return f.Options.UseCDReader && f.IsCDTrack(); } },
    { "VTL Streamming AAC Reader", Own, CLSID_AacParser,       [](const TFacts& f) { return f.Item.IsRadio && f.Item.IsEndless; } },

    { "VTL RealMedia Reader",    Own,    CLSID_RealMediaParser, [](const TFacts& f) { return f.Options.ExtRMSplitter == 0 && f.MayBe(RealMedia); } },
    { "Morvin RealMedia Source", Module, noClass,               [](const TFacts& f) { return f.Options.ExtRMSplitter == 1 && f.MayBe(RealMedia); } },
    { "VTL Matroska Reader",     Own,    CLSID_MatroskaParser,  [](const TFacts& f) { return f.Options.ExtMKVSplitter == 0 && f.MayBe(Matroska); } },
    { "Morvin Matroska Source",  Module, noClass,               [](const TFacts& f) { return f.Options.ExtMKVSplitter == 1 && f.MayBe(Matroska); } },
    { "VTL OGG Source(BASS)",    Own,    CLSID_OggSource,       [](const TFacts& f) { return f.Options.UseOGGSource && f.IsFile && f.Ends({ ".OGG" }) && !HasOggVideo(f.Name); } },
    { "VTL OGG/OGM Reader",      Own,    CLSID_OggParser,       [](const TFacts& f) { return f.Options.ExtOGGSplitter == 0 && f.MayBe(Ogg); } },
    { "Morvin OGG/OGM Source",   Module, noClass,               [](const TFacts& f) { return f.Options.ExtOGGSplitter == 1 && f.MayBe(Ogg); } },

    { "VTL ASF Splitter",      Own,    CLSID_ASFSplitter, ReadsAsf<OtherAsfReader> },
    { "VTL ASF Reader/Source", Own,    CLSID_AsfParser, ReadsAsf<OwnAsfReader> },
    { "WM ASF Reader",         System, asfReader,       ReadsAsf<SystemAsfReader> },
    { "Windows Media Source",  System, asfSource,       [](const TFacts& f) { return f.AsfReader != NoAsfReader; } },

    { "VTL HTTP Reader",           Own, CLSID_URLFileReader,  [](const TFacts& f) { return f.IsOnWeb() && !f.Item.IsAviStream; }, true },
    { "VTL AVI Source Filter",     Own, CLSID_AVIMediaSource, [](const TFacts& f) { return f.Item.IsAviStream; } },
    { "VTL HTTP Reader",           Own, CLSID_URLFileReader,  [](const TFacts& f) { return f.Item.IsAviStream && f.IsOnWeb(); }, true },
    { "VTL AMV Reader",            Own, CLSID_AmvParser,      [](const TFacts& f) { return f.Is(Amv); } },
    { "VTL AVI Source Filter",     Own, CLSID_AVIMediaSource, [](const TFacts& f) { return f.AviSplitter == 2; } },
    { "VTL AVI Reader",            Own, CLSID_AviParser,      [](const TFacts& f) { return f.AviSplitter == 3; } },
    { "VTL CD-Image CDXA Reader",  Own, CLSID_ISOCDXAReader,  [](const TFacts& f) { return f.Options.UseCDImageReader && f.Options.UseCDXAReader && f.IsReadable && (f.Is(Unknown) || f.Is(Mpeg)); } },
    { "VTL CD-Image Reader",       Own, CLSID_ISOFileReader,  [](const TFacts& f) { return f.Options.UseCDImageReader && f.IsReadable && (f.Is(Unknown) || f.Is(Mpeg)); } }, // a film near its start looks like MPEG
    { "VTL CDXA Reader",           Own, CLSID_CDXAReader,     [](const TFacts& f) { return f.Options.UseCDXAReader && (f.IsReadable || IsDiscTrack(f.Name)); } },
    { "VTL VTS Reader",            Own, CLSID_VTSReader,      [](const TFacts& f) { return f.Options.UseVTSReader && f.IsFile && f.Ends({ ".IFO" }); } },
    { "VTL FLC/FLI Source",        Own, CLSID_FLCSource,      [](const TFacts& f) { return f.Options.UseFLCSource && f.IsFile; } },
    { "VTL AC3/DTS Source",        Own, CLSID_AC3DTSSource,   [](const TFacts& f) { return f.Options.UseDTSAC3Source && f.IsFile; } },
    { "VTL Wave AC3/DTS Source",   Own, CLSID_WavAC3DTSSource, [](const TFacts& f) { return f.Options.UseDTSAC3Source && f.IsFile; } },

    { "VTL MP3 Source(BASS)", Own,    CLSID_MP3Source,       [](const TFacts& f) { return f.Options.ExtMP3Splitter == 0 && f.IsFile && f.Ends({ ".MP3" }); } },
    { "VTL MP3 Source",       Own,    CLSID_MpegAudioParser, [](const TFacts& f) { return f.Options.ExtMP3Splitter == 1 && f.IsFile && f.Ends({ ".MP3" }); } },
    { "Morvin MP3 Source",    Module, noClass,               [](const TFacts& f) { return f.Options.ExtMP3Splitter == 2 && f.IsFile && f.Ends({ ".MP3" }); } },
    { "VTL AAC Source",       Own,    CLSID_AacParser,       [](const TFacts& f) { return f.Options.ExtAACSplitter == 0 && f.IsFile && f.Ends({ ".AAC" }); } },
    { "Morvin AAC Source",    Module, noClass,               [](const TFacts& f) { return f.Options.ExtAACSplitter == 1 && f.IsFile && f.Ends({ ".AAC" }); } },
    { "VTL FLV Source",       Own,    CLSID_FlvParser,       Chosen<&O::ExtFLVSplitter, 0> },
    { "Morvin FLV Source",    Module, noClass,               Chosen<&O::ExtFLVSplitter, 1> },
    { "VTL MOV/MP4 Source",   Own,    CLSID_Mp4Parser,       [](const TFacts& f) { return f.Options.MPEG4Splitter == 0 && f.IsFile; } },
    { "Morvin MP4 Source",    Module, noClass,               [](const TFacts& f) { return f.Options.MPEG4Splitter == 1 && f.IsFile; } },
    { "QuickTime Source",     Module, noClass,               [](const TFacts& f) { return f.Options.MPEG4Splitter == 2 && f.IsFile && f.Is(Mp4); } },
    { "Morvin DSM Source",    Module, noClass,               If<&O::UseDSMSource> },

    { "VTL Module Audio Source Filter", Own, CLSID_MODSource,      [](const TFacts& f) { return f.Options.UseMODSource && f.Ends({ ".MO3", ".IT", ".XM", ".S3M", ".MTM", ".MOD", ".UMX", ".ZIP", ".RAR" }); } },
    { "VTL MIDI Source",                Own, CLSID_MIDISource,     [](const TFacts& f) { return f.IsFile && f.Ends({ ".MID", ".MIDI", ".KAR", ".RMI" }); } },
    { "VTL FLAC Source(BASS)",          Own, CLSID_FlacSource,     [](const TFacts& f) { return f.Options.UseFLACSource && f.Ends({ ".FLAC", ".FLA" }); } },
    { "VTL MPC Source(BASS)",           Own, CLSID_MusepackSource, [](const TFacts& f) { return f.Options.UseMPCSource && f.Ends({ ".MPC", ".MP+", ".MPP" }); } },
    { "VTL APE Source(BASS)",           Own, CLSID_MonkeySource,   [](const TFacts& f) { return f.Options.UseMonkeySource && f.Ends({ ".APE", ".APL" }); } },
    { "VTL TTA Source(BASS)",           Own, CLSID_TtaSource,      [](const TFacts& f) { return f.Options.UseTTASource && f.Ends({ ".TTA" }); } },
    { "VTL ALAC Source(BASS)",          Own, CLSID_AlacSource,     [](const TFacts& f) { return f.Options.UseALACSource && f.Ends({ ".ALAC", ".ALS", ".M4A" }); } },
    { "VTL WavPack Source(BASS)",       Own, CLSID_WavPackSource,  [](const TFacts& f) { return f.Options.UseWVSource && f.Ends({ ".WV" }); } },

    { "Morvin RadGt Source", Module, noClass,                 [](const TFacts& f) { return f.Is(Unknown) && f.Options.UseRagdtSource; } },
    { "Morvin Roq Source",   Module, noClass,                 [](const TFacts& f) { return f.Is(Unknown) && f.Options.UseRoqSource; } },
    { "Morvin Nut Source",   Module, noClass,                 [](const TFacts& f) { return f.Is(Unknown) && f.Options.UseNutSource; } },
    { "Morvin Dirac Source", Module, noClass,                 [](const TFacts& f) { return f.Is(Unknown) && f.Options.UseDiracSource; } },
    { "VTL Image Source",    Own,    CLSID_ImageSource,       [](const TFacts& f) { return f.Is(Unknown) && f.IsFile && f.Options.UseImageSource && f.Ends({ ".BMP", ".GIF", ".JPEG", ".JPG", ".PNG" }); } },

    { "VTL AAC Streaming Reader",     Own, CLSID_AacParser,       [](const TFacts& f) { return f.Item.IsEndless && !f.Item.IsRadio; } },
    { "VTL MP3 Streaming Reader",     Own, CLSID_MpegAudioParser, [](const TFacts& f) { return f.Item.IsEndless; } },
    { "VTL OGG/OGM Streaming Reader", Own, CLSID_OggParser,       [](const TFacts& f) { return f.Item.IsEndless; } },
};
// clang-format on

// ---- trying them ----------------------------------------------------------------------------------

std::shared_ptr<Filter> Make(const TStep& step, const TFilterContext& context)
{
    // Module and Seamless give null. OpenSource notes a name as tried before it looks at the
    // filter, so a Module step is noted although nothing can be made for it.
    return step.Origin == Own   ? CreateBuiltInFilter({ step.ClassID, context })
        : step.Origin == System ? FilterTable::Machine().Create(step.ClassID)
                                : nullptr;
}

// Goes through the person's filters in the order of their list, and the first that loads the file
// wins. Those of another LoadType, or that don't read this extension, are passed over without
// being created.
TSource OpenByPersonsFilter(
    FilterGraph& graph, TCustomGraphBuilder& builder, const TFacts& facts, const std::vector<TUserFilter>& filters)
{
    for (const TUserFilter& filter : filters) {
        if (filter.LoadType != TUserFilter::Source || !filter.Reads(facts.Extension))
            continue;
        const auto reader = filter.Candidate()->CreateFilter(builder.Context);
        // Kept to the end of the round, so it spans the loading of the file. A filter without a
        // path gets none.
        const auto trial = filter.path.isEmpty() ? nullptr : std::make_unique<TPlugInTrial>(filter.path);
        TSource source = OpenSource(graph, builder, reader, filter.name, facts.Name);
        if (source.Reader)
            return source;
    }
    return {};
}

// ---- splitters for what a reader delivers ---------------------------------------------------------

constexpr Guid aviSplitter = "{1B544C20-FD0B-11CE-8C63-00AA0044B51E}"_guid;
constexpr Guid aviModule = "{9736D831-9D6C-4E72-B6E7-560EF9181001}"_guid;
constexpr Guid waveParser = "{D51BD5A1-7548-11CF-A520-0080C77EF58A}"_guid;

// Offered at MeritLow for streams that a reader leaves unsplit. A row without a Choice is always
// offered. One with a Choice steps aside when the option equals ForMachine: with MPEG4Splitter at
// 3 the MP4 row is left out, with any other value it is there.
constexpr struct {
    Guid ClassID;
    const char* Name;
    // The choice that asks for the machine's splitter, which has no more merit than a spare and would never be tried.
    TOption<int> O::*Choice = nullptr;
    int ForMachine = 0;
} spareSplitters[] = {
    { CLSID_AsfParser, "VTL ASF Splitter(low merit)" },
    { CLSID_Mp4Parser, "VTL MP4/MOV Splitter(low merit)", &O::MPEG4Splitter, 3 },
    { CLSID_OggParser, "VTL OGG/OGM Splitter(low merit)", &O::ExtOGGSplitter, 2 },
    { CLSID_MatroskaParser, "VTL MKV Splitter(low merit)", &O::ExtMKVSplitter, 1 },
    { CLSID_RealMediaParser, "VTL Real Splitter(low merit)", &O::ExtRMSplitter, 1 },
    { CLSID_MpegAudioParser, "VTL MP3 Splitter(low merit)" },
    { CLSID_AacParser, "VTL AAC Splitter(low merit)" },
};

// Orders the AVI splitters by merit. A negative choice offers none, and 1 offers the module alone.
// For 2 and 3, which have steps of their own in the table, the module is the only candidate. Any
// other choice, such as 0, offers three: the registered splitter at MeritTop(0), the old one 1
// below it and the module 2 below.
void OfferAviSplitters(TCustomGraphBuilder& builder, int choice)
{
    constexpr int module = 1, ownSource = 2, ownReader = 3;
    constexpr int64_t nearTop = MeritTop(0) - 1; // above all that others register
    const auto offer = [&](const char* name, const Guid& classId, int64_t merit) {
        builder.AddCandidate(std::make_unique<TModuleGraphFilter>(
            classId, merit, name, std::vector<TypePair> { { MEDIATYPE_Stream, MEDIASUBTYPE_Avi } }));
    };
    if (choice < 0)
        return;
    if (choice == module) {
        offer("Morvin AVI Splitter", aviModule, MeritTop(0));
        return;
    }
    if (choice != ownSource && choice != ownReader) {
        builder.AddCandidate(std::make_unique<TRegisteredGraphFilter>(aviSplitter, MeritTop(0)));
        offer("Old AVI Splitter", aviSplitter, nearTop);
    }
    offer("Morvin AVI Splitter", aviModule, nearTop - 1);
}

// Makes and connects nothing: the builder just receives candidates, which it can use on a reader's
// output of major type MEDIATYPE_Stream.
void OfferSplitters(TCustomGraphBuilder& builder, const TFacts& facts)
{
    const auto offer = [&](const Guid& classId, const char* name, int64_t merit, const Guid& subtype) {
        builder.AddCandidate(std::make_unique<TBuiltInGraphFilter>(
            classId, merit, name, std::vector<TypePair> { { MEDIATYPE_Stream, subtype } }));
    };
    const bool isCDTrack = facts.Options.UseCDReader && facts.IsCDTrack();
    if (isCDTrack)
        builder.AddCandidate(std::make_unique<TRegisteredGraphFilter>(waveParser, MeritTop(5)));
    // Meant for wave streams. On a CD track it gets MeritTop(7), beside the machine's wave parser
    // with MeritTop(5); elsewhere it has MERIT_PREFERRED.
    if (facts.Options.UseDTSAC3Source)
        offer(CLSID_WavAC3DTSSource, "VTL Wave AC3/DTS Parser", isCDTrack ? MeritTop(7) : MeritToInt64(MERIT_PREFERRED),
            MEDIASUBTYPE_WAVE);
    for (const auto& spare : spareSplitters) {
        // The test for null must come first, since a null member pointer can't be applied to the
        // options.
        if (!spare.Choice || facts.Options.*spare.Choice != spare.ForMachine)
            offer(spare.ClassID, spare.Name, MeritLow, GUID_NULL);
    }
    OfferAviSplitters(builder, facts.AviSplitter);
}

// ---- readers of plain files -----------------------------------------------------------------------

// In MiB, by where the file lies.
int CacheFor(const TFacts& facts)
{
    constexpr int64_t discs[] = { 0x9660, 0x15013346 };                            // ISO 9660, UDF
    constexpr int64_t networks[] = { 0x6969, 0xFE534D42, 0xFF534D42, 0x65735546 }; // NFS, SMB, CIFS, FUSE
    const O& options = facts.Options;
    // With no cache wanted for any place, the file system needn't be asked.
    if (!options.UseCacheCDFile && !options.UseCacheNetFile && !options.UseCacheNorFile)
        return 0;
    struct statfs place { };
    // Where f_type is a signed 32-bit number, 0xFF534D42 would turn negative and miss its entry in
    // the 64-bit table; the cast keeps it positive. If the call fails, the type is 0, which stands
    // in neither list, so only UseCacheNorFile can still bring a cache.
    const int64_t type = ::statfs(NativeName(facts.Name).constData(), &place) == 0 ? uint32_t(place.f_type) : 0;
    const auto isOn = [&](const auto& types) {
        return std::find(std::begin(types), std::end(types), type) != std::end(types);
    };
    // UseCacheNorFile covers every place, discs and networks included. The other two count only
    // where their list matches.
    const bool isUsed = options.UseCacheNorFile || (options.UseCacheCDFile && isOn(discs))
        || (options.UseCacheNetFile && isOn(networks));
    // Divides whole numbers: 33 gives 16, and 1 gives 0, which means no cache and no "[Cached]" in
    // the name.
    return isUsed ? options.UseCacheSize / 2 : 0;
}

TSource OwnFileSource(FilterGraph& graph, TCustomGraphBuilder& builder, const TFacts& facts)
{
    const int cache = CacheFor(facts);
    const QString name = (cache ? "[Cached] " : "") + ("VTL Async Reader(" + NameInFolder(facts.Name) + ')');
    TSource source = OpenSource(graph, builder,
        CreateBuiltInFilter({ CLSID_AsyncFileReader, builder.Context, false, cache }), name, facts.Name);
    // Set whether or not the file has opened, so a failed result carries it as well.
    source.IsLast = true;
    return source;
}

// `file`: the machine's reader, with which the own parsers may have opened it already.
TSource FileSource(
    FilterGraph& graph, TCustomGraphBuilder& builder, const TFacts& facts, const std::shared_ptr<FileReader>& file)
{
    // A ShiftedMp4 goes to the own reader first, whatever the option says. In all other cases
    // without the option, the own reader is the spare for the machine's.
    const bool prefersOwn = facts.Options.UseVTLAsyncFilter || facts.Item.Container == TContainerCode::ShiftedMp4;
    if (prefersOwn) {
        if (TSource own = OwnFileSource(graph, builder, facts); own.Reader)
            return own;
    }
    // If a parser got as far as opening the file through the shared reader, that reader bears its
    // name and joins the graph itself. Otherwise SystemSource makes a new one.
    TSource system = file->FileName() == facts.Name
        ? OpenSource(graph, builder, file, NameInFolder(facts.Name), facts.Name)
        : SystemSource(graph, builder, facts.Name);
    system.IsLast = true;
    // With prefersOwn the own reader has already failed above, and isn't tried a second time.
    if (system.Reader || prefersOwn)
        return system;
    TSource own = OwnFileSource(graph, builder, facts);
    // When both fail, the caller gets the outcome of the machine's reader.
    return own.Reader ? own : system;
}

} // namespace

// Opens the file with a splitter of its own, outside any graph, and judges by the first type of
// the first output. As this reads the file, the step that uses it asks for the option and the
// extension first.
bool HasOggVideo(const QString& fileName)
{
    TMultiSplitter splitter(CLSID_OggParser);
    if (splitter.Load(fileName) != S_OK)
        return !splitter.HandedOver().isEmpty(); // it may have
    return OutputsOf(splitter).front()->Types().front().major == MEDIATYPE_Video;
}

// Adds the filter, has it load the file, and removes it again if that fails. Reader is set on
// success alone, so that is what callers test. With a null filter or a failed Add, the outcome
// stays as TSource sets it by default.
TSource OpenSource(FilterGraph& graph, TCustomGraphBuilder& builder, const std::shared_ptr<Filter>& filter,
    const QString& name, const QString& fileName)
{
    builder.NoteTried(name);
    TSource source;
    if (!filter || Failed(graph.Add(filter, name)))
        return source;
    try {
        // A filter without this interface can't be told which file to read, so it counts as
        // failed.
        const auto loader = Query<IFileSourceFilter>(filter);
        source.Outcome = loader ? loader->Load(fileName) : E_NOINTERFACE;
    } catch (...) { // others' filters may throw anything
        Log("A source gave up with an exception: ", name);
        source.Outcome = E_FAIL;
    }
    builder.NoteOpened(*filter, source.Outcome == S_OK);
    // Only S_OK counts. Another success code, such as S_FALSE, which Failed would let pass, takes
    // the filter out of the graph too.
    if (source.Outcome == S_OK)
        source.Reader = filter;
    else
        (void)graph.Remove(filter);
    return source;
}

TSource SystemSource(FilterGraph& graph, TCustomGraphBuilder& builder, const QString& fileName)
{
    const Guid& reader = IsWebAddress(fileName) ? CLSID_URLReader : CLSID_AsyncReader;
    const auto& server = builder.Context.Server;
    // If the server has led this very address elsewhere, the reader gets the place it led to. The
    // filter's name is still made from the address that was asked for.
    const QString& place = server && server->LedFrom == fileName ? server->Url : fileName;
    TSource source = OpenSource(graph, builder, FilterTable::Machine().Create(reader), NameInFolder(fileName), place);
    source.IsLast = true;
    return source;
}

TSource ChooseSource(FilterGraph& graph, TCustomGraphBuilder& builder, const TGraphItem& item,
    const TGraphOptions& options, const std::vector<TUserFilter>& filters)
{
    constexpr auto patience = std::chrono::seconds(30);
    // Started before TFacts looks at the item, so the time spent there counts against the patience
    // too.
    const auto began = std::chrono::steady_clock::now();
    const TFacts facts(item, options);
    // Shared by the splitters tried below and handed to FileSource at the end.
    const auto file = std::make_shared<FileReader>();
    const auto attempt = [&](const TStep& step) {
        // MayTry comes first, so a filter that the builder rules out costs no call of Suits, which
        // may have to open the file.
        if (!builder.MayTry(step.ClassID) || !step.Suits(facts))
            return TSource();
        if (step.Origin == Seamless)
            return TrySeamlessReader(graph, builder, item);
        const auto filter = Make(step, builder.Context);
        // Query gives null for other kinds of filters, and those load the file in their own way.
        // The reader must be set before OpenSource, which calls Load.
        if (const auto splitter = Query<TMultiSplitter>(filter))
            splitter->UseReader(file);
        TSource source = OpenSource(graph, builder, filter, step.Name, facts.Name);
        source.IsLast = step.IsLast;
        return source;
    };
    // Nothing else is tried for a name inside an archive: the result is returned even without a
    // reader.
    if (IsInArchive(facts.Name)) {
        TSource source = attempt(archiveSource);
        source.IsLast = true;
        OfferSplitters(builder, facts);
        return source;
    }
    TSource source = attempt(slideShow);
    if (builder.Context.Stop.stop_requested()) // a photo that wasn't read whole may still be a good one
        return { nullptr, E_ABORT, true };
    if (!source.Reader)
        source = OpenByPersonsFilter(graph, builder, facts, filters);
    if (!source.Reader)
        source = TryServedFile(graph, builder, facts.Name);
    // The first step that opens the file ends the search, so the order of the table is the order
    // of preference. For example, "Windows Media Source" stands behind the steps for a certain
    // AsfReader and catches what they couldn't open. Each attempt overwrites source, so Outcome
    // always belongs to the latest one.
    for (const TStep& step : steps) {
        if (source.Reader || source.Outcome == E_NO_INSTRUMENTS)
            break;
        source = attempt(step);
    }
    for (const TParserKind& parser : AllParsers()) {
        if (source.Reader)
            break;
        // Parsers with a row in the table are left out, whether or not that row suited: otherwise
        // one that an option has turned off would be tried here after all. With ExtFLVSplitter at
        // 1, the FLV parser stays untried.
        if (!parser.Traits.NeedsReader && !std::ranges::count(steps, parser.ClassId, &TStep::ClassID))
            source = attempt({ parser.Name, Own, parser.ClassId, Always });
    }
    // A server that has kept several readers waiting isn't asked once more.
    if (!source.Reader && IsWebAddress(facts.Name) && std::chrono::steady_clock::now() - began > patience)
        return { nullptr, VFW_E_TIMEOUT, true };
    if (source.Outcome == E_NO_INSTRUMENTS)
        return { nullptr, E_NO_INSTRUMENTS, true };
    // Done whether or not a step has opened the file. If none has, FileSource brings in a reader
    // that doesn't split, and the builder needs these candidates to go on from there.
    OfferSplitters(builder, facts);
    return source.Reader ? source : FileSource(graph, builder, facts, file);
}
