// Makes 16-bit sound brighter; stereo also wider, with a little echo.
#pragma once

#include "audio/SoundBlock.h"

#include <array>

class TAudioCrystality {
public:
    struct TLevels {    // 0 to 100
        int Filter = 3; // 1 to 3: how steeply the new highs are cut from the rest; another: there are none
        int Bext = 28;
        int Echo = 4;
        int Stereo = 11;
        int Feedback = 10;
        int Harmonics = 43;
    };

    explicit TAudioCrystality(const TSoundFormat& format);
    void Process(TSoundBlock& block, TLevels levels);

private:
    // What the stereo stage remembers of one side.
    struct TSideMemory {
        int64_t Input1 = 0, Input2 = 0;
        int64_t Widened = 0;
        int64_t Sum1 = 0, Sum2 = 0;
        int64_t Dc = 0, HarmonicDc = 0;
    };
    // Makes new highs for one channel, by playing its own half as fast again.
    struct TExtender {
        int16_t Next(int x, int filter, int channels, int64_t divisor);

        std::array<int, 300> Ring {};
        size_t Write = 294, Read = 294;
        bool IsSecond = false;
        int64_t X1 = 0, C1 = 0, D1 = 0;
        int64_t Max = 0, Min = 0;
        int64_t High = 0, Low = 0;
    };

    void Widen(int16_t& leftSample, int16_t& rightSample, const TLevels& levels);
    static int64_t Overtones(int64_t x, bool isLeft, int level);
    int ReadEcho(size_t head);
    void WriteEcho(int64_t value);

    bool isUnderWay = false;
    TSideMemory left, right;
    std::vector<int16_t> echo;
    size_t echoWrite = 70004;
    std::array<size_t, 4> echoRead { 35006, 14006, 6, 1 };
    std::vector<TExtender> extenders;
};
