// Hands one stream to several filters. There is always one more free output.
#pragma once

#include "platform/graph/Filter.h"

inline constexpr Guid CLSID_InfTee = "{F8388A40-D5BB-11D0-BE5A-0080C706568E}"_guid;

class Tee : public Filter {
public:
    Tee();
    Guid ClassId() const override { return CLSID_InfTee; }
    std::vector<Pin*> Pins() override;
    InputPin& Input() { return input; }
    Result Stop() override;

private:
    class TeeInput : public InputPin {
    public:
        explicit TeeInput(Tee& tee);
        bool Accepts(const MediaType& type) const override;
        Result SetType(const MediaType& type) override;
        Result Receive(SampleRef sample) override;
        Result EndOfStream() override;
        void NewSegment(Time start, Time stop, double rate) override;
        void BeginFlush() override;
        void EndFlush() override;

    private:
        Tee& tee;
    };

    class TeeOutput : public OutputPin {
    public:
        TeeOutput(Tee& tee, QString name);
        std::shared_ptr<Object> AnsweringFor(const std::type_info& role) override;
        std::vector<MediaType> Types() const override;
        Result Connected() override;

    private:
        Tee& tee;
    };

    void AddOutput();

    TeeInput input;
    std::vector<std::unique_ptr<TeeOutput>> outputs; // grows only while stopped
};
