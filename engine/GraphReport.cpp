#include "engine/GraphReport.h"

#include "core/archives/ArchiveEntry.h"
#include "core/texts/SharedTexts.h"
#include "engine/ContainerFile.h"
#include "engine/FileTypes.h"
#include "engine/OpenJob.h"
#include "engine/UrlHistory.h"
#include "filterbase/ServerAnswer.h"
#include "platform/disc/DiscTrack.h"
#include "platform/disc/DvdEncryption.h"
#include "platform/filters/CodecTypes.h"
#include "platform/graph/Formats.h"
#include "platform/text/FileName.h"
#include "sources/midi/MIDISource.h"

#include <QTextStream>

namespace {

struct TExplained {
    Result Outcome;
    TMessage Says;
    bool HasOwnReason = false; // neither a codec nor the format is to blame
};

constexpr TMessage noFilter { "GraphErrorNoFilter", "영상이나 소리를 디코딩할 필터가 없습니다." };
constexpr TExplained explained[] = {
    { VFW_E_NOT_FOUND, TMessage("GraphErrorNotFound", "파일을 찾을 수 없습니다.") },
    { E_ACCESSDENIED, TMessage("GraphErrorNoAccess", "파일을 읽을 권한이 없습니다."), true },
    { VFW_E_INVALID_FILE_FORMAT, TMessage("GraphErrorNoFormat", "알려진 동영상이나 음악 형식이 아닙니다.") },
    { VFW_E_CANNOT_RENDER, noFilter },
    { VFW_E_CANNOT_CONNECT, noFilter },
    { VFW_S_PARTIAL_RENDER, TMessage("GraphErrorInPart", "일부 스트림은 재생할 수 없습니다.") },
    { CERT_E_UNTRUSTEDROOT, TMessage("GraphErrorUntrusted", "서버의 인증서를 믿을 수 없어 연결하지 않았습니다."),
        true },
    { VFW_E_DVD_RENDERFAIL, TMessage("DVDRenderFail", "DVD를 재생할 수 없습니다.") },
    { VFW_E_COPYPROT_FAILED,
        TMessage(
            "GraphErrorEncrypted", "암호화된 디스크입니다. 이 컴퓨터에는 암호를 풀 수 있는 라이브러리가 없습니다."),
        true },
    { VFW_E_DVD_DECNOTENOUGH, TMessage("DontExistDecode", "DVD를 재생할 디코더가 없습니다.") },
    { E_INVALIDARG, TMessage("InvalidCommand", "올바른 DVD 폴더나 장치가 아닙니다.") },
    { E_ARCHIVE_LOCKED, TMessage("GraphErrorLocked", "압축 파일에 암호가 걸려 있어 열 수 없습니다."), true },
    { E_ARCHIVE_UNSUPPORTED, TMessage("GraphErrorPacking", "이 방식으로 압축한 파일은 읽을 수 없습니다."), true },
    { E_ARCHIVE_DAMAGED, TMessage("GraphErrorDamaged", "압축 파일이 손상되었습니다."), true },
    { E_DISK_FULL, TMessage("GraphErrorNoRoom", "압축을 풀 공간이 디스크에 부족합니다."), true },
    { E_CANNOT_MAKE, TMessage("GraphErrorNoCache", "압축을 풀 임시 폴더에 쓸 수 없습니다."), true },
    { E_ONLY_SUBTITLES, TMessage("GraphErrorOnlySubtitles", "이 파일에는 자막만 있습니다."), true },
    { E_NO_INSTRUMENTS,
        TMessage("GraphErrorNoInstruments",
            "MIDI에는 FluidSynth와 사운드폰트가 필요합니다 (데비안: libfluidsynth3, timgm6mb-soundfont)."),
        true },
};
constexpr TExplained incomplete { VFW_E_INVALID_FILE_FORMAT,
    TMessage("GraphErrorIncomplete", "파일이 손상되었거나 끝까지 저장되지 않았습니다."), true };
constexpr TMessage wantsLogin { "GraphErrorWantsLogin",
    "로그인이 필요하면 주소의 서버 앞에 이름:비밀번호@를 넣으세요." };
constexpr TExplained unexplained { S_OK, TMessage("GraphErrorOther", "파일을 여는 중에 오류가 발생했습니다.") };

const TExplained& Explain(Result outcome)
{
    const auto* found = std::ranges::find(explained, outcome, &TExplained::Outcome);
    return found == std::end(explained) ? unexplained : *found;
}

// A login without its password is what a stored list has kept of it.
TMessage WhyRefused(const QString& address)
{
    const bool hasName = address.section(u'/', 2, 2).contains(u'@');
    return hasName && AddressWithoutPassword(address) == address
        ? TMessage("GraphErrorNoPassword", "비밀번호는 저장되지 않습니다. 비밀번호를 넣은 주소로 다시 여세요.")
        : wantsLogin;
}

QString NameOf(const Guid& id)
{
    if (IsCodeSubtype(id)) {
        const char text[] = { char(id.a), char(id.a >> 8), char(id.a >> 16), char(id.a >> 24) };
        if (std::all_of(std::begin(text), std::end(text), [](char one) { return one >= ' ' && one <= '~'; }))
            return QString::fromLatin1(text, 4);
    }
    return GuidText(id);
}

} // namespace

QString MissingCodecs(const std::vector<TUnrenderedPin>& unrendered, bool isPictureMissed, bool isSoundMissed)
{
    QStringList sentences;
    const auto tell = [&](const Guid& major, const TMessage& sentence) {
        for (const TUnrenderedPin& pin : unrendered) {
            const MediaType type = pin.Types.empty() ? MediaType() : pin.Types.front();
            const bool isDecoded = PixelsOf(type) != AV_PIX_FMT_NONE; // what a decoder gave, and no renderer took
            if (type.major == major && !isDecoded && !HasDecoder(type)) {
                sentences += sentence.With(CodecNameOf(type));
                break;
            }
        }
    };
    if (isPictureMissed)
        tell(MEDIATYPE_Video, TMessage("NoPictureCodecMsg", "영상이 나오지 않습니다. %s 코덱이 없습니다."));
    if (isSoundMissed)
        tell(MEDIATYPE_Audio, TMessage("NoSoundCodecMsg", "소리가 나지 않습니다. %s 코덱이 없습니다."));
    return sentences.join(u' ');
}

TGraphReport ReportOf(const TOpenJob& job)
{
    TGraphReport report;
    report.FileName = job.Request.FileName;
    report.Container = job.Built.Container;
    const Result outcome = job.Built.Outcome;
    const bool isContainerKnown = outcome == VFW_E_INVALID_FILE_FORMAT && !report.Container.isEmpty();
    // Older versions of FFmpeg know the container of phones' photos, but can't read them.
    const bool isPhonePhoto = isContainerKnown && IsOfTypes(report.FileName, "HEIC;HEIF");
    const bool isKnownKind = isContainerKnown && !isPhonePhoto;
    const TExplained& why = isKnownKind ? incomplete : Explain(outcome);
    const bool isOnWeb =
        IsWebAddress(report.FileName) && !IsInArchive(report.FileName) && !IsDiscTrack(report.FileName);
    const bool isRefused = isOnWeb && outcome == E_ACCESSDENIED;
    const auto& server = job.Context.Server; // a train's or a hotel's network may answer in its place
    const bool isPage = isOnWeb && outcome == VFW_E_INVALID_FILE_FORMAT && server && server->Type == "text/html";
    if (job.IsMissing || outcome == VFW_E_NOT_FOUND)
        report.Sentence = isOnWeb
            ? TMessage("GraphErrorNoAnswer", "서버가 응답하지 않거나 그 주소에 아무것도 없습니다.")
            : Texts::ErrorMessage2;
    else if (isRefused)
        report.Sentence = TMessage("GraphErrorRefused", "서버가 접근을 거부했습니다.");
    else if (isPage)
        report.Sentence = TMessage("GraphErrorWebPage", "서버가 동영상이나 음악 대신 웹 페이지를 보냈습니다.");
    else if (isPhonePhoto)
        report.Sentence = TMessage("GraphErrorPhotoFormat", "이 컴퓨터에서 지원하지 않는 사진 형식입니다.");
    else if (outcome == VFW_E_INVALID_FILE_FORMAT && !isKnownKind)
        report.Sentence = TMessage("ErrorMessage1", "알 수 없는 형식이거나 손상된 파일입니다.");
    else if (const QString codecs = MissingCodecs(job.Built.Unrendered);
             outcome == VFW_E_CANNOT_RENDER && !codecs.isEmpty())
        report.Sentence = codecs;
    else
        report.Sentence = why.HasOwnReason ? Texts::DontOpenFile : cannotDecode;
    const TMessage says = isRefused ? WhyRefused(report.FileName) : isPage ? wantsLogin : why.Says;
    report.ErrorText = says.Text() + '\n' + QStringLiteral("Error Num:%1").arg(uint32_t(outcome), 0, 16);
    if (!job.Fault.isEmpty())
        report.ErrorText += '\n' + job.Fault;
    report.Unrendered = job.Built.Unrendered;
    return report;
}

QString TGraphReport::Text() const
{
    QString text;
    QTextStream out(&text);
    out << FileName << "\n\n" << Sentence << '\n' << ErrorText << '\n';
    for (const TUnrenderedPin& pin : Unrendered) {
        out << "\nStream " << pin.Stream << ": " << pin.FilterName << ", " << pin.PinName << '\n';
        if (!pin.Chain.isEmpty())
            out << "  " << pin.Chain.join(" > ") << '\n';
        for (const MediaType& type : pin.Types)
            out << "  " << NameOf(type.major) << " " << NameOf(type.subtype) << '\n';
    }
    return text;
}
