#include "demux/matroska/Ebml.h"

#include <bit>

namespace {

int LengthOfNumber(TByteReader& reader)
{
    const QByteArrayView first = reader.Peek(1);
    return std::countl_zero(uint8_t(first.isEmpty() ? 0 : first[0])) + 1;
}

int64_t AllBitsOf(int length) { return (int64_t(1) << 7 * length) - 1; }

} // namespace

std::optional<int64_t> ReadEbmlNumber(TByteReader& reader)
{
    const int length = LengthOfNumber(reader);
    if (length > 8 || reader.Peek(length).size() < length)
        return {};
    return int64_t(reader.ReadBE(length)) & AllBitsOf(length);
}

std::optional<int64_t> ReadSignedEbmlNumber(TByteReader& reader)
{
    const int length = LengthOfNumber(reader);
    const auto number = ReadEbmlNumber(reader);
    return number ? std::optional(*number - AllBitsOf(length) / 2) : std::nullopt;
}

std::optional<TElementHead> ReadElementHead(TByteReader& reader)
{
    const int idLength = LengthOfNumber(reader);
    if (idLength > 4)
        return {};
    const auto id = uint32_t(reader.ReadBE(idLength));
    const int sizeLength = LengthOfNumber(reader);
    const auto size = ReadEbmlNumber(reader);
    if (!size)
        return {};
    const bool isOpenEnded = *size == AllBitsOf(sizeLength);
    return TElementHead { id, reader.Tell(), isOpenEnded ? 0 : *size, isOpenEnded };
}

int64_t TElement::Number() const
{
    const uint64_t number = value.size() > 8 ? 0 : TByteReader(value).ReadBE(int(value.size()));
    return int64_t(std::min<uint64_t>(number, INT64_MAX / 4)); // a few of them can be added
}

int TElement::Count() const { return int(std::min<int64_t>(Number(), INT32_MAX)); }

int64_t TElement::SignedNumber() const
{
    if (value.isEmpty() || value.size() > 8)
        return 0;
    const int unused = 64 - 8 * int(value.size());
    return int64_t(TByteReader(value).ReadBE(int(value.size())) << unused) >> unused;
}

double TElement::Float() const
{
    TByteReader reader(value);
    double number = 0;
    if (value.size() == 4) {
        number = std::bit_cast<float>(reader.ReadBE32());
    } else if (value.size() == 8) {
        number = std::bit_cast<double>(reader.ReadBE64());
    } else if (value.size() == 10) { // extended precision, in the oldest files
        const int head = reader.ReadBE16();
        number = std::ldexp(double(reader.ReadBE64()), (head & 0x7FFF) - 16383 - 63) * (head & 0x8000 ? -1 : 1);
    }
    return std::isfinite(number) ? number : 0;
}

QByteArray TElement::Text() const { return { value.data(), std::ranges::find(value, '\0') - value.begin() }; }

std::optional<TElement> TElement::Next()
{
    TByteReader reader(value);
    const auto head = ReadElementHead(reader);
    if (!head)
        return {};
    const TElement child(head->Id, reader.View(head->Size));
    value = value.sliced(reader.Tell());
    return child;
}
