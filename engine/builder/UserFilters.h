// engine/builder/UserFilters.h
// Filters that a person has named: to be preferred, to be kept out, or to read files of some types.
#pragma once

#include "core/settings/TntRegistry.h"
#include "engine/builder/GraphFilter.h"

// One entry of a stored list.
struct TFakeFilter {
    enum TType { Registered, InModule, VideoDriver, AudioDriver };
    enum TLoadType { Preferred, Unlikely, WithMerit, Source };

    bool Disabled = false;
    int Type = Registered;
    QString Name;
    Guid ClassID;
    std::vector<TypePair> MediaTypes;
    int LoadType = Preferred;
    int Merit = 0;      // with WithMerit; in the list of codecs a bit for each category that it decodes
    QString Extensions; // of a source: ".MKV .AVI"; empty: every file

    // Whether it reads files of this type, given as ".mkv".
    bool Reads(const QString& extension) const;

    std::unique_ptr<TBaseGraphFilter> Candidate() const; // with the merit that the entry asks for
    std::unique_ptr<TBaseGraphFilter> Candidate(int64_t merit, std::vector<TypePair> types) const;
};

std::vector<TFakeFilter> ReadFakeFilters(const TSettingsKey& list); // without those that are disabled
