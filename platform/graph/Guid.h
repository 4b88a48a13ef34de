// Names kinds of streams, filters and roles, as published format documents do.
#pragma once

#include <QString>

#include <array>
#include <compare>
#include <cstddef>
#include <cstdint>
#include <optional>

struct Guid {
    uint32_t a = 0;
    uint16_t b = 0;
    uint16_t c = 0;
    std::array<uint8_t, 8> d {};

    auto operator<=>(const Guid&) const = default;
};

namespace guiddetail {

consteval uint64_t Hex(const char* text, int digits)
{
    uint64_t value = 0;
    for (int i = 0; i < digits; i++) {
        const char c = text[i];
        const int digit = c >= '0' && c <= '9' ? c - '0'
            : c >= 'A' && c <= 'F'             ? c - 'A' + 10
            : c >= 'a' && c <= 'f'             ? c - 'a' + 10
                                               : -1;
        if (digit < 0)
            throw "not a hexadecimal digit";
        value = value * 16 + uint64_t(digit);
    }
    return value;
}

} // namespace guiddetail

// "{6BC1CFFA-8FC1-4261-AC22-CFB4CC38DB50}"_guid; a misspelt one does not compile.
consteval Guid operator""_guid(const char* text, size_t length)
{
    if (length != 38 || text[0] != '{' || text[9] != '-' || text[14] != '-' || text[19] != '-' || text[24] != '-'
        || text[37] != '}')
        throw "not a class identifier";
    Guid guid;
    guid.a = uint32_t(guiddetail::Hex(text + 1, 8));
    guid.b = uint16_t(guiddetail::Hex(text + 10, 4));
    guid.c = uint16_t(guiddetail::Hex(text + 15, 4));
    for (int i = 0; i < 8; i++)
        guid.d[size_t(i)] = uint8_t(guiddetail::Hex(text + (i < 2 ? 20 + 2 * i : 25 + 2 * (i - 2)), 2));
    return guid;
}

QString GuidText(const Guid& guid); // "{6BC1CFFA-8FC1-4261-AC22-CFB4CC38DB50}"
std::optional<Guid> GuidFromText(QStringView text);
Guid NewGuid();
