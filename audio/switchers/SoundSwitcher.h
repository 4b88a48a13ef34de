// Lets one of several decoded sound streams through. There is always one more free input. The others are told that
// nothing is wanted of them, and come again with the seek that follows a choice.
#pragma once

#include "audio/SeekingPassThru.h"
#include "platform/graph/Formats.h"

class TSoundSwitcher;

class TStreamSwitcherInputPin : public InputPin {
public:
    TStreamSwitcherInputPin(TSoundSwitcher& switcher, QString name);
    Result CheckConnect(Pin& other) override;
    bool Accepts(const MediaType& type) const override;
    Result Connected() override;
    Result Receive(SampleRef sample) override;
    Result EndOfStream() override;
    void NewSegment(Time start, Time stop, double rate) override;
    void BeginFlush() override;
    void EndFlush() override;

private:
    TSoundSwitcher& switcher;
};

class TStreamSwitcherOutputPin : public OutputPin {
public:
    TStreamSwitcherOutputPin(TSoundSwitcher& switcher, QString name);
    std::shared_ptr<Object> AnsweringFor(const std::type_info& role) override;
    Result CheckConnect(Pin& other) override;
    std::vector<MediaType> Types() const override;
    void Lateness(Time by) override;

private:
    TSoundSwitcher& switcher;
};

// Moves all inputs, and to the same place.
class TStreamSwitcherPassThru : public TSeekingPassThru {
public:
    explicit TStreamSwitcherPassThru(TSoundSwitcher& switcher);
    Result SetPositions(Time* current, uint32_t currentFlags, Time* stop, uint32_t stopFlags) override;
    Result SetRate(double rate) override;

private:
    std::shared_ptr<IMediaSeeking> Above() const override;
    std::vector<std::shared_ptr<IMediaSeeking>> AllAbove() const;

    TSoundSwitcher& switcher;
};

class TSoundSwitcher : public Filter, public IAMStreamSelect {
public:
    std::vector<Pin*> Pins() override;
    OutputPin& Output() { return output; }
    std::vector<InputPin*> Streams() const; // the connected inputs
    InputPin& Chosen() const { return *chosen; }
    Result Stop() override;

    // A stream is called after its file, and after its pin where the file has several.
    int Count() override;
    Result Info(int index, Stream& stream) override;
    Result Enable(int index) override;

protected:
    TSoundSwitcher(QString inputName, QString outputName); // "Audio In %1"
    virtual bool CheckMediaType(const MediaType& type) const;
    const InputPin& Active() const { return *active; }

    // On the streaming thread of that input. Null: the output has stopped.
    virtual SampleRef Transform(SampleRef sample) = 0;
    virtual void Restart() { } // after a flush

private:
    friend TStreamSwitcherInputPin;
    friend TStreamSwitcherOutputPin;
    friend TStreamSwitcherPassThru;

    Result NoteConnected(InputPin& input);
    void Switch(InputPin& to);

    const QString inputName;
    TStreamSwitcherOutputPin output;
    TStreamSwitcherPassThru passThru;

    mutable std::mutex pinListLock;
    std::vector<std::unique_ptr<TStreamSwitcherInputPin>> inputs; // guarded by pinListLock; never shrinks

    std::atomic<InputPin*> chosen;
    std::atomic<InputPin*> active; // follows `chosen` on the graph's thread
};
