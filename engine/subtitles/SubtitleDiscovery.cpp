/*
 * Gathers an item's subtitles from a series of places, the surest first: the chosen file, files of
 * the same name, names with a language added, similar names, the history, the song's tag and at
 * last the place in the playlist. The later searches run only while the primary track has no file
 * name. Found files pass through Load, which refuses one already tried and fills the primary track
 * before it adds others. A search keeps its folder listings and its tried files for itself, so
 * each search needs a new object.
 */
#include "engine/subtitles/SubtitleDiscovery.h"

#include "engine/FileTypes.h"
#include "engine/SubtitleFileOptions.h"
#include "engine/UrlHistory.h"
#include "engine/builder/SeamlessOptions.h"
#include "filterbase/graph/GraphTools.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"
#include "platform/text/FolderNames.h"
#include "platform/threads/Background.h"
#include "subtitles/CaptionLanguage.h"
#include "subtitles/CaptionOptions.h"
#include "subtitles/streams/SubtitleStreamSink.h"
#include "tags/Asf.h"

#include <QRegularExpression>

namespace {

QString BaseName(const QString& name) { return WithExtension(NameInFolder(name), u""); }

bool SameName(QStringView a, QStringView b) { return FoldedName(a) == FoldedName(b); }

class TDiscovery {
public:
    TDiscovery(TSettingsStore& settings, const TSubtitleSearch& search)
        : settings(settings)
        , options(settings.Options().Get<TCaptionOptions>())
        , fileOptions(settings.Options().Get<TSubtitleFileOptions>())
        , extensions(settings.Options().Get<TFileTypeOptions>().SubtitleExtensions())
        , search(search)
        , set { { NewSubtitleDocument(settings) } }
    {
    }

    TSubtitleSet Run()
    {
        const QString& media = search.MediaName;
        if (!search.Chosen.isEmpty() && !search.OnlyBeside)
            Load(search.Chosen);
        // A web address has no folder to list, so only its own file and the history are asked.
        if (IsWebAddress(media)) {
            if (media.endsWith(".smi", Qt::CaseInsensitive)) // it carries the address of its subtitles
                Load(media);
            if (!HasFile())
                FindInHistory();
            return set;
        }
        if (!IsSubtitleExtension(".NSV .NSA .COM", media)) {
            FindSameName();
            FindLanguageSubtitles();
            if (!HasFile())
                FindSubtitleBySimilarName(media);
            if (!HasFile() && !search.OnlyBeside)
                FindInHistory();
            if (!HasFile())
                ReadLyrics();
        }
        if (!HasFile() && fileOptions.AutoLoadingCaption)
            LoadSubtitleByPlaylistIndex();
        // Last, because the lines of the further parts join whatever the primary track holds by
        // then.
        if (!settings.Options().Get<TSeamlessOptions>().SeamlessReadOneCaption)
            AppendFurtherParts();
        return set;
    }

private:
    bool HasFile() const { return !set.Tracks[0]->FileName.isEmpty(); }
    // The place in the list of extensions, lower being better; -1 means that it is no subtitle
    // file. An index file without its partner takes the rank of ".sub".
    qsizetype RankOfExtension(const QString& name) const
    {
        QString extension = ExtensionOfFile(name).toLower();
        if (extension == ".idx" && FindIgnoringCase(WithExtension(name, u".sub")).isEmpty())
            extension = ".sub"; // its pictures may lie in an archive
        return extensions.indexOf(extension);
    }

    // The files are sorted by name. Each folder is listed once.
    const QStringList& SubtitlesIn(const QString& folder)
    {
        // References into a std::map stay valid when other folders are added, so callers may keep
        // the answer.
        const auto [found, isNew] = listed.try_emplace(folder);
        for (const FolderName& file : isNew ? NamesIn(folder) : std::vector<FolderName>()) {
            if (file.MayBeFile() && RankOfExtension(file.Name) >= 0 && file.Name != search.MediaName)
                found->second << file.Name;
        }
        return found->second;
    }

    // False: this file has been tried, be it under another name. The two files of a pair are one.
    bool IsNew(const QString& name)
    {
        // With "film.idx" beside it, "film.sub" is known by the index file's identity. Whichever
        // of the two is tried first, the other is refused.
        const bool isPair = ExtensionOfFile(name).compare(u".sub", Qt::CaseInsensitive) == 0;
        const QString index = isPair ? FindIgnoringCase(WithExtension(name, u".idx")) : QString();
        const auto file = IsWebAddress(name) ? std::nullopt : LookAt(index.isEmpty() ? name : index);
        // What can't be identified, such as a web address, counts as new every time. A file is
        // noted before it is read, so one that failed isn't read again.
        return !file || tried.insert({ file->Device, file->Identity }).second;
    }

    int64_t PictureRoom() const
    {
        // All tracks share one allowance for picture data; a new file may use what the loaded ones
        // have left.
        int64_t room = TSubtitleLoading::AllPictures;
        for (const auto& track : set.Tracks)
            room -= track->VobSub.Data.size();
        return room;
    }

    // Into the primary track while that is empty, else as a further one.
    bool Load(const QString& name, const QString& language = {})
    {
        if (!IsNew(name))
            return false;
        // The first file gets slot 0, a second one slot 1 if there is such a slot. Once the slots
        // are used up, further tracks take the styles of slot 0.
        const int slot = HasFile() && std::ssize(set.Tracks) < captionSlots ? int(set.Tracks.size()) : 0;
        const auto document = NewSubtitleDocument(settings, StyleSetOfSlot(settings, slot));
        // Read into a document of its own, so a file that fails leaves the set as it was.
        if (!LoadSubtitleInto(*document, settings, name, { .ClassName = language, .PictureRoom = PictureRoom() }))
            return false;
        if (HasFile())
            set.Add(document);
        else
            set.Tracks[0] = document;
        return true;
    }

    // The first folder that has any gives them all.
    void FindSameName()
    {
        const QString own = FolderOfFile(search.MediaName);
        QStringList folders;
        if (!search.OnlyBeside)
            folders = settings.OpenIdentity().Open("CaptionFolderList").GetValueNames();
        // The item's own folder comes first, or behind all the listed ones when CaptionCheckFolder
        // is on. The order matters, as the search ends at the first folder that yields something.
        folders.insert(fileOptions.CaptionCheckFolder ? folders.size() : 0, own);

        for (QString name : folders) {
            // "\Subs" becomes "Subs", while a name that starts with two backslashes is left whole.
            if (name.startsWith(u'\\') && !name.startsWith(u"\\\\"))
                name.remove(0, 1);
            const QString folder = name == own ? own : FindIgnoringCase(NameFromElsewhere(name, own));
            QStringList files = folder.isEmpty() ? QStringList() : SubtitlesIn(folder);
            files.removeIf([&](const QString& file) { return !SameName(BaseName(file), BaseName(search.MediaName)); });
            // Stable, so files with the same extension keep their order by name.
            std::ranges::stable_sort(files, {}, [&](const QString& file) { return RankOfExtension(file); });
            // Counting calls Load for every match; a test for any would stop after the first one.
            if (std::ranges::count_if(files, [&](const QString& file) { return Load(file); }) > 0)
                return;
        }
    }

    // "film.kor.srt", the preferred languages first, then the desktop's own. Those with signs alone come behind whole
    // ones.
    void FindLanguageSubtitles()
    {
        const QStringList preferred = set.Tracks[0]->ClassFilter();
        // The dot belongs to the start: for "film.avi", "film.kor.srt" leaves "KOR", but
        // "film2.kor.srt" doesn't match.
        const QString start = FoldedName(BaseName(search.MediaName)) + u'.';
        const QLocale own;
        const bool isTraditional = own.script() == QLocale::TraditionalChineseScript;
        using TRank = std::tuple<size_t, bool, bool, size_t, bool, bool>; // -1 goes last
        std::vector<std::tuple<TRank, QString, QString>> found;
        for (const QString& file : SubtitlesIn(FolderOfFile(search.MediaName))) {
            const QString base = FoldedName(BaseName(file));
            if (!base.startsWith(start) || base.size() == start.size())
                continue;
            const QString language = base.sliced(start.size()).toUpper();
            const TCaptionLanguage named(language);
            // Compared field by field, false before true, so each field matters only where all
            // before it are equal. A -1 turned into size_t is the largest value. Equal ranks go by
            // file name.
            const TRank rank(size_t(PlaceOfLanguage(preferred, language)), named.IsForced, named.TellsNoises,
                size_t(preferred.indexOf(language)), named.Language != own.language(),
                named.IsTraditional != isTraditional);
            found.emplace_back(rank, file, language);
        }
        std::ranges::sort(found);
        for (const auto& [rank, file, language] : found) {
            // In MultiMode the text files become classes of the primary track. The first one found
            // still goes through Load, because there is nothing to join yet.
            if (!options.MultiMode || !JoinAsClass(file, language))
                Load(file, language);
        }
    }

    bool JoinAsClass(const QString& name, const QString& language) // false: only text joins text
    {
        TSubtitleTrack& primary = *set.Tracks[0];
        const bool isText = !options.IsScriptName(name) && FindIgnoringCase(WithExtension(name, u".idx")).isEmpty();
        if (!HasFile() || primary.Kind != TSubtitleTrack::TextLines || !isText)
            return false;
        // True is answered even if the file was tried before or can't be read; otherwise the
        // caller would go on to load it as a track.
        if (IsNew(name))
            LoadSubtitleInto(primary, settings, name, { .Clear = false, .ClassName = language });
        return true;
    }

    void FindSubtitleBySimilarName(const QString& name)
    {
        // "My_Film-1" and "My Film1" both become "MyFilm1". Case isn't folded here, and the first
        // file that loads ends the search.
        const QString key = NormalizeSubtitleName(BaseName(name));
        for (const QString& file : SubtitlesIn(FolderOfFile(name))) {
            if (NormalizeSubtitleName(BaseName(file)) == key && Load(file))
                return;
        }
    }

    void FindInHistory()
    {
        const QString last = LastSubtitleOf(settings, search.MediaName);
        // If the remembered file yields nothing, its own folder is searched for a similar name,
        // which may be another folder than the item's.
        if (!last.isEmpty() && FileExists(last) && !Load(last))
            FindSubtitleBySimilarName(last);
    }

    void ReadLyrics()
    {
        TSubtitleTrack& document = *set.Tracks[0];
        ReadAsfLyrics(search.MediaName, document.Parser.InputLines);
        if (document.Parser.InputLines.isEmpty())
            return;
        QString lyrics;
        for (QString& line : document.Parser.InputLines) {
            // The text starts behind the carriage return. Without one, indexOf gives -1, so `text`
            // is 0 and the whole line is text. The part before it is kept unescaped for the
            // parser, and the plain text is collected for the test for times.
            const qsizetype text = line.indexOf(u'\r') + 1;
            lyrics += line.sliced(text) + '\n';
            line = line.first(text) + EscapeBrackets(QStringView(line).sliced(text));
        }
        if (LoadTimedLyrics(document, lyrics))
            return;
        // With a name the track counts as found, so the playlist isn't asked afterwards.
        document.FileName = "Lyric";
        document.Parser.Parse(SlotOptions(settings, 0).AutoAddBR);
        document.ParseSami();
    }

    // Their lines join the primary track, each at its part's place.
    void AppendFurtherParts()
    {
        // From the second part on. A part that starts at 60 s passes an offset of 60000, and the
        // lines already read are kept.
        for (size_t i = 1; i < search.Parts.size(); i++) {
            const auto& [name, start] = search.Parts[i];
            const TSubtitleLoading how {
                .Clear = false, .Offset = int(start / millisecond), .PictureRoom = PictureRoom()
            };
            for (const QString& extension : extensions) {
                const QString file = extension == ".idx" ? QString() : FindIgnoringCase(WithExtension(name, extension));
                // Extensions are tried in their order of preference, and one file that loads is
                // enough for a part.
                if (!file.isEmpty() && LoadSubtitleInto(*set.Tracks[0], settings, file, how))
                    break;
            }
        }
    }

    void LoadSubtitleByPlaylistIndex()
    {
        const QStringList& files = SubtitlesIn(FolderOfFile(search.MediaName));
        // The index counts from 0 in the sorted list: item 2 takes the third subtitle file, and an
        // item beyond the end takes none.
        if (search.PlayListIndex >= 0 && search.PlayListIndex < files.size())
            Load(files[search.PlayListIndex]);
    }

    TSettingsStore& settings;
    const TCaptionOptions& options;
    const TSubtitleFileOptions& fileOptions;
    const QStringList extensions;
    // Only a reference, so the search has to outlive this object.
    const TSubtitleSearch& search;

    TSubtitleSet set;
    std::map<QString, QStringList> listed;
    std::set<std::pair<uint64_t, uint64_t>> tried;
};

} // namespace

TSubtitleSet DiscoverSubtitles(TSettingsStore& settings, const TSubtitleSearch& search)
{
    return TDiscovery(settings, search).Run();
}

std::future<TSubtitleSet> DiscoverInBackground(TSettingsStore& settings, const TSubtitleSearch& search)
{
    // The search is copied, since the caller's may be gone before the work starts; the settings
    // aren't, and must outlive it. A packaged task can't be copied, so the closure shares it, and
    // it is still there for get_future even if the work is already done.
    const auto work = std::make_shared<std::packaged_task<TSubtitleSet()>>(
        [&settings, search] { return DiscoverSubtitles(settings, search); });
    RunInBackground([work] { (*work)(); });
    return work->get_future();
}

QVariantList DiscoveryOptions(TSettingsStore& settings)
{
    const auto& options = settings.Options().Get<TCaptionOptions>();
    const auto& fileOptions = settings.Options().Get<TSubtitleFileOptions>();
    QVariantList values { settings.OpenIdentity().Open("CaptionFolderList").GetValueNames(),
        SlotOptions(settings, 0).AutoAddBR.Value() };
    for (const TOptionRow* row : std::initializer_list<const TOptionRow*> { &options.DefLang2, &options.MultiMode,
             &options.SecAutoSelect, &options.UseExternalExt, &options.ExternalExtStr, &fileOptions.CaptionCheckFolder,
             &fileOptions.AutoLoadingCaption })
        values += row->Value();
    // Each slot has its own charset, whereas AutoAddBR is read from slot 0 alone, as in
    // LoadSubtitleInto.
    for (int slot = 0; slot < captionSlots; slot++)
        values += SlotOptions(settings, slot).Charset.Value();
    return values;
}

QString LastSubtitleOf(TSettingsStore& settings, const QString& media)
{
    const TSettingsKey history = settings.OpenRoot().Open("LastCaptionKey");
    const QStringList names = history.GetValueNames();
    // The names are subtitle files and their values the media they were loaded for. Read from the
    // back, so the last of several matches wins.
    const auto last = std::find_if(names.rbegin(), names.rend(),
        [&](const QString& name) { return history.ReadString(name) == AddressWithoutPassword(media); });
    return last == names.rend() ? QString() : *last;
}

std::shared_ptr<const std::vector<AttachedFont>> CollectSubtitleStreams(const FilterGraph& graph)
{
    for (const auto& sink : ListFiltersByInterface<TSubtitleStreamSink>(graph))
        sink->PostStreamInfo();
    const auto fonts = std::make_shared<std::vector<AttachedFont>>();
    for (const auto& source : ListFiltersByInterface<IAttachedFonts>(graph))
        std::ranges::move(source->Fonts(), std::back_inserter(*fonts));
    return fonts;
}

bool LoadSubtitleInto(TSubtitleTrack& document, TSettingsStore& settings, const QString& name, TSubtitleLoading how)
{
    how.BreakAtLineEnd = SlotOptions(settings, 0).AutoAddBR;
    const bool isScript = settings.Options().Get<TCaptionOptions>().IsScriptName(name);
    // Only for a document that starts empty and at time 0; files that join or are shifted are read
    // as plain lines. If this fails, the ordinary reading below gets its try.
    if (isScript && how.Clear && how.Offset == 0 && document.LoadByExternalDll(name)) {
        // Kept because a file that joins later turns this into the name of the first class.
        document.FileClass = how.ClassName;
        return true;
    }
    if (!how.Clear && document.Script) { // what joins a script makes plain lines of it
        document.ReadScriptAsText();
        document.Script.reset();
        document.Kind = TSubtitleTrack::TextLines;
        // Else the file that joins would be another language. One from an archive couldn't be read again.
        document.Classes[0].Name = document.FileClass.isEmpty() ? document.FirstClassName() : document.FileClass;
    }
    return document.LoadSubtitle(name, how);
}

bool LoadTimedLyrics(TSubtitleTrack& document, const QString& lyrics)
{
    // The blanks may run over line ends, so an empty line isn't counted by itself.
    static const QRegularExpression line("^\\s*\\S", QRegularExpression::MultilineOption);
    static const QRegularExpression timed("^\\s*\\[\\d+:[\\d:.]+\\]", QRegularExpression::MultilineOption);
    // More than half must have a time: of 10 lines, 5 give 10 > 10 and fail, 6 give 12 > 10 and
    // pass. "[01:02.50]" counts as a time, "[ar:Name]" doesn't. The document is touched only after
    // that test.
    return 2 * lyrics.count(timed) > lyrics.count(line) && document.LoadFromText(lyrics, "Lyric");
}

QString NormalizeSubtitleName(QString name)
{
    return name.removeIf([](QChar c) { return QStringView(u" -_=").contains(c); });
}
