/*
 * Opens DVDs from a file name, a title address, a drive or no name at all, and tells what the open
 * disc is playing. The ways in differ in how they find the place of the disc, and then meet in
 * BuildDvd, which builds the graph, sets languages and captions, and gives the job a transport
 * that counts time by titles. FindDvd later gets the navigator back out of the player's graph.
 */
#include "engine/discs/DvdOpening.h"

#include "codecs/captions/ClosedCaptionSink.h"
#include "engine/OpenJob.h"
#include "engine/Playback.h"
#include "engine/builder/DVDGraphBuilder.h"
#include "engine/discs/DvdOptions.h"
#include "filterbase/graph/GraphTools.h"
#include "platform/disc/Drives.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"

namespace {

// A disc counts its time by titles, and a menu has none.
class TDvdTransport : public ITransport {
public:
    explicit TDvdTransport(std::shared_ptr<DvdNavigator> disc)
        : disc(std::move(disc))
    {
    }

    // The disc leaps a moment later. What counts from here, such as a key that is held, counts from where it leads.
    Time Position() const override
    {
        // Until the graph has settled, the place that was asked for is reported, or a second step
        // of a held key would count from the old one. Settle(0) looks without waiting. The field
        // is mutable because this reading clears it.
        if (sought && disc->Graph() && disc->Graph()->Settle(0))
            sought.reset();
        return sought.value_or(disc->Place().Position);
    }
    Time Duration() const override
    {
        const DvdPlace place = disc->Place();
        const auto& titles = disc->Contents().Titles;
        const size_t number = size_t(place.TitleNumber);
        // Titles count from 1 and the list from 0: title 3 is titles[2]. The range is checked
        // before the list is read, and 0 makes CanSeek false.
        return place.Domain == DvdPlace::Title && number >= 1 && number <= titles.size() ? titles[number - 1].Length
                                                                                         : 0;
    }
    bool CanSeek() const override { return Duration() > 0; }
    void Seek(Time position, FilterGraph::SeekTo) override
    {
        sought = position;
        disc->SeekTo(position);
    }

private:
    const std::shared_ptr<DvdNavigator> disc;
    mutable std::optional<Time> sought;
};

bool IsDiscTable(const QString& name) { return NameInFolder(name).compare("VIDEO_TS.IFO", Qt::CaseInsensitive) == 0; }

bool IsNamedAsImage(const QString& name) { return MatchesMask(NameInFolder(name), u"*.iso;*.img;*.udf"); }

bool IsDiscImage(const QString& name) { return IsNamedAsImage(name) && ReadDvdContents(name); }

bool IsTitleAddress(const QString& name) { return name.startsWith(u"dvd://", Qt::CaseInsensitive); }

// The first drive's disc, mounted or not.
QString FindDisc(const TDvdOptions& options)
{
    // The chosen place is returned unread; drives are searched only when there is none.
    if (const QString chosen = options.DVDPathName; options.DVDUsingPath == 1 && !chosen.isEmpty())
        return chosen;
    for (const QString& drive : DiscDrives()) {
        if (ReadDvdContents(drive))
            return drive;
    }
    return {};
}

QString LanguageOf(int number)
{
    struct TLanguage {
        int Number;
        const char* Code;
    };
    constexpr TLanguage languages[] = { { 0x0407, "de" }, { 0x0409, "en" }, { 0x040A, "es" }, { 0x040C, "fr" },
        { 0x0411, "ja" }, { 0x0412, "ko" }, { 0x0413, "nl" }, { 0x0816, "pt" }, { 0x041D, "sv" }, { 0x0804, "zh" } };
    const auto* found = std::ranges::find(languages, number, &TLanguage::Number);
    // A number must match exactly: 0x0412, which is 1042, gives "ko". Others, 0 among them, give
    // an empty code.
    return found == std::end(languages) ? QString() : QString(found->Code);
}

// `onlyTitle`: 0 is the whole disc, with its menus.
void BuildDvd(TOpenJob& job, const QString& place, int onlyTitle = 0)
{
    const auto& options = job.Context.Options<TDvdOptions>();
    TGraphItem item { place };
    item.IsDVD = true;
    const auto builder = std::dynamic_pointer_cast<TDVDGraphBuilder>(MakeGraphBuilder(*job.Graph, item, job.Context));
    job.IsDisc = true;
    job.Built.Container = "DVD";
    // An empty place, as FindDisc returns it when no drive has a DVD, ends here as an invalid
    // argument. The job is marked as a disc even so.
    job.Built.Outcome = builder && !place.isEmpty() ? builder->RenderDvdVolume(*job.Graph, place,
                            [&](DvdNavigator& disc) {
                                disc.PreferLanguages(LanguageOf(options.DVDMenuLang), LanguageOf(options.DVDAudioLang),
                                    LanguageOf(options.DVDSubtitleLang));
                            })
                                                    : E_INVALIDARG;
    if (!builder)
        return;
    job.Built.Tried = builder->Tried();
    job.Built.Unrendered = builder->UnrenderedPins();
    if (const auto disc = builder->FindExtraInterface<DvdNavigator>()) {
        // A title that can't be played alone fails the job. A whole disc that is to start at some
        // time begins with its film, as a menu has no time to start from; a reopened one is left
        // out of this.
        if (onlyTitle > 0 && !disc->PlayAlone(onlyTitle))
            job.Built.Outcome = E_INVALIDARG;
        else if (onlyTitle == 0 && job.Request.Start > 0 && !job.Request.IsReopened)
            disc->BeginWithFilm();
        disc->ShowSubpictures(options.DVDShowCaption);
        if (const auto captions = builder->FindExtraInterface<IAMLine21Decoder>())
            captions->SetServiceState(options.DVDShowCaption);
        job.Transport = std::make_unique<TDvdTransport>(disc);
    }
}

struct TDvdJob : TOpenJob {
    void Build() override { BuildDvd(*this, FindDisc(Context.Options<TDvdOptions>())); }
};

// "dvd://D:3" is title 3 of the first drive, without menus; "dvd://" is title 1.
struct TDvdTitleJob : TOpenJob {
    void Build() override
    {
        constexpr qsizetype letter = 6, number = 8;
        const QString& name = Request.FileName;
        const auto& options = Context.Options<TDvdOptions>();
        const int drive = name.size() > letter ? name[letter].toUpper().unicode() - 'D' : -1;
        const bool isNamed = drive >= 0 && options.DVDUsingPath != 1;
        BuildDvd(*this, isNamed ? DiscDrives().value(drive) : FindDisc(options), std::max(name.mid(number).toInt(), 1));
    }
};

// In a drive may be another disc than when its entry came into the playlist.
struct TDriveJob : TOpenJob {
    void Build() override
    {
        Listed = Lists.ReadList(Request.FileName);
        // A DVD is listed as one entry that bears the drive's own name. That list has to be
        // emptied before the build, while the songs or films of another disc stay in it as the
        // job's result.
        const bool isDvd = Listed.size() == 1 && Listed.front().FileName == Request.FileName;
        IsMissing = Listed.empty();
        if (!isDvd)
            return;
        Listed.clear();
        BuildDvd(*this, Request.FileName);
    }
};

} // namespace

bool OpenDvd(TOpenJob& job)
{
    const QString& name = job.Request.FileName;
    // The address is checked first, so that nothing on the web is read as a disc image.
    if (IsWebAddress(name) || (!IsDiscTable(name) && !IsDiscImage(name)))
        return false;
    BuildDvd(job, name);
    return true;
}

std::shared_ptr<TOpenJob> MakeDvdJob(const QString& name)
{
    if (name == AnyDvd)
        return std::make_shared<TDvdJob>();
    if (IsTitleAddress(name))
        return std::make_shared<TDvdTitleJob>();
    return IsDrive(name) ? std::make_shared<TDriveJob>() : nullptr;
}

bool MayBeDvd(const QString& name)
{
    // Nothing is read here, so an image that turns out to hold no DVD is still a yes; OpenDvd
    // settles it.
    return name == AnyDvd || IsTitleAddress(name) || name.startsWith(u"/dev/")
        || (!IsWebAddress(name) && (IsDiscTable(name) || IsNamedAsImage(name)));
}

std::shared_ptr<DvdNavigator> FindDvd(const TPlayer& player)
{
    const auto graph = player.Now.IsDisc ? player.Playback->Graph() : nullptr;
    return graph ? FindFilterByInterface<DvdNavigator>(*graph) : nullptr;
}

int PlayingTitle(const TPlayer& player)
{
    const auto disc = FindDvd(player);
    const DvdPlace place = disc ? disc->Place() : DvdPlace();
    return place.Domain == DvdPlace::Title ? place.TitleNumber : 0;
}
