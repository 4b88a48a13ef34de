// A web site that offers subtitles: how it is asked, and how its answers become tracks. No address is built in. What
// takes a stop token waits for the network, and what reads a track waits for the disk: both are a worker's.
#pragma once

#include "core/settings/Option.h"

#include <stop_token>

class TSubtitleTrack;
class TSubtitleArchive;

struct TSubtitleSiteOptions : TOptionGroup {
    TOption<QString> SiteUrl { *this, "SubtitleSiteUrl", {} };
    TOption<QString> MirrorUrl { *this, "SubtitleMirrorUrl", {} }; // links that lead there are asked of the site
};

// A result, or the sentence that says why there is none.
template <class Result> struct TOutcome {
    Result Value = {};
    QString Problem = {};
};

struct TSubtitleLink {
    QString Title;
    QString Url;              // http or https, in ASCII
    bool IsFirstFile = false; // of its title, as the page says
};

class TSubtitleSite {
public:
    TSubtitleSite(const QString& address, const QString& mirror); // "http://" may be left out
    explicit TSubtitleSite(const TSubtitleSiteOptions& options);

    bool IsSet() const { return !address.isEmpty(); }
    QString BrowserPage(const QString& word) const;
    QString BrowserTemplate() const; // "%s" stands for the word; empty without a site

    TOutcome<std::vector<TSubtitleLink>> Search(const QString& word, std::stop_token stop) const;
    std::vector<TSubtitleLink> ReadResultPage(const QByteArray& page) const;
    QString FindFirstSmiUrl(const QString& word, std::stop_token stop) const; // that exists; empty: there is none

private:
    QString UrlOfLink(QByteArray link) const;

    QString address, mirror; // without "/" at the end
};

QString FindSearchWord(const QString& fileName);
QString FillSearchTemplate(QString pattern, const QString& word);
QString FileNameOfUrl(const QString& url); // as a person reads it

TOutcome<QByteArray> DownloadSubtitle(const QString& url, std::stop_token stop);

// The track has the bare name: there is no file behind it.
using TReadTrack = TOutcome<std::shared_ptr<TSubtitleTrack>>;
TReadTrack ReadDownloadedTrack(TSettingsStore& settings, const QString& name, const QByteArray& bytes);
TReadTrack ReadArchivedTrack(TSettingsStore& settings, const TSubtitleArchive& archive, const QString& entry);
QString DamagedArchiveText();
