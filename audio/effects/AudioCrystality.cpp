#include "audio/effects/AudioCrystality.h"

#include "audio/dsp/Samples.h"

namespace {

constexpr size_t echoLength = 70005;

// Two even curves that bend the sound, and so give it overtones.
class TShapes {
public:
    TShapes()
    {
        for (int i = 0; i < 32768; i++) {
            const double t = i * 3.141592535, base = std::cos(t / 65536) / 2;
            const auto scaled = [](double value) { return int(std::lrint((value - 0.5) * 32768 * 1.45)); };
            first.push_back(scaled(base + (i < 8192 ? std::cos(t / 16384) / 8 : 0)));
            second.push_back(scaled(base + (i < 5641 ? std::cos(t / 11282.666666) / 8 : 0)));
        }
    }
    int64_t First(int64_t x) const { return first[Index(x)]; }
    int64_t Second(int64_t x) const { return second[Index(x)]; }

private:
    static size_t Index(int64_t x) { return size_t(std::min<int64_t>(std::abs(x / 4), 32767)); }
    std::vector<int> first, second;
};

// What is left of `value` without the slow mean that `dc` follows.
int64_t WithoutDc(int64_t value, int64_t& dc, int slowness)
{
    dc += (value * 32768 - dc) / slowness;
    return value - dc / 32768;
}

} // namespace

TAudioCrystality::TAudioCrystality(const TSoundFormat& format)
    : echo(format.Channels == 2 ? echoLength : 0)
    , extenders(size_t(format.Channels))
{
}

void TAudioCrystality::Process(TSoundBlock& block, TLevels levels)
{
    if (block.Format().Depth != br16BitInteger)
        return;
    for (int* level : { &levels.Bext, &levels.Echo, &levels.Stereo, &levels.Feedback, &levels.Harmonics })
        *level = std::clamp(*level, 0, 100);
    const auto samples = block.Samples<int16_t>();
    const size_t channels = extenders.size();
    if (!std::exchange(isUnderWay, true)) { // their mean over silence isn't 0, and it would begin with a thump
        left.HarmonicDc = Overtones(0, true, levels.Harmonics) * 32768;
        right.HarmonicDc = Overtones(0, false, levels.Harmonics) * 32768;
    }
    for (size_t i = 0; channels == 2 && i < samples.size(); i += 2)
        Widen(samples[i], samples[i + 1], levels);

    const int64_t divisor = std::lrint(163840.0 / (levels.Bext + 1) + (102 - levels.Bext) * 128);
    for (size_t channel = 0; channel < channels; channel++) {
        for (size_t i = channel; i < samples.size(); i += channels)
            samples[i] = extenders[channel].Next(samples[i], levels.Filter, int(channels), divisor);
    }
}

int TAudioCrystality::ReadEcho(size_t head)
{
    return echo[std::exchange(echoRead[head], (echoRead[head] + 1) % echoLength)];
}

void TAudioCrystality::WriteEcho(int64_t value)
{
    echo[std::exchange(echoWrite, (echoWrite + 1) % echoLength)] = ClipInt16(value);
}

int64_t TAudioCrystality::Overtones(int64_t x, bool isLeft, int level)
{
    static const TShapes shapes;
    const int64_t bent = shapes.First(x), counter = isLeft ? bent : shapes.Second(x);
    return (x + 10000) * (bent * level / 64) / 32768 - counter * level / 128;
}

void TAudioCrystality::Widen(int16_t& leftSample, int16_t& rightSample, const TLevels& levels)
{
    const auto lastThree = [](TSideMemory& side, int input) {
        const int64_t sum = input + side.Input1 + side.Input2;
        side.Input2 = std::exchange(side.Input1, input);
        return sum;
    };
    const int64_t apart = (lastThree(left, leftSample) - lastThree(right, rightSample)) * levels.Stereo / 256;

    const int f = ReadEcho(0), h = ReadEcho(0), m = ReadEcho(1), l = ReadEcho(1);
    const int p = ReadEcho(2), q = ReadEcho(2), t = ReadEcho(3), v = ReadEcho(3);
    const int leftEcho = (2 * f - h) / 9 + (2 * l - m) / 8 + ((p + t) / 2 + v - t) / 8;
    const int rightEcho = l / 9 + (2 * h - f) / 11 + ((q + v) / 2 + v - t) / 10;

    const auto finish = [&](TSideMemory& side, int64_t widened, int echoed) {
        const int64_t output = std::exchange(side.Widened, widened) + echoed * levels.Echo / 16;
        const int64_t now = echoed + widened / 2, sum = now + side.Sum1 + side.Sum2;
        side.Sum2 = std::exchange(side.Sum1, now);
        WriteEcho(sum * (levels.Feedback * 3 / 2) / 256);

        const int64_t overtones = Overtones(WithoutDc(sum, side.Dc, 32), &side == &left, levels.Harmonics);
        return ClipInt16(output + WithoutDc(overtones, side.HarmonicDc, 16384));
    };
    leftSample = finish(left, leftSample + apart, leftEcho);
    rightSample = finish(right, rightSample - apart, rightEcho);
}

int16_t TAudioCrystality::TExtender::Next(int x, int filter, int channels, int64_t divisor)
{
    const auto slope = [](int64_t now, int64_t before) { return (now - before) * 56880 / 65536; };
    const int64_t c = slope(x, X1), d = slope(c, C1), e = slope(d, D1);

    int harmonic = 0;
    if (filter >= 1 && filter <= 3) {
        Ring[std::exchange(Write, (Write + 1) % Ring.size())] = int(filter == 1 ? c : filter == 2 ? d : e);
        harmonic = (2 * Ring[IsSecond ? Read + 2 : Read] + Ring[Read + 1]) / 4;
        if (IsSecond)
            Read = (Read + 3) % Ring.size();
        IsSecond = !IsSecond;
    }

    const int64_t edge = c + C1;
    for (int round = 0; round < channels; round++) {
        if (Max < 16 * edge)
            Max = edge;
        else if (16 * edge < Min)
            Min = edge;
        Max = Max * 1000 / 1024;
        Min = Min * 1000 / 1024;
    }
    High = (High + std::abs(Max - Min) / 8) * 120 / 128;
    Low = (Low + std::abs(x - X1) / 8) * 120 / 128;
    const int64_t high = std::min<int64_t>(High, 8192), low = std::min<int64_t>(Low, 8192);
    const int64_t weight = std::min<int64_t>(low + (low + 500) * 4096 / (high + 300), 16384);

    X1 = x;
    C1 = c;
    D1 = d;
    return ClipInt16(x + weight * harmonic / divisor);
}
