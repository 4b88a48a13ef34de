// One row of a page of the preferences: an option by its stored name, and the control that shows it.
//
//     inline constexpr TPageRow outlineRows[] = {
//         Heading("Outline", "외곽선"),
//         Check("CaptionOutline", "외곽선을 그림"),
//         Slider("CaptionOutlineDepth", "두께", 0, 100).In("%").If("CaptionOutline"),
//     };
//
// Language files know the control by the option's name, and its label by that name and "Label".
#pragma once

#include <QString>
#include <QVariant>

#include <array>
#include <functional>
#include <span>
#include <vector>

struct TPlayer;

struct TChoice {
    QVariant Value;
    QString Text;
    QVariantList Alike = {}; // other values that the player takes for it
};
using TChoices = std::vector<TChoice>;
using TChoiceJob = std::function<TChoices()>; // for a worker

struct TPageRow {
    enum TKind { Heading, Note, Needs, Check, Number, Slider, Choice, Text, Lines, Font, Color, Folder, TimeOfDay };

    // The row is grey unless this option has one of these values.
    struct TCondition {
        const char* Option = nullptr;
        unsigned Values = 0; // a bit for each; the highest stands for all that have none of their own
    };

    TKind Kind;
    const char* Name;
    const char* Label;

    // Numbers. The range is one of stored values, of which `Per` make one unit.
    int Least = 0, Most = 0;
    const char* Unit = "";
    double Per = 1;
    int Decimals = 0;
    bool IsClamped = false; // its reader keeps to the range; else it uses whatever is stored

    const char* Choices = ""; // "a|b" stand for 0 and 1; "3=a|b" for 3 and 4; "0,2=a" for 0, and 2 is alike
    TChoiceJob (*Lister)(TPlayer&) = nullptr;
    int Otherwise = 0; // the choice that the player takes an unknown number for

    int Columns = 1;              // of the check boxes below a heading
    const char* Switch = nullptr; // an option whose check box is the label
    std::array<TCondition, 3> Conditions {};
    QString (*Hindrance)(TPlayer&) = nullptr; // why it does nothing now, by a choice on another page
    bool (*IsOffered)() = nullptr;            // false: neither its words nor its check box is shown
    void (*Effect)(TPlayer&) = nullptr;       // for an option that nobody listens to
    bool WaitsForItem = false;                // a change holds from the next opening on

private: // before those that use it, or compilers don't know it in constants
    template <class T> constexpr TPageRow With(T TPageRow::*member, T value) const
    {
        TPageRow row = *this;
        row.*member = value;
        return row;
    }

public:
    constexpr TPageRow In(const char* unit, double per = 1, int decimals = 0) const
    {
        return With(&TPageRow::Unit, unit).With(&TPageRow::Per, per).With(&TPageRow::Decimals, decimals);
    }
    constexpr TPageRow Clamped() const { return With(&TPageRow::IsClamped, true); }
    constexpr TPageRow Else(int choice) const { return With(&TPageRow::Otherwise, choice); }
    constexpr TPageRow InColumns(int count) const { return With(&TPageRow::Columns, count); }
    constexpr TPageRow SwitchedBy(const char* option) const { return With(&TPageRow::Switch, option); }
    template <class... Values> constexpr TPageRow If(const char* option, Values... values) const
    {
        TPageRow row = *this;
        size_t free = 0;
        while (Conditions.at(free).Option)
            free++;
        row.Conditions[free] = { option, sizeof...(values) ? (0u | ... | (1u << values)) : ~1u };
        return row;
    }
    constexpr TPageRow Unless(const char* option) const { return If(option, 0); }
    constexpr TPageRow Then(void (*effect)(TPlayer&)) const { return With(&TPageRow::Effect, effect); }
    constexpr TPageRow OnlyWhere(bool (*isOffered)()) const { return With(&TPageRow::IsOffered, isOffered); }
    constexpr TPageRow WhenReopened() const { return With(&TPageRow::WaitsForItem, true); }

    bool HasOption() const { return Kind != Heading && Kind != Note && Kind != Needs; }
};
using TPageRows = std::span<const TPageRow>;

// clang-format off
namespace Rows {
constexpr TPageRow Heading(const char* name, const char* text)    { return { TPageRow::Heading, name, text }; }
constexpr TPageRow Note(const char* name, const char* text)       { return { TPageRow::Note, name, text }; }
constexpr TPageRow Check(const char* name, const char* label)     { return { TPageRow::Check, name, label }; }
constexpr TPageRow Text(const char* name, const char* label)      { return { TPageRow::Text, name, label }; }
constexpr TPageRow Lines(const char* name, const char* label)     { return { TPageRow::Lines, name, label }; }
constexpr TPageRow Font(const char* name, const char* label)      { return { TPageRow::Font, name, label }; }
constexpr TPageRow Color(const char* name, const char* label)     { return { TPageRow::Color, name, label }; }
constexpr TPageRow Folder(const char* name, const char* label)    { return { TPageRow::Folder, name, label }; }
constexpr TPageRow TimeOfDay(const char* name, const char* label) { return { TPageRow::TimeOfDay, name, label }; }
// clang-format on

// The rows from here to the next of its kind are grey while there is a hindrance, and this one says which.
constexpr TPageRow Needs(QString (*hindrance)(TPlayer&))
{
    return { .Kind = TPageRow::Needs, .Name = "", .Label = "", .Hindrance = hindrance };
}
constexpr TPageRow Number(const char* name, const char* label, int least, int most)
{
    return { TPageRow::Number, name, label, least, most };
}
constexpr TPageRow Slider(const char* name, const char* label, int least, int most)
{
    return { TPageRow::Slider, name, label, least, most };
}
constexpr TPageRow Choice(const char* name, const char* label, const char* choices)
{
    return { .Kind = TPageRow::Choice, .Name = name, .Label = label, .Choices = choices };
}
constexpr TPageRow Choice(const char* name, const char* label, TChoiceJob (*lister)(TPlayer&))
{
    return { .Kind = TPageRow::Choice, .Name = name, .Label = label, .Lister = lister };
}
} // namespace Rows
