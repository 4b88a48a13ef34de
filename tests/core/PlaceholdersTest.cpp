#include "core/texts/Placeholders.h"

#include <QLocale>

#include <gtest/gtest.h>

TEST(Placeholders, AreFilled)
{
    QLocale::setDefault(QLocale(QLocale::English, QLocale::UnitedStates));
    const struct {
        const char16_t* Format;
        std::initializer_list<TPlaceholderValue> Values;
        const char* Result;
    } cases[] = {
        { u"%d%%", { 50 }, "50%" },
        { u"%.2d:%.2d:%.2d", { 1, 2, -5 }, "01:02:-05" },
        { u"%.0nK, %.2n:1", { 1234567.0, 1.333 }, "1,234,567K, 1.33:1" },
        { u"%.3n", { -0.5 }, "-0.500" },
        { u"%.5g => %.5g", { 23.976023976, 25.0 }, "23.976 => 25" },
        { u"%.2f", { 1234.5 }, "1234.50" },
        { u"Error Num:%x", { int(0x80040217) }, "Error Num:80040217" },
        { u"[%4d|%-4d]", { 7, 7 }, "[   7|7   ]" },
        { u"%1:s, %0:s", { QString("a"), QString("b") }, "b, a" },

        // A wrong translation gives a wrong text, and nothing else.
        { u"%s %d %n", { 5, QString("five") }, "5 five %n" },
        { u"%s%s%s%n", { QString("%s") }, "%s%s%s%n" },
        { u"%9:d 100% %artist% %", { 1 }, "%9:d 100% %artist% %" },
        { u"%99999999999d", { 1 }, nullptr },
        { u"%.99999999999f", { 1.0 }, nullptr },
    };
    for (const auto& test : cases) {
        const QString result = FillPlaceholders(test.Format, test.Values);
        if (test.Result)
            EXPECT_EQ(result.toStdString(), test.Result);
        else
            EXPECT_LE(result.size(), 200);
    }
    QLocale::setDefault(QLocale(QLocale::German));
    EXPECT_EQ(FillPlaceholders(u"%.1n", { 1234.5 }), "1.234,5");
    QLocale::setDefault(QLocale::system());
}
