// DTS that a wave file holds in place of samples, as compact discs have it. It opens a file by itself, or takes the
// bytes of a reader at its input.
#pragma once

#include "sources/frames/AC3DTSSource.h"

class TWavAC3DTSSource : public TAC3DTSSource {
public:
    TWavAC3DTSSource();
    std::vector<Pin*> Pins() override;
    std::shared_ptr<Object> AnsweringFor(const std::type_info& role) override;
    Result Load(const QString& fileName, const MediaType* type = nullptr) override;

private:
    class TWavAC3DTSStreamInput : public InputPin {
    public:
        explicit TWavAC3DTSStreamInput(TWavAC3DTSSource& source);
        bool Accepts(const MediaType& type) const override;
        Result Connected() override;
        void Disconnected() override { source.RemovePins(); }
        Result Receive(SampleRef) override { return E_UNEXPECTED; } // this pin pulls
        Result EndOfStream() override { return S_OK; }

    private:
        TWavAC3DTSSource& source;
    };

    TWavAC3DTSStreamInput input;
};
