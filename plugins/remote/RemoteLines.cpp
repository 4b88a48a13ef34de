#include "plugins/remote/RemoteLines.h"

#include <optional>

namespace {

// What stands in quotes is one field. Empty ones don't count.
QByteArrayList FieldsOf(QByteArrayView line, char separator)
{
    QByteArrayList fields;
    QByteArray field;
    char quote = 0;
    const auto end = [&] {
        if (!field.isEmpty())
            fields += field;
        field.clear();
    };
    for (const char each : line) {
        if (quote ? each == quote : each == '"' || each == '\'')
            quote = quote ? 0 : each;
        else if (each == separator && !quote)
            end();
        else
            field += each;
    }
    end();
    return fields;
}

std::optional<TRemotePress> PressOf(QByteArrayView line, TRemoteProtocol protocol)
{
    const bool isFirst = protocol == TRemoteProtocol::WinLIRC;
    const QByteArrayList fields = FieldsOf(line, isFirst ? ' ' : '|');
    if (fields.size() < (isFirst ? 3 : 2))
        return {};
    constexpr int hexadecimal = 16;
    return TRemotePress { QString::fromUtf8(fields[isFirst ? 2 : 0]), fields[1].toInt(nullptr, hexadecimal) };
}

} // namespace

std::vector<TRemotePress> TRemoteLines::Take(QByteArrayView bytes)
{
    constexpr qsizetype longestLine = 4096; // who sends more isn't such a server
    std::vector<TRemotePress> presses;
    for (const char each : bytes) {
        if (each != '\n' && each != '\r') {
            if (unfinished.size() < longestLine)
                unfinished += each;
            continue;
        }
        if (const auto press = PressOf(unfinished, protocol))
            presses.push_back(*press);
        unfinished.clear();
    }
    return presses;
}
