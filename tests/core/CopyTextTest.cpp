#include "core/texts/CopyText.h"

#include <gtest/gtest.h>

#include <array>

TEST(CopyText, EndsWithAWholeCharacter)
{
    const std::pair<const char*, const char*> cases[] = { { "", "" }, { "abcde", "abcde" }, { "abcdef", "abcde" },
        { "abcdé", "abcd" }, { "abcé", "abcé" }, { "a\U0001F600", "a\U0001F600" }, { "ab\U0001F600", "ab" },
        { "\x80\x80\x80\x80\x80\x80\x80", "\x80" } }; // the last is no UTF-8 at all
    for (const auto& [text, copied] : cases) {
        std::array<char, 6> place;
        place.fill('x');
        CopyText(text, place);
        EXPECT_STREQ(place.data(), copied) << text;
    }
}
