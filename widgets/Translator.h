// The language of the windows. Their texts are Korean until a language file replaces them: a section for each window,
// with keys of a control's object name, a point and what is meant ("OkButton.Caption").
#pragma once

#include "core/settings/IniFile.h"

#include <functional>
#include <future>
#include <memory>

class QWidget;
class TSettingsStore;

// Replaces the texts of a window and of its named controls, as far as the file has them. A label that shows data has
// the property "IsData" and keeps its text. Controls of our own are known by the property that takes their text:
// "Format" of a slider, "Caption" of a caption bar, "Lines" of scrolling credits.
void TranslateForm(const TIniFile& file, QWidget& form);

class TTranslator {
public:
    explicit TTranslator(TSettingsStore& settings);

    // Before the first window is made: the language that was chosen, or that of the person's locale.
    void LoadLanguage();
    void ReadAhead(); // on another thread, for the former

    static void ApplyLanguage(QWidget& form); // every window, when it has been made

    static constexpr auto Automatic = "*0"; // by the locale
    static constexpr auto BuiltIn = "*1";   // Korean
    static QStringList LanguageList();      // the names of the language files; it lists folders

    // `name` is one of that list. All windows change at once.
    void ChooseLanguage(const QString& name);
    QString Chosen() const;

    static const TIniFile& LanguageFile();
    static bool IsBuiltIn() { return isBuiltIn; } // the file has no texts for windows then

    std::function<void()> Changed; // for texts that stand in no window: hints of the skin, titles

private:
    void Use(const QString& name);

    static inline bool isBuiltIn = true;
    TSettingsStore& settings;
    QString expected; // the language that is read ahead
    std::future<std::unique_ptr<TIniFile>> coming;
};
