#include "engine/GraphReport.h"

#include "core/archives/ArchiveEntry.h"
#include "core/texts/SharedTexts.h"
#include "engine/OpenJob.h"
#include "platform/disc/DiscTrack.h"
#include "platform/disc/DvdEncryption.h"
#include "platform/graph/Formats.h"
#include "platform/text/FileName.h"
#include "sources/midi/MIDISource.h"

#include <QTextStream>

namespace {

constexpr TMessage unknownFormatMsg { "ErrorMessage1", "알 수 없는 형식이거나 손상된 파일입니다." };
constexpr TMessage missingCodecMsg { "ErrorMessage3", "이 파일을 재생할 코덱이 없거나 파일이 손상되었습니다." };
constexpr TMessage noDvdDecoderMsg { "DontExistDecode", "DVD를 재생할 디코더가 없습니다." };
constexpr TMessage notADvdMsg { "InvalidCommand", "올바른 DVD 폴더나 장치가 아닙니다." };
constexpr TMessage dvdNotPlayedMsg { "DVDRenderFail", "DVD를 재생할 수 없습니다." };
constexpr TMessage notFound { "GraphErrorNotFound", "파일을 찾을 수 없습니다." };
constexpr TMessage noAnswer { "GraphErrorNoAnswer", "서버가 응답하지 않거나 그 주소에 아무것도 없습니다." };
constexpr TMessage noAccess { "GraphErrorNoAccess", "파일을 읽을 권한이 없습니다." };
constexpr TMessage noFormat { "GraphErrorNoFormat", "알려진 동영상이나 음악 형식이 아닙니다." };
constexpr TMessage noFilter { "GraphErrorNoFilter", "영상이나 소리를 디코딩할 필터가 없습니다." };
constexpr TMessage inPart { "GraphErrorInPart", "일부 스트림은 재생할 수 없습니다." };
constexpr TMessage untrusted { "GraphErrorUntrusted", "서버의 인증서를 믿을 수 없어 연결하지 않았습니다." };
constexpr TMessage locked { "GraphErrorLocked", "압축 파일에 암호가 걸려 있어 열 수 없습니다." };
constexpr TMessage packing { "GraphErrorPacking", "이 방식으로 압축한 파일은 읽을 수 없습니다." };
constexpr TMessage damaged { "GraphErrorDamaged", "압축 파일이 손상되었습니다." };
constexpr TMessage noRoom { "GraphErrorNoRoom", "압축을 풀 공간이 디스크에 부족합니다." };
constexpr TMessage noCache { "GraphErrorNoCache", "압축을 풀 임시 폴더에 쓸 수 없습니다." };
constexpr TMessage noInstruments { "GraphErrorNoInstruments",
    "MIDI에는 libfluidsynth3, timgm6mb-soundfont 패키지가 필요합니다." };
constexpr TMessage otherError { "GraphErrorOther", "파일을 여는 중에 오류가 발생했습니다." };

constexpr TMessage encrypted { "GraphErrorEncrypted",
    "암호화된 디스크입니다. 이 컴퓨터에는 암호를 풀 수 있는 라이브러리가 없습니다." };

// Neither a codec nor the format is to blame.
constexpr Result withOwnReason[] = { E_ACCESSDENIED, CERT_E_UNTRUSTEDROOT, VFW_E_COPYPROT_FAILED, E_ARCHIVE_LOCKED,
    E_ARCHIVE_UNSUPPORTED, E_ARCHIVE_DAMAGED, E_DISK_FULL, E_CANNOT_MAKE, E_NO_INSTRUMENTS };

TMessage MessageFor(Result result)
{
    switch (result) {
    case VFW_E_NOT_FOUND:
        return notFound;
    case E_ACCESSDENIED:
        return noAccess;
    case VFW_E_INVALID_FILE_FORMAT:
        return noFormat;
    case VFW_E_CANNOT_RENDER:
    case VFW_E_CANNOT_CONNECT:
        return noFilter;
    case VFW_S_PARTIAL_RENDER:
        return inPart;
    case CERT_E_UNTRUSTEDROOT:
        return untrusted;
    case VFW_E_DVD_RENDERFAIL:
        return dvdNotPlayedMsg;
    case VFW_E_COPYPROT_FAILED:
        return encrypted;
    case VFW_E_DVD_DECNOTENOUGH:
        return noDvdDecoderMsg;
    case E_INVALIDARG:
        return notADvdMsg;
    case E_ARCHIVE_LOCKED:
        return locked;
    case E_ARCHIVE_UNSUPPORTED:
        return packing;
    case E_ARCHIVE_DAMAGED:
        return damaged;
    case E_DISK_FULL:
        return noRoom;
    case E_CANNOT_MAKE:
        return noCache;
    case E_NO_INSTRUMENTS:
        return noInstruments;
    default:
        return otherError;
    }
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

TGraphReport ReportOf(const TOpenJob& job)
{
    TGraphReport report;
    report.FileName = job.Request.FileName;
    report.Container = job.Built.Container;
    const bool isMissing = job.IsMissing || job.Built.Outcome == VFW_E_NOT_FOUND;
    const bool isOnWeb =
        IsWebAddress(report.FileName) && !IsInArchive(report.FileName) && !IsDiscTrack(report.FileName);
    report.Sentence = isMissing && isOnWeb                     ? noAnswer
        : isMissing                                            ? Texts::ErrorMessage2
        : job.Built.Outcome == VFW_E_INVALID_FILE_FORMAT       ? unknownFormatMsg
        : std::ranges::count(withOwnReason, job.Built.Outcome) ? Texts::DontOpenFile
                                                               : missingCodecMsg;
    report.ErrorText = MessageFor(job.Built.Outcome).Text() + '\n'
        + QStringLiteral("Error Num:%1").arg(uint32_t(job.Built.Outcome), 0, 16);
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
