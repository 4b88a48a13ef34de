// What the player tells who looks for the cause of a fault: lines on the standard error, while VANTOREL_LOG is set.
// Otherwise no text is made.
#pragma once

#include <QDebug>

#include <type_traits>

extern const bool isLogging;

// How a line begins, and the file that says it.
struct LogStart {
    LogStart(const char* text, const char* file = __builtin_FILE())
        : text(text)
        , file(file)
    {
    }
    const char *text, *file;
};

// Passwords, cookies and whole addresses don't get into the log.
QString WithoutSecrets(QString text);
void WriteLog(const char* file, const QString& text);

constexpr double InSeconds(int64_t time) { return double(time) / 1e7; }

template <class Part> auto LogPart(const Part& part)
{
    if constexpr (std::is_invocable_v<Part>)
        return part();
    else if constexpr (std::is_enum_v<Part>)
        return "0x" + QByteArray::number(uint32_t(part), 16);
    else
        return part;
}

// Log("Seeks to ", InSeconds(position), " s"); Where a part takes time to find out, it is a function that returns it.
template <class... Parts> void Log(LogStart start, const Parts&... parts)
{
    if (!isLogging) [[likely]]
        return;
    QString text;
    QDebug line(&text);
    line.nospace().noquote() << Qt::fixed << qSetRealNumberPrecision(3) << start.text;
    (void)(line << ... << LogPart(parts));
    WriteLog(start.file, text);
}
