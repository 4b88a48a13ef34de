#include "forms/tools/CertificatePrompt.h"

#include "engine/ServerCertificate.h"
#include "widgets/MessageForm.h"

TCertificatePrompt::TCertificatePrompt()
{
    TServerCertificate::Prompt = [](const QString& question, std::function<void(bool)> then) {
        WideMessageDlg(question, ConfirmMessage, YesButton | NoButton,
            [then](TMessageButton answer) { then(answer == YesButton); });
    };
}

TCertificatePrompt::~TCertificatePrompt() { TServerCertificate::Prompt = {}; }
