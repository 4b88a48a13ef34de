/*
 * Opens RealMedia items through the engine source and, when access is denied to an address, asks
 * for a login and tries again. The login goes only into the place handed to LoadFrom, so the file
 * name stays as it was given.
 */
#include "sources/engines/RealMediaSource.h"

#include "filterbase/BuiltInFilters.h"
#include "platform/text/FileName.h"
#include "platform/threads/Prompt.h"

#include <QUrl>

#include <array>

namespace {

QString WithLogin(const QString& address, const TRealMediaSource::TLogin& login)
{
    const qsizetype start = address.indexOf(u"://") + 3;
    const auto isEnd = [](QChar character) { return QStringView(u"/?#").contains(character); };
    const qsizetype end = std::find_if(address.begin() + start, address.end(), isEnd) - address.begin();
    // Only the part before the path is searched, so an @ further on isn't mistaken for a login.
    // Without one this is 0, and the max below keeps `start`.
    const qsizetype host = address.left(end).lastIndexOf(u'@') + 1; // behind the login that it came with
    const auto coded = [](const QString& text) { return QString::fromLatin1(QUrl::toPercentEncoding(text)); };
    return address.left(start) + coded(login.UserName) + ':' + coded(login.Password) + '@'
        + address.sliced(std::max(start, host));
}

} // namespace

TRealMediaSource::TRealMediaSource(const TFilterContext& context)
    : TEngineSource(CLSID_RealMediaSource, { .Picture = "RealVideoPin", .Sound = "RealAudioPin" })
    , stop(context.Stop)
{
}

Result TRealMediaSource::Load(const QString& name, const MediaType* type)
{
    Result result = TEngineSource::Load(name, type);
    while (result == E_ACCESSDENIED && IsWebAddress(name) && Prompt) {
        const auto answer = ::Prompt<std::optional<TLogin>>(stop, [stop = stop](auto then) { Prompt(stop, then); });
        if (!answer || !*answer)
            return E_LOGIN_CANCELLED;
        // Built from the original name each time, so refused logins don't pile up. The loop ends
        // with any other result or when the person declines.
        result = LoadFrom(WithLogin(name, **answer));
    }
    return result;
}

// libavformat finds no place in RealAudio files. The player's own parser does.
Result TRealMediaSource::CheckContents()
{
    std::array<char, 4> start {};
    size_t size = 0;
    (void)reader->SyncRead(0, std::as_writable_bytes(std::span(start)), size);
    // Compares only the bytes that were read, so fewer than four can't match.
    return std::string_view(start.data(), size) == ".ra\xFD" ? E_FAIL : S_OK;
}
