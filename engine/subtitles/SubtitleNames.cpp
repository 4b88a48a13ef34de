#include "engine/subtitles/SubtitleNames.h"

#include "core/AppPaths.h"
#include "core/texts/MessageTable.h"
#include "engine/FileTypes.h"
#include "engine/Player.h"
#include "subtitles/SmiAnalysis.h"

QString AppendClassLanguageName(const QString& name)
{
    static const QHash<QString, const TMessage*> known { { "KRCC", &Texts::CaptionKorea },
        { "ENCC", &Texts::CaptionEnglish }, { "JPCC", &Texts::CaptionJapan }, { "FRCC", &Texts::CaptionFrench },
        { "DECC", &Texts::CaptionGerman } };
    const TMessage* language = known.value(name);
    return name.trimmed() + (language ? language->Text() : QString());
}

QString TrackName(const TSmiAnalysis& track)
{
    if (track.FileName.isEmpty())
        return Texts::CaptionDefaultName;
    return track.IsPart ? track.FileName : DisplayNameOfPath(track.FileName);
}

QString SubtitleOpenFilter(const TPlayer& player)
{
    const QStringList extensions = SplitNames(player.Options<TFileTypeOptions>().Subtitle.Extensions + ";ZIP;RAR");
    return Texts::SubtitleExtFilterMsg.Text() + "|*." + extensions.join(";*.") + u'|' + Texts::AllOpenFile + "|*.*";
}
