#include "platform/text/Log.h"

#include <QRegularExpression>

#include <chrono>
#include <cstdio>

const bool isLogging = !qEnvironmentVariableIsEmpty("VANTOREL_LOG");

namespace {

const auto start = std::chrono::steady_clock::now();

// Makes "engine/Playback" of "/home/me/player/engine/Playback.cpp".
QByteArray FolderAndName(const char* file)
{
    const QByteArray name(file);
    const QList<QByteArray> names = name.first(name.lastIndexOf('.')).split('/');
    return names.mid(names.size() - 2).join('/');
}

} // namespace

// Paths and questions hold passwords, too: of an address only the server and the last name stay.
QString WithoutSecrets(QString text)
{
    static const struct {
        QRegularExpression secret;
        QString instead;
    } rows[] = {
        { QRegularExpression(R"(://[^\s/?#]*@)"), "://" },
        { QRegularExpression(R"(\?\S+)"), {} },
        { QRegularExpression(R"((://[^\s/]+/)\S*/)"), R"(\1…/)" },
        { QRegularExpression(
              "(authorization|cookies?|password|token|api-?key)\\b.*", QRegularExpression::CaseInsensitiveOption),
            R"(\1 …)" },
    };
    for (const auto& [secret, instead] : rows)
        text.replace(secret, instead);
    return text;
}

void WriteLog(const char* file, const QString& text)
{
    const std::chrono::duration<double> time = std::chrono::steady_clock::now() - start;
    const QByteArray place = FolderAndName(file), line = WithoutSecrets(text).trimmed().toUtf8();
    std::fprintf(stderr, "%9.3f %s: %s\n", time.count(), place.constData(), line.constData());
}
