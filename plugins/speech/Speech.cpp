#include "plugins/speech/Speech.h"

#include "commands/MessageOptions.h"
#include "commands/ScreenMessages.h"
#include "engine/CurrentSubtitles.h"
#include "engine/TagTitle.h"
#include "platform/threads/Post.h"

#include <QCoreApplication>
#include <QPointer>
#include <QRegularExpression>

namespace {

// As the language files have it, since a voice for another language can't read the player's messages.
constexpr TMessage languageCode { "SpeechLanguageCode", "ko" };

// The options count from -10 to 10 and from 0 to 100.
TSpeechServer::TVoice VoiceOf(const TMessageOptions& options)
{
    return {
        .Index = options.TTSVoiceIndex,
        .Language = languageCode.Text().toLatin1(),
        .Rate = std::clamp(int(options.TTSVoiceRate), -10, 10) * 10,
        .Volume = std::clamp(int(options.TTSVoiceVolume), 0, 100) * 2 - 100,
    };
}

} // namespace

TSpeech::TSpeech(TPlayer& player)
    : TPlayerListener(player.Listeners)
    , player(player)
    , options(player.Options<TMessageOptions>())
{
    server->ProblemChanged = [self = QPointer(this)] {
        if (QObject* interface = QCoreApplication::instance()) {
            Post(interface, [self] {
                if (!self)
                    return;
                if (const QString problem = self->Problem(); !problem.isEmpty())
                    self->player.Messages->ShowOsdMessage(problem);
                self->player.Listeners.Tell(&TPlayerListener::StatesChanged);
            });
        }
    };
    player.Messages->Spoken = [this](const QString& text) {
        if (options.TTSUsingMessage)
            SpeakText(messageChannel, text);
    };
}

TSpeech::~TSpeech()
{
    player.Messages->Spoken = {};
    for (int channel = 0; channel < TSpeechServer::channelCount; channel++) {
        if (!lastTexts[size_t(channel)].isEmpty())
            server->FallSilent(channel);
    }
}

void TSpeech::SpeakText(int channel, const QString& text)
{
    static const QRegularExpression lineBreaks("[\r\n]+");
    QString& last = lastTexts.at(size_t(channel));
    if (text.trimmed().isEmpty() || (channel != messageChannel && text == last))
        return;
    last = text;
    if (channel == messageChannel)
        server->FallSilent(channel);
    server->Say(channel, QString(text).replace(lineBreaks, " "), VoiceOf(options));
}

void TSpeech::Check() { server->Prepare(messageChannel, VoiceOf(options)); }

// Files from the web are called "Artist_-_Song [Live]".
void TSpeech::SpeakTitle()
{
    QString title = player.Now.Title;
    const qsizetype begin = title.indexOf(u'['), end = title.indexOf(u']');
    if (begin >= 0 && begin < end)
        title.remove(begin, end - begin + 1);
    SpeakText(messageChannel, title.replace(u'_', u' '));
}

void TSpeech::ItemOpened()
{
    if (options.TTSUsingTitle)
        SpeakText(messageChannel, WithoutNumber(player.Now.Title));
    if (options.TTSUsingSubtitle)
        server->Prepare(0, VoiceOf(options));
}

void TSpeech::CaptionChanged(int slot)
{
    if (!options.TTSUsingSubtitle)
        return;
    const TShownCaptions& shown = player.Subtitles->Shown(slot);
    const bool isPicture = shown.Owner && shown.Text.startsWith(u'$');
    if (!isPicture)
        SpeakText(slot, shown.Text);
}

// What was being read belongs to another place.
void TSpeech::ForgetSubtitles()
{
    for (int slot = 0; slot < messageChannel; slot++) {
        if (!std::exchange(lastTexts[size_t(slot)], {}).isEmpty())
            server->FallSilent(slot);
    }
}
