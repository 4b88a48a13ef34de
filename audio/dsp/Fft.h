// The Fourier transform of 2 to 8192 complex values, in place: a conjugate-pair split-radix one.
#pragma once

#include <span>
#include <vector>

struct TComplex {
    float Re = 0, Im = 0;

    friend TComplex operator+(TComplex a, TComplex b) { return { a.Re + b.Re, a.Im + b.Im }; }
    friend TComplex operator-(TComplex a, TComplex b) { return { a.Re - b.Re, a.Im - b.Im }; }
    friend TComplex operator*(TComplex a, TComplex b)
    {
        return { a.Re * b.Re - a.Im * b.Im, a.Re * b.Im + a.Im * b.Re };
    }
};

float ComplexMagnitude(float re, float im);

enum TFFTSize { fts2, fts4, fts8, fts16, fts32, fts64, fts128, fts256, fts512, fts1024, fts2048, fts4096, fts8192 };

class TFFT {
public:
    explicit TFFT(TFFTSize size = fts512);
    int FFTSizeInt() const { return int(values.size()); }

    bool Scale = true;   // IFFT divides by the size, and so undoes FFT
    bool ReOrder = true; // off: the bins stand in a scrambled order, which is quicker and will do for a convolution

    std::span<TComplex> Complex() { return values; }
    void Flush(); // all zero
    void FFT();   // the exponent is positive
    void IFFT();

private:
    TFFTSize size;
    std::vector<TComplex> values, scratch;
};

// What a stretch of sound is weighed with before it is transformed.
enum TWindowMode { wmRectangular, wmHanning, wmBartlett, wmHamming, wmGaussian, wmBlackman, wmBlackmanHarris };
float ApplyWindow(int index, int count, TWindowMode mode, float value);
