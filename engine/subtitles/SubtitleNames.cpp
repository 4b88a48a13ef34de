#include "engine/subtitles/SubtitleNames.h"

#include "core/AppPaths.h"
#include "core/texts/SharedTexts.h"
#include "engine/FileTypes.h"
#include "engine/Player.h"
#include "subtitles/SmiAnalysis.h"

constexpr TMessage captionDefaultName { "CaptionDefaultName", "기본 자막" };
// They follow a name: "ENCC (영어)".
constexpr TMessage captionKorea { "CaptionKorea", " (한국어)" };
constexpr TMessage captionEnglish { "CaptionEnglish", " (영어)" };
constexpr TMessage captionJapan { "CaptionJapan", " (일본어)" };
constexpr TMessage captionFrench { "CaptionFrench", " (프랑스어)" };
constexpr TMessage captionGerman { "CaptionGerman", " (독일어)" };

QString AppendClassLanguageName(const QString& name)
{
    static const QHash<QString, const TMessage*> known { { "KRCC", &captionKorea }, { "ENCC", &captionEnglish },
        { "JPCC", &captionJapan }, { "FRCC", &captionFrench }, { "DECC", &captionGerman } };
    const TMessage* language = known.value(name);
    return name.trimmed() + (language ? language->Text() : QString());
}

QString TrackName(const TSmiAnalysis& track)
{
    if (track.FileName.isEmpty())
        return captionDefaultName;
    return track.IsPart ? track.FileName : DisplayNameOfPath(track.FileName);
}

QString SubtitleOpenFilter(const TPlayer& player)
{
    const QStringList extensions = SplitNames(player.Options<TFileTypeOptions>().Subtitle.Extensions + ";ZIP;RAR");
    return Texts::SubtitleExtFilterMsg.Text() + "|*." + extensions.join(";*.") + u'|' + Texts::AllOpenFile + "|*.*";
}
