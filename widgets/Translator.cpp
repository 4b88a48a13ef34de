#include "widgets/Translator.h"

#include "core/settings/SettingsStore.h"
#include "core/texts/LanguageFile.h"
#include "core/texts/MessageTable.h"
#include "platform/text/CodePage.h"
#include "platform/text/FileName.h"
#include "platform/text/Files.h"
#include "widgets/FieldNames.h"
#include "widgets/MessageForm.h"

#include <QApplication>
#include <QWidget>

namespace {

constexpr TMessage languageBuiltInMsg { "LanguageBuiltInMsg", "내장 언어는 프로그램을 다시 시작하면 적용됩니다." };

constexpr auto settingName = "LanguageIniName";
constexpr auto koreanCodePage = "CP949";
constexpr int64_t largestFile = 4 << 20; // the player's own takes a thirtieth

std::unique_ptr<TIniFile>& File()
{
    static auto file = std::make_unique<TIniFile>();
    return file;
}

constexpr QStringView koreanFile = u"Korean.ini"; // for the built-in language, where it has the last word

QString FindLanguage(const QString& name) { return FindShipped("Language/" + name); }

// Whoever reads neither Korean nor what a half-finished file lacks reads English.
std::unique_ptr<TIniFile> ReadLanguage(const QString& path)
{
    const auto entry = LookAt(path);
    auto file = std::make_unique<TIniFile>(entry && entry->Size <= largestFile ? path : QString());
    const QString name = NameInFolder(path);
    if (path.isEmpty() || !name.compare(u"English.ini", Qt::CaseInsensitive)
        || !name.compare(koreanFile, Qt::CaseInsensitive))
        return file;
    auto whole = std::make_unique<TIniFile>(FindLanguage("English.ini"));
    for (const QString& section : file->ReadSections()) {
        for (const QString& key : file->ReadSection(section))
            whole->WriteString(section, key, file->ReadString(section, key));
    }
    return whole;
}

// None for the built-in one.
std::unique_ptr<TIniFile> FileOf(const QString& language)
{
    const QString path = language == TTranslator::Automatic ? LanguageFileFor()
        : language == TTranslator::BuiltIn                  ? QString()
                                                            : FindLanguage(language);
    return path.isEmpty() ? nullptr : ReadLanguage(path);
}

} // namespace

QStringList TTranslator::LanguageList()
{
    QStringList names;
    for (const FileEntry& entry : ListShipped("Language")) {
        const QString name = NameInFolder(entry.Name);
        const bool isKorean = name.compare(koreanFile, Qt::CaseInsensitive) == 0;
        if (!entry.IsFolder && !isKorean && ExtensionOfFile(name).compare(u".ini", Qt::CaseInsensitive) == 0)
            names += name;
    }
    return names;
}

TTranslator::TTranslator(TSettingsStore& settings)
    : settings(settings)
{
}

const TIniFile& TTranslator::LanguageFile() { return *File(); }

QString TTranslator::Chosen() const { return settings.OpenArea().ReadOptionString(settingName, Automatic); }

void TTranslator::Use(const QString& name)
{
    auto ahead = std::exchange(coming, {});
    auto file = ahead.valid() && name == expected ? ahead.get() : FileOf(name);
    isBuiltIn = !file;
    if (!file) {
        ForgetLanguageMessages();
        SetProcessCodePage(koreanCodePage);
        file = ReadLanguage(FindLanguage(koreanFile.toString()));
    }
    File() = std::move(file);
    LoadLanguageMessages(*File());
}

void TTranslator::LoadLanguage() { Use(Chosen()); }

void TTranslator::ReadAhead()
{
    expected = Chosen();
    coming = std::async(std::launch::async, FileOf, expected);
}

void TTranslator::ApplyLanguage(QWidget& form)
{
    if (!File()->IsEmpty())
        TranslateForm(*File(), form);
    NameFields(form);
}

void TTranslator::ChooseLanguage(const QString& name)
{
    settings.OpenArea().WriteString(settingName, name);
    const bool wasTranslated = !isBuiltIn;
    Use(name);
    for (QWidget* window : QApplication::topLevelWidgets())
        ApplyLanguage(*window);
    if (Changed)
        Changed();
    if (wasTranslated && isBuiltIn) // windows that are open no longer know their built-in texts
        WideShowMessage(languageBuiltInMsg);
}
