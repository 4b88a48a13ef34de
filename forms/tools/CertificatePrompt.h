// forms/tools/CertificatePrompt.h
#pragma once

// While it lives, the engine's question about a server's certificate is put by a message box.
class TCertificatePrompt {
public:
    TCertificatePrompt();
    ~TCertificatePrompt();
};
