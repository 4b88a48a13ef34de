/*
 * Fills the engine's hook for a question about a certificate; only Yes answers true, and No is the
 * default.
 */
#include "forms/tools/CertificatePrompt.h"

#include "engine/ServerCertificate.h"
#include "widgets/MessageForm.h"

TCertificatePrompt::TCertificatePrompt(QWidget* window)
{
    TServerCertificate::Prompt = [window](const QString& question, std::function<void(bool)> then) {
        WideAskBeside(window, question, YesButton | NoButton, NoButton,
            [then](TMessageButton answer) { then(answer == YesButton); });
    };
}

// The hook is static and holds the window's pointer, so it must not outlast the window.
TCertificatePrompt::~TCertificatePrompt() { TServerCertificate::Prompt = {}; }
