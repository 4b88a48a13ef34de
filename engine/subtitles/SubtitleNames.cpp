#include "engine/subtitles/SubtitleNames.h"

#include "core/AppPaths.h"
#include "core/texts/LanguageTexts.h"
#include "core/texts/SharedTexts.h"
#include "engine/FileTypes.h"
#include "engine/Player.h"
#include "platform/text/LanguageName.h"
#include "subtitles/CaptionLanguage.h"
#include "subtitles/SubtitleTrack.h"

constexpr TMessage captionDefaultName { "CaptionDefaultName", "기본 자막" };
// They follow a name: "ENCC (영어)".
constexpr TMessage captionKorea { "CaptionKorea", " (한국어)" };
constexpr TMessage captionEnglish { "CaptionEnglish", " (영어)" };
constexpr TMessage captionJapan { "CaptionJapan", " (일본어)" };
constexpr TMessage captionFrench { "CaptionFrench", " (프랑스어)" };
constexpr TMessage captionGerman { "CaptionGerman", " (독일어)" };

constexpr TMessage captionNumber { "CaptionNumberName", "자막 %s" };

// "ENG" is English; "KRCC" and "EN.SDH" have their language behind them.
static QString AppendClassLanguageName(const QString& name)
{
    static const QHash<QString, const TMessage*> known { { "KRCC", &captionKorea }, { "ENCC", &captionEnglish },
        { "JPCC", &captionJapan }, { "FRCC", &captionFrench }, { "DECC", &captionGerman } };
    const TMessage* ending = known.value(name);
    const QLocale::Language language = TCaptionLanguage(name).Language;
    if (ending || language == QLocale::AnyLanguage)
        return name.trimmed() + (ending ? ending->Text() : QString());
    const bool isCode = !name.endsWith(u"CC") && LanguageOf(name) == language;
    return isCode ? LanguageText(name) : name.trimmed() + " (" + LanguageText(language) + ')';
}

QString StreamName(const QString& name)
{
    bool isNumber = false;
    if (name.toInt(&isNumber); isNumber)
        return captionNumber.With(name);
    const qsizetype bracket = name.endsWith(u')') ? name.indexOf(u'(') : -1;
    const QString language = LanguageText(name.first(bracket < 0 ? name.size() : bracket));
    const QString title = bracket < 0 ? QString() : name.sliced(bracket + 1).chopped(1);
    if (title.isEmpty() || language.isEmpty() || title.contains(language, Qt::CaseInsensitive))
        return title.isEmpty() ? language : title;
    return language + " (" + title + ')';
}

QString TrackName(const TSubtitleTrack& track)
{
    if (track.FileName.isEmpty())
        return captionDefaultName;
    return track.IsPart ? StreamName(track.FileName) : DisplayNameOfPath(track.FileName);
}

QString ClassName(const TSubtitleTrack& track, int index)
{
    const bool isOnly = track.GetClassCount() == 1;
    if (isOnly && track.FileClass.isEmpty() && !track.NamesClasses)
        return TrackName(track);
    const QString name = isOnly && !track.FileClass.isEmpty() ? track.FileClass : track.GetClassName(index);
    const QLocale::Language language = TCaptionLanguage(name).Language;
    const bool isOfPictures = track.Kind == TSubtitleTrack::Pictures && language != QLocale::AnyLanguage;
    return isOfPictures ? LanguageText(language) : AppendClassLanguageName(name); // of "EN1(ENGLISH)"
}

QString SubtitleOpenFilter(const TPlayer& player)
{
    const QStringList extensions = SplitNames(player.Options<TFileTypeOptions>().Subtitle.Extensions + ";ZIP;RAR");
    return Texts::SubtitleExtFilterMsg.Text() + "|*." + extensions.join(";*.") + u'|' + Texts::AllOpenFile + "|*.*";
}
