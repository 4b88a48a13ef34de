#include "sources/engines/RealMediaSource.h"

#include "filterbase/BuiltInFilters.h"
#include "platform/text/FileName.h"
#include "platform/threads/Prompt.h"

#include <QUrl>

namespace {

QString WithLogin(const QString& address, const TRealMediaSource::TLogin& login)
{
    const qsizetype start = address.indexOf(u"://") + 3;
    const auto isEnd = [](QChar character) { return QStringView(u"/?#").contains(character); };
    const qsizetype end = std::find_if(address.begin() + start, address.end(), isEnd) - address.begin();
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
        result = LoadFrom(WithLogin(name, **answer));
    }
    return result;
}
