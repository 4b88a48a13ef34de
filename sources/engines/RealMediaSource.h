#pragma once

#include "filterbase/FilterContext.h"
#include "sources/engines/EngineSource.h"

constexpr Result E_LOGIN_CANCELLED = Code(0x800704C7);

// RealMedia and whatever comes over RTSP. Where a server wants a login, a person is asked for it.
class TRealMediaSource : public TEngineSource {
public:
    explicit TRealMediaSource(const TFilterContext& context);
    ~TRealMediaSource() override { Halt(); }
    Result Load(const QString& name, const MediaType* type = nullptr) override; // may ask a person

    // A login is used for the one connection and stored nowhere.
    struct TLogin {
        QString UserName, Password;
    };

    // Asks for one, and answers later; nothing: the person doesn't want to. Once `stop` is requested, nobody waits for
    // it. Empty: there is nobody to ask.
    using TPrompt = std::function<void(std::stop_token stop, std::function<void(std::optional<TLogin>)> then)>;
    static inline TPrompt Prompt;

private:
    Result CheckContents() override;

    const std::stop_token stop;
};
