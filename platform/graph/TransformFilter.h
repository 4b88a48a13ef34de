// A filter with one input and one output: it takes samples, makes others of them, and passes on everything
// else that a stream consists of.
#pragma once

#include "platform/graph/Filter.h"

class TransformFilter;

// What the pins are asked comes back to the filter. Derive from them for a pin that plays a role of its own.
class TransformInput : public InputPin {
public:
    TransformInput(TransformFilter& filter, QString name);
    Result CheckConnect(Pin& other) override;
    bool Accepts(const MediaType& type) const override;
    Result SetType(const MediaType& type) override;
    Result Connected() override;
    void Disconnected() override;
    Result Receive(SampleRef sample) override;
    Result EndOfStream() override;
    void NewSegment(Time start, Time stop, double rate) override;
    void BeginFlush() override;
    void EndFlush() override;

protected:
    TransformFilter& transform;
};

class TransformOutput : public OutputPin {
public:
    TransformOutput(TransformFilter& filter, QString name);
    std::shared_ptr<Object> AnsweringFor(const std::type_info& role) override; // seeking is done above
    Result CheckConnect(Pin& other) override;
    std::vector<MediaType> Types() const override;
    bool Accepts(const MediaType& type) const override;
    Result SetType(const MediaType& type) override;
    Result Connected() override;
    void Disconnected() override;
    std::shared_ptr<Allocator> DecideAllocator(std::shared_ptr<Allocator> offered) override;
    void Lateness(Time by) override;

protected:
    TransformFilter& transform;
};

class TransformFilter : public Filter {
public:
    std::vector<Pin*> Pins() override { return { input.get(), output.get() }; }
    TransformInput& Input() { return *input; }
    const TransformInput& Input() const { return *input; }
    TransformOutput& Output() { return *output; }
    const TransformOutput& Output() const { return *output; }

    Result Pause() override;
    Result Stop() override;

protected:
    explicit TransformFilter(const QString& inputName = "XForm In", const QString& outputName = "XForm Out");
    void UsePins(std::unique_ptr<TransformInput> input, std::unique_ptr<TransformOutput> output);

    // Types. The output offers nothing while the input is free.
    virtual bool AcceptsInput(const MediaType& type) const = 0;
    virtual std::vector<MediaType> OutputTypes() const = 0;
    virtual bool AcceptsOutput(const MediaType& type) const; // what it offers; may take more
    virtual Result SetInputType(const MediaType& type);      // also live, before the first sample of that type
    virtual Result SetOutputType(const MediaType& type);

    // Connections. `pin` is one of the two.
    virtual Result CheckConnect(Pin& pin, Pin& other);
    virtual Result Connected(Pin& pin);
    virtual void Disconnected(Pin& pin);
    virtual std::shared_ptr<Allocator> DecideAllocator(std::shared_ptr<Allocator> offered); // for the output

    // The stream, on the thread of the filter above, with the receive lock held.
    virtual Result StartStreaming() { return S_OK; } // leaving the stopped state
    virtual Result Receive(SampleRef sample) = 0;    // delivers what comes of it
    virtual void EndOfStream() { }                   // delivers what it kept back; the end itself is passed on
    virtual void NewSegment(Time start, Time stop, double rate);
    virtual void Reset() { } // after a flush and after stopping: forget everything
    virtual void StopStreaming() { }
    virtual void Lateness(Time by); // passed upwards

private:
    friend class TransformInput;
    friend class TransformOutput;
    std::unique_ptr<TransformInput> input;
    std::unique_ptr<TransformOutput> output;
};
