// Shows each filter while a graph is being built ("FilterDebugMode" 1 and 2), and asks about those that fail.
#pragma once

#include "engine/builder/BuilderPrompts.h"
#include "widgets/Dialog.h"

class TFilterLinkInfo : public TDialog {
public:
    TFilterLinkInfo(const TFilterLink& link, std::function<void(TBuilderPrompts::TGoOn)> then, QWidget* owner);
    ~TFilterLinkInfo() override { then(answer); } // however it went: the builder waits

private:
    const std::function<void(TBuilderPrompts::TGoOn)> then;
    TBuilderPrompts::TGoOn answer = TBuilderPrompts::ShowNext;
};

// While it lives, the builder's questions are put by windows.
struct TFilterPrompts {
    TFilterPrompts();
    ~TFilterPrompts();
};
