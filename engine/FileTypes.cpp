#include "engine/FileTypes.h"

#include "core/texts/SharedTexts.h"
#include "platform/text/FileName.h"

#include <QRegularExpression>

namespace {

constexpr TMessage imageExtFilterMsg { "ImageExtFilterMsg", "이미지 파일" };
constexpr TMessage imgExtFilterMsg { "ImgExtFilterMsg", "CD 이미지 파일" };
constexpr TMessage otherExtFilterMsg { "OtherExtFilterMsg", "기타 파일" };

// Formats that came later stand behind the first twenty.
constexpr const char* videoTypes = "AVI;ASF;WMV;AVS;FLV;MKV;MOV;3GP;MP4;MPG;MPEG;DAT;OGM;VOB;RM;RMVB;TS;TP;IFO;NSV;"
                                   "WEBM;M2TS;MTS;MXF;OGV;F4V;3G2;M1V;QT;DV;Y4M;H264;H265;HEVC;IVF;"
                                   "M2T;TOD;VRO;DIF;MJ2;264";
constexpr const char* audioTypes = "MP3;AAC;WAV;WMA;CDA;FLAC;M4A;MID;MKA;MP2;MPA;MPC;APE;OFR;OGG;RA;WV;TTA;AC3;DTS;"
                                   "OPUS;OGA;AIF;AIFF;AU;CAF;AMR;M4B;W64;EAC3;SPX;WEBA;MP1;MIDI;KAR;RMI;"
                                   "DSF;DFF;TAK;SHN;MOD;XM;IT;S3M;MTM;MO3;VOC;SND;AIFC;QCP;ADTS";

QString MaskOf(const QString& extensions)
{
    const QStringList names = SplitNames(extensions);
    return names.isEmpty() ? QString() : "*." + names.join(";*.");
}

QString WithoutQuery(const QString& name) { return IsWebAddress(name) ? name.section('?', 0, 0) : name; }

} // namespace

QStringList SplitNames(const QString& list)
{
    static const QRegularExpression separators("[ ,;]");
    return list.split(separators, Qt::SkipEmptyParts);
}

TFileTypeOptions::TGroup::TGroup(TOptionGroup& group, const char* name, const char* extensions, bool isUsed)
    : Extensions(group, QString(name) + "FilterMsg", extensions)
    , IsUsed(group, QString(name) + "FilterUse", isUsed)
{
}

TFileTypeOptions::TFileTypeOptions()
    : Video(*this, "VideoExt", videoTypes, true)
    , Audio(*this, "AudioExt", audioTypes, true)
    , Image(*this, "ImageExt", "BMP;GIF;JPEG;JPG;PNG", false)
    , PlayList(*this, "PlayListExt", "ZIP;RAR;LNK;ASX;WAX;M3U;M3U8;PLS;VPL;LNK;CUE;WVX;WMX", true)
    , Subtitle(*this, "SubtitleExt", "RT;SMI;SMIL;SUB;IDX;ASS;SSA;PSB;SRT;VTT;S2K;USF;SSF;TXT;LRC", false)
    , DiscImage(*this, "ImgExt", "BIN;IMG;ISO;MDS;NRG", false)
    , Other(*this, "OtherExt", "DVR-MS;DIVX;M4V;M2V;PART;VP6;RAM;RMM;SWF;TRP;FLC;FLI", true)
{
}

QString TFileTypeOptions::GetMediaFileMask() const
{
    QStringList masks;
    for (const TGroup* group : Groups()) {
        if (group->IsUsed)
            masks += MaskOf(group->Extensions);
    }
    masks.removeAll({});
    return masks.join(';');
}

QString TFileTypeOptions::OpenDialogFilter() const
{
    const QString labels[] = { Texts::VideoExtFilterMsg, Texts::AudioExtFilterMsg, imageExtFilterMsg,
        Texts::PlayListExtFilterMsg, Texts::SubtitleExtFilterMsg, imgExtFilterMsg, otherExtFilterMsg };
    QStringList parts { Texts::AbleOpenFile, GetMediaFileMask() };
    for (size_t i = 0; i < Groups().size(); i++) {
        if (Groups()[i]->IsUsed)
            parts << labels[i] << MaskOf(Groups()[i]->Extensions);
    }
    parts << Texts::AllOpenFile << "*.*";
    return parts.join('|');
}

QStringList TFileTypeOptions::SubtitleExtensions() const
{
    QStringList extensions;
    for (const QString& name : SplitNames(Subtitle.Extensions)) {
        if (name.compare(u"idx", Qt::CaseInsensitive) != 0) // it comes with its ".sub"
            extensions += '.' + name.toLower();
    }
    return extensions;
}

bool IsOfTypes(const QString& name, const QString& extensions)
{
    const QString extension = ExtensionOfFile(WithoutQuery(name));
    return extension.size() > 1 && SplitNames(extensions).contains(extension.sliced(1), Qt::CaseInsensitive);
}

bool TFileTypeOptions::IsSubtitleFileName(const QString& name) const { return IsOfTypes(name, Subtitle.Extensions); }

bool TFileTypeOptions::IsMusicFileName(const QString& name) const { return IsOfTypes(name, Audio.Extensions); }

bool TFileTypeOptions::MayBeMusic(const QString& name) const
{
    return IsMusicFileName(name) || (IsWebAddress(name) && !IsOfTypes(name, Video.Extensions));
}
