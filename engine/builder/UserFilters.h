// Filters that a person has named: to be preferred, to be kept out, or to read files of some types.
#pragma once

#include "core/settings/SettingsStore.h"
#include "engine/builder/GraphFilter.h"

// One entry of a stored list. The fields stand there under their names.
struct TUserFilter {
    enum TType { Registered, InModule, VideoDriver, AudioDriver }; // nobody here has the last two
    enum TLoadType { Preferred, Unlikely, WithMerit, Source };

    bool Disabled = false;
    int ftype = Registered;
    QString dispname; // of a registered one: see DisplayNameOf
    QString path;     // of its module
    QString name;
    QString ext; // of a source: ".MKV .AVI"; empty: every file
    Guid clsid;
    std::vector<TypePair> MediaTypes; // of its inputs
    int LoadType = Preferred;
    int Merit = 0; // with WithMerit; in the list of codecs a bit for each category that it decodes

    Guid ClassID() const; // of what it names

    // Whether it reads files of this type, given as ".mkv".
    bool Reads(const QString& extension) const;

    std::unique_ptr<TBaseGraphFilter> Candidate() const; // with the merit that the entry asks for
    std::unique_ptr<TBaseGraphFilter> Candidate(int64_t merit, std::vector<TypePair> types) const;

    bool operator==(const TUserFilter&) const = default;
};

// "{category}\{class}"
QString DisplayNameOf(const RegisteredFilter& filter);

TUserFilter ReadExtFilterEntry(const TSettingsKey& key);
void WriteExtFilterEntry(const TSettingsKey& key, const TUserFilter& filter);

// The lists of one identity of the player.
TSettingsKey UserFilterList(TSettingsStore& settings);
TSettingsKey ExtCodecList(TSettingsStore& settings); // from which the choices of splitters and decoders pick
std::vector<TUserFilter> ReadUserFilters(const TSettingsKey& list); // without those that are disabled
std::vector<TUserFilter> ReadAllUserFilters(const TSettingsKey& list);
void WriteUserFilters(const TSettingsKey& list, const std::vector<TUserFilter>& filters); // in the place of all others

// The list keeps this filter out from now on.
void SaveFilterToExtFilterList(const TSettingsKey& list, const TBaseGraphFilter& filter);

// Makes one of the codecs for these categories: the one behind `skip` others. Null: there are fewer.
std::unique_ptr<TBaseGraphFilter> CreateExtFilterCandidate(
    const std::vector<TUserFilter>& codecs, int skip, uint32_t categories, std::vector<TypePair> types, int64_t merit);
