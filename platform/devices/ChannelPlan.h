// Where the channels of analogue television lie, by country.
#pragma once

#include <QString>

#include <optional>

class ChannelPlan {
public:
    ChannelPlan(int country, bool isCable); // as telephones have it: 1 is North America, 82 Korea

    int Lowest() const;
    int Highest() const;
    std::optional<int> Kilohertz(int channel) const; // of its picture carrier; nothing: the plan has no such channel
    QString Name(int channel) const;                 // "S12"; empty: it has only a number

private:
    const struct Band* bands;
    int count;
};
