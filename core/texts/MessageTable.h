// The texts that a person sees outside the forms. Each is Korean until a language file replaces it; a line break is
// "\n". A text stands beside its only user, or in core/texts/SharedTexts.h, and in English in the room's English.ini.
#pragma once

#include "core/texts/Placeholders.h"

#include <QString>

#include <array>

class TIniFile;

// One text: its key in language files, and what it says without one.
class TMessage {
public:
    constexpr TMessage(const char* key, const char* standard, int index = -1)
        : key(key)
        , standard(standard)
        , index(index)
    {
    }

    QString Key() const;
    QString Text() const; // on any thread
    operator QString() const { return Text(); }

    // With its placeholders filled.
    template <class... Values> QString With(const Values&... values) const
    {
        return FillPlaceholders(Text(), { TPlaceholderValue(values)... });
    }

private:
    const char* key;
    const char* standard;
    int index; // in a TMessageArray, whose key it follows
};

// A numbered row of texts.
template <size_t count> class TMessageArray {
public:
    template <class... Standards>
    constexpr TMessageArray(const char* key, Standards... standards)
        : key(key)
        , standards { standards... }
    {
    }

    int GetCount() const { return int(count); }
    TMessage operator[](int index) const // outside the row: an empty text
    {
        return index >= 0 && index < GetCount() ? TMessage(key, standards[index], index) : TMessage("", "");
    }

private:
    const char* key;
    std::array<const char*, count> standards;
};
template <class... Standards> TMessageArray(const char*, Standards...) -> TMessageArray<sizeof...(Standards)>;

// What a language file says about the look of texts.
struct TLanguageFonts {
    int GlobalFontSize = 0;   // in points; only sizes above 4 are used
    QString GlobalFontName;   // empty: each form's own
    int DefaultCharSet = 129; // see CharsetToCodePage
};
TLanguageFonts LanguageFonts();

// Takes the texts, the fonts and the code page of a language file, but no web addresses. What it lacks stays as it is.
void LoadLanguageMessages(const TIniFile& file);
void ForgetLanguageMessages(); // the built-in ones hold again

// Takes only the web addresses; a distributor's "Autorun.inf" may replace them in every language.
void LoadUrlOverrides(const TIniFile& file);
